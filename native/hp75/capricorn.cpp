/*
 * Lets the rest of the program work an HP-75 through the general simulator handle: power, display,
 * keys, typed characters and the debugger's views. Each call first finds the machine behind the
 * handle, most of them only if its ROMs are loaded, and does nothing otherwise. What a key does
 * then depends on deep sleep: an awake machine gets it with its modifiers, while a sleeping one
 * reacts to ATTN alone. Shift and Control come from two sources, latches set by their own keys and
 * states held from outside, and either is enough.
 */
#include "hp75/capricorn.h"

#include "engine/tables.h"
#include "hp75/keyboard.h"
#include "hp75/memory.h"
#include "hp75/power.h"
#include "hp75/processor.h"
#include "hp75/symbols.h"

namespace {

constexpr int keyboard_keys = 128;
constexpr int shift_key = 128, control_key = 129, other_shift_key = 131;
constexpr int on_key = 112;     // ATTN
constexpr int attention = 128;  // the same as a character

hp75_machine* with_roms(const sim_handle& sim) {
    hp75_machine* m = capricorn_machine(sim);
    return m && m->memory.rom_loaded ? m : nullptr;
}

void wake(hp75_machine& m) {
    hp75_wake(m);
    m.wake_now = true;
}

void press(hp75_machine& m, int number, bool shift, bool control) {
    hp75_phys_key(m, number, shift, control);
    // An assignment, not just a setting: outside light sleep it clears the flag.
    m.wake_now = m.light_sleep;
}

}  // namespace

hp75_machine* capricorn_machine(const sim_handle& sim) {
    return sim.arch == arch_capricorn ? static_cast<hp75_machine*>(sim.processor) : nullptr;
}

bool capricorn_is_off(const sim_handle& sim) {
    const hp75_machine* m = with_roms(sim);
    return m && m->deep_sleep;
}

void capricorn_power_on(sim_handle& sim) {
    // A machine that is off has passed the check for ROMs, so the pointer cannot be null here.
    if (capricorn_is_off(sim)) wake(*capricorn_machine(sim));
}

std::optional<hp75_display> capricorn_display(const sim_handle& sim) {
    const hp75_machine* m = capricorn_machine(sim);
    if (!m) return std::nullopt;
    return hp75_get_display(*m);
}

void capricorn_key(sim_handle& sim, int number, bool down) {
    hp75_machine* m = with_roms(sim);
    if (!m) return;
    hp75_keyboard& keys = m->keyboard;
    // Releases do nothing. Shift and Control are latches that change at each press, so a second
    // press takes the first back.
    if (!down) return;
    // The modifiers come before the question of sleep, so they can be latched while the machine is
    // off.
    if (number == shift_key || number == other_shift_key) {
        keys.shift_latch = !keys.shift_latch;
    } else if (number == control_key) {
        keys.control_latch = !keys.control_latch;
    } else if (number >= 0 && number < keyboard_keys && !m->deep_sleep) {
        press(*m, number, keys.shift_latch || keys.shift_held,
              keys.control_latch || keys.control_held);
        // A latch serves one key; held modifiers stay until capricorn_hold changes them.
        keys.shift_latch = keys.control_latch = false;
    } else if (number == on_key) {
        // Reached only in deep sleep, since 112 is also an ordinary keyboard number that the
        // branch above takes while the machine is awake.
        wake(*m);
    }
}

// The caller gives the modifiers, and the latches are neither used nor cleared. In deep sleep the
// key is lost, ATTN included.
void capricorn_press(sim_handle& sim, int number, bool shift, bool control) {
    hp75_machine* m = with_roms(sim);
    if (m && !m->deep_sleep) press(*m, number, shift, control);
}

void capricorn_type(sim_handle& sim, int code) {
    hp75_machine* m = with_roms(sim);
    if (!m) return;
    if (!m->deep_sleep) {
        hp75_key(*m, code);
        m->wake_now = m->light_sleep;
    } else if (code == attention) {
        // In deep sleep other characters are lost, and this one only wakes the machine without
        // being typed.
        wake(*m);
    }
}

void capricorn_hold(sim_handle& sim, bool shift, bool control) {
    if (hp75_machine* m = capricorn_machine(sim)) {
        m->keyboard.shift_held = shift;
        m->keyboard.control_held = control;
    }
}

bool capricorn_modifier_down(const sim_handle& sim, int number) {
    const hp75_machine* m = capricorn_machine(sim);
    if (!m) return false;
    const hp75_keyboard& keys = m->keyboard;
    if (number == shift_key || number == other_shift_key)
        return keys.shift_latch || keys.shift_held;
    return number == control_key && (keys.control_latch || keys.control_held);
}

capricorn_decoder capricorn_debug_state(const sim_handle& sim) {
    const hp75_machine* m = with_roms(sim);
    if (!m) return {};
    // The pointers have six bits. The last 0 says that no argument words are due, so an
    // instruction is expected at the program counter.
    return {m->cpu.arp & 077, m->cpu.drp & 077, 0};
}

std::optional<capricorn_row> capricorn_debug_row(const sim_handle& sim, uint16_t address,
                                                 capricorn_decoder& state) {
    const hp75_machine* m = with_roms(sim);
    if (!m) return std::nullopt;
    // An address that cannot be read shows as 0xFF. The functions keep only the machine's pointer
    // and are used during this call.
    const capricorn_source source{
        [m](uint16_t at) { return hp75_peek(*m, at).value_or(0xFF); },
        [m](uint16_t at) { return hp75_symbol(*m, at); },
    };
    return cap_disassemble(source, address, state);
}

uint16_t capricorn_return_address(const sim_handle& sim, int level) {
    const hp75_machine* m = with_roms(sim);
    // Level 0 is the word at SP - 2, level 1 the one at SP - 4, and the subtraction wraps at 16
    // bits. Data pushed on the stack in between is counted as a return address too.
    return m ? hp75_peek_word(*m, static_cast<uint16_t>(m->cpu.sp() - 2 * level - 2)) : uint16_t{0};
}
