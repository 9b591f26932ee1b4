// The HP-41's stack, ALPHA, flags and data registers.
#include "base/hp41_characters.h"
#include "base/text.h"
#include "core/paste.h"
#include "hp41/memory.h"
#include "programs/registers/builder.h"
#include "programs/registers/sheets.h"

namespace {

constexpr int flags = 14, pointers = 13, end_of_memory = 512;

// Flag 0 is the highest bit and the last flag is bit 0, so the bit number falls as the flag number
// rises.
register_location flag_place(int flag) { return in_ram(flags, qd_mem_flag_count - 1 - flag, 1); }

void x_row(report_builder& to) {
    constexpr int alpha_mode = 48, program_mode = 52;
    const std::string& display = to.source.shown();
    const auto set = [&](int flag) { return to.source.bits(flag_place(flag)) != 0; };
    // Messages, ALPHA text and program steps also appear in the display, and some of them could
    // pass for a number; hence the test of both modes besides that of the characters.
    const bool number = display.find_first_not_of("0123456789-., _") == display.npos &&
                        display.find_first_of("0123456789") != display.npos && !set(alpha_mode) &&
                        !set(program_mode);
    const register_location place = in_ram(3);
    NumberEntry x;
    x.real = to.source.bits(place);
    x.comma = to.format.comma;
    // A display that still changes, or that shows something other than register 3, is copied as
    // text without a place, so that X cannot be edited. Otherwise the row comes from the register,
    // which has all the digits.
    if (number && (to.source.awake() || display.ends_with('_') || !shows(display, x)))
        to.shown("X");
    else
        to.number("X", place);
}

void alpha_row(report_builder& to) {
    std::string text;
    // An ALPHA register that cannot be read leaves the row with an empty text.
    if (const auto alpha = qd_mem_alpha_read(to.source.sim())) text = qd_hp41_alpha_text(*alpha);
    register_row& row = to.text("Alpha", text);
    row.places[0] = in_ram(5);  // and those behind it
    row.place_count = 1;
}

void user_registers(report_builder& to, int curtain) {
    // The top twelve bits of register 13 point to the first statistics register, as an absolute
    // address and not as a register number.
    const int sums = static_cast<int>(to.source.bits(in_ram(pointers, 44, 12)));
    // Sums below the curtain would get negative register numbers, so none are listed then. With
    // the curtain at 256 and a sum at 267, the label names R11.
    for (size_t n = 0; n < n_last.size() && sums >= curtain; ++n) {
        const int address = sums + n_last[n];
        if (address < end_of_memory && to.source.read(in_ram(address)))
            to.number(with_register(statistic_names[n], format_text("R%02d", address - curtain)),
                      in_ram(address));
    }
    // The first address that cannot be read ends the list, whereas the sums above are skipped one
    // by one.
    for (int at = curtain; at < end_of_memory && to.source.read(in_ram(at)); ++at)
        to.number(format_text("R%02d", at - curtain), in_ram(at));
}

}  // namespace

void report_hp41(report_builder& to) {
    constexpr const char* above[] = {"T", "Z", "Y"};
    for (int n = 0; n < 3; ++n) to.number(above[n], in_ram(n));
    x_row(to);
    to.number("Last X", in_ram(4));
    alpha_row(to);
    // The builder stamps its current kind on each new row, so this must be set before the flags
    // and again before the registers.
    to.kind = row_kind::flag;
    for (int flag = 0; flag < qd_mem_flag_count; ++flag) to.flag(flag, 2, flag_place(flag));
    to.kind = row_kind::user;
    constexpr int lowest_curtain = 192;
    const int curtain = static_cast<int>(to.source.bits(in_ram(pointers, 12, 12)));
    // With a lower curtain the pointer is not used at all, and the report ends with the flags.
    if (curtain >= lowest_curtain) user_registers(to, curtain);
}
