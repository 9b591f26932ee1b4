// The clock chip of the HP-41's time module.
#pragma once

#include "engine/sim.h"

chip* phineas_install(sim_handle&, plugin_module*, chip_type, int index, int flags);

// The interval timer counts single hundredths of a second, which is a stopwatch on the display.
bool phineas_one_centisecond_interval(const sim_handle&);
