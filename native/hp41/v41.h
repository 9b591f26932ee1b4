// Instructions, breakpoints, traces and status lines of an HP-41 in the columns that its users know
// from other listings. Nothing for calculators without a Nut.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/sim.h"

enum class v41_radix { hexadecimal, octal };  // of addresses

// Words, label, mnemonic and operands, with tabs between them.
std::optional<std::string> qd_v41_instruction(sim_handle&, int bank, int address, v41_radix);
std::optional<std::string> qd_v41_breakpoint_line(sim_handle&, int bank, int address, v41_radix);
// With the words of the instruction, or without.
std::optional<std::string> qd_v41_trace_line(sim_handle&, int bank, int address, v41_radix,
                                             bool words);

// A character for each bit from `highest` to `lowest`: the last digit of its number, or "-".
std::string qd_v41_bits(unsigned value, int highest, int lowest);
std::optional<std::string> qd_v41_bk(sim_handle&);  // the active banks
std::optional<std::string> qd_v41_fi(sim_handle&);  // the flag inputs
std::optional<std::string> qd_v41_st(sim_handle&);  // the status bits
