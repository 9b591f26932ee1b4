// Word cycles a second of the Nut processor, calculating with the firmware that comes with the
// program: engine_benchmark DEFINITION [millions of word cycles]. The real machines run 3,800 to
// 6,700 a second. Host instructions a word cycle: valgrind --tool=callgrind, the total over the
// number of cycles, for two numbers of cycles to leave out the start.
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <iterator>

#include "engine/sim.h"

namespace {

// Until the calculator sleeps and waits for the next key: its cycles do not count on.
void finish(sim_handle& sim) {
    uint64_t before;
    do {
        before = sim.cycle_count;
        sim_advance(sim, 100);
    } while (sim.cycle_count != before);
}

void press(sim_handle& sim, int key) {
    sim_key(sim, key, true);
    sim_key(sim, key, false);
    finish(sim);
}

}  // namespace

int main(int argc, char** argv) {
    std::string error;
    int updates = 0;
    const auto sim = sim_init(
        argc > 1 ? argv[1] : "", [&](int, const segment_words&) { ++updates; }, error);
    if (!sim) {
        std::fprintf(stderr, "%s\n", error.c_str());
        return 1;
    }
    const double millions = argc > 2 ? std::atof(argv[2]) : 500;
    sim_start(*sim);
    finish(*sim);

    // The stack full of sevens, then ÷ √x again and again.
    for (int key : {17, 36, 36, 36}) press(*sim, key);
    constexpr int keys[] = {10, 14};
    const auto start = std::chrono::steady_clock::now();
    const uint64_t first_cycle = sim->cycle_count;
    for (size_t n = 0; static_cast<double>(sim->cycle_count - first_cycle) < millions * 1e6; ++n)
        press(*sim, keys[n % std::size(keys)]);
    const std::chrono::duration<double> seconds = std::chrono::steady_clock::now() - start;
    const double cycles = static_cast<double>(sim->cycle_count - first_cycle);
    std::printf("%.1f million word cycles in %.2f s: %.1f million a second, %d display updates\n",
                cycles / 1e6, seconds.count(), cycles / 1e6 / seconds.count(), updates);
}
