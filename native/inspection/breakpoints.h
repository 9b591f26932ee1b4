// Breakpoints in a calculator's ROM, as the user writes and reads them.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/sim.h"

// Where the processor stands; none when that is no address of the ROM.
std::optional<int> qd_debug_pc(sim_handle&);

struct breakpoint_place {
    int bank;  // 0 to 3; -1: all banks
    int address;
};
// "0123" hexadecimal, "50400o" octal, "2#5100" in one bank; a name of the HP-41's ROM or of a
// module's function, and "@" before it for the latter alone.
std::optional<breakpoint_place> qd_breakpoint_parse(sim_handle&, std::string_view text);

// Sets a breakpoint, or enables the one that is there; without a text where the processor stands.
// False when the text says nothing, or there are too many.
bool qd_breakpoint_set(sim_handle&, std::string_view text);
bool qd_breakpoint_clear(sim_handle&, std::string_view text);
// The breakpoint of this index in the table.
std::optional<std::string> qd_breakpoint_format(sim_handle&, int index);

// The breakpoint that counts at an address: one for its bank, or else the last one for all banks.
const breakpoint* qd_breakpoint_at(const sim_handle&, int bank, int address);
char qd_breakpoint_mark(const sim_handle&, int bank, int address);  // '*', '-' when disabled, ' '
// None, enabled, disabled, none. False when there are too many.
bool qd_breakpoint_cycle(sim_handle&, int bank, int address);
