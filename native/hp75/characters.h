// The characters of the HP-75: those of its LCD, and the Roman-8 set of its screens and printers.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

// In UTF-8; one of them needs two characters, the second over the first. Codes from 128 on are the
// lower ones underlined.
std::string_view hp75_lcd_character(uint8_t code);
// 160 to 255; empty for codes without a sign.
std::string_view hp75_roman8_character(uint8_t code);

// Five dots wide (bit 4 is the left one), eight rows high with an underline below. The last two are
// the cursors: an arrow where characters are inserted, and a block where they are replaced.
constexpr int hp75_insert_cursor = 126, hp75_replace_cursor = 127;
using hp75_dots = std::array<uint8_t, 9>;
const std::array<hp75_dots, 128>& hp75_lcd_dots();
