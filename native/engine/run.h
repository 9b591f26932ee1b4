// What the run loop and the debugger share.
#pragma once

#include "engine/sim.h"

// The processor stands between two instructions.
inline bool at_debug_boundary(sim_handle& sim) {
    return !sim.ops->debug_boundary || sim.ops->debug_boundary(sim);
}

// The machine stops because the debugger wanted it to.
void debugger_stop(sim_handle&);
