// The clock chip of the HP-41's time module.
#pragma once

#include "engine/sim.h"

chip* phineas_install(sim_handle&, plugin_module*, int type, int index, int flags);

// The chip counts the processor's cycles, or, in real time, what the application tells it. It has a
// crystal of its own: so many cycles are a second of its time whatever the processor's clock is.
constexpr int phineas_cycles_per_second = 6700;
void phineas_set_real_time(sim_handle&, bool on);
void phineas_advance_cycles(sim_handle&, uint64_t cycles);

// The interval timer counts single hundredths of a second, which is a stopwatch on the display.
bool phineas_one_centisecond_interval(const sim_handle&);
