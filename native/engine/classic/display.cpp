// The LED display, one digit an instruction. A holds the digits; in B, 8 or more darkens the place
// and bit 1 adds a decimal point, which takes a place of its own.
#include "engine/classic/classic.h"

namespace {

constexpr int first_digit = 13, last_digit = 0;
constexpr int exponent_sign = 2;
constexpr int places = 15;

uint64_t glyph(const sim_handle& sim, int code) {
    return (*sim.display_char_gen)[static_cast<size_t>(code)];
}

// More words than places lose the first ones.
void show(sim_handle& sim, const classic_state& r) {
    segment_words words{};
    const size_t lost = r.scan_count > places ? r.scan_count - places : 0;
    for (size_t n = lost; n < r.scan_count; ++n) words[n - lost] = r.scan_segments[n];
    if (words == sim.display_segments) return;
    sim.display_segments = words;
    sim_send_display_update_to_gui(sim);
}

}  // namespace

void classic_display_restart(classic_state& r) {
    r.scan_digit = first_digit;
    r.scan_count = 0;
}

void classic_display_scan(sim_handle& sim, classic_state& r) {
    const int a = digit_of(r.a, r.scan_digit), b = digit_of(r.b, r.scan_digit);
    const bool lit = r.display_enable && b < 8;
    const bool sign = r.scan_digit == first_digit || r.scan_digit == exponent_sign;
    uint64_t word = 0;
    if (lit) word = !sign ? glyph(sim, '0' + a) : a >= 8 ? glyph(sim, '-') : 0;
    r.scan_segments[r.scan_count++] = word;
    if (lit && b & 2) r.scan_segments[r.scan_count++] = glyph(sim, '.');
    if (--r.scan_digit >= last_digit) return;
    show(sim, r);
    classic_display_restart(r);
}

void classic_display_refresh(sim_handle& sim, classic_state& r) {
    classic_display_restart(r);
    for (int n = last_digit; n <= first_digit; ++n) classic_display_scan(sim, r);
    sim_send_display_update_to_gui(sim);
}

void classic_display_off(sim_handle& sim) {
    sim.display_segments.fill(0);
    sim_send_display_update_to_gui(sim);
}
