// A register's 14 digits as the number or the text that they stand for.
#pragma once

#include <cstdint>
#include <string>

constexpr uint64_t hp41_alpha_data = 0x10;     // in the highest byte of a register with a text
std::string hp41_alpha_codes(uint64_t value);  // of that text; none of a number

// Such as "-1.234567890e+05"; `text` also takes ALPHA data, in quotes. Digits that are neither are
// shown raw.
std::string qd_debug_value(uint64_t value, bool text);
