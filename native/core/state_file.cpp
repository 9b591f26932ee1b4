/*
 * Writes a calculator's state as text and brings it back from a file. A restore first reads the
 * file, chooses a definition, finds the modules and lets the other rooms check their sections.
 * Then qd_reconfigure gets a function that fills a fresh machine from the snapshot. Only when that
 * has succeeded are the clock and the steps of the sections applied to the app. The outcome is
 * left as a notice in the settings, where the next one replaces it.
 */
#include "core/state_file.h"

#include <algorithm>
#include <iterator>

#include "base/atomic_file.h"
#include "base/files.h"
#include "base/text.h"
#include "core/app.h"
#include "core/firmware.h"
#include "core/module_files.h"
#include "core/rebuild.h"
#include "core/settings.h"
#include "core/sockets.h"
#include "engine/calcdef.h"
#include "hp41/ports.h"

namespace {

// 67,108,864 bytes, the limit given to read_whole.
constexpr size_t largest_state = 64u << 20;

const std::string& model_of(const sim_handle& sim) {
    return calcdef_get_model_name(*sim.definition);
}

// The folder of the skin, if that is how the catalog calls the calculator.
std::string name_of_skin(const std::string& path) {
    for (const auto& entry : settings().catalog)
        if (entry.skin == path) return entry.folder;
    return {};
}

// The definition with the firmware that the state was saved with. Two folders of one model may have
// different names for it.
std::string definition_of(const qdq_app& app, const SavedState& state, std::string& error) {
    // Tried in turn: the same firmware name, a definition of that name in the current folder, and
    // the current definition if the model agrees and neither name counts as another firmware. An
    // empty result means refused, with the reason in `error`.
    const std::string& current = app.machine.definition_path;
    const std::string name = qd_firmware_current(app);
    const bool same_model = equal_ignoring_case(state.model, model_of(*app.machine.sim));
    // The name alone is enough here, even if the model differs; `fill` compares the models later.
    if (state.firmware == name) return current;
    const auto offered = qd_firmware_names(app);
    if (std::ranges::find(offered, state.firmware) != offered.end())
        return folder_of(current) + state.firmware + ".qcf";
    if (same_model && !qd_firmware_is_another(name) && !qd_firmware_is_another(state.firmware))
        return current;
    error = same_model
                ? format_text("The saved state needs the firmware \"%s\", which is not there.",
                              printable(state.firmware).c_str())
                : format_text("The saved state belongs to another calculator, the \"%s\".",
                              printable(state.model).c_str());
    return {};
}

// Replaces the file name in each saved module by the path that was found, which restore_modules
// then installs from.
bool find_modules(const qdq_app& app, SavedState& state, std::string& error) {
    qd_port_table ports;
    for (auto& module : state.machine.modules) {
        const auto path = find_module_file(app, module.path, module.digest);
        if (!path) {
            error = format_text("The module in port %d, \"%s\", is not among the module files.",
                                module.port, printable(module.path).c_str());
            return false;
        }
        module.path = *path;
        const auto summary = qd_port_module_read(*path);
        if (!summary || module.port < 1 || static_cast<size_t>(module.port) > ports.size())
            continue;  // the engine says why not
        // Each module is compared with those placed before it, and enters the table only
        // afterwards. Port 1 is element 0.
        if (qd_ports_peripheral_conflict(ports, *summary, 0, error)) return false;
        ports[static_cast<size_t>(module.port - 1)] = *summary;
    }
    return true;
}

using Steps = std::vector<std::function<void(qdq_app&)>>;

// A room is asked even if the file has nothing for it; it then gets an empty list. The steps are
// only collected here and run at the end of restore.
bool read_sections(const SavedState& state, Steps& steps, std::string& error) {
    for (const auto& section : sockets().state_sections) {
        std::vector<xml_element> saved;
        std::ranges::copy_if(state.sections, std::back_inserter(saved),
                             [&](const auto& one) { return one.name == section.element; });
        steps.push_back(section.read(saved, error));
        if (!steps.back()) return false;
    }
    return true;
}

// The clock of a calculator goes on while it lies in a drawer, and so does this one. After more
// than ten years it was the computer's clock that was wrong.
void go_on_with_clock(qdq_app& app, int64_t since) {
    // In microseconds, with years of 366 days: 316,224,000,000,000.
    constexpr int64_t ten_years = 10LL * 366 * 86400 * 1'000'000;
    const int64_t now = settings().wall_clock();
    // A time in the future, or one too long ago, gives 0, as does a state without a clock.
    app.clock.host_clock = since > now - ten_years && since < now ? since : 0;
}

// Then it minds no other ROM: whoever changes that of a real calculator keeps its memory, too.
bool sleeps(const Machine& machine) {
    // A platform need not have this function; its machine then counts as not asleep.
    const auto wakes_afresh = machine.sim->ops->wakes_afresh;
    return wakes_afresh && wakes_afresh(*machine.sim);
}

bool restore(qdq_app& app, const std::string& path, std::string& notice, std::string& error) {
    const auto bytes = read_whole(path, largest_state);
    if (!bytes) {
        error = "The saved state cannot be read.";
        return false;
    }
    auto state = read_state(*bytes, error);
    if (!state) return false;
    const std::string definition = definition_of(app, *state, error);
    Steps steps;
    if (definition.empty() || !find_modules(app, *state, error) ||
        !read_sections(*state, steps, error))
        return false;
    const auto fill = [&](sim_handle& fresh, std::string& reason) {
        // Needed because definition_of can settle on a definition by its firmware name alone.
        if (!equal_ignoring_case(model_of(fresh), state->model)) {
            reason = format_text("The saved state belongs to another calculator, the \"%s\".",
                                 printable(state->model).c_str());
            return false;
        }
        restore_switches(fresh, state->machine.switches);
        return restore_modules(fresh, state->machine, reason) &&
               restore_contents(fresh, state->machine, reason);
    };
    // Up to here only `state` and `steps` have changed, so each earlier return leaves the
    // calculator as it was.
    if (!qd_reconfigure(app, definition, fill, error)) return false;
    go_on_with_clock(app, state->clock);
    for (const auto& step : steps) step(app);
    const std::string& rom = app.machine.rom;
    // Both ROM names must be known: a state without one never counts as different. The flag is set
    // even for a sleeping machine, which merely gets no notice.
    settings().state_of_another_rom = !rom.empty() && !state->rom.empty() && state->rom != rom;
    if (settings().state_of_another_rom && !sleeps(app.machine))
        notice = "The calculator has another ROM than when its state was saved.";
    return true;
}

}  // namespace

