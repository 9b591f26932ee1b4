// The elements of a card's picture: labels, titles, code marks, writable ends and drawings. They
// are painted by card.cpp in its order.
#pragma once

#include <string_view>
#include <vector>

#include "cards/picture/artwork.h"
#include "cards/picture/canvas.h"

// A line of lettering, made smaller where it would be wider than its room.
struct FittedLine {
    double size;
    double width;
};
FittedLine fit_line(const card_canvas& canvas, std::string_view text, double tracking, double size,
                    double room);

// The lines of a text, which "\\" separates, and in labels a line feed, too.
std::vector<std::string_view> card_lines(std::string_view text, size_t most, bool line_feeds);

// Of an HP-67 or HP-97 card; `widest` is a part of the card's width.
void label(const card_canvas& canvas, std::string_view text, int column, uint32_t colour,
           double baseline, double widest);
// Of an HP-65 card; `shift` is a part of the design's height, `room` in pixels.
void label65(const card_canvas& canvas, std::string_view text, int column, uint32_t colour,
             double shift, double room);
void title65(const card_canvas& canvas, const qd_card_vector& card, uint32_t colour, double limit);

// Left edges of the squares along the top of a printed card, in ten-thousandths of its width.
std::vector<int> qd_card_vector_code_squares(const qd_card_vector& card);
double code_height(const qd_card_vector& card, const card_canvas& canvas);
void paint_code(const qd_card_vector& card, const card_canvas& canvas);
// Stripes over a corner that is not clipped, the arrow and the number of a blank card's side.
void writable_end(const card_canvas& canvas, std::string_view side, bool intact, double corner);
void paint_diagrams(const qd_card_vector& card, const card_canvas& canvas, uint32_t ink,
                    uint32_t gold);

double hp65_column(const card_canvas& canvas, double column);  // its centre, in pixels
