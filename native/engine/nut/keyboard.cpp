// The Nut's keyboard: a key flag with a key code behind it, cleared by RST KB and tested by CHK KB.
// The HP-41 rescans the keys that are held; the Voyagers wait out the bouncing of a released key
// and know combinations with ON.
#include <algorithm>
#include <bit>
#include <numeric>
#include <utility>

#include "engine/nut/nut.h"

namespace {

constexpr int debounce_cycles = 32;
constexpr int resets_until_clear = 3;

int held_count(const nut_reg& r) {
    return std::accumulate(r.held_keys.begin(), r.held_keys.end(), 0,
                           [](int sum, uint16_t row) { return sum + std::popcount(row); });
}

// A code is 16 times the row plus the bit: row 1, bit 8 gives 24. Zero can stand for "none"
// because nut_press_key refuses code 0.
int lowest_held(const nut_reg& r) {  // 0: none
    for (int row = 0; row < 16; ++row)
        if (const uint16_t keys = r.held_keys[static_cast<size_t>(row)])
            return row * 16 + std::countr_zero(keys);
    return 0;
}

void coconut_latch(nut_reg& r, int code) {
    r.key_buf = static_cast<uint8_t>(code);
    r.key_down = true;
    r.kb_state = kb_pressed;
}

void coconut_press(sim_handle& sim, nut_reg& r, int code) {
    // The key is noted as held even if it isn't latched. One that goes down while another is being
    // handled waits there until coconut_test_kb finds it.
    r.hold(static_cast<unsigned>(code), true);
    r.min_clrkey = resets_until_clear;
    // With the display off, only ON wakes the calculator; with it on, any key does.
    const bool wakes = code == nut_on_key || r.display_on;
    if (r.kb_state == kb_idle && (r.awake || wakes)) coconut_latch(r, code);
    if (wakes) nut_wake(sim, r);
}

// Two keys in one row of the matrix hide a release.
bool row_has_two_keys(const nut_reg& r) {
    constexpr size_t rows[] = {1, 3, 7, 8, 0xC, 0xE, 0xF};
    return std::any_of(std::begin(rows), std::end(rows),
                       [&](size_t row) { return std::popcount(r.held_keys[row]) > 1; });
}

void coconut_reset_kb(nut_reg& r) {
    // Starting from 3, the first two resets return here and the third goes on. This keeps a short
    // press visible to a program that resets the keyboard several times.
    if (r.min_clrkey && --r.min_clrkey) return;
    if (r.key_down && !r.held(r.key_buf) && !row_has_two_keys(r)) r.kb_state = kb_released;
}

// A release is told once with false. If another key is held by then, the state stays kb_released,
// and the next test latches that key and returns true.
bool coconut_test_kb(nut_reg& r) {
    if (r.kb_state != kb_released) return r.key_down;
    const int key = lowest_held(r);
    if (key && (!r.key_down || r.held(r.key_buf))) {
        coconut_latch(r, key);
        r.min_clrkey = resets_until_clear;
        return true;
    }
    r.key_down = false;
    r.key_buf = 0;
    if (!key) r.kb_state = kb_idle;
    return false;
}

void voyager_latch(sim_handle& sim, nut_reg& r, int code) {
    r.key_buf = static_cast<uint8_t>(code);
    r.key_down = true;
    // In the other states the new key only sets key_down; end_of_wait turns that into kb_pressed
    // later.
    if (r.kb_state == kb_idle) r.kb_state = kb_pressed;
    nut_wake(sim, r);
}

void voyager_press(sim_handle& sim, nut_reg& r, int code) {
    if (code == nut_on_key) {
        // Asked before ON itself is marked as held, so it finds only a partner. ON alone stores
        // its own code as a marker, which the next key pressed replaces.
        const int held = lowest_held(r);
        r.on_combo_key = static_cast<uint8_t>(held ? held : nut_on_key);
    } else if (r.on_combo_key == nut_on_key) {
        r.on_combo_key = static_cast<uint8_t>(code);
    }
    r.hold(static_cast<unsigned>(code), true);
    const bool off = !r.awake && !r.display_on;
    // When the calculator is off, only ON gets through. When it is on, a further key is not
    // latched while one is down.
    if (off ? code == nut_on_key : !r.key_down) voyager_latch(sim, r, code);
}

// As long as the latched key is held, nothing happens. After that a combination puts its partner's
// code in the buffer and latches it only if it is still down; without one, a remaining key takes
// over if it is the only one held.
void voyager_release(sim_handle& sim, nut_reg& r, int combo) {
    if (r.held(r.key_buf)) return;
    r.key_down = false;
    if (r.kb_state == kb_pressed) r.kb_state = kb_released;
    if (combo) {
        r.key_buf = static_cast<uint8_t>(combo);
        if (r.held(r.key_buf)) voyager_latch(sim, r, combo);
    } else if (const int next = lowest_held(r);
               next && held_count(r) == 1 && (r.awake || r.display_on)) {
        voyager_latch(sim, r, next);
    }
}

void end_of_wait(nut_reg& r) {
    r.kb_state = r.key_down ? kb_pressed : kb_idle;
    if (r.key_down) r.awake = true;
}

}  // namespace

