// What a register of data memory has to do with the stack.
#pragma once

#include <string_view>

#include "engine/sim.h"

// "Last X"; empty when the register is any other.
std::string_view qd_debug_ram_label(const sim_handle&, int address);
