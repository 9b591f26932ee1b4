// A machine whose system ROM is a few instructions of the test's own, from address 0100 on.
#pragma once

#include <initializer_list>
#include <memory>

#include "hp75/capricorn/processor.h"
#include "hp75/memory.h"
#include "hp75/power.h"

constexpr uint16_t toy_start = 0x0100, toy_stack = 0x9000;

// The first two ROM bytes hold 0100, low byte first, whatever at is: at only moves the code. The
// stack pointer is set last, so that the cold start cannot replace it.
inline std::unique_ptr<hp75_machine> toy(std::initializer_list<unsigned> code,
                                         uint16_t at = toy_start) {
    auto m = std::make_unique<hp75_machine>();
    std::vector<uint8_t> rom(0x8000);
    rom[0] = toy_start & 0xFF;
    rom[1] = toy_start >> 8;
    for (const unsigned byte : code) rom[at++] = static_cast<uint8_t>(byte);
    hp75_load_sysrom(*m, rom);
    hp75_cold_start(*m);
    m->cpu.set_sp(toy_stack);
    return m;
}

// Fills registers upward from first, keeping the low eight bits of each value.
inline void set_registers(hp75_machine& m, unsigned first, std::initializer_list<unsigned> bytes) {
    for (const unsigned byte : bytes) m.cpu.r[first++] = static_cast<uint8_t>(byte);
}
