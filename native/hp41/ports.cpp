/*
 * Condenses module files into summaries, fills a table of four ports with them and judges whether
 * a table or a change to it is allowed. qd_port_accepts puts the candidate into a copy of the
 * table and hands that to qd_ports_valid, which checks port by port and then the memory modules as
 * a group. The first objection ends the check and is left in `error` as a sentence for the user.
 */
#include "hp41/ports.h"

#include <algorithm>

#include "base/file_cache.h"
#include "base/files.h"
#include "base/text.h"
#include "engine/hp41_ram.h"
#include "engine/memory.h"
#include "engine/module_file.h"
#include "engine/modules.h"
#include "engine/tables.h"
#include "hp41/standard_modules.h"

namespace {

constexpr int port_count = 4;

// Works whether char is signed or not: a byte above 0x7E is either too large or negative, and
// becomes '?' both ways. A character of several bytes gives several marks.
std::string ascii(std::string text) {
    for (char& c : text)
        if (c < 0x20 || c > 0x7E) c = '?';
    return text;
}

// Loads the summary for the cache in qd_port_module_read; the text of a read error is dropped, and
// the caller just gets none.
std::optional<qd_port_module> summary_of(const std::string& path) {
    std::string error;
    const auto file = read_module_file(path, error);
    if (!file) return std::nullopt;
    qd_port_module module;
    module.present = true;
    module.part = ascii(file->header.part_number);
    module.title = ascii(file->header.title);
    module.hardware = file->header.hardware;
    module.mem_modules = file->header.mem_modules;
    module.xmem_modules = file->header.xmem_modules;
    module.page_count = file->header.num_pages;
    module.file_name = file_name_of(path);
    for (const mod1_page& page : file->pages) {
        // Pages 8 to 15 belong to the ports, two to each: 8 and 9 are port 1, 13 is (13 - 8) / 2 +
        // 1 = 3. Other pages tie the module to no port, so fixed_port stays 0 if there are no
        // others.
        if (page.page < 8 || page.page > 15) continue;
        const int port = module.last_port = (page.page - 8) / 2 + 1;
        // A module that is larger than its port begins there. A RAMBOX is free to begin before it.
        if (!module.fixed_port || port < module.fixed_port || module.hardware == hardware_rambox)
            module.fixed_port = port;
    }
    return module;
}

// The devices that exclude each other, by part number or hardware.
struct device {
    const char* part;
    int hardware;
    const char* name;
};
constexpr device devices[] = {
    {"82143A", hardware_printer, "HP 82143A Printer"},
    {"82160A", hardware_hpil, "HP 82160A HP-IL Module"},
    {"82242A", hardware_infrared, "HP 82242A Infrared Printer Module"},
};

// Returns a row of `devices`, so two modules are the same kind of device exactly when the pointers
// are equal. Either the part number or the hardware is enough.
const device* device_of(const qd_port_module& module) {
    if (!module.present) return nullptr;
    const auto found = std::ranges::find_if(devices, [&](const device& d) {
        return module.part == d.part || module.hardware == d.hardware;
    });
    return found == std::end(devices) ? nullptr : found;
}

// Ports count from 1 and the table from 0; the port must already be known to be 1 to 4.
const qd_port_module& in_port(const qd_port_table& table, int port) {
    return table[static_cast<size_t>(port - 1)];
}

// Memory modules may be there several times.
bool is_memory_module(const qd_port_module& module) {
    // These are exempt from the rule that a module may be plugged in only once; memory_rules
    // limits them instead.
    return module.part == "82106A" || module.part == "82170A" || module.part == "82181A";
}

std::string already_plugged(const qd_port_module& module, int port) {
    return format_text("%s is already in port %d; a module can be plugged in only once.",
                       qd_port_module_label(module).c_str(), port);
}

// What speaks against one module in its port, whatever else is plugged in but a RAMBOX.
std::string misplaced(hp41_model model, const qd_port_module& module, int port, bool above_rambox) {
    // An empty text means no objection. The tests run from those for any model to those for the
    // HP-41CX alone, with an early return between the groups, so a new rule must stand in the
    // right group.
    const bool reader = module.part == "82104A";
    if (reader && port != 4) return "The 82104A Card Reader fits only in port 4.";
    // A module with pages 10 to 13 has fixed_port 2 and last_port 3: it fits port 2, and port 3 as
    // well when a RAMBOX is in the table.
    const bool fits = module.fixed_port == port || (above_rambox && module.last_port == port);
    if (module.fixed_port && !fits)
        return format_text("%s has fixed addresses: it fits only in port %d.",
                           qd_port_module_label(module).c_str(), module.fixed_port);
    if (model != hp41_cv && model != hp41_cx) return {};
    if (module.part == "82106A" || module.part == "82170A")
        return format_text(
            "The %s has full memory built in: it takes no 82106A or 82170A memory "
            "module.",
            model == hp41_cv ? "HP-41CV" : "HP-41CX");
    if (model != hp41_cx) return {};
    if (module.part == "82180A")
        return "The HP-41CX has the Extended Functions built in: it takes no 82180A.";
    if (module.part == "82182A")
        return "The HP-41CX has the Time module built in: it takes no 82182A.";
    return {};
}

// What speaks against the memory modules together.
std::string memory_rules(hp41_model model, const qd_port_table& table) {
    // On the HP-41CV and CX, misplaced() has refused main memory modules before this, so only
    // extended memory is left to count there.
    const bool counts_main = model != hp41_cv && model != hp41_cx;
    int quads = 0, singles = 0, extended = 0;
    unsigned single_ports = 0, columns = 0;
    for (int port = 1; port <= port_count; ++port) {
        const std::string& part = in_port(table, port).part;
        if (counts_main && part == "82170A") ++quads;
        if (counts_main && part == "82106A") {
            ++singles;
            single_ports |= 1u << (port - 1);
        }
        if (part == "82181A") {
            ++extended;
            // Odd ports set bit 1 and even ports bit 0, so 3 means one of each. Ports 1 and 4 give
            // 3; ports 1 and 3 give 2 and are refused.
            columns |= 1u << port % 2;
        }
    }
    if (quads > 1) return "Only one 82170A Quad Memory Module can be plugged in.";
    if (quads && singles)
        return "82106A Memory Modules cannot be used with the 82170A Quad Memory Module.";
    if (extended > 2) return "At most two 82181A Extended Memory Modules can be plugged in.";
    if (extended == 2 && columns != 3)
        return "Two 82181A Extended Memory Modules must not be one above the other: use ports 1 "
               "and 2, 3 and 4, 1 and 4, or 2 and 3 (82181A instructions 82181-90001 pp. 1, 15; "
               "82180A manual pp. 8, 20).";
    // Modules without a gap fill the lowest bits: two in ports 1 and 2 give 3, which is (1 << 2) -
    // 1, while ports 1 and 3 give 5. With none, both sides are 0.
    if (single_ports != (1u << singles) - 1)
        return "82106A Memory Modules go in port 1, then 2, 3 and 4, with no gap; remove them from "
               "the highest port first (82106A guide 82106-90006; HP-41C/41CV Operating Manual p. "
               "20).";
    return {};
}

}  // namespace

