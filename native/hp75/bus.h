// How the processor reaches memory. An operand has one to eight bytes, the lowest first. In the I/O
// page registers react to being read and written, and answer a longer access in their own way.
#pragma once

#include <cstring>

#include "hp75/machine.h"

constexpr uint64_t hp75_bytes_mask(int bytes) { return ~uint64_t{0} >> (64 - 8 * bytes); }

uint64_t hp75_read_elsewhere(hp75_machine&, uint16_t address, int bytes);
void hp75_write_elsewhere(hp75_machine&, uint16_t address, uint64_t value, int bytes);
uint64_t hp75_read_io(hp75_machine&, uint16_t address, int bytes);
void hp75_write_io(hp75_machine&, uint16_t address, uint64_t value, int bytes);

// An instruction byte; 0 where there is no memory.
inline uint8_t hp75_fetch(const hp75_machine& m, uint16_t address) {
    const uint8_t* page = m.memory.pages[address / hp75_bank_size];
    return page ? page[address % hp75_bank_size] : 0;
}

// Most operands lie in RAM.
inline uint64_t hp75_read(hp75_machine& m, uint16_t address, int bytes) {
    if (address < 0x8000 || address + 8 > m.memory.ram_end()) [[unlikely]]
        return hp75_read_elsewhere(m, address, bytes);
    uint64_t value;
    std::memcpy(&value, &m.memory.ram[address - 0x8000u], sizeof value);
    return value & hp75_bytes_mask(bytes);
}

inline void hp75_write(hp75_machine& m, uint16_t address, uint64_t value, int bytes) {
    if (address < 0x8000 || address + 8 > m.memory.ram_end() || !m.memory.watches.empty())
        [[unlikely]]
        return hp75_write_elsewhere(m, address, value, bytes);
    const uint64_t mask = hp75_bytes_mask(bytes);
    uint8_t* place = &m.memory.ram[address - 0x8000u];
    uint64_t stored;
    std::memcpy(&stored, place, sizeof stored);
    stored = (stored & ~mask) | (value & mask);
    std::memcpy(place, &stored, sizeof stored);
}
