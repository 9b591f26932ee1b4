// Where a model keeps its stack and Last X, as far as they are in data memory.
#pragma once

#include <string_view>

#include "engine/sim.h"

// A Voyager keeps settled values there; the display copy shows what is being entered.
struct voyager_stack {
    const char* models[3];
    int first;  // Y; Z and T follow
    int last_x;
    int display;  // of X
    bool raw;     // low words of integers
};
const voyager_stack* voyager_stack_of(const sim_handle&);  // none for other calculators

// "Last X"; empty when the register is any other.
std::string_view qd_debug_ram_label(const sim_handle&, int address);