bool qd_save_ready(const qdq_app& app) {
    // Keys that still wait to be pressed count like those held down.
    const bool keys = !app.machine.keys_down.empty() || !app.input.waiting.empty();
    return !keys &&
           std::ranges::none_of(sockets().busy, [&](const auto busy) { return busy(app); });
}

bool qd_unused(const qdq_app& app) { return !app.input.touched && !app.machine.restarts; }

std::string state_text(const qdq_app& app, sim_handle& sim) {
    // The two events enclose the snapshot, so that the chips can prepare for it and go on
    // afterwards.
    sim_event(sim, event_save_start);
    SavedState state{
        model_of(sim), qd_firmware_current(app), name_of_skin(app.skin.path), snapshot_of(sim), {}};
    sim_event(sim, event_save_done);
    state.rom = app.machine.rom;
    // Without a clock chip the time stays 0, which a restore does not carry on from.
    if (sim_find_clock(sim)) state.clock = app.clock.host_clock;
    for (const auto& section : sockets().state_sections)
        for (auto& saved : section.save(app, sim)) state.sections.push_back(std::move(saved));
    return write_xml(write_state(state));
}

bool qd_state_save(qdq_app& app, const std::string& path, bool own) {
    if (path.empty()) return false;
    // Comes before the text is made, so that no held key gets into the state.
    qd_release(app);
    return qd_write_file_atomic(path, state_text(app, *app.machine.sim), own);
}

bool qd_state_restore(qdq_app& app, const std::string& path) {
    std::string notice, error;
    const bool ok = restore(app, path, notice, error);
    // Also set on success, when an empty notice clears the one before.
    qd_state_notice_set(ok ? notice : error);
    return ok;
}

void qd_state_notice_set(std::string text) { settings().state_notice = std::move(text); }
const std::string& qd_state_notice() { return settings().state_notice; }
bool qd_state_of_another_rom() { return settings().state_of_another_rom; }

std::optional<std::string> qd_state_model(const std::string& path) {
    std::string error;
    const auto bytes = read_whole(path, largest_state);
    if (!bytes) error = "The saved state cannot be read.";
    const auto state = bytes ? read_state(*bytes, error) : std::nullopt;
    qd_state_notice_set(error);
    if (!state) return std::nullopt;
    // The saved folder name counts only if the catalog has it with the same model; otherwise the
    // model name itself is returned.
    for (const auto& entry : settings().catalog)
        if (entry.folder == state->skin && equal_ignoring_case(entry.name, state->model))
            return state->skin;
    return state->model;
}
