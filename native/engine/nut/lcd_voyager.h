// The display of the Voyager calculators.
#pragma once

#include "engine/sim.h"

// The first chip drives the display; a second one only brings three more RAM registers.
chip* voyager_r2d2_install(sim_handle&, plugin_module*, chip_type, int index, int flags);
