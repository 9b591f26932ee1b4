/*
 * Answers what is in the HP-75's ports and carries out the user's changes to them. The questions
 * go through machine_of, which gives null for a calculator that is no HP-75, and then answer no,
 * nothing or "Empty". A change checks for the machine first; with_power_off then turns it off,
 * runs the matching function of ports.h and turns it on again. A module given by its path is
 * copied before that, so that the port gets a plain name.
 */
#include "hp75/modules.h"

#include <algorithm>
#include <filesystem>

#include "base/atomic_file.h"
#include "base/files.h"
#include "core/app.h"
#include "core/module_files.h"
#include "core/settings.h"
#include "hp75/capricorn.h"
#include "hp75/memory.h"
#include "hp75/operate.h"
#include "hp75/ports.h"
#include "hp75/roms.h"

namespace {

namespace fs = std::filesystem;

const hp75_machine* machine_of(const qdq_app& app) { return capricorn_machine(*app.machine.sim); }

bool has_rom(const qdq_app& app, const char* file) {
    const hp75_machine* m = machine_of(app);
    return m && m->memory.rom_loaded && file_exists(m->rom_folder + file);
}

// A module is known by the name of its file alone. One from elsewhere is copied to the user's,
// under a name that leads to no other. None with the reason.
std::optional<std::string> keep_module(const hp75_machine& m, const fs::path& file,
                                       std::string& error) {
    const auto rom = hp75_read_rom(file);
    error = hp75_refuse_module(rom, file.native());
    if (!error.empty()) return std::nullopt;
    const fs::path folder = settings().user_modules;
    std::string name = file.filename();
    std::error_code failed;
    // The same content under a name is used as it is, a free name is taken, and anything else
    // leads to the next number. If MATH.BIN is found with other bytes, numbered_name is asked with
    // 2, then with 3. A file that exists in the folder but cannot be read also counts as taken.
    for (int n = 2;; ++n) {
        const auto there = hp75_find_module(m, name);
        if (there == rom) return name;
        if (!there && !fs::exists(folder / name, failed)) break;
        name = numbered_name(file.filename(), n);
    }
    fs::create_directories(folder, failed);
    // An empty folder would put the file into the current directory. A failure to make the folder
    // shows here, as the write then fails.
    if (folder.empty() ||
        !qd_write_file_atomic(folder / name, std::string(rom->begin(), rom->end()))) {
        error =
            "The module file cannot be copied to " + folder.string() + ". Check the free space.";
        return std::nullopt;
    }
    return name;
}

// The caller must have checked that there is an HP-75, as the pointer is used untested. If the
// machine does not turn off, the change is not tried. A refused change still turns the machine on
// before its reason is returned.
template <class Change>
std::string with_power_off(qdq_app& app, bool turn_off, Change change) {
    if (!machine_of(app)->memory.rom_loaded) return "The HP-75 has no ROMs.";
    if (turn_off)
        if (auto why = hp75_turn_off(app); !why.empty()) return why;
    const std::string why = change(*capricorn_machine(*app.machine.sim));
    hp75_turn_on(app);
    app.view.shown.repaint = true;
    ++app.input.touched;
    return why;
}

}  // namespace

bool qd_hp75_module_available(const qdq_app& app, size_t known) {
    return known < hp75_known_modules.size() && has_rom(app, hp75_known_modules[known].file);
}
bool qd_hp75_pod_available(const qdq_app& app) { return has_rom(app, "EXPPOD.BIN"); }

bool qd_hp75_ram_module(const qdq_app& app) {
    const hp75_machine* m = machine_of(app);
    return m && m->memory.ram_module;
}
int qd_hp75_pod(const qdq_app& app) {
    const hp75_machine* m = machine_of(app);
    return m ? m->pod.kb : 0;
}

std::string qd_hp75_port_label(const qdq_app& app, int port) {
    const hp75_machine* m = machine_of(app);
    // The Pod is asked for first: its ROM is not entered among the port files, so the port would
    // read as empty.
    if (m && port == 3 && m->pod.kb) return "Expansion Pod";
    const std::string file(m ? hp75_port_file(*m, port) : std::string_view());
    if (file.empty()) return "Empty";
    const auto known = std::ranges::find_if(
        hp75_known_modules, [&](const hp75_known_module& module) { return file == module.file; });
    return known == hp75_known_modules.end() ? file : known->name;
}

bool qd_hp75_has_diagnostic(const qdq_app& app, int port) {
    const hp75_machine* m = machine_of(app);
    return m && m->memory.diagnostic && hp75_is_diagnostic_rom(hp75_port_file(*m, port));
}

std::string qd_hp75_port_change(qdq_app& app, int port, const std::string& file) {
    hp75_machine* m = capricorn_machine(*app.machine.sim);
    if (!m) return "This calculator has no HP-75 ports.";
    std::string name = file;
    // A slash marks a path. A plain name, or the empty one that takes the module out, goes on as
    // it is.
    if (file.find('/') != std::string::npos) {
        std::string why;
        m->module_folders = module_folders(app);
        const auto kept = keep_module(*m, file, why);
        if (!kept) return why;
        name = *kept;
    }
    // With the Diagnostic ROM running from this port the machine is left on, since hp75_turn_off
    // refuses as long as that ROM is in.
    const bool diagnostic = qd_hp75_has_diagnostic(app, port);
    return with_power_off(app, !diagnostic, [&](hp75_machine& m) {
        m.module_folders = module_folders(app);  // the user's may be new
        return hp75_change_port(m, port, name);
    });
}

std::string qd_hp75_ram_change(qdq_app& app, bool present) {
    if (!machine_of(app)) return "This calculator has no HP-75 memory slot.";
    return with_power_off(app, true,
                          [&](hp75_machine& m) { return hp75_change_ram_module(m, present); });
}

std::string qd_hp75_pod_change(qdq_app& app, int kb) {
    if (!machine_of(app)) return "This calculator takes no HP-75 Expansion Pod.";
    return with_power_off(app, true, [&](hp75_machine& m) { return hp75_change_pod(m, kb); });
}
