#include "core/clock.h"

#include <algorithm>
#include <cmath>

#include "base/clock.h"
#include "core/app.h"

namespace {
constexpr uint64_t host_budget_us = 16'000;  // of a tick, so that the window stays responsive
constexpr uint64_t slice = 1000;             // cycles between two looks at the host's clock
constexpr double still_enough = 1;           // longer than a blinking display stays the same

// Input waits for its moment between cycles, so that no key press is too short to be seen.
void run(qdq_app& app, uint64_t cycles) {
    while (cycles) {
        const uint64_t part = std::min(cycles, input_due_in(app));
        sim_advance(*app.machine.sim, part);
        app.clock.cycles += part;
        cycles -= part;
        input_deliver(app);
    }
}
}  // namespace

void qd_tick(qdq_app& app, double seconds) {
    auto& clock = app.clock;
    auto& sim = *app.machine.sim;
    if (!sim.running) {
        clock.owed = 0;
        input_deliver(app);
        return;
    }
    const uint64_t cycle_count = sim.cycle_count;
    const uint64_t end = get_elapsed_time_us() + host_budget_us;
    double left = clock.owed + std::max(seconds, 0.0);
    while (true) {
        const double rate =
            sim.cycles_per_us * 1e6 * (sim_in_realtime(sim) ? 1 : clock.speed);  // cycles a second
        const auto cycles = static_cast<uint64_t>(std::min(left * rate, double{slice}));
        if (!cycles) break;
        run(app, cycles);
        left -= static_cast<double>(cycles) / rate;
        if (get_elapsed_time_us() >= end) {
            left = std::fmod(left, 1 / rate);
            break;
        }
    }
    clock.owed = std::max(left, 0.0);

    const bool still = sim.cycle_count == cycle_count && !app.machine.display_changed &&
                       app.machine.keys_down.empty();
    clock.still_seconds = still ? clock.still_seconds + seconds : 0;
}

bool qd_idle(const qdq_app& app) { return app.clock.still_seconds >= still_enough; }
