// Fonts of dots, 8 wide and 16 high, that are compiled into the program.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

using bitmap_glyph = std::array<uint8_t, 16>;  // rows from the top; bit 7 is the left dot

enum class BitmapFont { spleen, terminus };

bool has_bitmap_font(BitmapFont);  // the build found it
std::optional<bitmap_glyph> bitmap_character(BitmapFont, char32_t character);
