// The HP-IL interface in the HP-41's HP-IL module.
#pragma once

#include "engine/sim.h"
#include "links/hpil_interface.h"

chip* grapenuts_install(sim_handle&, plugin_module*, chip_type, int index, int flags);
hpil_interface& grapenuts_interface(chip&);
// After frames have come back by themselves: the processor tests them as flags.
void grapenuts_show_flags(sim_handle*);
