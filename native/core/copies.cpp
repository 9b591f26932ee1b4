/*
 * Makes further calculators from a skin file or from an open calculator. Each way in fills a skin
 * first; start then opens a machine from the definition path, silences it and sets its switches by
 * the skin. The twin and the preflight begin as such a plain copy and add what a snapshot of the
 * original holds. Null means failure, and a half-made copy is freed with its unique_ptr.
 */
#include "core/copies.h"

#include "core/calculator.h"
#include "core/snapshot.h"

namespace {

std::unique_ptr<qdq_app> start(std::unique_ptr<qdq_app> copy, const std::string& definition_path,
                               std::string& error) {
    if (!machine_open(copy->machine, definition_path, error)) return nullptr;
    sim_handle& sim = *copy->machine.sim;
    sim.silent = true;
    machine_set_switches(sim, copy->skin.kml);
    return copy;
}

}  // namespace

std::unique_ptr<qdq_app> qd_open_for_keyboard(const std::string& skin_path, std::string& error) {
    auto copy = std::make_unique<qdq_app>();
    std::string definition;
    if (!read_skin(copy->skin, skin_path, definition, error)) return nullptr;
    return start(std::move(copy), definition, error);
}

std::unique_ptr<qdq_app> qd_open_copy(const qdq_app& app, std::string& error) {
    auto copy = std::make_unique<qdq_app>();
    copy->skin = app.skin;
    return start(std::move(copy), app.machine.definition_path, error);
}

std::unique_ptr<qdq_app> qd_open_twin(const qdq_app& app, std::string& error) {
    const MachineSnapshot contents = snapshot_of(*app.machine.sim);
    auto copy = qd_open_copy(app, error);
    if (!copy) return nullptr;
    sim_handle& sim = *copy->machine.sim;
    // Replaces the first positions that start has set; modules come next, then contents.
    restore_switches(sim, contents.switches);
    if (!restore_modules(sim, contents, error) || !restore_contents(sim, contents, error))
        return nullptr;
    return copy;
}

std::unique_ptr<qdq_app> qd_open_hp41_preflight(const qdq_app& app, std::string& error) {
    auto copy = qd_open_copy(app, error);
    if (!copy || !restore_modules(*copy->machine.sim, snapshot_of(*app.machine.sim), error))
        return nullptr;
    // Comes after the modules, so that the calculator starts with them in place.
    sim_reset(*copy->machine.sim);
    return copy;
}
