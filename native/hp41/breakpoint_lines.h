// Breakpoints as they stand in LOD files: a line ":BREAKPT 1 201A4" with a flag, and with the bank
// before the address.
#pragma once

#include <optional>
#include <string>

#include "engine/sim.h"

// Sets the breakpoint of such a line. False when it does not fit, or there are too many.
bool qd_breakpoint_lod_import(sim_handle&, int enabled, unsigned value);
// All breakpoints; none when there are too many for a file.
std::optional<std::string> qd_breakpoint_lod_export(sim_handle&);
