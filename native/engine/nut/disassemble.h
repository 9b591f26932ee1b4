// The Nut's row in the table of disassemblers.
#pragma once

#include <optional>

#include "engine/sim.h"

std::optional<disassembly> nut_disassemble(sim_handle&, unsigned flags, disassembly_state&);
