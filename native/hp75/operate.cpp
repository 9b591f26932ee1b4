/*
 * Turns the HP-75 off and on and types text into it. All waiting goes through run_until, which
 * advances the simulation in small steps until a condition holds or the patience runs out. The
 * conditions look at the machine's sleep flags and its key queue, which change as it runs.
 */
#include "hp75/operate.h"

#include "core/app.h"
#include "core/input.h"
#include "hp75/capricorn.h"
#include "hp75/host_keys.h"
#include "hp75/keyboard.h"

namespace {

constexpr uint64_t step = 10'000;  // cycles; a tenth of a second
constexpr int off_key = 160, carriage_return = 13;

// The machine runs until `done`, or for so many steps at most. `done` may do something: it is not
// asked again once it was true.
template <class Done>
bool run_until(qdq_app& app, int steps, Done done) {
    sim_handle& sim = *app.machine.sim;
    const bool stopped = !sim.running;
    if (stopped) sim_start(sim);
    // Asked before the first step, so a condition that holds already costs no machine time. A
    // patience of 30 steps is 300,000 cycles, or 3 seconds for the machine.
    bool is_done = done();
    for (; !is_done && steps && sim.running; --steps) {
        sim_advance(sim, step);
        is_done = done();
    }
    if (stopped) sim_stop(sim);
    return is_done;
}

bool waits(const hp75_machine& m) { return m.light_sleep && m.keyboard.queue.empty(); }

}  // namespace

bool hp75_run_until_waiting(qdq_app& app) {
    constexpr int patience = 300;
    const hp75_machine& m = *capricorn_machine(*app.machine.sim);
    // Deep sleep ends the wait early, as a machine that is off does not come to wait for a key,
    // but it counts as failure.
    return run_until(app, patience, [&] { return waits(m) || m.deep_sleep; }) && !m.deep_sleep;
}

std::string hp75_turn_off(qdq_app& app) {
    constexpr int patience = 30;
    const hp75_machine& m = *capricorn_machine(*app.machine.sim);
    if (m.memory.diagnostic) return "Remove the Diagnostic ROM before changing other modules.";
    if (m.deep_sleep) return {};
    qd_release(app);
    // The result is not looked at: a machine still at work after 3 seconds gets the off key all
    // the same.
    run_until(app, patience, [&] { return waits(m); });
    capricorn_type(*app.machine.sim, off_key);
    if (run_until(app, patience, [&] { return m.deep_sleep; })) return {};
    hp75_take_back(*capricorn_machine(*app.machine.sim), off_key);  // or it goes off later
    return "The HP-75 did not turn off. Stop what it is doing (ATTN) and try again.";
}

void hp75_turn_on(qdq_app& app) {
    capricorn_power_on(*app.machine.sim);
    hp75_run_until_waiting(app);
}

std::string hp75_enter(qdq_app& app, std::string_view line) {
    constexpr int patience = 20;
    constexpr const char* silent =
        "The HP-75C stopped accepting text. Press EDIT (F4) and try again.";
    // Each character has its own 20 steps, or 2 seconds, in which hp75_type is tried until it
    // returns true.
    for (const char character : line)
        if (!run_until(app, patience,
                       [&] { return hp75_type(app, static_cast<unsigned char>(character)); }))
            return silent;
    if (!hp75_run_until_waiting(app)) return silent;
    capricorn_type(*app.machine.sim, carriage_return);
    return hp75_run_until_waiting(app) ? std::string() : silent;
}