// The match is exact, capitals included. For an unknown model the rules above are those of the
// HP-41C.
hp41_model qd_hp41_model_of(std::string_view name) {
    if (name == "41c") return hp41_c;
    if (name == "41cv") return hp41_cv;
    if (name == "41cx") return hp41_cx;
    return hp41_unknown;
}

// The cache is static, so all callers share it for as long as the program runs.
std::optional<qd_port_module> qd_port_module_read(const std::string& path) {
    static FileCache<qd_port_module> known(summary_of);
    return known.get(path);
}

std::optional<qd_port_table> qd_ports_current(sim_handle& sim) {
    if (sim.platform != platform_coconut) return std::nullopt;
    qd_port_table table;
    for (int port = 1; port <= port_count; ++port) {
        const plugin_module* module = plugin_module_get_by_port(sim, port);
        if (!module) continue;
        qd_port_module& entry = table[static_cast<size_t>(port - 1)];
        // The summary comes from the file on disk. Without it the entry has no part number and no
        // fixed port, so rules that rest on those pass it by; its hardware still counts for
        // conflicts between peripherals.
        if (const auto summary = qd_port_module_read(module->path)) {
            entry = *summary;
            continue;
        }
        entry.present = true;  // its file is gone
        entry.title = ascii(module->name);
        entry.hardware = module->header.hardware;
    }
    return table;
}

// Prefers the label from the standard table. Otherwise the part number goes before the title,
// unless the title already contains it.
std::string qd_port_module_label(const qd_port_module& module) {
    if (!module.present) return "Empty";
    if (const auto* standard = qd_standard_module_of(module)) return standard->label;
    if (!module.part.empty() && module.title.find(module.part) == std::string::npos)
        return module.part + ' ' + module.title;
    return module.title.empty() ? "Unnamed module" : module.title;
}

