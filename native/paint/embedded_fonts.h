// Fonts that are compiled into the program beside the label font.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "paint/font.h"

// A bold sans-serif font that has all characters of the text, arrows and mathematical signs among
// them; none when the build found none.
FontRef qd_bold_font_for(std::string_view text);

// Monospaced fonts for displays and screens; those that the build did not find are missing.
struct ScreenFont {
    std::string name;
    FontRef font;
};
const std::vector<ScreenFont>& qd_screen_fonts();
