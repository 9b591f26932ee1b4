// Fonts that are compiled into the program beside the label font.
#pragma once

#include <string>
#include <vector>

#include "paint/font.h"

// A bold sans-serif font with arrows and mathematical signs; none when the build found none.
FontRef qd_bold_font();

// Monospaced fonts for displays and screens; those that the build did not find are missing.
struct ScreenFont {
    std::string name;
    FontRef font;
};
const std::vector<ScreenFont>& qd_screen_fonts();
