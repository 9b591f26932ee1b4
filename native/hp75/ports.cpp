/*
 * Puts ROM modules, the RAM module and the Expansion Pod into the HP-75 and takes them out. Each
 * change makes its checks before it touches the machine. The port files hold the names of the
 * modules and m.memory.modules what is mapped; plug brings the second up to date, and
 * hp75_restore_ports fills it from the names in a saved state. A Diagnostic ROM is special: when
 * it goes in, RAM, I/O registers and clock are saved, and they are put back when it is taken out,
 * which is allowed while the machine is on.
 */
#include "hp75/ports.h"

#include <algorithm>

#include "base/text.h"
#include "hp75/memory.h"
#include "hp75/pod.h"
#include "hp75/power.h"
#include "hp75/processor.h"
#include "hp75/roms.h"

namespace {

constexpr const char* pod_rom = "EXPPOD.BIN";
constexpr size_t pod_rom_size = 16384, diagnostic_size = 8192;
constexpr int pod_port = 3;
constexpr const char* must_be_off = "Turn the HP-75 off before changing its modules.";

using image = std::vector<uint8_t>;

void set_port_file(hp75_machine& m, int port, std::string_view file) {
    auto& text = m.port_files[static_cast<size_t>(port - 1)];
    // The whole text is cleared and its last byte held back, so it ends in a zero however long the
    // name is.
    text.fill(0);
    std::ranges::copy(file.substr(0, text.size() - 1), text.begin());
}

std::string refuse_second(const hp75_machine& m, int port, const std::string& file) {
    for (int other = 1; other <= 3; ++other) {
        const std::string_view there = hp75_port_file(m, other);
        // Two Diagnostic ROMs count as the same module even if their files have different names.
        const bool both_diagnostic = hp75_is_diagnostic_rom(file) && hp75_is_diagnostic_rom(there);
        if (other != port && !file.empty() && (there == file || both_diagnostic))
            return format_text("That module is already in port %d.", other);
    }
    return {};
}

// Banks are numbered by port.
std::string plug(hp75_machine& m, int port, std::string_view name, const image& rom) {
    auto& modules = m.memory.modules;
    // Whatever was in the port leaves first, so an empty name just takes the module out.
    std::erase_if(modules, [=](const hp75_module& module) { return module.port == port; });
    std::string error;
    if (!name.empty()) error = hp75_add_module(m, port, name, rom);
    std::ranges::stable_sort(modules, {}, &hp75_module::port);
    hp75_map_modules(m);
    return error;
}

void enter_diagnostic(hp75_machine& m) {
    hp75_diagnostic_save& kept = m.diagnostic;
    kept.valid = true;
    kept.ram = m.memory.ram;
    std::ranges::copy(m.memory.io(), kept.io.begin());
    // A count is kept as the 32 bits above its low byte, and the low byte: 0x123456789A becomes
    // 0x12345678 and 0x9A. leave_diagnostic joins them again.
    const auto split = [](uint64_t time) {
        return std::pair(static_cast<uint32_t>(time >> 8), static_cast<uint32_t>(time & 0xFF));
    };
    const auto [timer, timer_low] = split(m.clock.timer);
    const auto [comparator, comparator_low] = split(m.clock.comparator);
    kept.timer = {timer, timer_low, comparator, comparator_low};
}

// The machine comes back as it was when the ROM went in.
void leave_diagnostic(hp75_machine& m) {
    const hp75_diagnostic_save& kept = m.diagnostic;
    if (kept.valid) {
        m.memory.ram = kept.ram;
        // The registers must be back before hp75_wake, which takes the comparator's status from
        // them.
        std::ranges::copy(kept.io, m.memory.io().begin());
        m.clock.timer = uint64_t{kept.timer[0]} << 8 | (kept.timer[1] & 0xFF);
        m.clock.comparator = uint64_t{kept.timer[2]} << 8 | (kept.timer[3] & 0xFF);
        m.clock.wrong = true;  // by the time that the tests took
        hp75_wake(m);
    } else {
        hp75_start(m);
    }
    m.diagnostic.valid = false;
    m.keyboard = {};
    m.wake_now = true;
}

}  // namespace

std::string hp75_refuse_module(const std::optional<std::vector<uint8_t>>& rom,
                               std::string_view file) {
    // The callers rely on this: when no reason comes back, they take the content out of the
    // optional without another test.
    if (!rom) return "The module file cannot be read.";
    const size_t size = rom->size();
    if (hp75_is_diagnostic_rom(file) && size != diagnostic_size)
        return "The HP-75 Diagnostic ROM must be 8 KB.";
    if (size % hp75_bank_size || size > 4 * hp75_bank_size)
        return format_text("An HP-75 ROM module is 8, 16, 24 or 32 KB; this file is %zu bytes.",
                           size);
    return {};
}

