// What a card is painted on: a picture with the card's design laid over it. The design is a little
// taller than a picture of the card: a band of it is cut out, and what lies below moves up.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <limits>
#include <span>
#include <string_view>

#include "paint/outline.h"
#include "paint/picture.h"

struct card_in_holder;

// The pixels that ink would cover.
struct InkBox {
    double left = std::numeric_limits<double>::infinity();
    double top = std::numeric_limits<double>::infinity();
    double right = -std::numeric_limits<double>::infinity();
    double bottom = -std::numeric_limits<double>::infinity();

    bool empty() const { return left >= right || top >= bottom; }
    void add(double x, double y);
};

namespace card_colour {
constexpr uint32_t stock = 0xFFFBFAF6;
constexpr uint32_t dark = 0xFF242423;  // the ground of printed cards
constexpr uint32_t black = 0xFF161616;
constexpr uint32_t light = 0xFFF3F1EA;
constexpr uint32_t gold = 0xFFD0BF1B;
constexpr uint32_t hp65_slot = 0xFF686866;
constexpr uint32_t tab_line = 0xFF64625C;
}  // namespace card_colour

// How letters and signs are drawn at the moment.
struct LetteringStyle {
    bool second = false;       // the other style that HP-65 cards have
    bool hp65_labels = false;  // key labels have arrows of their own
    double squeeze = 1;        // their width
    double word_space = 1;     // the width of a blank
};

struct card_canvas {
    Canvas picture;
    double design_width = 0;
    double design_height = 0;
    const card_in_holder* in_holder = nullptr;  // none: by itself
    InkBox* ink_box = nullptr;                  // drawing paints nothing and only widens the box
    int offset_x = 0, offset_y = 0;             // of all that is drawn
    double cut_y = 0;                           // what has its centre below it moves up
    double cut_height = 0;
    double column_x = 0;      // the centre of key A and the way to the next key, in pixels
    double column_pitch = 0;  // 0: the places of the design
    LetteringStyle lettering;

    // How far something with this centre moves up.
    double cut_of(double centre) const { return cut_height > 0 && cut_y < centre ? cut_height : 0; }
};

// Fills an outline given in pixels of the design.
void fill_outline(const card_canvas& canvas, const Outline& outline, uint32_t colour,
                  FillRule rule = FillRule::non_zero);
void fill_poly(const card_canvas& canvas, std::span<const qd_point> points, uint32_t colour);
void fill_poly(const card_canvas& canvas, std::initializer_list<qd_point> points, uint32_t colour);
void fill_bar(const card_canvas& canvas, double left, double top, double right, double bottom,
              uint32_t colour);
// Path text: "M", "L" and "Z" with pairs in ten-thousandths of the card's width.
void fill_path(const card_canvas& canvas, std::string_view path, uint32_t colour, bool even_odd);
// In the colour of the card stock.
void rounded(const card_canvas& canvas, double x, double y, double width, double height,
             double radius);
void ee2_arrow(const card_canvas& canvas, bool left, uint32_t colour, double x, double y,
               double length, double height);
