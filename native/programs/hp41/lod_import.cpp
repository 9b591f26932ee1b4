/*
 * Builds an HP-41 from V41 text in a fresh simulator, which replaces the current one only if every
 * step succeeds. The lines are gone through several times: to plan the ports, to install the
 * modules, to write registers and memory, and at the end to load the program files they name.
 * Modules have to be in place before the state, because registers and memory need the chips that
 * they bring. Values that depend on the whole configuration, such as the HEPAX page and the sleep
 * mode, are kept aside until all lines are applied. Refusals put their reason into one shared
 * error string and end the import.
 */
#include <algorithm>
#include <set>

#include "base/files.h"
#include "base/text.h"
#include "core/app.h"
#include "core/calculator.h"
#include "core/module_files.h"
#include "core/rebuild.h"
#include "core/state_file.h"
#include "engine/hp41_ram.h"
#include "engine/memory.h"
#include "engine/modules.h"
#include "engine/nut/hepax.h"
#include "engine/nut/module_pages.h"
#include "engine/tables.h"
#include "hp41/breakpoint_lines.h"
#include "hp41/ports.h"
#include "programs/hp41/changes.h"
#include "programs/hp41/files.h"
#include "programs/hp41/lod.h"

namespace {

constexpr int port_count = 4;

// Takes digits one at a time, so that signs and prefixes are refused. The limit is checked after
// each digit, which stops a long token before it can overflow: with 3FF as the highest, "400"
// becomes 4, 40, 400 and fails. An empty token is no number.
std::optional<uint64_t> hexadecimal_up_to(std::string_view token, uint64_t highest) {
    uint64_t value = 0;
    for (const char c : token) {
        const auto digit = c == '-' || c == '+' ? std::nullopt : parse_integer({&c, 1}, 16);
        if (!digit) return std::nullopt;
        value = value << 4 | static_cast<uint64_t>(*digit);
        if (value > highest) return std::nullopt;
    }
    return token.empty() ? std::nullopt : std::optional(value);
}

bool is(std::string_view token, std::string_view directive) {
    return equal_ignoring_case(token, directive);
}

std::string_view last_component(std::string_view name) {
    const size_t slash = name.rfind('/');
    return slash == name.npos ? name : name.substr(slash + 1);
}

// True for a drive or scheme with a colon, and for any empty, "." or ".." part. A leading, doubled
// or final slash makes an empty part, so absolute paths count as well; "MOD/GAMES.MOD" does not.
bool leads_elsewhere(std::string_view name) {
    if (name.find(':') != name.npos) return true;
    for (;;) {
        const size_t slash = name.find('/');
        const std::string_view part = name.substr(0, slash);
        if (part.empty() || part == "." || part == "..") return true;
        if (slash == name.npos) return false;
        name.remove_prefix(slash + 1);
    }
}

// The model whose operating system a line names: "41cx" for NUT-CX.
std::optional<std::string> system_of(const lod_line& line) {
    constexpr std::string_view prefix = "NUT-";
    if (!is(line.tokens[0], "$MODULE") || line.tokens.size() != 2) return std::nullopt;
    std::string_view name = line.tokens[1];
    // Without a separator, npos + 1 is 0 and nothing is removed.
    name.remove_prefix(name.find_last_of("/\\") + 1);
    if (!is(name.substr(0, prefix.size()), prefix)) return std::nullopt;
    // For NUT-CX.MOD the dot is at 6 and the prefix has 4 characters, so "CX" is left. Without a
    // dot the length is huge and substr takes the rest.
    return "41" + lower_case(name.substr(prefix.size(), name.rfind('.') - prefix.size()));
}

std::optional<std::vector<lod_line>> read_lines(const std::string& path, std::string& text,
                                                std::string& error) {
    auto read = read_text(path, longest_lod);
    if (!read) {
        error = "The file cannot be read, or is no V41 configuration.";
        return std::nullopt;
    }
    // The lines are views into this string, so it gets its final place before they are made, and
    // the caller must keep it as long as the lines.
    text = std::move(*read);
    return read_lod(text, error);
}

// The path as its folders and its file are spelled there, when only the case of letters differs.
std::string spelled_there(const std::string& path) {
    const size_t slash = path.rfind('/');
    // This also ends the recursion. For /x/games/aos.mod with only /x there, the folder is found
    // as /x/GAMES first, and then AOS.MOD is looked for in it.
    if (file_exists(path) || dir_exists(path) || slash == path.npos) return path;
    const std::string folder = spelled_there(path.substr(0, slash)) + "/";
    for (const auto& name : names_in(folder))
        if (is(name, path.substr(slash + 1))) return folder + name;
    return path;
}

// A file that the configuration names: beside it, in a folder there, or among the modules.
struct Search {
    // Ends with a slash, or is empty; the module folders below get theirs when a path is made.
    std::string beside;
    std::vector<std::string> folders;

