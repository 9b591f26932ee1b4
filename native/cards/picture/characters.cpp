/*
 * Finds how a code point is shown on a card and draws it there. card_character tries the table of
 * drawn signs first and then the fonts, and returns measures for size 1. draw_character multiplies
 * those by the size and either calls the sign's function or fills the glyph's outline. The sign
 * functions share one frame: x is the left edge, y the baseline with rows counting downwards, and
 * s the size. Whatever a sign's function draws has to agree with its advance in the table, because
 * nothing measures the drawn shape.
 */
#include "cards/picture/characters.h"

#include <algorithm>
#include <cmath>

#include "paint/embedded_fonts.h"
#include "paint/item_outline.h"

namespace {

using Style = LetteringStyle;
bool always(const Style&) { return true; }
bool hp65_labels(const Style& style) { return style.hp65_labels; }
bool second(const Style& style) { return style.second; }
// Differs from `second` for the right arrow, which has two rows in the table: the hp65_labels row
// gives the thick arrow, this one the long arrow.
bool second_text(const Style& style) { return style.second && !style.hp65_labels; }

// A short arrow along a line: it points to `tip` and its shaft ends at `tail`.
void thick_arrow(const card_canvas& canvas, uint32_t colour, double tip, double neck, double tail,
                 double y, double s) {
    const double lap = neck < tip ? 1 : -1;  // head and shaft overlap by a pixel
    // The tail may lie on either side of the neck, so the ends are sorted before the bar is
    // filled.
    fill_bar(canvas, std::min(tail, neck + lap), y - 0.13 * s, std::max(tail, neck + lap),
             y + 0.13 * s, colour);
    fill_poly(canvas, {{neck, y - 0.36 * s}, {tip, y}, {neck, y + 0.36 * s}}, colour);
}

void arrow_left(const card_canvas& canvas, uint32_t colour, double x, double y, double s) {
    // At size 100 the tip is at x + 4, the neck at x + 56 and the tail at x + 106, inside the
    // table's advance of 112.
    thick_arrow(canvas, colour, x + 0.04 * s, x + 0.56 * s, x + 1.06 * s, y - 0.46 * s, s);
}

void arrow_right(const card_canvas& canvas, uint32_t colour, double x, double y, double s) {
    thick_arrow(canvas, colour, x + 1.02 * s, x + 0.5 * s, x + 0.04 * s, y - 0.46 * s, s);
}

void arrow_down(const card_canvas& canvas, uint32_t colour, double x, double y, double s) {
    const double axis = x + 0.4 * s, neck = y - 0.45 * s;
    fill_bar(canvas, axis - 0.13 * s, y - s, axis + 0.13 * s, neck + 1, colour);
    fill_poly(canvas, {{axis - 0.36 * s, neck}, {axis + 0.36 * s, neck}, {axis, y + 0.02 * s}},
              colour);
}

void upward(const card_canvas& canvas, uint32_t colour, double x, double y, double s, double k) {
    const double axis = x + (k / 2 - 0.01) * s, half = (k / 2 - 0.05) * s, neck = y - 0.55 * s;
    fill_bar(canvas, axis - 0.13 * s, neck - 1, axis + 0.13 * s, y, colour);
    fill_poly(canvas, {{axis + half, neck}, {axis - half, neck}, {axis, y - 1.02 * s}}, colour);
}
void arrow_up(const card_canvas& canvas, uint32_t colour, double x, double y, double s) {
    upward(canvas, colour, x, y, s, 0.82);
}
void black_arrow_up(const card_canvas& canvas, uint32_t colour, double x, double y, double s) {
    upward(canvas, colour, x, y, s, 0.94);
}

void triangle_right(const card_canvas& canvas, uint32_t colour, double x, double y, double s) {
    // Widths follow the lettering's squeeze and heights do not, which is why the triangles have
    // their advance in the table's `squeezed` column.
    const double q = canvas.lettering.squeeze * s, left = x + 0.05 * q;
    fill_poly(canvas,
              {{left, y - 0.885 * s}, {left + 0.72 * q, y - 0.5 * s}, {left, y - 0.115 * s}},
              colour);
}
void triangle_left(const card_canvas& canvas, uint32_t colour, double x, double y, double s) {
    // Covers the same columns as triangle_right, 0.05 to 0.77 of q, with the tip on the left.
    const double q = canvas.lettering.squeeze * s, right = x + 0.77 * q;
    fill_poly(canvas,
              {{right, y - 0.885 * s}, {right, y - 0.115 * s}, {right - 0.72 * q, y - 0.5 * s}},
              colour);
}
void triangle_down(const card_canvas& canvas, uint32_t colour, double x, double y, double s) {
    const double q = canvas.lettering.squeeze * s;
    fill_poly(
        canvas,
        {{x + 0.05 * q, y - 0.91 * s}, {x + 0.89 * q, y - 0.91 * s}, {x + 0.47 * q, y - 0.12 * s}},
        colour);
}

// A line of this width between two points.
void stroke(const card_canvas& canvas, uint32_t colour, qd_point a, qd_point b, double width) {
    const double length = std::hypot(b.x - a.x, b.y - a.y);
    // (x, y) is half the width at right angles to the line, added on one side and subtracted on
    // the other. The two points must differ, as their distance is the divisor.
    const double x = -(b.y - a.y) / length * width / 2, y = (b.x - a.x) / length * width / 2;
    fill_poly(canvas,
              {{a.x + x, a.y + y}, {b.x + x, b.y + y}, {b.x - x, b.y - y}, {a.x - x, a.y - y}},
              colour);
}

void rhombus(const card_canvas& canvas, uint32_t colour, double x, double y, double s) {
    const qd_point centre{x + 0.53 * s, y - 0.49 * s};
    const double wide = 0.48 * s, high = 0.28 * s, line = 0.073 * s;
    const qd_point corners[] = {{centre.x, centre.y - high},
                                {centre.x + wide, centre.y},
                                {centre.x, centre.y + high},
                                {centre.x - wide, centre.y}};
    for (int i = 0; i < 4; ++i) stroke(canvas, colour, corners[i], corners[(i + 1) % 4], line);
    // The upright stops half a line short of the upper and lower corners, so its square ends do
    // not stick out of them.
    fill_bar(canvas, centre.x - line / 2, centre.y - high + line / 2, centre.x + line / 2,
             centre.y + high - line / 2, colour);
}

void white_triangle(const card_canvas& canvas, uint32_t colour, double x, double y, double s) {
    // The inner triangle is set back so that all three sides are `line` thick. At size 100, half
    // is 54, high 96 and side about 110.2, so inner is 54 - 164.2 * 10 / 96, about 36.9, and
    // inner_top lies about 75.6 above the baseline.
    const double half = 0.54 * s, high = 0.96 * s, line = 0.1 * s, side = std::hypot(half, high);
    const double centre = x + 0.6 * s, inner = half - (side + half) * line / high;
    const double inner_top = y - high + side * line / half;
    Outline outline;
    outline.move_to(centre - half, y);
    outline.line_to(centre + half, y);
    outline.line_to(centre, y - high);
    // The inner contour runs the opposite way round to the outer one, which makes it a hole under
    // a winding rule as well.
    outline.move_to(centre - inner, y - line);
    outline.line_to(centre, inner_top);
    outline.line_to(centre + inner, y - line);
    fill_outline(canvas, outline, colour);
}

void arrows_right_left(const card_canvas& canvas, uint32_t colour, double x, double y, double s) {
    // The factor 1.1 is the table's squeezed part for this sign, and the offset of 0.05 s is half
    // of its fixed part of 0.1.
    const double length = 1.1 * canvas.lettering.squeeze * s;
    ee2_arrow(canvas, false, colour, x + 0.05 * s, y - 0.75 * s, length, 0.47 * s);
    ee2_arrow(canvas, true, colour, x + 0.05 * s, y - 0.2 * s, length, 0.47 * s);
}
void long_arrow_right(const card_canvas& canvas, uint32_t colour, double x, double y, double s) {
    ee2_arrow(canvas, false, colour, x + 0.2 * s, y - 0.46 * s, 1.35 * s, 0.8 * s);
}

// Back and forth: on printed cards the way back belongs to the gold function.
void arrows_left_right(const card_canvas& canvas, uint32_t colour, double x, double y, double s) {
    const auto arrow = [&](uint32_t ink, double tip, double neck, double tail, double line) {
        fill_bar(canvas, std::min(neck, tail), line - 0.07 * s, std::max(neck, tail),
                 line + 0.07 * s, ink);
        fill_poly(canvas, {{neck, line - 0.17 * s}, {tip, line}, {neck, line + 0.17 * s}}, ink);
    };
    // Light ink alone splits into two colours; with any other colour both arrows are drawn in it.
    const uint32_t back = colour == card_colour::light ? card_colour::gold : colour;
    arrow(back, x + 0.08 * s, x + 0.301 * s, x + 0.7 * s, y - 0.78 * s);
    arrow(colour, x + 0.7 * s, x + 0.479 * s, x + 0.08 * s, y - 0.22 * s);
}

// A row of the table of signs. It applies when the code matches and `when` accepts the style, so
// one code may have several rows and their order decides between them.
struct Sign {
    char32_t code;
    bool (*when)(const Style&);
    double advance;
    double squeezed;  // the part of the advance that follows the letters' width
    void (*draw)(const card_canvas&, uint32_t, double x, double y, double s);
};
// The first that fits.
constexpr Sign signs[] = {
    {U'←', hp65_labels, 1.12, 0, arrow_left},       {U'→', hp65_labels, 1.12, 0, arrow_right},
    {U'➔', always, 1.12, 0, arrow_right},           {U'↓', hp65_labels, 0.82, 0, arrow_down},
    {U'↑', hp65_labels, 0.82, 0, arrow_up},         {U'⬆', always, 0.94, 0, black_arrow_up},
    {U'▸', hp65_labels, 0, 0.82, triangle_right},   {U'◂', hp65_labels, 0, 0.82, triangle_left},
    {U'▼', hp65_labels, 0, 0.94, triangle_down},    {U'⇔', always, 1.14, 0, rhombus},
    {U'▵', always, 1.2, 0, white_triangle},         {U'⇄', second, 0.1, 1.1, arrows_right_left},
    {U'→', second_text, 1.78, 0, long_arrow_right}, {U'⇆', always, 0.86, 0, arrows_left_right},
};

constexpr double signs_width = 0.9;  // the font with the signs is wider than the other one

}  // namespace

