// The processor's program as the debugger shows it: a row for each instruction.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/sim.h"

struct qd_debug_row {
    int bank = 0;
    int address = 0;
    int next = 0;               // of the instruction that follows
    int continues = 0;          // where a call comes back to: behind its data
    std::optional<int> target;  // of a branch
    bool call = false;
    bool boundary = false;  // an instruction begins here: the processor can stop in front of it
    std::string place;      // "1#0123"
    std::string words;
    std::string text;
    std::string symbol;  // the name of the address, if any
    char mark = ' ';     // of a breakpoint: '*', or '-' for a disabled one
};
std::vector<qd_debug_row> qd_debug_code(sim_handle&, int start, int count);

// "1#0123"; on an HP-75 "0123", or "4E:6123" in a bank of its ROMs.
std::string qd_debug_place(const sim_handle&, int bank, int address);
// The name of an address in a module or in the HP-41's own ROM; empty when it has none.
std::string qd_debug_symbol(sim_handle&, int bank, int address);
// An address that somebody typed: hexadecimal digits, or a name.
std::optional<int> qd_debug_resolve(sim_handle&, std::string_view text);
