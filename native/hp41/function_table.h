// A page of an HP-41's ROM, in the calculator or in a module file, and the table of functions that
// it begins with.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "engine/sim.h"

constexpr int rom_page_size = 4096;
constexpr int rom_page_count = 16;
using rom_words = std::array<uint16_t, rom_page_size>;

// None when the page is empty there, or the calculator is no HP-41.
const rom_words* rom_page(sim_handle&, int bank, int page);

struct function_entry {
    bool user_code = false;  // a keystroke program, and no microcode
    int address = 0;         // from the start of the page; above it for the other half of a pair

    bool in_page() const { return address > 0 && address < rom_page_size; }
};

struct function_table {
    int xrom = 0;
    std::vector<function_entry> entries;
};
// Without entries when the page has no table.
function_table read_function_table(const rom_words&);

// The name that stands backwards before the first word of a function.
std::string function_name(const rom_words&, int entry);
// The name of the label that a program begins with; empty when there is none.
std::string label_name(const rom_words&, int address);

// The function that begins at an offset; empty when there is none.
std::string function_at(const rom_words&, int offset);
