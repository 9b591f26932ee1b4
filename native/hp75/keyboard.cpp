/*
 * Keeps the keys that were pressed or typed in a queue and hands them to the machine when it is
 * ready. Physical keys go through the status register FF02 and an interrupt, typed codes into the
 * operating system's own variables, except that with the Diagnostic ROM they become keys as well.
 * hp75_deliver_event() delivers at most one event per call, and a key that is refused stays at the
 * front for a later one.
 */
#include "hp75/keyboard.h"

#include "hp75/capricorn/processor.h"
#include "hp75/memory.h"

namespace {

constexpr size_t longest_queue = 63;
constexpr int physical_keys = 128;

constexpr uint16_t keyboard_vector = 4, hpil_vector = 6, clock_vector = 8;
constexpr uint8_t comparator_enabled = 0x02;

// The keyboard's status register, FF02.
constexpr size_t status_register = 0x02;
constexpr uint8_t interrupt_enabled = 0x02, no_shift = 0x04, no_control = 0x08, key_waiting = 0x20;
// All bits but 0x20, 0x08 and 0x04, the three that set_key() writes anew for each key.
constexpr uint8_t kept_status = 0xD3;

// The operating system takes a character at a time from here.
constexpr uint16_t has_character = 0x8284, character = 0x835F;
constexpr int attention = 128;

// The keys of the characters 42 to 143, for the Diagnostic ROM, which knows keys alone. 0: none.
constexpr uint8_t keys_by_code[] = {
    35,  47,  61,  33,  8,   3,   41,  104, 99,  107, 103, 111, 97, 105, 101, 109, 0,  // * to :
    19,  0,   27,  0,   0,   0,   67,  49,  55,  71,  91,  79,  65, 73,  85,  69,  77,
    24,  53,  // ; to M
    57,  93,  40,  88,  87,  75,  95,  89,  63,  83,  59,  81,  51, 0,   0,   0,   0,
    0,   0,                                                                        // N to `
    67,  49,  55,  71,  91,  79,  65,  73,  85,  69,  77,  24,  53, 57,  93,  40,  // a to p
    88,  87,  75,  95,  89,  63,  83,  59,  81,  51,  0,   0,   0,  0,   0,        // q to 127
    112, 120, 115, 123, 119, 127, 113, 121, 117, 125, 45,  37,  72, 11,  43,  39,  // 128 to 143
};
static_assert(std::size(keys_by_code) == 143 - 42 + 1);

void set_key(hp75_machine& m, int number, uint8_t status) {
    // The lowest bit is set in each key's value: key 7 becomes 15, and key 0 becomes 1 and not 0.
    m.keyboard.key = static_cast<uint32_t>(2 * number + 1);
    uint8_t& kept = m.memory.io()[status_register];
    kept = static_cast<uint8_t>((kept & kept_status) | key_waiting | status);
}

// Each returns whether the key was taken.
bool press_key(hp75_machine& m, const hp75_key_press& key) {
    const uint8_t status = m.memory.io()[status_register];
    const bool interrupts = m.interrupts && (status & interrupt_enabled);
    // The previous key must have been read from FF02 first, which clears this bit; otherwise it
    // would be overwritten.
    if (status & key_waiting) return false;
    if (!interrupts && !m.memory.diagnostic) return false;
    // Both bits work in reverse: they are set when Shift or Ctrl is not held.
    set_key(m, key.code, (key.shift ? 0 : no_shift) | (key.control ? 0 : no_control));
    if (interrupts) capricorn_interrupt(m, keyboard_vector);
    return true;
}

bool type_key(hp75_machine& m, const hp75_key_press& key) {
    if (m.memory.diagnostic) {
        if (m.memory.io()[status_register] & key_waiting) return false;
        // A code without a key is dropped but reported as taken, or it would block the queue for
        // good.
        if (const int number = hp75_key_of(key.code)) set_key(m, number, no_shift | no_control);
        return true;
    }
    const uint8_t full = *hp75_peek(m, has_character);
    // Bit 0 says that the last character has not been fetched yet. Attention does not wait for
    // that and replaces it.
    if (!m.interrupts || (key.code != attention && (full & 1))) return false;
    hp75_poke(m, has_character, full | 1);
    hp75_poke(m, character, key.code);
    return true;
}

bool deliver_key(hp75_machine& m) {
    auto& queue = m.keyboard.queue;
    if (queue.empty()) return false;
    const hp75_key_press key = queue.front();
    if (!(key.physical ? press_key(m, key) : type_key(m, key))) return false;
    queue.pop_front();
    return true;
}

bool interrupt_if(hp75_machine& m, bool due, uint16_t vector) {
    if (!due || !m.interrupts) return false;
    capricorn_interrupt(m, vector);
    return true;
}

}  // namespace

int hp75_key_of(int code) {
    if (code == ' ') return 7;
    if (code == 8) return 39;
    if (code == 13) return 23;
    // The table begins at 42, so 'A', which is 65, is entry 23 and gives key 67, as 'a' does. The
    // three codes above lie below the table.
    return code >= 42 && code <= 143 ? keys_by_code[code - 42] : 0;
}

void hp75_key(hp75_machine& m, int code) {
    if (code > 0 && code <= 0xFF && m.keyboard.queue.size() < longest_queue)
        m.keyboard.queue.push_back({.code = static_cast<uint8_t>(code)});
}

// Undoes the latest hp75_key() if the code is still to be had. While anything is queued only the
// last entry can be it; with an empty queue it may already lie in the operating system's variable,
// where clearing bit 0 withdraws it.
void hp75_take_back(hp75_machine& m, int code) {
    auto& queue = m.keyboard.queue;
    if (!queue.empty()) {
        if (!queue.back().physical && queue.back().code == code) queue.pop_back();
        return;
    }
    const uint8_t full = *hp75_peek(m, has_character);
    if ((full & 1) && hp75_peek(m, character) == code)
        hp75_poke(m, has_character, static_cast<uint8_t>(full & ~1));
}

void hp75_phys_key(hp75_machine& m, int number, bool shift, bool control) {
    if (number >= 0 && number < physical_keys && m.keyboard.queue.size() < longest_queue)
        m.keyboard.queue.push_back({static_cast<uint8_t>(number), true, shift, control});
}

bool hp75_deliver_event(hp75_machine& m) {
    // The lowest eight bits of both counts are left out: with a comparator of 0x500 the alarm is
    // not due at 0x5FF but at 0x600.
    const bool alarm = m.clock.comparator >> 8 < m.clock.timer >> 8 &&
                       (m.clock.comparator_status & comparator_enabled);
    // The first event that is delivered ends the chain, so the clock goes before keys and keys
    // before the loop. Any of them ends the light sleep; with interrupts off neither the clock nor
    // the loop can.
    if (interrupt_if(m, alarm, clock_vector) || deliver_key(m) ||
        interrupt_if(m, m.hpil.interrupts(), hpil_vector))
        m.light_sleep = false;
    return !m.light_sleep;
}
