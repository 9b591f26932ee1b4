// The names of routines in the HP-41's own ROMs, as its listings call them.
//
// Few of their addresses are known here. A file "hp41-labels.txt" beside the calculator's
// definition tells the others: a name and a hexadecimal address on a line.
#pragma once

#include <optional>
#include <string_view>

#include "engine/sim.h"

// The address of a name, in capitals or not; none when it has none, and for other calculators.
std::optional<int> qd_breakpoint_lookup_name(sim_handle&, std::string_view name);
// The name of an address in bank 0; empty when it has none.
std::string_view qd_breakpoint_label(sim_handle&, int address);