CardCharacter card_character(char32_t code, bool variable, const LetteringStyle& style) {
    CardCharacter found;
    for (const Sign& sign : signs)
        if (sign.code == code && sign.when(style)) {
            found.sign = sign.draw;
            // With a squeeze of 0.8, U'▸' advances 0.82 * 0.8 = 0.656 and U'⇄' advances 0.1 + 1.1
            // * 0.8 = 0.98.
            found.advance = sign.advance + sign.squeezed * style.squeeze;
            return found;
        }

    const LetteringFonts& fonts = qd_lettering_fonts();
    const Font* font = variable ? fonts.variables.get() : fonts.text.get();
    const Glyph* glyph = &font->glyph(code);
    // There is no upper bound: in the second style, every code above U+0390 that no sign has taken
    // prefers the signs font, not just the letters of Greek.
    const bool greek = style.second && code > 0x390;
    if (!glyph->sound || greek)
        if (const Glyph& other = fonts.signs->glyph(code); other.sound) {
            font = fonts.signs.get();
            glyph = &other;
        }
    // With no usable glyph the result stays empty: it advances by 0 and draw_character skips it.
    // The check on the capital height also guards the division below.
    if (!glyph->sound || font->capital_height() <= 0) return found;

    const bool circled = code >= 0x2460 && code <= 0x2473;  // ① and up are small in the font
    found.glyph = glyph;
    // Dividing by the capital height makes a capital as tall as the size asked for. If capitals
    // fill 0.7 of the em, the em is 1 / 0.7, about 1.43 sizes, or about 1.89 for a circled number.
    found.height = (circled ? 1.32 : 1) / font->capital_height();
    found.width = found.height * style.squeeze;
    // The text font may be the very same object as the signs font, and then nothing is narrowed.
    if (font == fonts.signs.get() && font != fonts.text.get()) found.width *= signs_width;
    found.lowered = circled ? 0.12 : 0;
    // Has to follow the narrowing above, so that the spacing matches the width that is drawn.
    found.advance = glyph->advance * found.width;
    return found;
}

void draw_character(const card_canvas& canvas, const CardCharacter& character, uint32_t colour,
                    double x, double y, double size) {
    // Signs go to the canvas as it is, without the rounding to whole rows that letters get below.
    if (character.sign) return character.sign(canvas, colour, x, y, size);
    if (!character.glyph) return;
    const Outline outline =
        placed_outline(character.glyph->outline, x, y + character.lowered * size,
                       character.width * size, character.height * size);
    if (outline.empty()) return;
    // Letters move up by whole pixels, or a line of them would dance.
    card_canvas whole = canvas;
    const Outline::Box box = outline.box();
    // The shift is read once, at the middle of the outline's box, so the whole letter moves by one
    // amount: 2.6 becomes 3 rows. It is put into a copy, and the caller's canvas keeps its own
    // offset and cut.
    whole.offset_y -= static_cast<int>(std::lround(canvas.cut_of((box.top + box.bottom) / 2)));
    whole.cut_height = 0;
    fill_outline(whole, outline, colour);
}
