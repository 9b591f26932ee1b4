// Fonts that are compiled into the program beside the label font.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "paint/font.h"

// A bold sans-serif font that has all characters of the text, arrows and mathematical signs among
// them; none when the build found none.
FontRef qd_bold_font_for(std::string_view text);

// The font of that file name, for faces that name one of those that the program has; or none.
FontRef qd_embedded_font(std::string_view file_name);

// Fonts for the lettering of cards. Where the build did not find one, the label font stands in.
struct LetteringFonts {
    FontRef text;       // bold
    FontRef signs;      // bold, with the arrows and signs that the first one lacks
    FontRef variables;  // bold italic
};
const LetteringFonts& qd_lettering_fonts();

// Monospaced fonts for displays and screens; those that the build did not find are missing.
struct ScreenFont {
    std::string name;
    FontRef font;
};
const std::vector<ScreenFont>& qd_screen_fonts();