    std::optional<std::string> find(std::string_view written, const std::string& extension,
                                    const std::string& folder) const {
        std::string name(written);
        // Undoes what the export does to spaces in a name.
        for (size_t at; (at = name.find("%20")) != name.npos;) name.replace(at, 3, " ");
        // Windows has another sign between folders, and takes "games" for GAMES.MOD.
        std::string on_windows = name;
        std::ranges::replace(on_windows, '\\', '/');
        // What came with the configuration is first: a module of that name here may be another one.
        for (const bool ours : {false, true}) {
            // The name as written goes before the Windows reading of it, because a backslash can
            // be part of a file name elsewhere.
            for (const auto& path : candidates(name, extension, folder, ours))
                if (file_exists(path)) return path;
            for (const auto& path : candidates(on_windows, extension, folder, ours))
                if (auto there = spelled_there(path); file_exists(there)) return there;
        }
        return std::nullopt;
    }

private:
    std::vector<std::string> candidates(std::string name, const std::string& extension,
                                        const std::string& folder, bool ours) const {
        // Paths that lead out of the folder are cut to their file name. C:\V41\GAMES.MOD gives
        // nothing in its written form, where the colon remains, but GAMES.MOD once its backslashes
        // are turned. A last part that begins with a dot, such as "..", gives no candidates.
        if (leads_elsewhere(name)) name = last_component(name);
        if (name.empty() || name[0] == '.' || name.find(':') != name.npos) return {};
        std::vector<std::string> places;
        // The module folders are searched by file name alone; a folder in the configuration has a
        // meaning only beside it.
        if (ours)
            for (const auto& other : folders)
                places.push_back(other + "/" + std::string(last_component(name)));
        else
            places = {beside + name, beside + folder + name};
        std::vector<std::string> paths;
        // For "GAMES" this tries GAMES, GAMES.MOD and GAMES.mod in each place, in this order.
        for (const auto& place : places)
            for (const std::string& suffix : {std::string(), extension, lower_case(extension)})
                paths.push_back(place + suffix);
        return paths;
    }
};

class Import {
public:
    // `ours`: written by this program, with all that there is.
    Import(qdq_app& to, const std::vector<lod_line>& read, bool ours, const std::string& path,
           sim_handle& fresh, std::string& reason)
        : app(to),
          lines(read),
          is_ours(ours),
          has_state(ours),
          search{folder_of(path), module_folders(to)},
          sim(fresh),
          error(reason) {}

    int dropped = 0;  // registers with contents for which there is no place

    bool run() {
        // The reset comes first, since it would undo what the later steps write. The check of the
        // memory waits for finish(), and programs are appended only to memory that has passed it.
        sim_reset(sim);
        plan_ports();
        if (!install()) return false;
        sim_event(sim, event_restore_start);
        if (!std::ranges::all_of(lines, [&](const lod_line& line) { return apply(line); }))
            return false;
        if (!finish()) return false;
        if (!is_whole())
            return refuse("The memory of the configuration is damaged, or not all there.");
        return load_programs() && keep_module_files(app, sim, error);
    }

private:
    bool refuse(std::string reason) {
        error = std::move(reason);
        return false;
    }
    bool refuse(const lod_line& line) {
        return refuse(format_text("Line %d of the configuration does not fit this calculator: %s.",
                                  line.number,
                                  printable(cut_at_character(line.tokens[0], 40)).c_str()));
    }

