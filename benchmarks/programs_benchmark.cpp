// How long it takes to fill an HP-97 with a program, of which every step is keyed in and verified.
// Its word cycles are counted on a calculator without microcode that keeps its times; how fast they
// pass is measured on microcode of our own.
#include <chrono>
#include <cstdio>

#include "../tests/programs/keyed_double.h"
#include "programs/loader.h"

namespace {

struct Double : WithDouble {
    void TestBody() override {}
};

qd_program filled(const std::string& model) {
    const auto& catalog = qd_progmem_mnemonic_catalog(model);
    qd_program program;
    program.model = model;
    for (int i = 0; i < qd_program_max_steps(model); ++i)
        program.steps.push_back(catalog[static_cast<size_t>(i) % catalog.size()]);
    return program;
}

double milliseconds_since(std::chrono::steady_clock::time_point start) {
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start)
        .count();
}

}  // namespace

int main() {
    translation_report report;
    uint64_t cycles = 0;
    {
        Double hp97;
        hp97.open("97");
        if (qd_program_load(*hp97.app, filled("97"), {}, report)) return 1;
        cycles = report.cycles;
    }
    std::string error;
    const auto app = qd_open(KEYED_SKIN, error);
    if (!app) return 1;
    const auto start = std::chrono::steady_clock::now();
    if (qd_program_load(*app, filled("25"), {}, report)) return 1;
    const double taken = milliseconds_since(start);
    std::printf("an HP-25 filled with 49 steps: %.0f ms, %.1f million word cycles\n", taken,
                static_cast<double>(report.cycles) / 1e6);
    std::printf("an HP-97 filled with 224 steps: %.0f ms, %.1f million word cycles\n",
                taken * static_cast<double>(cycles) / static_cast<double>(report.cycles),
                static_cast<double>(cycles) / 1e6);
}
