// The emitter in the HP-41's infrared printer module.
#pragma once

#include <functional>

#include "engine/sim.h"

chip* blinky_install(sim_handle&, plugin_module*, chip_type, int index, int flags);
// Gets each byte that is emitted; none stops it. False for another chip.
bool blinky_transport(chip&, std::function<void(uint8_t)> receiver);
