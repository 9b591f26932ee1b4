// Instruction cycles a second of the low-power board, scanning a display as its firmware does:
// lowpower_benchmark [millions of cycles]. The real one runs 4 million a second.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <memory>

#include "engine/lowpower/board.h"

int main(int argc, char** argv) {
    constexpr uint16_t scan[] = {
        0x0022,  // MOVLB 2
        0x018C,  // CLRF LATA
        0x3084,  // MOVLW 0x84
        0x008C,  // MOVWF LATA
        0x305B,  // MOVLW 0x5B
        0x008F,  // MOVWF LATD
        0x303C,  // MOVLW 60
        0x0B89,  // DECFSZ WREG,F
        0x33FE,  // BRA to the line above
        0x018F,  // CLRF LATD
        0x2801,  // GOTO the second line
    };
    const auto program = std::make_unique<pic_program>();
    std::copy(std::begin(scan), std::end(scan), program->begin());
    const auto board = std::make_unique<lp_board>(lp_woodstock);
    board->pic.program = program.get();
    board->pic.mem[sfr::option_reg] = 0x07;  // Timer0 runs
    board->pic.mem[sfr::intcon] = pic_bit::gie;

    const double millions = argc > 1 ? std::atof(argv[1]) : 1000;
    const auto start = std::chrono::steady_clock::now();
    while (static_cast<double>(board->pic.cycle) < millions * 1e6) lp_board_run(*board, 1200);
    const std::chrono::duration<double> seconds = std::chrono::steady_clock::now() - start;
    std::printf("%.0f million cycles in %.2f s: %.0f million a second, position 1 shows %02x\n",
                millions, seconds.count(), millions / seconds.count(),
                unsigned{lp_board_display(*board)[0]});
}
