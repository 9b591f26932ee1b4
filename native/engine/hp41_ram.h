// The memory that modules add to an HP-41, in seven blocks. A set of blocks has a bit for each: 0
// to 3 the memory modules, 4 the extended functions, 5 and 6 the extended memory modules.
#pragma once

#include <array>
#include <string_view>

struct sim_handle;

struct hp41_ram_block {
    int base;  // first register
    int size;
};
constexpr std::array<hp41_ram_block, 7> hp41_ram_block_table{
    {{0x100, 64}, {0x140, 64}, {0x180, 64}, {0x1C0, 64}, {0x040, 128}, {0x201, 239}, {0x301, 239}}};

unsigned sim_hp41_ram_present(sim_handle&);

// The blocks that a module with these memory modules in it brings; 0 when they are taken, do not
// fit, or there are none.
unsigned sim_hp41_ram_blocks(int mem_modules, int xmem_modules, std::string_view part_number,
                             int port, unsigned present);
// The same by the number of modules alone: each takes the next free block of its kind.
unsigned sim_hp41_ram_blocks_by_count(int mem_modules, int xmem_modules, unsigned present);
