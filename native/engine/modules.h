// Plug-in modules in the ports of an HP-41.
#pragma once

#include <string>

// What a module file's header calls its hardware.
enum : int { hardware_none = 0, hardware_rambox = 8 };

struct plugin_module {
    std::string path;
    std::string name;
    int port = 0;  // 1..4; 0 or less: none
    std::string digest;
    unsigned ram_blocks = 0;  // as in sim_hp41_ram_present
    int hardware = hardware_none;
    int rambox_bank = 0;
};

inline int plugin_module_get_hardware(const plugin_module* module) {
    return module ? module->hardware : hardware_none;
}
// The banks that a RAMBOX has switched: bit 0 for odd pages, bit 1 for even ones.
inline int plugin_module_get_rambox_bank(const plugin_module& module) {
    return module.hardware == hardware_rambox ? module.rambox_bank : 0;
}
inline bool plugin_module_set_rambox_bank(plugin_module& module, int bank) {
    if (module.hardware != hardware_rambox || bank < 0 || bank > 3) return false;
    module.rambox_bank = bank;
    return true;
}
