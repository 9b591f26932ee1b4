/*
 * Reads the display setting, the stack and the registers of the calculator "rpn" from fixed
 * addresses in its RAM. One state register serves both functions: its top digit gives the decimals
 * and its lowest bit tells whether X is being typed.
 */
#include "programs/registers/own.h"

#include "programs/registers/builder.h"

namespace {
constexpr int x = 0x11, last = 0x15, state = 0x16, memories = 0x20;
}

bool is_own_calculator(const register_source& source) { return source.model() == "rpn"; }

register_format own_format(const register_source& source) {
    register_format format;
    format.kind = y_12c;  // an exponent leaves seven digits, whatever FIX says
    // The digit is stored as the distance from nine, so 7 means two decimals.
    format.digits = 9 - static_cast<int>(source.bits(in_ram(state, 52, 4)));
    format.grouped = true;
    return format;
}

void report_own(report_builder& to) {
    constexpr const char* above[] = {"T", "Z", "Y"};
    // The stack lies upwards from X, so T is at 0x14 and Y at 0x12.
    for (int n = 0; n < 3; ++n) to.number(above[n], in_ram(x + 3 - n));
    const bool typing = to.source.bits(in_ram(state, 0, 1)) != 0;
    // While digits are being typed, the row copies the display and has no place, so it cannot be
    // edited.
    typing ? to.shown("X") : static_cast<void>(to.number("X", in_ram(x)));
    to.number("Last X", in_ram(last));
    to.kind = row_kind::user;
    for (int n = 0; n < 10; ++n) to.number("R" + std::to_string(n), in_ram(memories + n));
}
