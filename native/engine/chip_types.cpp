// The kinds of chips that definitions and modules name. A kind without an install function is made
// by the processor itself, or is no more than a name.
#include <array>

#include "base/text.h"
#include "engine/chip.h"
#include "engine/nut/helios.h"
#include "engine/nut/hepax.h"
#include "engine/nut/hyster.h"
#include "engine/nut/lcd_coconut.h"
#include "engine/nut/lcd_voyager.h"
#include "engine/nut/phineas.h"
#include "engine/tables.h"
#include "engine/woodstock/card_reader.h"
#include "engine/woodstock/printer.h"
#include "engine/woodstock/woodstock.h"

namespace {
using chip_types = std::array<chip_type_info, static_cast<size_t>(chip_type::count)>;

// In the order of chip_type.
chip_types& table() {
    // Row n must describe the kind with value n; woodstock_act, for example, is 9. A row left out
    // would shift all kinds behind it and leave the last name null. Being static in a function,
    // the table is built at its first use, so it is ready even for a caller that runs during
    // static initialization.
    static chip_types rows{{
        {"unknown"},
        {"classic_ctc", arch_classic},
        {"classic_arc", arch_classic},
        {"classic_clock_driver", arch_classic},
        {"classic_cathode_driver", arch_classic},
        {"classic_anode_driver", arch_classic},
        {"classic_rom", arch_classic},
        {"classic_ram", arch_classic},
        {"classic_program_memory", arch_classic},
        {"woodstock_act", arch_woodstock, woodstock_act_install},
        {"woodstock_cathode_driver_12", arch_woodstock},
        {"woodstock_cathode_driver_14", arch_woodstock},
        {"woodstock_anode_driver", arch_woodstock},
        {"woodstock_ram", arch_woodstock},
        {"woodstock_rom_ram", arch_woodstock},
        {"woodstock_pick", arch_woodstock, pick_install},
        {"woodstock_crc", arch_woodstock, crc_install},
        {"cricket_act", arch_cricket},
        {"cricket_rom", arch_cricket},
        {"spice_act", arch_woodstock},
        {"nut_cpu", arch_nut},
        {"nut_rom", arch_nut},
        {"nut_ram", arch_nut},
        {"coconut_lcd", arch_nut, coconut_lcd_install},
        {"nut_phineas", arch_nut, phineas_install},
        {"nut_helios", arch_nut, helios_install},
        {"nut_hyster", arch_nut, hyster_install},
        {"nut_cheshire", arch_nut},
        {"nut_grapenuts", arch_nut},
        {"nut_blinky", arch_nut},
        {"nut_hepax", arch_nut, hepax_install},
        {"voyager_r2d2", arch_nut, voyager_r2d2_install},
        {"rezirorev_lp"},
        {"capricorn_cpu", arch_capricorn},
    }};
    return rows;
}
}  // namespace

// There is no range check: the type must lie below chip_type::count.
const chip_type_info& get_chip_type_info(chip_type type) {
    return table()[static_cast<size_t>(type)];
}

// The search starts at 1, because row 0 is also the answer for a name that is not found. Case does
// not matter, so "NUT_CPU" finds nut_cpu.
chip_type find_chip_type_by_name(std::string_view name) {
    for (size_t n = 1; n < table().size(); ++n)
        if (equal_ignoring_case(name, table()[n].name)) return static_cast<chip_type>(n);
    return chip_type::unknown;
}

// Changes the one table that all simulators of the process share, so it must run before
// sim_add_chip asks for this kind. Name and architecture stay, and a second call replaces the
// first function.
void sim_register_chip_type(chip_type type, chip_install_fn install) {
    table()[static_cast<size_t>(type)].install = install;
}
