// Lines of ROM dumps: an address and a word, in octal or hexadecimal.
#pragma once

#include <optional>
#include <string_view>

#include "engine/sim.h"

std::optional<int> parse_digits(std::string_view digits, int radix);

// "ADDR:WORD" of the Classic and the Nut. None for comments and lines of another length.
std::optional<rom_line> parse_address_and_word(std::string_view line, int radix,
                                               size_t word_digits);
