// The characters of card lettering: letters of the compiled-in fonts, and signs drawn by hand.
#pragma once

#include "cards/picture/canvas.h"
#include "paint/glyphs.h"

struct CardCharacter {
    double advance = 0;            // for size 1
    const Glyph* glyph = nullptr;  // of a font, or
    double width = 0, height = 0;  //   its em for size 1
    double lowered = 0;
    void (*sign)(const card_canvas&, uint32_t colour, double x, double y, double s) = nullptr;
};

CardCharacter card_character(char32_t code, bool variable, const LetteringStyle& style);
void draw_character(const card_canvas& canvas, const CardCharacter& character, uint32_t colour,
                    double x, double y, double size);
