// Code squares, writable ends and drawings.
#include <cmath>

#include "cards/picture/elements.h"
#include "cards/picture/holder.h"
#include "cards/picture/lettering.h"

// Gives the left edges of the squares in ten-thousandths of the card's width, or nothing when a
// number is out of range.
std::vector<int> qd_card_vector_code_squares(const qd_card_vector& card) {
    int number = card.code;
    if (card.hp65) {
        if (card.code < 1 || card.code > 799) return {};
    } else {
        if (card.card < 1 || card.card > 39 || card.pac < 0 || card.pac > 24) return {};
        // The greatest result is 39 + 40 * 24 = 999, so three decimal digits hold every accepted
        // pair.
        number = card.card + 40 * card.pac;
    }
    const double first = card.hp65 ? 912 : 897, step = card.hp65 ? 429.2 : 427.2;
    std::vector<int> squares;
    const auto add = [&](int place) {
        squares.push_back(static_cast<int>(std::lround(first + place * step)));
    };
    // Place 0 is set for any valid code, whatever its digits.
    add(0);
    // The digits go from the units up, with four places each and the lowest bit first. HP-65 code
    // 25 sets places 1 and 3 for the 5 and place 6 for the 2, so the edges are 912, 1341, 2200 and
    // 3487.
    for (int place = 1; place <= 12; number /= 10)
        for (int bit = 1; bit <= 8; bit *= 2, ++place)
            if (number % 10 & bit) add(place);
    return squares;
}

double code_height(const qd_card_vector& card, const card_canvas& canvas) {
    return card.hp65 ? 0.01055605114481118 * canvas.design_width : 0.08 * canvas.design_height;
}

void paint_code(const qd_card_vector& card, const card_canvas& canvas) {
    // The square widths are in the same ten-thousandths as the edges and are scaled together with
    // them.
    const double scale = canvas.design_width / 10000, width = card.hp65 ? 82 : 116;
    for (const int left : qd_card_vector_code_squares(card))
        fill_bar(canvas, left * scale, 0, (left + width) * scale, code_height(card, canvas),
                 card_colour::light);
}

void writable_end(const card_canvas& canvas, std::string_view side, bool intact, double corner) {
    const double width = canvas.design_width, height = canvas.design_height;
    const double s = corner, thick = 0.052 * height;
    for (int i = 0; intact && i < 3; ++i) {
        // The dashes lie along the diagonal from (0, s) to (s, 0), over 0 to 0.22, 0.36 to 0.58
        // and 0.72 to 0.94 of it.
        const double f = 0.36 * i, g = f + 0.22;
        fill_poly(canvas,
                  {{f * s, (1 - f) * s},
                   {g * s, (1 - g) * s},
                   {g * s, (1 - g) * s - thick},
                   {f * s, (1 - f) * s - thick}},
                  card_colour::black);
    }
    // In a handheld's holder the triangle and the side's text are left out; the dashes above are
    // drawn before this test.
    if (canvas.in_holder && canvas.in_holder->handheld) return;
    fill_poly(canvas,
              {{0.02 * width, 0.39 * height},
               {0.046 * width, 0.235 * height},
               {0.046 * width, 0.545 * height}},
              card_colour::black);
    Lettering(canvas, side, 0)
        .draw(canvas, card_colour::black, 0.047 * width, 0.466 * height, 0.136 * height);
}

namespace {

void paint_legend(const card_legend& legend, const card_canvas& canvas, uint32_t ink,
                  uint32_t gold) {
    // The legend's y and size are scaled by the width as well, not by the height.
    const double scale = canvas.design_width / 10000;
    Lettering(canvas, legend.text, 0)
        .draw(canvas, legend.gold ? gold : ink, legend.x * scale, legend.y * scale,
              legend.size * scale);
}

}  // namespace

void paint_diagrams(const qd_card_vector& card, const card_canvas& canvas, uint32_t ink,
                    uint32_t gold) {
    int number = 0;
    for (const card_graphic& graphic : card.graphics) {
        // Numbers begin at 1 because a legend uses 0 for belonging to no drawing.
        ++number;
        card_canvas moved = canvas;
        // A drawing that belongs to a key of an HP-65 follows it to where the holder has that key.
        if (card.source_hp65 && canvas.column_pitch != 0 && graphic.column >= 0 &&
            graphic.column <= 4) {
            card_canvas design = canvas;
            // Without a pitch hp65_column gives the place in the design, and the difference is the
            // shift: on a width of 1000, column 2 moves by 22 when the holder has it at 510
            // instead of 488.
            design.column_pitch = 0;
            moved.offset_x += static_cast<int>(std::lround(hp65_column(canvas, graphic.column) -
                                                           hp65_column(design, graphic.column)));
        }
        paint_placed(moved, [&](const card_canvas& target) {
            fill_path(target, graphic.path, graphic.gold ? gold : ink, !graphic.winding);
            // A drawing's legends are painted inside its placement, so they move with it and lie
            // over its shape.
            for (const card_legend& legend : card.legends)
                if (legend.graphic == number) paint_legend(legend, target, ink, gold);
        });
    }
    for (const card_legend& legend : card.legends)
        if (legend.graphic == 0)
            paint_placed(canvas, [&](const card_canvas& target) {
                paint_legend(legend, target, ink, gold);
            });
}