void nut_press_key(sim_handle& sim, nut_reg& r, uint32_t code) {
    // A repeated press of a held key is ignored, so key repeat from outside doesn't latch anew.
    if (code < 1 || code > 255 || r.held(code)) return;
    if (r.coconut_keyboard)
        coconut_press(sim, r, static_cast<int>(code));
    else
        voyager_press(sim, r, static_cast<int>(code));
}

void nut_release_key(sim_handle& sim, nut_reg& r, uint32_t code) {
    int combo = 0;
    if (code == all_keys_up) {
        r.held_keys.fill(0);
        r.on_combo_key = 0;
    } else if (code >= 1 && code <= 255) {
        r.hold(code, false);
        if (code == nut_on_key) combo = std::exchange(r.on_combo_key, uint8_t{0});
    } else {
        return;
    }
    // On the HP-41 a release changes only the held keys, and RST KB and CHK KB notice it later. ON
    // without a partner counts as no combination.
    if (!r.coconut_keyboard) voyager_release(sim, r, combo == nut_on_key ? 0 : combo);
}

void nut_reset_keyboard(nut_reg& r) {
    r.kb_state = kb_idle;
    r.held_keys.fill(0);
    r.on_combo_key = 0;
    r.min_clrkey = 0;
    r.key_down = false;
    r.key_buf = 0;
}

// No key counts as held after a restore. A pending one goes to kb_released, so that the program's
// next tests bring the keyboard back to idle.
void nut_restore_keyboard(sim_handle& sim, nut_reg& r) {
    if (!r.coconut_keyboard) return;
    nut_release_key(sim, r, all_keys_up);
    r.key_down = false;
    if (r.kb_state != kb_idle) r.kb_state = kb_released;
}

// A key that is still waiting keeps the processor awake, and so does one that went down before the
// last one went up: CHK KB told the release of that one, and has yet to tell of the new key.
void nut_keyboard_at_sleep(nut_reg& r) {
    const bool untold = r.coconut_keyboard && r.kb_state == kb_released &&
                        (r.display_on ? lowest_held(r) != 0 : r.held(nut_on_key));
    if (r.kb_state == kb_pressed || untold) r.awake = true;
    if (r.kb_state == kb_wait) end_of_wait(r);
}

// Counted down from 32, the wait ends with the 32nd call.
void nut_debounce_cycle(nut_reg& r) {
    if (r.coconut_keyboard) return;
    if (r.kb_debounce) --r.kb_debounce;
    if (!r.kb_debounce) end_of_wait(r);
}

void op_reset_kb(sim_handle&, nut_reg& r, int) {
    // On a Voyager, RST KB has no effect while the key is still down; only a released key moves on
    // to kb_reset.
    if (r.coconut_keyboard)
        coconut_reset_kb(r);
    else if (r.kb_state == kb_released)
        r.kb_state = kb_reset;
}

void op_test_kb(sim_handle&, nut_reg& r, int) {
    if (r.coconut_keyboard) {
        r.carry = coconut_test_kb(r);
        return;
    }
    // A released key is still reported until RST KB has acknowledged it, so a quick press isn't
    // lost. The first test after that answers false and starts the wait for the bouncing to end.
    r.carry = r.kb_state == kb_pressed || r.kb_state == kb_released;
    if (r.kb_state == kb_reset) {
        r.kb_state = kb_wait;
        r.kb_debounce = debounce_cycles;
        r.attention = true;
    }
}
