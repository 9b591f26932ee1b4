// The I/O registers, FF00 to FFFF. Most keep what was written; a longer access to one of them does
// not go on to the next, but gets what the register has to add.
#include "hp75/bus.h"
#include "hp75/clock.h"
#include "hp75/memory.h"
#include "hp75/pod.h"
#include "hp75/sound.h"

namespace {

enum io : uint8_t {
    interrupts_on = 0x00,
    interrupts_off = 0x01,
    keyboard_status = 0x02,
    keyboard_scan = 0x08,
    hpil_first = 0x10,
    hpil_last = 0x17,
    bank_first = 0x30,
    bank_last = 0x5F,
    no_bank_first = 0x41,
    no_bank_last = 0x4F,
    pod_first = 0x60,
    pod_last = 0x6F,
    comparator_control = 0x80,
    timer_control = 0x81,
    power = 0x82,
    lcd = 0xFC,
};

constexpr uint8_t key_waiting = 0x20;
constexpr uint8_t clear_timer = 0x10;
constexpr uint8_t stop = 0x40, stop_lightly = 0x20;
// The counts have 40 bits. In an access of six bytes the lowest is the control byte and the other
// five are the count.
constexpr uint64_t count_mask = 0xFF'FFFF'FFFF;

uint8_t byte_of(uint64_t value, int n) { return static_cast<uint8_t>(value >> 8 * n); }

// Position 0 fills the line, 80 is its leftmost cell.
void write_lcd(hp75_machine& m, uint8_t position, uint8_t code) {
    if (position == 0) m.lcd.fill(code);
    // Position 80 goes to cell 0 and 47 to cell 33; other positions except 0 change nothing.
    if (position >= 47 && position <= 80) m.lcd[80u - position] = code;
}

void write_power(hp75_machine& m, uint8_t value) {
    // Without the stop bit nothing happens. With it, the second bit chooses the light sleep, from
    // which hp75_deliver_event() can wake the machine.
    if (value & stop) (value & stop_lightly ? m.light_sleep : m.deep_sleep) = true;
}

}  // namespace

void hp75_write_io(hp75_machine& m, uint16_t address, uint64_t value, int bytes) {
    const auto at = static_cast<uint8_t>(address);
    const auto first = static_cast<uint8_t>(value);
    // Only the lowest byte is kept, as the part of the register that a later read returns.
    const auto store = [&] { m.memory.io()[at] = first; };
    if (at >= hpil_first && at <= hpil_last) {
        // Unlike the other registers, these take a longer access byte by byte, each going to the
        // next register.
        for (int n = 0; n < bytes; ++n) {
            m.memory.io()[static_cast<size_t>(at + n)] = byte_of(value, n);
            m.hpil.write(at - hpil_first + n, byte_of(value, n));
        }
        return;
    }
    // No bank has an odd id, so these select none.
    if (at >= bank_first && at <= bank_last) {
        // The address alone chooses the bank; the value written is ignored.
        if (at % 2 == 0 || (at >= no_bank_first && at <= no_bank_last)) hp75_select_slot(m, at);
        return;
    }
    if (at >= pod_first && at <= pod_last) return hp75_pod_write(m, at - pod_first, value, bytes);
    switch (at) {
        case interrupts_on:
        case interrupts_off:
            // Here too the address decides and not the value.
            m.interrupts = at == interrupts_on;
            return;
        case comparator_control:
            hp75_speaker_write(m, first);
            m.clock.comparator_status = first;
            // A shorter write changes the control byte alone. The six-byte value 0x000000050002
            // sets the status to 02 and the comparator to 0x500.
            if (bytes >= 6) m.clock.comparator = value >> 8 & count_mask;
            return store();
        case timer_control:
            // Clearing comes before loading, so a six-byte write with this bit set still ends with
            // the count it brings.
            if (first & clear_timer) m.clock.timer = 0;
            if (bytes >= 6) m.clock.timer = value >> 8 & count_mask;
            return store();
        case power:
            write_power(m, first);
            return store();
        case keyboard_status:
        case keyboard_scan:
            return store();
        case lcd:
            // The low byte is the position and the second one the character, so a write of one
            // byte has nothing to show.
            if (bytes >= 2) write_lcd(m, first, byte_of(value, 1));
            return;
        default:
            return;
    }
}

uint64_t hp75_read_io(hp75_machine& m, uint16_t address, int bytes) {
    const auto at = static_cast<uint8_t>(address);
    uint8_t& stored = m.memory.io()[at];
    if (at >= hpil_first && at <= hpil_last) {
        uint64_t value = 0;
        for (int n = 0; n < bytes; ++n) {
            const uint8_t byte = m.hpil.read(at - hpil_first + n);
            // The copy in memory follows what the loop's registers returned.
            m.memory.io()[static_cast<size_t>(at + n)] = byte;
            value |= static_cast<uint64_t>(byte) << 8 * n;
        }
        return value;
    }
    if (at >= pod_first && at <= pod_last && m.pod.kb)
        return hp75_pod_read(m, at - pod_first, bytes);
    const uint64_t mask = hp75_bytes_mask(bytes);
    switch (at) {
        case keyboard_status: {
            // The value is put together before the waiting bit is cleared, so the reader still
            // sees that bit. Clearing it is what lets press_key() hand over the next key.
            const uint64_t value = stored | static_cast<uint64_t>(m.keyboard.key) << 8;
            stored &= static_cast<uint8_t>(~key_waiting);
            return value & mask;
        }
        case keyboard_scan:
            return 0;
        case comparator_control:
            return ((stored & 0xA3u) | m.clock.comparator << 8) & mask;
        case timer_control:
            if (bytes >= 2) hp75_speaker_read(m);
            return (stored | m.clock.timer << 8) & mask;
        case lcd:
            return stored & 0xFEu;
        default:
            return stored;
    }
}