    // The operating system has the same directive, but takes no port and must not be counted as a
    // module.
    static bool is_module(const lod_line& line) {
        return is(line.tokens[0], "$MODULE") && line.tokens.size() == 2 && !system_of(line);
    }
    std::optional<std::string> module_file(const lod_line& line) const {
        return search.find(line.tokens[1], ".MOD", "MOD/");
    }

    // Memory modules get the next free addresses, whatever their port. Where no ports give them
    // these, contents can be lost.
    void plan_ports() {
        std::vector<qd_port_module> modules;
        std::vector<int> preferred;
        for (const lod_line& line : lines) {
            if (!is_module(line)) continue;
            // With a fifth module there is no plan: ports stays empty, plug_in tries any port, and
            // registers without a place are dropped instead of refused.
            if (modules.size() == port_count) {
                tolerant = true;
                return;
            }
            const auto path = module_file(line);
            // A file that cannot be read gets an empty record, which keeps the positions in step
            // with the lines. plug_in reports it later.
            modules.push_back(path ? qd_port_module_read(*path).value_or(qd_port_module{})
                                   : qd_port_module{});
            const auto is_free = [&](int port) {
                return std::ranges::find(preferred, port) == preferred.end();
            };
            // A module keeps its fixed port unless an earlier one has it; otherwise it gets the
            // lowest free one. Two modules fixed to 4 get 4 and 1. At most three ports are taken
            // here, so one is always left.
            int port = modules.back().fixed_port;
            if (!port || !is_free(port)) {
                port = 1;
                while (port < port_count && !is_free(port)) ++port;
            }
            preferred.push_back(port);
        }
        // The memory of the calculator without modules, as none is installed yet.
        const unsigned present = sim_hp41_ram_present(sim);
        const auto layout = qd_ports_for_count_layout(modules, preferred, present);
        tolerant = !layout;
        if (layout)
            ports = layout->ports;
        else
            plan_without_memory(modules, preferred, present);
    }

    // Extended memory can do without a port: where another module needs it, and where none gives it
    // the addresses that V41 does.
    void plan_without_memory(const std::vector<qd_port_module>& modules,
                             const std::vector<int>& preferred, unsigned present) {
        std::vector<qd_port_module> others;
        std::vector<int> theirs;
        for (size_t n = 0; n < modules.size(); ++n) {
            if (is_extended_memory(modules[n])) continue;
            others.push_back(modules[n]);
            theirs.push_back(preferred[n]);
        }
        const auto layout = qd_ports_for_count_layout(others, theirs, present);
        // Then ports stays empty, which leaves each module to the first port that accepts it.
        if (!layout) return;
        // The layout has entries only for the other modules, so these are merged back in file
        // order: a module, extended memory and a second module with layout ports 1 and 2 become 1,
        // -1, 2.
        auto next = layout->ports.begin();
        for (const auto& module : modules)
            ports.push_back(is_extended_memory(module) ? no_port : *next++);
    }
    // A module that also brings ROM pages, hardware or main memory is not meant here, for it
    // cannot work without its port.
    static bool is_extended_memory(const qd_port_module& module) {
        return module.present && module.page_count == 0 && module.hardware == hardware_none &&
               module.mem_modules == 0 && module.xmem_modules > 0;
    }

    // Installs modules in the order of their lines, the same order in which plan_ports counted
    // them; count is the index into its result. State lines wait for apply(), but whether there is
    // memory among them is noted now.
    bool install() {
        bool system = false;
        size_t count = 0;
        for (const lod_line& line : lines) {
            const auto& tokens = line.tokens;
            if (tokens[0][0] == ':') {
                has_ram |= is(tokens[0], ":RAM");
            } else if (is_module(line)) {
                if (!plug_in(line, count < ports.size() ? ports[count] : 0)) return false;
                ++count;
            } else if (is(tokens[0], "$MODULE") && tokens.size() == 2) {
                // A second system line is refused even when it names the same model.
                if (system || system_of(line) != qd_active_model(app))
                    return refuse("The configuration is for another HP-41.");
                system = true;
            } else if (!is_harmless(tokens)) {
                return refuse(line);
            }
        }
        return system || refuse("The configuration names no HP-41.");
    }

