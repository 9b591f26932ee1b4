/*
 * Finds which memory blocks a machine has and chooses those that a new module would fill. The set
 * found by sim_hp41_ram_present can be handed to the other two functions, which answer with a set
 * of the same form and change nothing.
 */
#include "engine/hp41_ram.h"

#include <bit>

#include "engine/memory.h"

namespace {
constexpr unsigned memory_blocks = 0x0F;
constexpr int first_extended = 4;
}  // namespace

unsigned sim_hp41_ram_present(sim_handle& sim) {
    unsigned present = 0;
    for (size_t n = 0; n < hp41_ram_block_table.size(); ++n)
        if (sim_read_ram(sim, hp41_ram_block_table[n].base)) present |= 1u << n;
    return present;
}

unsigned sim_hp41_ram_blocks_by_count(int mem_modules, int xmem_modules, unsigned present) {
    // With present 0b0011 the first free block is 2, so two modules give 0b1100, while three would
    // pass block 3 and give 0.
    const int first_mem = std::countr_one(present & memory_blocks);
    const int first_xmem = first_extended + std::countr_one(present >> first_extended & 7);
    if (first_mem + mem_modules > first_extended) return 0;
    if (first_xmem + xmem_modules > static_cast<int>(hp41_ram_block_table.size())) return 0;
    return ((1u << mem_modules) - 1) << first_mem | ((1u << xmem_modules) - 1) << first_xmem;
}

unsigned sim_hp41_ram_blocks(int mem_modules, int xmem_modules, std::string_view part_number,
                             int port, unsigned present) {
    const bool in_port = port >= 1 && port <= 4;
    unsigned wanted = 0;
    // These cases have fixed blocks: an 82106A in port 2 takes block 1, whatever else is free.
    if (mem_modules == 4 && xmem_modules == 0)
        wanted = memory_blocks;
    else if (mem_modules == 1 && xmem_modules == 0 && in_port && part_number == "82106A")
        wanted = 1u << (port - 1);
    else if (mem_modules == 0 && xmem_modules == 1 && in_port && part_number == "82181A")
        wanted = port % 2 ? 1u << 5 : 1u << 6;
    else
        return sim_hp41_ram_blocks_by_count(mem_modules, xmem_modules, present);
    // One taken block refuses the whole module.
    return wanted & present ? 0 : wanted;
}
