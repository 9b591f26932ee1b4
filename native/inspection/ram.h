// A calculator's data memory as the debugger shows it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/sim.h"
#include "inspection/registers.h"

struct qdq_app;

constexpr int qd_debug_memory_row = 16;  // registers of a page
int qd_debug_ram_limit(sim_handle&);     // registers that have an address; 0: none

// The page of an address, a line for each register; or one that says why there is none.
std::vector<std::string> qd_debug_memory(sim_handle&, int address, qd_debug_format);

// Hexadecimal digits, "0x" before them or not, and nothing else.
std::optional<uint64_t> qd_debug_number(std::string_view text);