// Equal part numbers settle it, whatever the titles; titles count only when neither module has a
// part number. An empty port is the same as nothing, not even another empty port.
bool qd_same_module(const qd_port_module& a, const qd_port_module& b) {
    if (!a.present || !b.present || a.part != b.part) return false;
    return !a.part.empty() || a.title == b.title;
}

// Two of the same device are no conflict here; the check for duplicates deals with them. `error`
// is written only when a port is returned, so it may still hold an older text after 0.
int qd_ports_peripheral_conflict(const qd_port_table& table, const qd_port_module& candidate,
                                 int target_port, std::string& error) {
    const device* wanted = device_of(candidate);
    if (!wanted) return 0;
    for (int port = 1; port <= port_count; ++port) {
        const device* there = port == target_port ? nullptr : device_of(in_port(table, port));
        if (!there || there == wanted) continue;
        error =
            format_text("The %s and %s cannot be installed together.", wanted->name, there->name);
        return port;
    }
    return 0;
}

bool qd_ports_valid(hp41_model model, const qd_port_table& table, std::string& error) {
    // One RAMBOX anywhere loosens the fixed ports for the whole table, so this must be known
    // before the first port is judged.
    const bool rambox = std::ranges::any_of(
        table, [](const qd_port_module& module) { return module.hardware == hardware_rambox; });
    for (int port = 1; port <= port_count; ++port) {
        const qd_port_module& module = in_port(table, port);
        if (!module.present) continue;
        if (qd_ports_peripheral_conflict(table, module, port, error)) return false;
        error = misplaced(model, module, port, rambox);
        // Looking only at earlier ports meets each pair once: twins in ports 2 and 4 are reported
        // at port 4. The test of `error` keeps an objection from misplaced() from being
        // overwritten.
        for (int earlier = 1; earlier < port && error.empty(); ++earlier)
            if (!is_memory_module(module) && qd_same_module(in_port(table, earlier), module))
                error = already_plugged(module, earlier);
        if (!error.empty()) return false;
    }
    // On success this also empties `error`, whatever the caller had in it.
    error = memory_rules(model, table);
    return error.empty();
}

bool qd_port_accepts(hp41_model model, const qd_port_table& table, int port,
                     const qd_port_module& candidate, std::string& error) {
    if (port < 1 || port > port_count || !candidate.present) {
        error = "Choose a module and a port from 1 to 4.";
        return false;
    }
    if (qd_ports_peripheral_conflict(table, candidate, port, error)) return false;
    // qd_ports_valid would find a duplicate too, but could name the wrong port: for a candidate
    // going into port 1 with its twin in port 3, it would say port 1. Here the message names port
    // 3, where the module really is.
    for (int other = 1; other <= port_count; ++other) {
        if (other == port || is_memory_module(candidate)) continue;
        if (!qd_same_module(in_port(table, other), candidate)) continue;
        error = already_plugged(candidate, other);
        return false;
    }
    // The candidate replaces what was in the port, and the whole result must be valid. On an
    // HP-41C with 82106A modules in ports 1 and 2, another module cannot take port 1, as that
    // would leave a gap below port 2.
    qd_port_table wanted = table;
    wanted[static_cast<size_t>(port - 1)] = candidate;
    return qd_ports_valid(model, wanted, error);
}

// Also none when the file cannot be read, so that case has to be noticed elsewhere. The first page
// that is taken gives the reason.
std::optional<std::string> qd_port_module_fixed_page_in_use(sim_handle& sim,
                                                            const std::string& path) {
    std::string error;
    const auto file = read_module_file(path, error);
    const auto summary = qd_port_module_read(path);
    if (!file || !summary) return std::nullopt;
    for (const mod1_page& page : file->pages) {
        // Only ROM pages below 8 matter, as those from 8 up lie in the ports.
        if (page.ram || page.page >= 8) continue;
        const int target = sim_fixed_page_target(sim, file->header.title, page.page);
        // The file counts banks from 1, the simulator from 0.
        const auto taken = sim_get_page_info(sim, page.bank - 1, target);
        if (!taken) continue;
        // 0 stands for a page that no module owns, which leads to the wording about the
        // calculator's own ROM.
        const int port = taken->module ? taken->module->port : 0;
        return format_text("%s needs page %02X inside the calculator, ",
                           qd_port_module_label(*summary).c_str(), static_cast<unsigned>(target)) +
               (port >= 1 && port <= port_count
                    ? format_text("which the module in port %d uses. Nothing changed.", port)
                    : "and this calculator's own ROM uses it. Nothing changed.");
    }
    return std::nullopt;
}
