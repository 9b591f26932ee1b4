// The HP-41's display driver.
#pragma once

#include "engine/sim.h"

chip* coconut_lcd_install(sim_handle&, plugin_module*, chip_type, int index, int flags);
// The character code at a position from the left, 0..11; -1 elsewhere.
int coconut_lcd_code(sim_handle&, int position);
