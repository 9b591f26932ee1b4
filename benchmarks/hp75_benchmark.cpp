// The HP-75: instructions of its processor, and its screen of 80 columns.
#include <chrono>
#include <cstdio>

#include "hp75/capricorn/processor.h"
#include "hp75/memory.h"
#include "hp75/power.h"
#include "hp75/screen.h"

namespace {

double seconds_of(auto work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// What a BASIC does all day: moves eight bytes, adds in decimal, counts and jumps.
void measure_processor() {
    // Numbers with a leading zero are octal, those with 0x hexadecimal: 0140 is 0x60.
    constexpr uint8_t loop[] = {0140, 0006, 0245, 0150, 0303, 0130, 0212, 0366, 0xF8, 0360, 0xF6};
    constexpr int count = 50'000'000;
    hp75_machine m;
    // The rest of the 32 KiB stays zero; the loop lies at the start, where the program counter is
    // set below.
    std::vector<uint8_t> rom(0x8000);
    std::copy(std::begin(loop), std::end(loop), rom.begin());
    hp75_load_sysrom(m, rom);
    hp75_cold_start(m);
    // The registers follow the cold start, so that it cannot overwrite them. The stack pointer
    // lies beyond the 0x8000 bytes of the ROM.
    m.cpu.set_pc(0);
    m.cpu.set_sp(0x9000);
    m.cpu.flags = capricorn::dcm;
    const double seconds = seconds_of([&] { capricorn_execute(m, count); });
    std::printf("Capricorn: %.0f million instructions a second\n", count / seconds / 1e6);
}

void measure_screen() {
    constexpr int columns = 80, rows = 60;
    for (size_t font = 0; font < hp75_screen_fonts().size(); ++font) {
        hp75_terminal terminal(columns, rows);
        // Fills 4,000 of the 4,800 cells with the characters 33 to 122, from ! to z, so no control
        // character gets in.
        for (int n = 0; n < 4000; ++n) terminal.put(static_cast<uint8_t>(33 + n % 90));
        const hp75_screen::Layout layout{{0, 0, 1280, 960}, columns, rows, static_cast<int>(font)};
        Picture picture(1280, 960);
        hp75_screen screen;
        // Collects the cells afresh, then paints only the parts that show() returns. Both count in
        // the time.
        const auto draw = [&] {
            hp75_screen_cells cells;
            hp75_add_terminal(cells, columns, rows, &terminal, true);
            for (const qd_rect& part : screen.show(layout, std::move(cells)))
                screen.paint(picture, part);
        };
        // The screen is new for each font, so this first drawing has everything to paint; the
        // second follows a single added character.
        const double whole = seconds_of(draw);
        terminal.put('!');
        const double one = seconds_of(draw);
        std::printf("%-14s 80 x 60 in %.1f ms, another character in %.3f ms\n",
                    hp75_screen_fonts()[font].name.c_str(), whole * 1e3, one * 1e3);
    }
}

}  // namespace

int main() {
    measure_processor();
    measure_screen();
}
