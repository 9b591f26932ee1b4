// HEPAX: a module whose ROM of four banks can move itself to another page, and whose RAM holds
// programs in machine code.
#pragma once

#include <memory>

#include "engine/nut/nut.h"

chip* hepax_install(sim_handle&, plugin_module*, chip_type, int index, int flags);

bool hepax_can_move_rom_to_page(sim_handle&, int page);
bool hepax_move_rom_to_page(sim_handle&, int page);

// The ROM while it is out of the memory, so that modules can be rearranged.
struct hepax_rom {
    std::array<std::unique_ptr<nut_page>, 4> banks;
    int page = -1;  // where it was; -1: nothing is held
};
bool hepax_suspend_rom(sim_handle&, hepax_rom& holder);
bool hepax_resume_rom(sim_handle&, hepax_rom& holder);

int hepax_home_page(sim_handle&);  // -1 without a HEPAX
// Nothing but HEPAX and RAMBOX pages lies at the home page.
bool hepax_exportable_home(sim_handle&);
// Moves the ROM to the first free page, unless `skip` or there is none.
bool hepax_reconfigure(sim_handle&, bool skip);