    // Settings of V41 that change nothing in the calculator. $GET passes only with exactly one
    // name, on which load_programs relies when it takes the second token.
    static bool is_harmless(const std::vector<std::string_view>& tokens) {
        constexpr std::string_view ignored[]{"$EDITOR",    "$LABELS",    "$RUN",
                                             "$GENLABELS", "$TYPEMATIC", "$HOLDTIME"};
        if (is(tokens[0], "$GET")) return tokens.size() == 2;
        if (is(tokens[0], "$TCPIP") || is(tokens[0], "$UDP"))
            return tokens.size() == 3 || tokens.size() == 4;
        return std::ranges::any_of(ignored, [&](auto name) { return is(tokens[0], name); });
    }

    // planned is a port to try first, 0 for any port, or no_port for none. A module that fits
    // nowhere is refused, unless it is extended memory, which can be added without a port.
    bool plug_in(const lod_line& line, int planned) {
        const std::string name = printable(cut_at_character(line.tokens[1], 200));
        const auto path = module_file(line);
        const auto record = path ? qd_port_module_read(*path) : std::nullopt;
        if (!record)
            return refuse("The module file " + name +
                          " is missing beside the configuration, or no module.");
        // Asked before any port is tried, so that the user gets this reason and not a general one
        // about ports.
        if (const auto table = qd_ports_current(sim);
            table && qd_ports_peripheral_conflict(*table, *record, 0, error))
            return false;
        std::vector<int> order{1, 2, 3, 4};
        if (planned == no_port) order.clear();
        // With 3 planned the order is 3, 1, 2, 3, 4; the second try of 3 costs little and changes
        // nothing.
        if (planned > 0) order.insert(order.begin(), planned);
        // A port that does not fit is no failure yet, so its reason is dropped. The final one is
        // put together below.
        std::string ignored;
        for (const int port : order)
            if (!plugin_module_get_by_port(sim, port) &&
                sim_install_module(sim, *path, port, false, ignored))
                return true;
        if (is_extended_memory(*record)) {
            // Asks for as many more as the module brings: 1 present and a module of 2 makes 3.
            const auto present = qd_hp41_xmem_count(sim);
            return (present && qd_hp41_ensure_xmem(sim, *present + record->xmem_modules)) ||
                   refuse("There is no place for the extended memory of " + name + ".");
        }
        return refuse(page_in_use(*path, name)
                          .value_or("Module " + name +
                                    " cannot be placed: no free HP-41 port satisfies its page "
                                    "positions. Nothing was "
                                    "relocated."));
    }

    // Finds the first page of the file that is already taken, only to explain a refusal. None
    // means that the cause was another one, and the caller falls back to its general text.
    std::optional<std::string> page_in_use(const std::string& path, const std::string& name) {
        std::string ignored;
        const auto file = read_module_file(path, ignored);
        if (!file) return std::nullopt;
        for (const mod1_page& page : file->pages) {
            // A number above 15 is no fixed page of the address space. Banks count from 1 in the
            // file and from 0 in the simulator.
            if (page.page > 15 || page.bank < 1 || page.bank > 4) continue;
            const auto there = sim_get_page_info(sim, page.bank - 1, page.page);
            if (!there) continue;
            return format_text(
                "Module %s needs its fixed page %X (bank %d), which is already occupied by %s. V41 "
                "configurations with explicit pages are imported to those pages or rejected; "
                "nothing was relocated.",
                name.c_str(), static_cast<unsigned>(page.page), page.bank,
                there->module ? printable(there->module->name).c_str() : "the operating system");
        }
        return std::nullopt;
    }

    bool write(chip_type of, const char* name, int element, uint64_t value) {
        chip* chip = sim_find_chip_of_type(sim, of);
        return chip && sim_write_register(*chip, sim_find_register(*chip, name), element, value);
    }
    uint64_t cpu(const char* name) const {
        return sim_register(*sim.chips.front(), name).value_or(0);
    }
    bool write_cpu(const char* name, uint64_t value) {
        return write(chip_type::nut_cpu, name, 0, value);
    }

