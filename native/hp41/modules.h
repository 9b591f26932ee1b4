// What is in the ROM pages of an HP-41: its modules, their functions and labels.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/sim.h"

// Every page and bank in full, and one line a page, as text.
std::string qd_module_report(sim_handle&);
std::string qd_module_pages(sim_handle&);

struct rom_place {
    int bank = 0;
    int address = 0;
    bool operator==(const rom_place&) const = default;
};
// The label or the function of a module that begins at an address.
std::optional<std::string> qd_module_symbol(sim_handle&, rom_place);
// Where the label or function of this name is, in capitals or not; "2:" before it looks only into
// port 2. None when there are several. Bank -1: any.
std::optional<rom_place> qd_module_resolve(sim_handle&, std::string_view name, int bank = -1);

// Whether the module with this XROM number has a function of this number and name: XROM 29,20 is
// "PRX" while a printer is plugged in.
bool qd_module_xrom_named(sim_handle&, int xrom, int function, std::string_view name);

// A module's name, which its file has in Latin-1, as UTF-8.
std::string qd_state_module_title(std::string_view name);
