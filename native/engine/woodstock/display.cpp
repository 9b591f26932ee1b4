// The display scan: one digit a word cycle, from registers A and B to segments. A holds the digits;
// in B, a digit says what else lights up or takes the digit's place.
#include "engine/calcdef.h"
#include "engine/woodstock/woodstock.h"

namespace {

using state = woodstock_state;

uint64_t glyph(const sim_handle& sim, int code) {
    return (*sim.display_char_gen)[static_cast<size_t>(code)];
}

void light(sim_handle& sim, state& r, size_t index, uint64_t segments) {
    uint64_t& word = sim.display_segments[index];
    r.display_changed |= word != segments;
    word = segments;
}

void start_scan(state& r) {
    r.scan_pos = r.scan_start;
    r.scan_index = 0;
}

// Puts a digit into its place. The last one completes the picture.
void next_digit(sim_handle& sim, state& r, uint64_t segments) {
    light(sim, r, r.scan_index++, segments);
    if (--r.scan_pos >= r.scan_end) return;
    while (r.scan_index < sim.display_segments.size()) light(sim, r, r.scan_index++, 0);
    if (r.display_changed) sim_send_display_update_to_gui(sim);
    r.display_changed = false;
    start_scan(r);
}

bool at_first_digit(const state& r) { return r.scan_pos == r.scan_start; }

// Bit 1 of B turns the digit into a sign.
uint64_t digit_or_sign(const sim_handle& sim, int a, int b) {
    if (!(b & 2)) return glyph(sim, a);
    return a > 1 && (a & 7) != 7 ? glyph(sim, '-') : 0;
}

// Of fourteen digits the one before the exponent shows two signs: segment g is the exponent's, and
// the wire of segment e leads to the number's own, left of all digits.
void woodstock_scan(sim_handle& sim, state& r) {
    constexpr size_t exponent_sign = 12;
    constexpr uint64_t segment_e = 0x10;
    const int a = digit_of(r.a, r.scan_pos), b = digit_of(r.b, r.scan_pos);
    if (r.display_14_digit && at_first_digit(r)) r.scan_index = 1;
    uint64_t word = r.display_enable ? digit_or_sign(sim, a, b) : 0;
    if (r.display_14_digit && r.scan_index == exponent_sign) {
        light(sim, r, 0, word & segment_e ? glyph(sim, '-') : 0);
        word &= glyph(sim, '-');
    }
    if (r.display_enable && b & 1) word |= glyph(sim, '.');
    next_digit(sim, r, word);
}

// The HP-95C has neither the first nor the last place.
void clyde_scan(sim_handle& sim, state& r) {
    constexpr size_t last = 14;
    const int a = digit_of(r.a, r.scan_pos), b = digit_of(r.b, r.scan_pos);
    if (r.display_14_digit && at_first_digit(r)) r.scan_index = 1;
    uint64_t word = 0;
    if (r.display_enable && r.scan_index != 0 && r.scan_index != last) {
        word = digit_or_sign(sim, a, b);
        const bool no_point = r.scan_pos == 1 && a == 15 && b == 15 && r.a >> 36 == 0xEAACA;
        if (b & 1 && !no_point) word |= glyph(sim, '.');
    }
    next_digit(sim, r, word);
}

// The first digit's flags hold the sign, which has a place of its own.
void spice_scan(sim_handle& sim, state& r) {
    const int a = digit_of(r.a, r.scan_pos), b = digit_of(r.b, r.scan_pos);
    uint64_t word = 0;
    if (at_first_digit(r)) {
        const bool negative = b & 4 || (b == 2 && a == 8);
        light(sim, r, 0, r.display_enable && negative ? glyph(sim, '-') : 0);
        r.scan_index = 1;
    }
    if (r.display_enable) {
        if (b == 6) {
            word = a == 9 ? glyph(sim, '-') : 0;
        } else {
            word = glyph(sim, a);
            if (b & 3) word |= glyph(sim, '.');
            if (b & 2) word |= glyph(sim, ',');
        }
    }
    next_digit(sim, r, word);
}

void hp10_scan(sim_handle& sim, state& r) {
    constexpr uint8_t display_switch = 4;  // paper alone
    const bool dark = !r.display_enable || r.key_lines_2 & display_switch;
    next_digit(sim, r, dark ? 0 : glyph(sim, digit_of(r.a, r.scan_pos)));
}

}  // namespace

void woodstock_display_setup(sim_handle& sim, state& r) {
    const bool spice = sim.platform == platform_spice;
    sim.display_char_gen =
        calcdef_get_char_gen(*sim.definition, spice ? "act" : "rom_0_anode_driver");
    sim.display_digits = max_display_digits;
    if (sim.platform == platform_kiss || r.has(variant::printing_hp10)) {
        r.display_scan = hp10_scan;
        r.scan_start = 11;
        r.scan_end = 0;
    } else if (spice) {
        r.display_scan = spice_scan;
        r.scan_start = 12;
        r.scan_end = 3;
    } else {
        r.display_scan = sim.platform == platform_clyde ? clyde_scan : woodstock_scan;
        r.scan_start = 13;
        r.scan_end = r.display_14_digit ? 0 : 2;
    }
    start_scan(r);
}

void woodstock_display_dark(sim_handle& sim, state& r) {
    sim.display_segments.fill(0);
    r.display_changed = false;
    sim_send_display_update_to_gui(sim);
}

void woodstock_display_refresh(sim_handle& sim, state& r) {
    start_scan(r);
    r.display_changed = true;
    do r.display_scan(sim, r);
    while (!at_first_digit(r));
}
