// The processor's registers by name, for the debugger and saved states, each with the values it can
// hold. Models with more ROM banks or a printer have a few more.
#include "engine/woodstock/woodstock.h"

namespace {

// How -1 in a signed 32-bit member looks as a 64-bit value: the low 32 bits set, the upper ones
// clear.
constexpr uint64_t minus_one = 0xFFFF'FFFF;

// An upper limit alone cannot admit the empty buffer: 0 to 0xFF are key codes, and -1 lies far
// above them.
bool is_key_code(const void*, uint64_t value) { return value <= 0xFF || value == minus_one; }
// A cycle can leave p alone, raise it or lower it, so 0, 1 and -1 pass, and 2 does not.
bool is_step(const void*, uint64_t value) { return value <= 1 || value == minus_one; }

using state = woodstock_state;

// Name, width in bits and radix, then the highest value where the width allows too much, and a
// check where the values have a gap. sp is 8 bits wide but stops at 1, as the stack has two
// entries.
constexpr std::array common{
    reg<&state::a>("a", 56, 16),
    reg<&state::b>("b", 56, 16),
    reg<&state::c>("c", 56, 16),
    reg<&state::y>("y", 56, 16),
    reg<&state::z>("z", 56, 16),
    reg<&state::t>("t", 56, 16),
    reg<&state::m1>("m1", 56, 16),
    reg<&state::m2>("m2", 56, 16),
    reg<&state::p>("p", 4, 16),
    reg<&state::f>("f", 4, 16),
    reg<&state::decimal>("decimal", 1, 2),
    reg<&state::carry>("carry", 1, 2),
    reg<&state::s>("s", 16, 2),
    reg<&state::ext_flag>("ext_flag", 18, 2),
    reg<&state::bank>("bank", 1, 2),
    reg<&state::pc>("pc", 12, 8),
    reg<&state::stack>("stack", 12, 8),
    reg<&state::del_rom_flag>("del_rom_flag", 1, 2),
    reg<&state::del_rom>("del_rom", 4, 8),
    reg<&state::display_enable>("display_enable", 1, 2),
    reg<&state::display_14_digit>("display_14_digit", 1, 2),
    reg<&state::inst_state>("inst_state", 8, 16, act_self_test),
    reg<&state::prev_carry>("prev_carry", 1, 2),
    reg<&state::sp>("sp", 8, 16, 1),
    reg<&state::p_change>("p_change", 32, 16, 1, is_step),
    reg<&state::key_buf>("key_buf", 32, 16, 0xFF, is_key_code),
    reg<&state::key_flag>("key_flag", 1, 2),
    reg<&state::crc>("crc", 32, 16, 0x3FF),
    reg<&state::ram_addr>("ram_addr", 8, 16),
};

// Joins the rows at compile time: the 29 common ones and two more give an array of 31.
template <size_t n, class... Rows>
constexpr std::array<reg_detail, n + sizeof...(Rows)> with(const std::array<reg_detail, n>& first,
                                                           Rows... more) {
    std::array<reg_detail, n + sizeof...(Rows)> all{};
    for (size_t i = 0; i < n; ++i) all[i] = first[i];
    size_t i = n;
    ((all[i++] = more), ...);
    return all;
}

// A row for a member of the printer in the processor's state.
template <auto Member>
constexpr reg_detail printer_reg(const char* name, int width, int radix, uint64_t highest) {
    // The accessors that reg makes expect a pointer to the printer, but the table's users pass the
    // whole processor state. Both are replaced by ones that go to hp10 first; only name, width,
    // radix and limit stay.
    reg_detail row = reg<Member>(name, width, radix, highest);
    row.get = [](const void* data, int n) {
        return reg<Member>("", 0, 0, 0).get(&static_cast<const state*>(data)->hp10, n);
    };
    row.set = [](void* data, int n, uint64_t value) {
        reg<Member>("", 0, 0, 0).set(&static_cast<state*>(data)->hp10, n, value);
    };
    return row;
}

constexpr auto four_banks =
    with(common, reg<&state::bank2>("bank2", 1, 2), reg<&state::bank3>("bank3", 1, 2));
// The position needs 5 bits, which could hold 31, but ends at 20, the empty line.
constexpr auto hp10 =
    with(common, printer_reg<&hp10_printer::buffer>("hp10_buffer", 6, 16, 63),
         printer_reg<&hp10_printer::position>("hp10_position", 5, 10, hp10_printer::width),
         printer_reg<&hp10_printer::lines>("hp10_lines", 32, 10, 0xFFFF'FFFF));

}  // namespace

std::span<const reg_detail> woodstock_registers(int variant) {
    // The printer is tested first, so its rows win if both bits are set. The name before :: still
    // finds the namespace, although the parameter has the same name.
    if (variant & variant::printing_hp10) return hp10;
    if (variant & variant::four_rom_banks) return four_banks;
    return common;
}
