// What the run loop shares with the debugger and with the processors' own loops.
#pragma once

#include <algorithm>

#include "engine/sim.h"

// The processor stands between two instructions.
inline bool at_debug_boundary(sim_handle& sim) {
    return !sim.ops->debug_boundary || sim.ops->debug_boundary(sim);
}

// The machine stops because the debugger wanted it to.
void debugger_stop(sim_handle&);

// A record, a hook or a trace wants to know of every instruction.
inline bool is_watched(const sim_handle& sim) {
    return sim.record || sim.instruction_hook || sim.debug_flags;
}

// Many cycles, plain ones while nobody watches. Either kind answers false when the processor is
// switched off. Whether somebody has begun to watch is worth a look now and then only.
template <class cycle>
inline void run_cycles(sim_handle& sim, uint64_t cycles, cycle plain,
                       bool (*watched)(sim_handle&)) {
    while (cycles && sim.running && !is_watched(sim))
        for (uint64_t slice = std::min<uint64_t>(cycles, 256); slice && sim.running; --slice) {
            if (!plain()) return;
            --cycles;
        }
    while (cycles-- && sim.running && watched(sim)) {
    }
}
