// The display of nine LED digits. It goes dark a few seconds after the last key.
#include "engine/cricket/cricket.h"

namespace {

constexpr int places = 9;
// Digits 2..0 of DSP have no place on the display, so a change there needs no drawing.
constexpr uint64_t unseen_digits = 0xFFF;

constexpr uint64_t minus = 0x40, point = 0x4000, colon = 0x14000;
// Indexed by digit: after 0 to 9 come point, minus, colon, blank, minus with point, and blank.
constexpr uint64_t glyphs[16] = {63,  6,   91,    79,    102,   109, 125,           7,
                                 127, 111, point, minus, colon, 0,   minus | point, 0};

bool is_lit(const cricket_state& r) {
    constexpr int shows_stopwatch = 2;
    if (!r.display_on || (r.blink && r.blink_dark)) return false;
    return !r.display_expired ||
           (r.stopwatch_keeps_display && digit_of(r.c, 11) == shows_stopwatch);
}

}  // namespace

void cricket_light_display(cricket_state& r, uint64_t duration_us) {
    r.display_until_us = r.host.elapsed() + duration_us;
    r.display_expired = false;
}

void cricket_time_display(cricket_state& r) {
    constexpr uint64_t blink_us = 250'000;
    const uint64_t now = r.host.elapsed();
    r.display_expired = now >= r.display_until_us;
    // Dark in the second half of each 250 ms: 300 ms is 50 ms into its period and lit, 400 ms is
    // 150 ms in and dark.
    r.blink_dark = now % blink_us >= blink_us / 2;
}

void cricket_display_draw(sim_handle& sim, cricket_state& r) {
    r.shown = r.dsp;
    r.shown_lit = is_lit(r);
    for (int place = 0; place < places; ++place)
        sim.display_segments[static_cast<size_t>(place)] =
            r.shown_lit ? glyphs[digit_of(r.dsp, 11 - place)] : 0;
    sim_send_display_update_to_gui(sim);
}

void cricket_display_scan(sim_handle& sim, cricket_state& r) {
    const bool lit = is_lit(r);
    // Changes made in the dark are not sent, because lighting up draws everything anew.
    if (lit != r.shown_lit || (lit && (r.dsp ^ r.shown) & ~unseen_digits))
        cricket_display_draw(sim, r);
}

// A shift by 16 bits is four digits, which takes the seconds from digits 1..0 to 5..4; 20 bits
// take the minutes from 3..2 to 8..7.
void cricket_show_minutes(cricket_state& r, uint64_t time) {
    put(r.dsp, field(4, 5), time << 16);
    put(r.dsp, field(7, 8), time << 20);
}

// Minutes, seconds and hundredths; from one hour on hours, minutes and seconds.
void cricket_show_stopwatch(cricket_state& r) {
    const uint64_t hours = r.sw >> 24 & 0xFF;
    // At 1:02:03.45 the shift drops the hundredths, and 01, 02 and 03 are shown.
    const uint64_t digits = hours ? r.sw >> 8 : r.sw;
    put(r.dsp, field(3, 4), digits << 12);
    put(r.dsp, field(6, 7), digits << 16);
    put(r.dsp, field(9, 10), digits << 20);
}
