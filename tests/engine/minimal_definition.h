// The least that a definition must say to open a calculator: a clock, a display whose character 0
// lights a segment, all the memory that a model can have, and one key.
#pragma once

#include <string>

// Turns a row of a table into the XML text of a calculator, ready for Machine::open to load. A
// test takes a row directly or by name and hands it to minimal_definition with a model and a
// variant. The strings are joined as they stand, without escaping, so a model must hold no quotes
// or angle brackets.
struct minimal_platform {
    const char* name;
    const char* arch;
    const char* display_chip;  // identification and type
    // 0 leaves the memory element out of the definition.
    int data_registers;
};

inline constexpr minimal_platform minimal_platforms[] = {
    {"classic", "classic", "id='anode_driver' type='classic_anode_driver'", 10},
    {"woodstock", "woodstock", "id='rom_0_anode_driver' type='woodstock_rom_anode_driver'", 256},
    {"hawkeye", "woodstock", "id='rom_0_anode_driver' type='woodstock_rom_anode_driver'", 256},
    {"topcat", "woodstock", "id='rom_0_anode_driver' type='woodstock_rom_anode_driver'", 256},
    {"clyde", "woodstock", "id='rom_0_anode_driver' type='woodstock_rom_anode_driver'", 256},
    {"kiss", "woodstock", "id='rom_0_anode_driver' type='woodstock_rom_anode_driver'", 256},
    {"spice", "woodstock", "id='act' type='spice_act'", 256},
    {"cricket", "cricket", "id='act' type='cricket_act'", 0},
    {"coconut", "nut", "id='coconut_lcd_0' type='coconut_lcd'", 1024},
    {"voyager", "nut", "id='lcd' type='voyager_r2d2'", 1024},
};

inline std::string minimal_definition(const minimal_platform& platform,
                                      const std::string& model = "test", int arch_variant = 0) {
    // The std::string makes this a comparison of text; two const char pointers would compare
    // addresses.
    const bool voyager = platform.name == std::string("voyager");
    // Either of the two low bits of the variant widens a row of 10 registers: variant 2 gives 100,
    // variant 4 leaves 10.
    const int registers = platform.data_registers == 10 && arch_variant & 3
                              ? 100  // a Classic with addresses of two digits
                              : platform.data_registers;
    std::string text = "<calcdef version='1.0' arch='" + std::string(platform.arch) +
                       "' platform='" + platform.name + "' model='" + model + "' arch_variant='" +
                       std::to_string(arch_variant) + "'><chip " + platform.display_chip +
                       "><inst_clock freq='200000'/>";
    if (registers)
        text +=
            "<memory addr_space='data' base_addr='0' size='" + std::to_string(registers) + "'/>";
    text += voyager ? "<lcd digits='11' segments='10'><digit digit='1'>"
                      "<segment segment='a' reg='9' bit='48'/></digit></lcd>"
                    : "<chargen type='segment' count='1'><char id='0'>a</char>"
                      "<char id='48'>a</char></chargen>";
    return text + "</chip><keyboard><key user_keycode='1' hw_keycode='0x12'/></keyboard></calcdef>";
}

// An unknown name gives the first row, classic, without an error, so the order of the table
// matters here.
inline const minimal_platform& minimal_platform_named(const std::string& name) {
    for (const minimal_platform& one : minimal_platforms)
        if (name == one.name) return one;
    return minimal_platforms[0];
}
