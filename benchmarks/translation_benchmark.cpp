// What translating a program takes: its steps on each calculator, and milliseconds.
#include <chrono>
#include <cstdio>
#include <filesystem>

#include "listing/reader.h"
#include "translation/translate.h"

namespace {

constexpr const char* TARGETS[] = {"25",  "33e", "12c", "29c", "67",
                                   "95c", "34c", "11c", "15c", "41cx"};

// Steps, or bytes of the HP-41; 0: refused.
size_t translate(const qd_program& source, const std::string& target) {
    translation_report report;
    if (target == "41cx") {
        const auto made = qd_program_translate_hp41(source, "BENCH", {}, report);
        return made ? made->bytes.size() : 0;
    }
    qd_program program = source;
    return qd_program_translate(program, target, report) ? program.steps.size() : 0;
}

}  // namespace

int main() {
    std::printf("%-34s", "steps and milliseconds for the");
    for (const char* target : TARGETS) std::printf("%12s", target);
    for (const auto& file : std::filesystem::recursive_directory_iterator(PROGRAM_LIBRARY)) {
        std::string error;
        const auto source = file.path().extension() == ".txt"
                                ? qd_program_read_file(file.path(), "", error)
                                : std::nullopt;
        if (!source) continue;
        std::printf("\n%-4s %-29s", source->model.c_str(), source->title.c_str());
        for (const std::string target : TARGETS) {
            size_t steps = translate(*source, target);  // the catalogs are built then
            const auto start = std::chrono::steady_clock::now();
            constexpr int runs = 20;
            for (int i = 0; i < runs; i++) steps = translate(*source, target);
            const double time =
                std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start)
                    .count();
            steps ? std::printf("%5zu %6.2f", steps, time / runs) : std::printf("%12s", "-");
        }
    }
    std::printf("\n");
}