    // Lines that begin with $ were dealt with by install(). The others go to the table of plain
    // registers first, then to the special readers, and an unknown directive is refused with its
    // line.
    bool apply(const lod_line& line) {
        if (line.tokens[0][0] != ':') return true;
        if (line.hepax_page >= 0) hepax_page = line.hepax_page;
        for (const lod_register& reg : lod_registers)
            if (is(line.tokens[0], reg.directive)) return write_register(line, reg) || refuse(line);
        for (const auto& [name, read] : special)
            if (is(line.tokens[0], name)) return (this->*read)(line.tokens) || refuse(line);
        return refuse(line);
    }

    bool write_register(const lod_line& line, const lod_register& reg) {
        const auto value =
            line.tokens.size() == 2 ? hexadecimal_up_to(line.tokens[1], reg.highest) : std::nullopt;
        if (!value) return false;
        has_state |= reg.of == chip_type::nut_cpu;
        // The value has been checked by now, so a malformed line is refused even when its chip is
        // absent.
        if (!sim_find_chip_of_type(sim, reg.of)) return true;  // an HP-41C has no clock
        // The file has a single carry, while the processor keeps two; both get it, so that neither
        // stays at its value after the reset.
        if (std::string_view(reg.name) == "carry" && !write_cpu("prev_carry", *value)) return false;
        return write(reg.of, reg.name, reg.element, *value);
    }

    using Tokens = std::vector<std::string_view>;

    static std::optional<uint64_t> only(const Tokens& tokens, uint64_t highest) {
        return tokens.size() == 2 ? hexadecimal_up_to(tokens[1], highest) : std::nullopt;
    }

    // Nine tokens: the directive, the address and seven bytes, highest first. An address without
    // memory is noted as given too, and is accepted only when the ports could not be planned to
    // suit the file.
    bool read_ram_line(const Tokens& tokens) {
        constexpr size_t count = 9;
        const auto address =
            tokens.size() == count ? hexadecimal_up_to(tokens[1], 0x3FF) : std::nullopt;
        if (!address) return false;
        uint64_t value = 0;
        for (size_t n = 2; n < count; ++n) {
            const auto byte = hexadecimal_up_to(tokens[n], 0xFF);
            if (!byte) return false;
            value = value << 8 | *byte;
        }
        // The export writes two digits for every byte, so a single one at the end means a broken
        // line. Files of other programs may leave out the zero.
        if (is_ours && tokens.back().size() < 2) return false;  // the end of what was cut off
        const auto at = static_cast<int>(*address);
        given.insert(at);
        if (sim_read_ram(sim, at)) return sim_write_ram(sim, at, value);
        // Only contents that are lost count for the notice; a register of 0 loses nothing.
        dropped += value != 0;
        return tolerant;
    }
    // A loop line without the loop's chip fails at the first write, and so refuses the
    // configuration.
    bool read_loop(const Tokens& tokens) {
        constexpr size_t count = 10;
        bool done = tokens.size() == count;
        for (size_t n = 1; done && n < count; ++n) {
            const auto byte = hexadecimal_up_to(tokens[n], 0xFF);
            done =
                byte && write(chip_type::nut_grapenuts, "register", static_cast<int>(n) - 1, *byte);
        }
        return done;
    }
    // One to three values, those left out being 0. The peripheral bits of the second are added to
    // the first: 0001 and 3000 give 3001. The third belongs to another chip, and is written only
    // when it is not 0, so that a file without that module still fits.
    bool read_flags(const Tokens& tokens) {
        constexpr uint64_t all = 0x3FFF, peripheral = 0x3000;
        if (tokens.size() < 2 || tokens.size() > 4) return false;
        uint64_t values[3]{};
        for (size_t n = 1; n < tokens.size(); ++n) {
            const auto value = hexadecimal_up_to(tokens[n], all);
            if (!value) return false;
            values[n - 1] = *value;
        }
        return write_cpu("ext_flag", values[0] | (values[1] & peripheral)) &&
               (values[2] == 0 || write(chip_type::nut_blinky, "flags", 0, values[2]));
    }
    bool read_banks(const Tokens& tokens) {
        constexpr int pages = 16;
        if (tokens.size() != 2 || tokens[1].size() != pages) return false;
        for (int page = 0; page < pages; ++page) {
            // The leftmost digit is page 15, so page 0 is read from index 15.
            const char digit = tokens[1][static_cast<size_t>(pages - 1 - page)];
            if (digit < '1' || digit > '4') return false;
            // A bank that the page does not have becomes the first one, as files can name banks
            // for empty pages.
            const int bank = sim_get_page_info(sim, digit - '1', page) ? digit - '1' : 0;
            if (!write(chip_type::nut_cpu, "active_bank", page, static_cast<uint64_t>(bank)))
                return false;
        }
        return true;
    }
    bool read_breakpoint(const Tokens& tokens) {
        const auto enabled = tokens.size() == 3 ? hexadecimal_up_to(tokens[1], 1) : std::nullopt;
        const auto at = enabled ? hexadecimal_up_to(tokens[2], 0x3FFFF) : std::nullopt;
        return at && qd_breakpoint_lod_import(sim, static_cast<int>(*enabled),
                                              static_cast<unsigned>(*at));
    }
    // The two status lines each replace their own bits and keep the others, so they may come in
    // either order: with s at 1234, an :ST_REG of 56 gives 1256.
    bool read_status(const Tokens& tokens) {
        const auto value = only(tokens, 0xFF);
        return value && write_cpu("s", (cpu("s") & 0x3F00) | *value);
    }
    bool read_upper_status(const Tokens& tokens) {
        const auto value = only(tokens, 0x3F);
        return value && write_cpu("s", (cpu("s") & 0xFF) | *value << 8);
    }
    bool read_sleep(const Tokens& tokens) {
        const auto value = only(tokens, 2);
        // Awake or not goes into the processor now; the difference between 1 and 2 is needed only
        // in finish().
        if (value) sleep_mode = static_cast<int>(*value);
        return value && write_cpu("awake", *value == 0);
    }
    bool read_mode(const Tokens& tokens) {
        const auto value = only(tokens, 1);
        return value && write_cpu("decimal", !*value);
    }
    // A peripheral in control has no counterpart here, so anything but 0 is refused. The battery
    // may be 0 or 1, and neither has an effect.
    bool read_peripheral(const Tokens& tokens) { return only(tokens, 0).has_value(); }
    bool read_battery(const Tokens& tokens) { return only(tokens, 1).has_value(); }

