// The character set of the HP-41's printer, which the HP-10 prints with too.
#pragma once

#include <array>
#include <cstdint>

using printer_glyph = std::array<uint8_t, 5>;  // columns from left to right, bit 0 the top dot
extern const std::array<printer_glyph, 128> helios_chargen;  // by character code
