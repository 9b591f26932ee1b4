// What a look at all registers of an HP-41 costs, which a window takes ten times a second, and
// whether the calculator goes on sleeping meanwhile.
#include <chrono>
#include <cstdio>

#include "../tests/core/mini_calculator.h"
#include "../tests/models.h"
#include "core/calculator.h"
#include "engine/memory.h"
#include "programs/registers/report.h"

int main() {
    const MiniCalculator mini;
    mini.add("41cx", "41cx", MiniCalculator::skin("41cx"));
    mini.write("41cx/41cx.qcf", model_definition("41cx"));
    std::string error;
    const auto app = qd_open(mini.root + "41cx/41cx.kml", error);
    if (!app) return std::puts(error.c_str()), 1;
    sim_handle& sim = *app->machine.sim;
    constexpr int curtain = 200, end = 512;
    sim_write_ram(sim, 13, uint64_t{curtain} << 12);
    sim_write_ram(sim, 14, 0x0C048000);  // FIX 4
    for (int at = curtain; at < end; ++at)
        sim_write_ram(sim, at, 0x01234567891002 + (uint64_t(at % 10) << 12));

    constexpr int times = 1000;
    const uint64_t cycles = sim.cycle_count;
    size_t rows = 0;
    const auto start = std::chrono::steady_clock::now();
    for (int n = 0; n < times; ++n) rows = qd_register_report(*app).rows.size();
    const std::chrono::duration<double, std::milli> taken =
        std::chrono::steady_clock::now() - start;
    std::printf("a poll of %zu rows: %.3f ms, %lu word cycles\n", rows, taken.count() / times,
                sim.cycle_count - cycles);
}
