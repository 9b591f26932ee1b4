// The RAM pages of the modules in an HP-41.
#pragma once

#include <vector>

#include "engine/sim.h"

struct module_ram_page {
    const plugin_module* module;
    int slot;  // its number in the module file
    int bank;  // 0 to 3; 4: hidden under the HEPAX ROM
    int page;
    bool write_enable;
};
// From the highest page down, and within one by bank.
std::vector<module_ram_page> module_ram_pages(sim_handle&);
