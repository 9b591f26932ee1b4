// The Classic's registers by name, for the debugger and saved states, each with the values it can
// hold. The HP-65 adds those of its program memory.
#include "engine/classic/classic.h"

namespace {

using state = classic_state;

// The rows up to and including key_buf. It has to grow with each row added before the hp65 ones,
// or the last shared registers drop out of the list for the other models.
constexpr int common = 22;

// The HP-65's own rows must stay last, because classic_registers hands out a leading part of the
// table.
constexpr reg_detail rows[] = {
    reg<&state::a>("a", 56, 16),
    reg<&state::b>("b", 56, 16),
    reg<&state::c>("c", 56, 16),
    reg<&state::d>("d", 56, 16),
    reg<&state::e>("e", 56, 16),
    reg<&state::f>("f", 56, 16),
    reg<&state::m>("m", 56, 16),
    reg<&state::p>("p", 4, 16),
    reg<&state::carry>("carry", 1, 2),
    reg<&state::s>("s", 12, 2),
    reg<&state::ext_flag>("ext_flag", 3, 2),
    reg<&state::group>("group", 1, 2),
    reg<&state::rom>("rom", 3, 8),
    reg<&state::pc>("pc", 8, 8),
    reg<&state::ret_pc>("ret_pc", 8, 8),
    reg<&state::del_group_flag>("del_group_flag", 1, 2),
    reg<&state::del_group>("del_group", 1, 2),
    reg<&state::del_rom_flag>("del_rom_flag", 1, 2),
    reg<&state::del_rom>("del_rom", 3, 8),
    reg<&state::display_enable>("display_enable", 1, 2),
    reg<&state::ram_addr>("ram_addr", 8, 16),
    reg<&state::key_buf>("key_buf", 9, 16, classic_no_key),

    reg<&state::hp65_flags>("hp65_flags", 8, 2),
    reg<&state::hp65_length>("hp65_length", 7, 10, 103),
    reg<&state::hp65_buffer>("hp65_buffer", 6, 8),
    reg<&state::hp65_offset>("hp65_offset", 6, 8),
    reg<&state::hp65_busy>("hp65_busy", 4, 10),
    reg<&state::hp65_end>("hp65_end", 2, 2),
    reg<&state::hp65_program>("hp65_program", 6, 8),
};

}  // namespace

// The result is a view of the constant table, so it stays valid and nobody frees it. With the
// classic_hp65 bit in `variant` it covers all 29 rows, without it the first 22.
std::span<const reg_detail> classic_registers(int variant) {
    return std::span(rows).first(variant & variant::classic_hp65 ? std::size(rows) : common);
}
