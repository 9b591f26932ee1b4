// Numbers as people write them, in the form in which the calculators hold them.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "display/stack_line.h"

// A number as web pages and spreadsheets have it, in plain characters: without the blanks around
// it, which may be no-break ones, and with a hyphen for its minus.
std::string plain_number(std::string_view text);

// A decimal number as a register's value: sign in digit 13 (9 is minus), ten digits of mantissa in
// 12 to 3, and the exponent in 2 to 0, 1000 less where it is negative. None with the reason, in
// words for the user.
std::optional<uint64_t> qd_register_parse_real(std::string_view text, bool comma_is_radix_mark,
                                               std::string& error);

// For the user whose number was written with the other mark.
const char* fractions_are_written(bool comma_is_radix_mark);

struct wide_integer {
    uint64_t low = 0, high = 0;
    bool operator==(const wide_integer&) const = default;
};

// In the radix, word size and complement form of the HP-16C's mode, to which it is reduced. 128
// bits where the word size is not known.
std::optional<wide_integer> qd_register_parse_integer(const qd_y_format& mode,
                                                      std::string_view text, std::string& error);