    // Pairs a directive with the method that reads its tokens. A false from the method becomes a
    // refusal that names the line.
    struct Special {
        const char* name;
        bool (Import::*read)(const Tokens&);
    };
    static constexpr Special special[]{
        {":RAM", &Import::read_ram_line},         {":HPIL_REG", &Import::read_loop},
        {":FI_REG", &Import::read_flags},         {":active_bank", &Import::read_banks},
        {":BREAKPT", &Import::read_breakpoint},   {":ST_REG", &Import::read_status},
        {":XST_REG", &Import::read_upper_status}, {":sleep_mode", &Import::read_sleep},
        {":hex_mode", &Import::read_mode},        {":perph_in_control", &Import::read_peripheral},
        {":BATTERY", &Import::read_battery},
    };

    // Faults are looked for on both sides of the restore event: first in what the lines have
    // written, then in what the chips made of it.
    bool finish() {
        if (auto fault = sim_restore_fault(sim, false); !fault.empty())
            return refuse(std::move(fault));
        sim_event(sim, event_restore_done);
        if (auto fault = sim_restore_fault(sim, true); !fault.empty())
            return refuse(std::move(fault));
        // Without a :sleep_mode line, -1 is left and the processor itself tells. The HEPAX page
        // noted in the file wins; only without one is the module configured anew, and then it
        // matters whether the calculator is off.
        const bool off = sleep_mode < 0 ? !cpu("awake") : sleep_mode == 2;
        const bool placed = hepax_page >= 0 ? write(chip_type::nut_hepax, "rom_page", 0,
                                                    static_cast<uint64_t>(hepax_page))
                                            : hepax_reconfigure(sim, off && !nut(sim).display_on);
        if (!placed) return refuse("The HEPAX module of the configuration is missing.");
        sim_rambox_reconfigure(sim);
        return true;
    }

