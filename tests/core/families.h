// A small definition for each processor family, with the chips that its calculators have. There is
// no microcode.
#pragma once

#include <array>
#include <string>

#include "mini_calculator.h"

// One processor family as the tests need it: a name for messages, a model, and the whole text of
// its definition. The model also names the folder and the files in it, so two families with the
// same model would overwrite each other in one MiniCalculator.
struct Family {
    const char* name;
    const char* model;
    std::string definition;
    // Registers that a calculator sets anew when it is restored: no key is held then, and clocks
    // went on.
    const char* renewed = "";
    std::string path(const MiniCalculator& mini) const {
        return mini.root + model + "/" + model + ".kml";
    }
    // The order matters: add already puts a definition into the folder, and the family's own has
    // to replace it. The two files for the low-power board are written for the other families as
    // well, so that callers need not tell them apart. After this, path names a skin that can be
    // opened.
    void write(const MiniCalculator& mini) const {
        mini.add(model, model, MiniCalculator::skin(model));
        const std::string folder = std::string(model) + "/";
        mini.write(folder + model + ".qcf", definition);
        // For a low-power board: a program of NOPs, and a flash with something in it.
        mini.write(folder + "lp-woodstock.bin", std::string(65536, '\0'));
        mini.write(folder + "lp-woodstock-flash.bin", std::string(5000, '\x12'));
    }
};

// Puts the chips of a family between the machine's attributes and a keyboard with the keys 1 to
// 99. Both codes of a key are the same number, so a test can press any key of a face, such as 17
// or 36, and find the same number in the machine. The caller's text goes in as it is and must be
// valid XML with single quotes round its attributes.
inline std::string family_definition(const std::string& machine, const std::string& chips) {
    std::string text = "<calcdef version='1.0' " + machine + ">" + chips + "<keyboard>";
    for (int key = 1; key < 100; ++key)
        text += "<key user_keycode='" + std::to_string(key) + "' hw_keycode='" +
                std::to_string(key) + "'/>";
    return text + "</keyboard></calcdef>";
}

inline const std::array<Family, 10>& families() {
    // Makes the processor chip that the Woodstock relatives share; id and type tell them apart.
    // What comes as more is added behind the closing tag, so it has to consist of whole chips. A
    // pattern has one place for each of the 8 segments and a dot for a dark one: "abcdef.." lights
    // the first six, ".bc....." the second and third.
    const auto act = [](const std::string& id, const std::string& type, const std::string& more) {
        return "<chip id='" + id + "' type='" + type +
               "'><inst_clock freq='196000'/><chargen type='segment' count='8'>"
               "<char id='0'>abcdef..</char><char id='1'>.bc.....</char></chargen>"
               "<memory addr_space='inst' base_addr='0' size='4096'/>"
               "<memory addr_space='data' base_addr='0' size='64'/></chip>" +
               more;
    };
    const std::string classic =
        "<chip id='ctc' type='classic_ctc'><inst_clock freq='200000'/></chip>"
        "<chip id='ram' type='classic_ram'>"
        "<memory addr_space='data' base_addr='0' size='8'/></chip>"
        "<chip id='anode_driver' type='classic_anode_driver'><chargen type='segment' count='8'>"
        "<char id='0'>abcdef..</char></chargen></chip>";
    // The data memory has a gap: registers 0 to 15 and 192 to 255 exist, and nothing is declared
    // between them. The clock chip here is why this family names registers that are renewed.
    const std::string coconut =
        "<chip id='coconut_lcd_0' type='coconut_lcd'><chargen type='segment' count='2'>"
        "<char id='1'>a.</char></chargen></chip>"
        "<chip id='cpu' type='nut_cpu'><inst_clock freq='360000'/>"
        "<memory addr_space='inst' base_addr='0' size='4096'/>"
        "<memory addr_space='data' base_addr='0' size='16'/>"
        "<memory addr_space='data' base_addr='192' size='64'/></chip>"
        "<chip id='clock' type='nut_phineas'/>";
    // Again two blocks of data memory, registers 0 to 7 and 64 to 79. A single segment is wired in
    // the display, enough for a definition but not for readable digits.
    const std::string voyager =
        "<chip id='lcd' type='voyager_r2d2'><lcd digits='11' segments='10'><digit digit='1'>"
        "<segment segment='a' reg='9' bit='12'/></digit></lcd></chip>"
        "<chip id='cpu' type='nut_cpu'><inst_clock freq='220000'/>"
        "<memory addr_space='inst' base_addr='0' size='4096'/>"
        "<memory addr_space='data' base_addr='0' size='8'/>"
        "<memory addr_space='data' base_addr='64' size='16'/></chip>";
    // Built at the first call and kept, so references to an entry stay good until the program
    // ends. Tests rely on places in the list: the low-power board is taken as the last, Voyager as
    // number 0 and Woodstock as number 2. Add a family where these stay true, and raise the size
    // of the array in both types. The optional fourth text of an entry lists register names
    // separated by spaces; without it the list is empty.
    static const std::array<Family, 10> all{{
        {"Voyager", "15c", family_definition("arch='nut' platform='voyager' model='15c'", voyager)},
        {"HP-41", "41c", family_definition("arch='nut' platform='coconut' model='41c'", coconut),
         "key_down held_keys kb_state ext_flag awake"},
        {"Woodstock", "25",
         family_definition("arch='woodstock' platform='woodstock' model='25'",
                           act("rom_0_anode_driver", "woodstock_rom_anode_driver", ""))},
        {"HP-67", "67",
         family_definition("arch='woodstock' platform='hawkeye' model='67'",
                           act("rom_0_anode_driver", "woodstock_rom_anode_driver",
                               "<chip id='crc' type='woodstock_crc'/>"))},
        {"HP-97", "97",
         family_definition("arch='woodstock' platform='topcat' model='97'",
                           act("rom_0_anode_driver", "woodstock_rom_anode_driver",
                               "<chip id='crc' type='woodstock_crc'/>"
                               "<chip id='pick' type='woodstock_pick'><chargen type='bitmap' "
                               "count='1'><char id='0'>*</char></chargen></chip>"))},
        {"Spice", "34c",
         family_definition("arch='woodstock' platform='spice' model='34c'",
                           act("act", "spice_act", ""))},
        {"Classic", "45",
         family_definition("arch='classic' platform='classic' model='45'", classic)},
        {"HP-65", "65",
         family_definition("arch='classic' platform='classic' model='65' arch_variant='2'",
                           classic)},
        {"Cricket", "01",
         family_definition("arch='cricket' platform='cricket' model='01'",
                           "<chip id='act' type='cricket_act'><inst_clock freq='153600'/></chip>"),
         "last_second sw_base sw_saved_at_us"},
        {"Low-power board", "27",
         family_definition("arch='woodstock' platform='woodstock' model='27' arch_variant='0x80'",
                           act("rom_0_anode_driver", "woodstock_rom_anode_driver", "")),
         "rtc rtc_offset ir_buzzer"},
    }};
    return all;
}
