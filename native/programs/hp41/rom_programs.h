// Programs that lie in the ROM of an HP-41's modules, a byte a word.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/stepping.h"

struct hp41_rom_program {
    uint32_t id = 0;  // as in program_position
    std::string name;
};
std::vector<hp41_rom_program> qd_hp41_rom_catalog(sim_handle&);

struct hp41_rom_line {
    std::string text, codes;
};
// None when no program begins there.
std::optional<std::vector<hp41_rom_line>> qd_hp41_rom_listing(sim_handle&, uint32_t program);

// The step at the program pointer, in a module and in RAM; `exact`: it begins there.
program_position qd_hp41_rom_step(sim_handle&, bool exact);
program_position qd_hp41_pointer_step(sim_handle&, bool exact);