    // Files with a calculator's state have its pointers, and all that they lead to. Those with
    // every register up to the last one there have the next ones, too; others leave out what is 0.
    bool is_whole() const {
        // A configuration of modules alone starts a fresh calculator, whose memory is not made
        // yet.
        if (!has_state && !has_ram) return true;
        constexpr int pointers = 13;
        if (!given.contains(pointers)) return false;
        int missing = 0;
        // Finds the first register that the calculator has and the file does not give. If it
        // follows directly on the last one given, the file was cut off: with everything up to 0FF
        // given and 100 present but not, missing is 100. A file that skips zeros has its first gap
        // earlier, and passes.
        while (given.contains(missing) || (missing < hp41_registers && !sim_read_ram(sim, missing)))
            ++missing;
        const bool ends_early = missing < hp41_registers && missing == *given.rbegin() + 1;
        const auto ram = read_ram(sim);
        return !ends_early && ram && is_whole_memory(*ram);
    }

    // Appends each program to a copy of the memory and commits the copy against what was there
    // before, so a program that does not fit leaves the memory as it was. The first failure ends
    // the whole import.
    bool load_programs() {
        bool ready = has_ram;
        for (const lod_line& line : lines) {
            if (!is(line.tokens[0], "$GET")) continue;
            constexpr int start_up = 100000;  // instructions, in which it makes its memory
            // Runs once at most, before the first program, and only if the file gave no memory: a
            // fresh calculator has no valid one to append to until its system has started.
            for (int n = 0; !ready && n < start_up; ++n) sim_single_inst(sim);
            ready = true;
            const auto path = search.find(line.tokens[1], ".RAW", "RAW/");
            const std::string name = printable(cut_at_character(line.tokens[1], 200));
            if (!path) return refuse("The program file " + name + " is missing.");
            const auto code = read_program_file(*path, error);
            const auto before = read_ram(sim);
            if (!code) return refuse("The program file " + name + " has no program.");
            auto now = before;
            // now is a copy of before, so this one test covers memory that could not be read in
            // both.
            if (!now || !append_programs(*now, *code, error) || !commit_program(sim, *before, *now))
                return refuse("The program " + name + " could not be loaded. " + error);
        }
        return true;
    }

    qdq_app& app;
    const std::vector<lod_line>& lines;
    const bool is_ours;
    // Starts true for the program's own files, so that one which lost its registers does not pass
    // as a list of modules.
    bool has_state;       // of a processor that has run
    std::set<int> given;  // registers
    Search search;
    sim_handle& sim;
    std::string& error;
    static constexpr int no_port = -1;
    std::vector<int> ports;  // of the first modules; 0: any
    bool tolerant = false;   // registers without a place are left out
    bool has_ram = false;
    int hepax_page = -1, sleep_mode = -1;
};

}  // namespace

// Looks only at the lines and takes the first system named, so no calculator is needed. Whether
// there is a second one is left to the import.
std::string qd_hp41_lod_model(const std::string& path, std::string& error) {
    std::string text;
    const auto lines = read_lines(path, text, error);
    if (!lines) return "";
    for (const lod_line& line : *lines)
        if (const auto system = system_of(line)) return *system;
    error = "The configuration names no HP-41.";
    return "";
}

bool qd_hp41_import_lod(qdq_app& app, const std::string& path, std::string& error) {
    qd_state_notice_set("");
    error.clear();
    if (app.machine.sim->platform != platform_coconut) {
        error = "This is not an HP-41.";
        return false;
    }
    std::string text;
    const auto lines = read_lines(path, text, error);
    if (!lines) return false;
    int dropped = 0;
    // Works on the fresh simulator alone. The count is assigned and not added, and it leaves
    // through the capture because the Import object ends here.
    const auto fill = [&](sim_handle& fresh, std::string& reason) {
        Import import(app, *lines, text.starts_with(lod_beginning), path, fresh, reason);
        const bool done = import.run();
        dropped = import.dropped;
        return done;
    };
    if (!qd_reconfigure(app, fill, error)) return false;
    // Set only after success, since the notice speaks of a calculator that has been replaced.
    if (dropped)
        qd_state_notice_set(format_text(
            "V41 gives module memory the next free addresses; a real HP-41 gives each port its own "
            "(82106A guide 82106-90006, 82180A manual p. 20), and no placement of these modules "
            "keeps them. %d nonzero register%s at addresses this configuration does not have %s "
            "not restored.",
            dropped, dropped == 1 ? "" : "s", dropped == 1 ? "was" : "were"));
    ++app.input.touched;
    return true;
}
