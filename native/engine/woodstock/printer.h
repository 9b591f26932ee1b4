// The PICK chip of the printing desktop models: it drives the thermal printer and keeps the keys
// that were pressed until the firmware asks for them.
#pragma once

#include "engine/chip.h"

chip* pick_install(sim_handle&, plugin_module*, chip_type, int index, int flags);
bool pick_key_buffer_empty(sim_handle&);  // also without such a chip
