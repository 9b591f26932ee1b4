// Plug-in modules in the ports of an HP-41.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/module_file.h"

struct sim_handle;

// What a module file's header calls its hardware.
enum : int {
    hardware_none = 0,
    hardware_printer = 1,
    hardware_card_reader = 2,
    hardware_time = 3,
    hardware_wand = 4,
    hardware_hpil = 5,
    hardware_infrared = 6,
    hardware_hepax = 7,
    hardware_rambox = 8,
    hardware_mldl2000 = 9,
    hardware_clonix = 10,
};

// A name that the user gave to an address in a module, from the file beside it that ends in ".sym".
struct private_label {
    int page;     // of the module file
    int bank;     // 0 to 3
    int address;  // within the page
    std::string label;
};

struct plugin_module {
    std::string path;
    std::string name;  // Latin-1, as the file has it
    int port = 0;      // 1..4; 0 or less: none
    mod1_header header;
    std::string digest;       // of the file
    unsigned ram_blocks = 0;  // that came with the module, as in sim_hp41_ram_present
    int rambox_bank = 0;
    std::vector<private_label> labels;
};

// Plugs a module in; none with the reason, in words for the user, and then nothing has changed. The
// same file in the same port again is the module that is there. `without_chip` leaves out the
// hardware that the module brings.
plugin_module* sim_install_module(sim_handle&, const std::string& path, int port, bool without_chip,
                                  std::string& error);
// Refused while a chip of the module is installed, and for a module that brought memory.
bool sim_remove_module(sim_handle&, plugin_module&);
plugin_module* plugin_module_get_by_port(const sim_handle&, int port);

// Where a page of a module file goes that asks for a page below 8: the FORTH module shares page 5
// with the time module, and knows to live in page 7 as well.
int sim_fixed_page_target(sim_handle&, std::string_view module_title, int page);

inline int plugin_module_get_hardware(const plugin_module* module) {
    return module ? module->header.hardware : int{hardware_none};
}
// The banks that a RAMBOX has switched: bit 0 for odd pages, bit 1 for even ones.
inline int plugin_module_get_rambox_bank(const plugin_module& module) {
    return module.header.hardware == hardware_rambox ? module.rambox_bank : 0;
}
inline bool plugin_module_set_rambox_bank(plugin_module& module, int bank) {
    if (module.header.hardware != hardware_rambox || bank < 0 || bank > 3) return false;
    module.rambox_bank = bank;
    return true;
}
