// The pages that plug-in modules have in the Nut's memory. On another processor there are none.
#pragma once

#include <optional>

#include "engine/sim.h"

// A page of a module file, and where it lies now.
struct module_page {
    int bank;  // slot 0..4
    int page;  // 0..15
    bool ram;
    bool write_enable;
};

int sim_get_rom_page_origin(sim_handle&, int bank, int page);  // page of the module file, or -1
bool sim_set_rom_page_origin(sim_handle&, int bank, int page, int origin);
std::optional<module_page> sim_module_page_info(sim_handle&, const plugin_module&, int origin);
std::optional<int> sim_module_page_read(sim_handle&, const plugin_module&, int origin, int offset);
bool sim_module_page_write(sim_handle&, const plugin_module&, int origin, int offset, int word);
bool sim_module_page_write_enable(sim_handle&, const plugin_module&, int origin, bool enable);

bool sim_page_is_rambox(sim_handle&, int bank, int page);
// Switches the pages of an installed RAMBOX as its bank note says.
void sim_rambox_reconfigure(sim_handle&);
void sim_set_page_bank_group(sim_handle&, int bank, int page, int group);
void sim_remove_module_pages(sim_handle&, const plugin_module&);
