/*
 * Replaces or resets the simulator inside an app. A rebuild opens a second machine, lets the
 * caller's fill function prepare it, and swaps it in only if both succeed. Factory reset and the
 * new HP-41 differ only in their fill function and their checks beforehand. A plain reset keeps
 * the same simulator and puts its switches back afterwards.
 */
#include "core/rebuild.h"

#include <new>

#include "base/atomic_file.h"
#include "core/app.h"
#include "core/snapshot.h"
#include "core/sockets.h"
#include "core/state_file.h"
#include "engine/tables.h"

namespace {

// Running out of memory becomes an ordinary failure here, while the old machine is still in place.
bool build(Machine& fresh, const std::string& definition_path, const MachineFill& fill,
           std::string& error) {
    try {
        return machine_open(fresh, definition_path, error) && fill(*fresh.sim, error);
    } catch (const std::bad_alloc&) {
        error = "Out of memory.";
        return false;
    }
}

}  // namespace

bool qd_reconfigure(qdq_app& app, const MachineFill& fill, std::string& error) {
    return qd_reconfigure(app, app.machine.definition_path, fill, error);
}

bool qd_reconfigure(qdq_app& app, const std::string& definition_path, const MachineFill& fill,
                    std::string& error) {
    qd_release(app);
    const std::string path = definition_path;  // it may be the machine's own
    Machine fresh;
    if (!build(fresh, path, fill, error)) return false;

    // A calculator that stood still must not start running through the swap.
    if (!app.machine.sim->running) sim_stop(*fresh.sim);
    // From here on "fresh" holds the old machine. It lives until the function returns, so the
    // attached parts can still be given it as the one before.
    machine_swap(app.machine, fresh);
    app.clock.owed = app.clock.still_seconds = 0;
    qd_machine_bound(app, fresh.sim.get());
    return true;
}

void qd_reset(qdq_app& app) {
    qd_release(app);
    sim_handle& sim = *app.machine.sim;
    sim_reset(sim);
    // The slides stay where they are, whatever the processor forgot of them.
    restore_switches(sim, sim.switch_position);
    app.clock.still_seconds = 0;
    ++app.machine.restarts;
}

bool qd_factory_reset(qdq_app& app, const std::string& state_path, std::string& error) {
    if (!qd_save_ready(app)) {
        error = "Release every key, and finish any card transaction first.";
        return false;
    }
    const auto switches = app.machine.sim->switch_position;
    // Runs before the swap, so a state that cannot be written leaves the old machine in use.
    const auto fill = [&](sim_handle& fresh, std::string& reason) {
        restore_switches(fresh, switches);
        if (qd_write_file_atomic(state_path, state_text(app, fresh), true)) return true;
        reason = "The fresh state could not be saved to " + state_path +
                 ". Check the folder and the free space.";
        return false;
    };
    return qd_reconfigure(app, fill, error);
}

bool qd_hp41_new(qdq_app& app, bool remove_modules, std::string& error) {
    sim_handle& sim = *app.machine.sim;
    if (sim.platform != platform_coconut) {
        error = "This is not an HP-41.";
        return false;
    }
    // Taken from the old machine before the build. Only switches and modules are put back; the
    // memory is not, and so it starts clear.
    MachineSnapshot kept = snapshot_of(sim);
    if (remove_modules) kept.modules.clear();
    const auto fill = [&](sim_handle& fresh, std::string& reason) {
        restore_switches(fresh, kept.switches);
        return restore_modules(fresh, kept, reason);
    };
    return qd_reconfigure(app, fill, error);
}
