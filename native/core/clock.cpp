#include "core/clock.h"

#include <algorithm>
#include <cmath>

#include "base/clock.h"
#include "core/app.h"
#include "core/settings.h"
#include "core/sockets.h"
#include "engine/debug.h"

namespace {
// Of a tick, so that the window stays responsive; a calculator that runs as fast as possible would
// use all of it, and leaves some to the window.
constexpr uint64_t host_budget_us = 16'000, greedy_budget_us = 11'000;
constexpr uint64_t slice = 1000;    // cycles between two looks at the host's clock
constexpr double still_enough = 1;  // longer than a blinking display stays the same

// Also makes up for time in which no tick came, such as the computer's sleep.
void follow_host_clock(qdq_app& app, chip* clock) {
    auto& told = app.clock.host_clock;
    const bool follow = settings().host_clock;
    if (clock) clock->detail->clock->follow_host(*clock, follow);
    const int64_t now = clock && follow ? settings().wall_clock() : 0;
    if (!now || !told || now < told) told = now;
    // Hundredths of a second are whole steps of the clock: what others lose in rounding adds up.
    constexpr int64_t step = 10'000;
    if (now - told >= step)
        told += clock->detail->clock->advance(*clock, (now - told) / step * step);
}
}  // namespace

// Input waits for its moment between cycles, so that no key press is too short to be seen.
void qd_run(qdq_app& app, uint64_t cycles) {
    while (cycles) {
        const uint64_t part = std::min(cycles, input_due_in(app));
        const uint64_t before = app.machine.sim->cycle_count;
        sim_advance(*app.machine.sim, part);
        app.clock.asleep = app.machine.sim->cycle_count == before;
        app.clock.cycles += part;
        cycles -= part;
        input_deliver(app);
    }
}

void qd_tick(qdq_app& app, double seconds) {
    auto& clock = app.clock;
    auto& sim = *app.machine.sim;
    seconds = std::max(seconds, 0.0);
    qd_paper_advance(app, seconds);
    for (const auto& step : sockets().tick_steps) step(app, seconds);
    if (!sim.running) {
        clock.owed = 0;
        clock.still_seconds += seconds;
        input_deliver(app);
        return;
    }
    chip* const clock_chip = sim_find_clock(sim);
    follow_host_clock(app, clock_chip);

    const uint64_t cycle_count = sim.cycle_count;
    const bool greedy = clock.speed == 0;
    const uint64_t end = get_elapsed_time_us() + (greedy ? greedy_budget_us : host_budget_us);
    double left = clock.owed + seconds;
    bool asleep = clock.still_seconds > 0;  // what sleeps cannot be hurried
    while (true) {
        const uint64_t before = sim.cycle_count;
        if (greedy && !asleep && !sim_in_realtime(sim)) {
            qd_run(app, slice);
        } else {
            const double speed = greedy || sim_in_realtime(sim) ? 1 : clock.speed;
            const double rate = sim.cycles_per_us * 1e6 * speed;  // cycles a second
            const auto cycles = static_cast<uint64_t>(std::min(left * rate, double{slice}));
            if (!cycles) break;
            qd_run(app, cycles);
            left -= static_cast<double>(cycles) / rate;
        }
        asleep = sim.cycle_count == before;
        if (get_elapsed_time_us() >= end) {
            // The chip that counts cycles still gets the time of those that are dropped.
            if (clock_chip && !settings().host_clock && !greedy)
                clock_chip->detail->clock->advance(*clock_chip,
                                                   std::llround(left * clock.speed * 1e6));
            left = 0;
            break;
        }
    }
    clock.owed = std::max(left, 0.0);

    const bool still = sim.cycle_count == cycle_count && !app.machine.display_changed &&
                       app.machine.keys_down.empty();
    clock.still_seconds = still ? clock.still_seconds + seconds : 0;
}

bool qd_idle(const qdq_app& app) {
    return app.clock.still_seconds >= still_enough && !app.paper.on_face.moving() &&
           std::ranges::none_of(sockets().restless, [&](const auto moves) { return moves(app); });
}

bool qd_pause(qdq_app& app) {
    auto& sim = *app.machine.sim;
    const bool was_running = sim.running;
    if (was_running) {
        qd_release(app);
        sim_debug_halt(sim);
    } else {
        sim_debug_resume(sim);  // also from a breakpoint
    }
    app.clock.still_seconds = 0;
    return was_running;
}

bool qd_set_speed(qdq_app& app, double factor) {
    if (factor != 0 && !(factor >= 0.1 && factor <= 16)) return false;
    app.clock.speed = factor;
    app.clock.owed = 0;
    return true;
}
