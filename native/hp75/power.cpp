/*
 * Starts the HP-75 in two ways that share restart: a cold start blanks RAM and I/O registers,
 * while waking leaves RAM alone and takes the comparator's status from its register.
 */
#include "hp75/power.h"

#include <algorithm>

#include "hp75/memory.h"

namespace {

constexpr size_t keyboard_status = 0x02, comparator_control = 0x80, power_control = 0x82;
constexpr uint64_t low_byte = 0xFF;

// The program begins where the first word of the ROM says.
void restart(hp75_machine& m) {
    m.hpil.reset();
    hp75_select_slot(m, 0);
    m.cpu = {};
    m.cpu.set_pc(hp75_peek_word(m, 0));
    m.interrupts = m.deep_sleep = m.light_sleep = false;
}

}  // namespace

void hp75_cold_start(hp75_machine& m) {
    m.memory.ram.fill(' ');
    std::ranges::fill(m.memory.io(), uint8_t{0});
    restart(m);
    m.keyboard.queue.clear();
    m.clock.comparator_status = 0;
    m.clock.timer &= ~low_byte;
    m.clock.comparator &= ~low_byte;
}

void hp75_wake(hp75_machine& m) {
    restart(m);
    const auto io = m.memory.io();
    m.clock.comparator_status = io[comparator_control];
    io[keyboard_status] &= 0xEF;
    // Bit 5 is set, bit 6 cleared and the rest kept: 0x5F becomes 0x3F.
    io[power_control] = (io[power_control] & 0x9F) | 0x20;
}