// A name leads nowhere but into these folders.
std::optional<std::vector<uint8_t>> hp75_find_module(const hp75_machine& m, std::string_view file) {
    if (file.find('/') != std::string_view::npos) return std::nullopt;
    // The ROM folder comes first, so a file there hides one of the same name in the folders of
    // modules. Its path is joined without a slash and must end in one already.
    if (auto rom = hp75_read_rom(m.rom_folder + std::string(file))) return rom;
    for (const std::string& folder : m.module_folders)
        if (auto rom = hp75_read_rom(folder + "/" + std::string(file))) return rom;
    return std::nullopt;
}

std::string_view hp75_port_file(const hp75_machine& m, int port) {
    if (port < 1 || port > 3) return {};
    const auto& text = m.port_files[static_cast<size_t>(port - 1)];
    // The view points into the machine's own text, so its content changes with the port; copy it
    // to keep the old name.
    return {text.begin(), std::ranges::find(text, '\0')};
}

std::string hp75_change_port(hp75_machine& m, int port, const std::string& file) {
    if (!m.memory.rom_loaded || port < 1 || port > 3)
        return format_text("There is no HP-75 port %d.", port);
    const std::string old(hp75_port_file(m, port));
    const bool diagnostic = hp75_is_diagnostic_rom(file);
    // The name alone is not enough: the ROM must also be in effect. This is settled before the
    // name in the port is replaced below.
    const bool had_diagnostic = m.memory.diagnostic && hp75_is_diagnostic_rom(old);
    if (had_diagnostic && file == old) return {};
    if (!had_diagnostic && !m.deep_sleep) return must_be_off;
    if (port == pod_port && m.pod.kb)
        return format_text("The Expansion Pod is in port %d. Take the Pod away first.", port);
    // A name as long as the field would leave no room for the zero at its end, and set_port_file
    // would cut it.
    if (file.size() >= m.port_files[0].size()) return "The module's path is too long.";
    image rom;
    if (!file.empty()) {
        auto read = hp75_find_module(m, file);
        if (auto error = hp75_refuse_module(read, file); !error.empty()) return error;
        rom = std::move(*read);
    }
    if (auto error = refuse_second(m, port, file); !error.empty()) return error;

    set_port_file(m, port, file);
    plug(m, port, file, rom);
    if (had_diagnostic && !diagnostic) {
        leave_diagnostic(m);
    } else if (had_diagnostic) {
        // One Diagnostic ROM takes the place of another. The state saved when the first went in is
        // kept: saving again would put the RAM of the tests in place of the user's.
        m.keyboard.queue.clear();
        m.deep_sleep = true;
    } else if (diagnostic) {
        enter_diagnostic(m);
    }
    return {};
}

std::string hp75_change_ram_module(hp75_machine& m, bool present) {
    if (!m.memory.rom_loaded) return "The HP-75 has no ROMs.";
    if (!m.deep_sleep) return must_be_off;
    if (present == m.memory.ram_module) return {};
    hp75_set_ram_module(m, present);
    if (!present) hp75_start(m);  // what is left of its files leads into the module
    return {};
}

std::string hp75_change_pod(hp75_machine& m, int kb) {
    if (!m.memory.rom_loaded) return "The HP-75 has no ROMs.";
    if (kb != 0 && kb != 32 && kb != 64) return "The Expansion Pod has 32 or 64 KB of memory.";
    if (!m.deep_sleep) return must_be_off;
    if (kb == m.pod.kb) return {};
    image rom;
    if (kb) {
        // The Pod's own ROM is not entered as a port file, so a Pod that only changes its size
        // passes this test.
        if (!hp75_port_file(m, pod_port).empty())
            return format_text(
                "The Expansion Pod goes in port %d: take the module "
                "out of port %d first.",
                pod_port, pod_port);
        auto read = hp75_read_rom(m.rom_folder + pod_rom);
        if (!read)
            return format_text("The Expansion Pod's ROM (%s) is not in the ROM folder.", pod_rom);
        if (read->size() != pod_rom_size)
            return format_text("The Expansion Pod's ROM (%s) must be 16 KB.", pod_rom);
        rom = std::move(*read);
    }
    hp75_set_pod(m, kb);
    plug(m, pod_port, kb ? pod_rom : "", rom);
    return {};
}

std::string hp75_restore_ports(hp75_machine& m) {
    // set_port_file leaves a zero here too, so a name from a saved state keeps to the same limit.
    for (auto& text : m.port_files) text.back() = 0;
    if (m.pod.kb) set_port_file(m, pod_port, "");
    for (int port = 1; port <= 3; ++port) {
        const std::string file(port == pod_port && m.pod.kb ? pod_rom : hp75_port_file(m, port));
        image rom;
        if (!file.empty()) {
            auto read = hp75_find_module(m, file);
            if (!hp75_refuse_module(read, file).empty())
                return format_text(
                    "The saved state needs the HP-75 module \"%s\", which is not in "
                    "the folders of modules.",
                    printable(file).c_str());
            rom = std::move(*read);
        }
        // A failure returns at once, with the lower ports already plugged.
        if (auto error = plug(m, port, file, rom); !error.empty())
            return format_text("Port %d: %s", port, error.c_str());
    }
    hp75_map_ram(m);
    // The slot comes last, when the modules that it may select are in place.
    hp75_select_slot(m, m.memory.rom_slot);
    return {};
}
