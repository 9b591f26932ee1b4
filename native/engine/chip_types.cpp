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
#include "engine/woodstock/card_reader.h"
#include "engine/woodstock/printer.h"
#include "engine/woodstock/woodstock.h"

namespace {
std::array<chip_type_info, chip_type_count>& chip_types() {
    static std::array<chip_type_info, chip_type_count> table{{
        {"unknown", nullptr},
        {"classic_ctc", nullptr},
        {"classic_arc", nullptr},
        {"classic_clock_driver", nullptr},
        {"classic_cathode_driver", nullptr},
        {"classic_anode_driver", nullptr},
        {"classic_rom", nullptr},
        {"classic_ram", nullptr},
        {"classic_program_memory", nullptr},
        {"woodstock_act", woodstock_act_install},
        {"woodstock_cathode_driver_12", nullptr},
        {"woodstock_cathode_driver_14", nullptr},
        {"woodstock_anode_driver", nullptr},
        {"woodstock_ram", nullptr},
        {"woodstock_rom_ram", nullptr},
        {"woodstock_pick", pick_install},
        {"woodstock_crc", crc_install},
        {"cricket_act", nullptr},
        {"cricket_rom", nullptr},
        {"spice_act", nullptr},
        {"nut_cpu", nullptr},
        {"nut_rom", nullptr},
        {"nut_ram", nullptr},
        {"coconut_lcd", coconut_lcd_install},
        {"nut_phineas", phineas_install},
        {"nut_helios", helios_install},
        {"nut_hyster", hyster_install},
        {"nut_cheshire", nullptr},
        {"nut_grapenuts", nullptr},
        {"nut_blinky", nullptr},
        {"nut_hepax", hepax_install},
        {"voyager_r2d2", voyager_r2d2_install},
        {"rezirorev_lp", nullptr},
        {"capricorn_cpu", nullptr},
    }};
    return table;
}
bool known(int type) { return type > 0 && type < chip_type_count; }
}  // namespace

const chip_type_info& get_chip_type_info(int type) {
    return chip_types()[known(type) ? static_cast<size_t>(type) : 0];
}

int find_chip_type_by_name(std::string_view name) {
    for (int type = 1; type < chip_type_count; ++type)
        if (equal_ignoring_case(name, get_chip_type_info(type).name)) return type;
    return 0;
}

void sim_register_chip_type(int type, chip_install_fn install) {
    if (known(type)) chip_types()[static_cast<size_t>(type)].install = install;
}
