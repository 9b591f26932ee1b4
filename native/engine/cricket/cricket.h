// The Cricket processor of the HP-01: a calculator and a watch in one chip, with a clock, a
// stopwatch, an alarm and a display of nine digits.
#pragma once

#include <array>
#include <bitset>
#include <cstdint>

#include "engine/digits.h"
#include "engine/sim.h"

struct cricket_state;

constexpr int cricket_rom_size = 4096;
constexpr int cricket_page_size = 256;

using cricket_op = void (*)(sim_handle&, cricket_state&, int word);

// The host's clocks, in microseconds: since 1970 in universal time, and one that only goes forward.
// Tests put their own in.
struct cricket_host_clocks {
    int64_t (*wall)();
    uint64_t (*elapsed)();
};

struct cricket_state {
    uint64_t a = 0, b = 0, c = 0, d = 0, m = 0;
    uint64_t dsp = 0;  // digits 11..3 are the places of the display
    uint64_t cl = 0;   // time of day in digits 5..0, days since 1900 above
    uint64_t sw = 0;   // hours, minutes, seconds and hundredths in digits 7..0
    uint64_t al = 0;   // as CL
    uint16_t s = 0;
    uint8_t p = 0;
    uint8_t f = 0;
    bool carry = false;       // made by this instruction
    bool prev_carry = false;  // made by the one before: branches test it

    uint16_t pc = 0;
    uint8_t rom_page = 0;  // where the next jump goes
    uint8_t sp = 0;
    std::array<uint16_t, 2> stack{};

    uint8_t key_buf = 0;
    bool key_down = false;
    bool sleeping = false;
    bool wakeup_pending = false;  // the clock wants to wake the processor
    bool scwp = false;            // it does so every second, else every hour

    // The watch's clock is the host's with an offset. Frozen, it follows the instructions.
    cricket_host_clocks host{};
    uint8_t cycles_to_look = 0;  // at the host's clocks
    bool clock_ticking = false;
    int64_t clock_offset_us = 0;
    int64_t last_second = -1;  // written into CL; -1: write it again
    int64_t last_hour = -1;
    bool frozen_time = false;
    int64_t frozen_base_us = 0;  // its time at a cycle count
    uint64_t frozen_start_cycle = 0;
    int64_t frozen_start_us = 0;  // its time for a saved state

    bool alarm_active = false;
    uint32_t beep_count = 0;

    // The stopwatch counts hundredths of a second from `sw_base` on.
    bool sw_started = false;
    bool sw_decrement = false;
    int64_t sw_base = 0;
    int64_t sw_start_us = 0;
    int64_t sw_saved_at_us = 0;

    bool display_on = false;
    bool blink = false;
    bool blink_dark = false;       // the dark half of a blink
    bool display_expired = false;  // nobody pressed a key for a while
    uint64_t display_until_us = 0;
    bool stopwatch_keeps_display = false;  // even then
    uint64_t shown = 0;                    // DSP as the display shows it
    bool shown_lit = false;

    bool patent_rom = false;  // the firmware that senses keys in s0
    std::array<uint16_t, cricket_rom_size> rom_words{};
    std::bitset<cricket_rom_size> rom_present;
};

inline cricket_state& cricket(sim_handle& sim) {
    return *static_cast<cricket_state*>(sim.processor);
}

extern const processor_ops cricket_processor;

extern const std::span<const reg_detail> cricket_registers;

// The instructions by word. The arithmetic class goes by bits 9..2, the watch's by bits 9..6.
const std::array<cricket_op, 1024>& cricket_instructions();
extern const std::array<cricket_op, 256> cricket_arithmetic;
void cricket_watch_op(sim_handle&, cricket_state&, int word);

// The clock. Times are microseconds since 1970 as the watch has them. It stands still at the latest
// one, which lies behind the last day that six digits can count.
constexpr int64_t cricket_latest_us = 85'000'000'000'000'000;
int64_t cricket_now(const sim_handle&, const cricket_state&);
int64_t cricket_second(int64_t time_us);
int64_t cricket_write_clock(cricket_state&, int64_t second);  // into CL; the hours since 1900
void cricket_start_clock(sim_handle&, cricket_state&);        // and write the current second
void cricket_set_clock(sim_handle&, cricket_state&, bool keep_fraction);  // from A
void cricket_clock_tick(sim_handle&, cricket_state&);
void cricket_freeze_clock(sim_handle&, cricket_state&, int64_t time_us);
// The clock starts at a time in seconds since 1970 and follows the instructions; below 0, the
// host's clock drives it again from where it stands. Other processors and absurd times are left
// alone.
void cricket_set_frozen_clock(sim_handle&, double seconds);

// The stopwatch.
int64_t cricket_stopwatch_value(uint64_t digits);             // in hundredths
void cricket_refresh_stopwatch(sim_handle&, cricket_state&);  // only while it runs
void cricket_beep(const sim_handle&, cricket_state&);

// The display.
constexpr uint64_t cricket_display_us = 6'500'000;  // it goes dark after that
void cricket_light_display(cricket_state&, uint64_t duration_us);
void cricket_time_display(cricket_state&);  // has the host's time come to darken it?
void cricket_display_scan(sim_handle&, cricket_state&);
void cricket_display_draw(sim_handle&, cricket_state&);
void cricket_show_minutes(cricket_state&, uint64_t time);  // and seconds, of CL or AL
void cricket_show_stopwatch(cricket_state&);

std::optional<page_info> cricket_get_page_info(sim_handle&, int bank, int page);
std::optional<int> cricket_read_rom(sim_handle&, int bank, int address);
bool cricket_write_rom(sim_handle&, int bank, int address, int word);
