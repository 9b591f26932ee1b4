// The fonts of the HP-75's screens: characters as coverage of their cells, at any size.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "paint/font.h"

struct hp75_screen_font {
    enum Kind { spleen, terminus, outline, lcd } kind = lcd;
    std::string name;  // as the user sees it, and as his choice is stored
    FontRef face;      // of an outline font
};

// Those that the build has found, in the order of the menu; the last is the LCD's own.
const std::vector<hp75_screen_font>& hp75_screen_fonts();
int hp75_find_screen_font(const std::string& name);  // -1: there is none

// What a cell shows: a character of the screen's set, one of the LCD's, or a cursor.
enum class hp75_sign : uint8_t { screen, lcd, insert_cursor, replace_cursor };

// Row by row, 0 to 255.
std::vector<uint8_t> hp75_draw_cell(const hp75_screen_font&, hp75_sign, uint8_t code, int width,
                                    int height, bool underlined = false);
