/*
 * Carries out debugger commands with the calculator's own keys, and turns a person's SST or R/S
 * into commands while a program is held. Flags in the program's record tie the entry points
 * together: key_pending remembers that SST was the key, and key_executing leaves an R/S for
 * qd_program_debug_continue to press on a later tick.
 */
#include "programs/debug_keys.h"

#include "base/words.h"
#include "core/app.h"
#include "core/calculator.h"
#include "engine/debug.h"
#include "engine/record.h"
#include "programs/key_driver.h"

namespace {
// The first key of an SST that is two keys was pressed.
struct PrefixSeen {
    bool seen = false;
};

bool press(qdq_app& app, bool single_step) {
    const std::string model = qd_active_model(app);
    qd_key_driver driver(app.machine, model, qd_keymap(app), {.hold = 1. / 12, .gap = 1. / 4});
    if (single_step && driver.profile()) return driver.sequence(driver.profile()->sst_keys);
    return driver.press(single_step ? "SST" : "R/S");
}

bool is_single_step(qdq_app& app, int key, bool& prefix) {
    prefix = false;
    // Kept with the app, since the two keys arrive in separate calls. Any other key clears it: if
    // SST were keys 31 and 25, the presses 31, 24, 25 would not be a step.
    bool& seen = app.attached.get<PrefixSeen>().seen;
    const qd_key_profile* profile = profile_for(qd_active_model(app));
    const auto keys = words(profile ? profile->sst_keys : "");
    if (keys.size() == 2) {
        prefix = std::to_string(key) == keys[0];
        const bool second = seen && std::to_string(key) == keys[1];
        seen = prefix;
        return second;
    }
    return qd_keymap(app).find("SST") == key;
}
}  // namespace

bool qd_program_debug_execute(qdq_app& app, program_command command, program_position target) {
    sim_handle& sim = *app.machine.sim;
    auto& program = sim_program_open(sim).program;
    // Read before arming, so that the choices below rest on the state that the command found.
    const bool decided = program.stop_decided, under_way = decided || program.step_seen;
    const bool stepped = decided && program.key_pending;
    if (!sim_program_arm(sim, command, target)) return false;
    // After a hold that SST led to, the calculator would stop by itself again, so an R/S has to
    // follow.
    program.key_executing = stepped;
    // A program already at a step only needs the new command armed; no key is pressed.
    if (under_way) return true;
    const bool single = command == command_step;
    program.key_pending = single;
    // The calculator itself stops after one step.
    if (single) program.arm_kind = command_run;
    const bool pressed = press(app, single);
    if (!program.step_seen) sim_program_time_stop(sim);
    return pressed || !sim.running;
}

bool qd_program_debug_key(qdq_app& app, int key) {
    sim_handle& sim = *app.machine.sim;
    if (!sim.record || !sim.record->program.firmware) return false;
    auto& program = sim.record->program;
    const bool held = program.stop_decided && !sim.running;
    if (!held && program.step_seen) return false;
    bool prefix = false;
    const bool single = is_single_step(app, key, prefix);
    // The first of two keys is claimed only during a hold, and leaves key_pending alone.
    if (prefix) return held;
    if (!held) {
        // The press is not claimed, but a hold that follows must know whether SST led to it.
        program.key_pending = single;
        return false;
    }
    if (qd_keymap(app).find("R/S") == key) return qd_program_debug_execute(app, command_run);
    return single && qd_program_debug_execute(app, command_step);
}

void qd_program_debug_continue(qdq_app& app, double) {
    sim_handle& sim = *app.machine.sim;
    if (!sim.record || !sim.running) return;
    auto& program = sim.record->program;
    if (!program.key_executing || program.step_seen) return;
    // Cleared first, so that one command gives one R/S however many ticks follow.
    program.key_executing = false;
    press(app, false);
}
