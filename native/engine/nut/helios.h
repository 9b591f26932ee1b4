// The HP-41's thermal printer. Its lines leave as messages of the chip, 168 columns each.
#pragma once

#include <functional>

#include "engine/sim.h"

chip* helios_install(sim_handle&, plugin_module*, chip_type, int index, int flags);

// Somebody beside the paper who gets every byte that is sent to the printer. There is one at a
// time: a second owner is refused. Without a receiver the place is free again.
bool helios_transport(chip&, const void* owner, std::function<void(uint8_t)> receiver);
bool helios_transport_owned(chip&, const void* owner);
