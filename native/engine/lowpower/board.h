// The low-power board: what surrounds the PIC in a calculator that it revives. A multiplexed
// display over the key matrix, a serial flash and a clock chip on one SPI bus, an infrared diode
// and a buzzer on the PWM outputs, the RUN slide and the battery.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <string_view>
#include <vector>

#include "engine/lowpower/pic16.h"

constexpr size_t lp_flash_size = 524288;
constexpr size_t lp_positions = 12;                     // of the display
using lp_display = std::array<uint16_t, lp_positions>;  // nine segments each

// The two boards differ in how display, chip selects and RUN slide are wired.
enum lp_board_type { lp_woodstock, lp_spice };

// Models by the number that the firmware gives them.
constexpr int lp_model_count = 17;
constexpr bool lp_model_fits(lp_board_type board, int model) {
    return board == lp_spice ? model >= 5 && model <= 10 : model >= 0 && model < lp_model_count;
}

// The clock chip. Its time is the host's plus the offset; the date and time registers keep only
// what a transaction has just written, the weekday, and the flag for a stopped oscillator.
struct lp_rtc {
    std::array<uint8_t, 32> registers{};
    double offset = 0;  // seconds
};

struct lp_board_callbacks {
    std::function<double()> wall_clock;  // the host's, in seconds since 1970
    std::function<void(std::string_view)> infrared_line;
    // The byte, and the frame's half-bits 25 and 24.
    std::function<void(uint8_t byte, bool, bool)> infrared;
    std::function<void(bool on, double hz)> sound;
    std::function<void()> clock_set;  // the firmware has written date and time
};

// What the board remembers; times are in cycles of the core.
struct lp_board_state {
    bool sst_selected = false;
    uint16_t sst_pos = 1;  // of the next byte in this transaction, 1 for the command
    uint8_t sst_command = 0;
    uint8_t sst_status = 0;  // bit 1: write enable; 2 to 5: protected range
    uint16_t sst_count = 0;
    uint32_t sst_address = 0;
    std::array<uint8_t, 256> sst_data{};
    uint64_t sst_busy_until = 0;
    uint64_t flash_active_until = 0;

    bool clk_selected = false;
    bool clk_read = false;
    uint16_t clk_pos = 1;
    uint8_t clk_address = 0;

    std::array<uint8_t, 13> keys{};  // by row from 1; bit c: column c from 1
    uint8_t ts = 0;                  // 0: the clock chip knows of power, 1: of none
    bool run = false;                // the slide stands at RUN

    // Since the last reset.
    struct scan_state {
        std::array<uint8_t, lp_positions> segments{};
        uint8_t row = 0;  // of keys; 0: none
        uint8_t lata = 0, latd = 0;
        bool fresh = false;   // Woodstock: the row's segments may still follow
        uint64_t driven = 0;  // when a position last got its segments
        uint8_t slot = 0;     // Spice: the position that is lit now, from 1; 0: none
        uint16_t pattern = 0;
        uint64_t since = 0;
        uint16_t comma = 0;  // the ninth segments
    } scan;
    struct infrared_state {
        bool ir_active = false;  // a frame has begun
        bool ir_buzzer = false;
        bool ir_level = false;
        uint64_t ir_start = 0, ir_edge = 0;
        uint32_t ir_slots = 0;  // bit k: a burst began in half-bit k
        std::array<uint8_t, 48> ir_line{};
        uint16_t ir_length = 0;
    } infrared;

    uint8_t type = 0;  // the model that the firmware plays
    uint64_t writes = 0;
    double volts = 3, celsius = 20;
    double last_wall = 0;  // 0: has not run yet
};

struct lp_board : lp_board_state {
    explicit lp_board(lp_board_type);
    lp_board(const lp_board&) = delete;
    lp_board& operator=(const lp_board&) = delete;

    const lp_board_type board_type;
    lp_pic pic;
    std::vector<uint8_t> flash;
    lp_rtc rtc;
    lp_board_callbacks on;
};

void lp_board_init(lp_board&);  // power on; flash and clock keep their contents
void lp_board_reset(lp_board&);
void lp_board_run(lp_board&, int64_t cycles);
void lp_board_key(lp_board&, int row, int column, bool down);
void lp_board_set_run(lp_board&, bool on);
void lp_board_set_power(lp_board&, bool on);
void lp_board_set_sensors(lp_board&, double volts, double celsius);
lp_display lp_board_display(const lp_board&);  // zeros while it is dark
void lp_board_quiet(lp_board&);  // the buzzer ends, and sounds again with the next run
bool lp_board_flash_active(const lp_board&);
