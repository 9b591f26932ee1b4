/*
 * Turns shapes given in pixels of the design into fills on the picture. Bars, polygons, path texts
 * and rounded boxes are built as an Outline and end in fill_outline, which alone applies the cut
 * and the offset. There a canvas with an ink box gets only a wider box and no paint, so that the
 * same drawing code can both measure and paint.
 */
#include "cards/picture/canvas.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <numbers>
#include <vector>

#include "paint/raster.h"

void InkBox::add(double x, double y) {
    left = std::min(left, x);
    top = std::min(top, y);
    right = std::max(right, x);
    bottom = std::max(bottom, y);
}

void fill_outline(const card_canvas& canvas, const Outline& outline, uint32_t colour,
                  FillRule rule) {
    if (outline.empty()) return;
    const Outline::Box box = outline.box();
    // The centre of the shape's box decides, so a shape moves as a whole and is not torn at the
    // cut. With cut_y 50 and cut_height 10, a centre at 60 moves up by 10 and one at 50 stays.
    const double up = canvas.cut_of((box.top + box.bottom) / 2);
    if (canvas.ink_box) {
        canvas.ink_box->add(box.left + canvas.offset_x, box.top - up + canvas.offset_y);
        canvas.ink_box->add(box.right + canvas.offset_x, box.bottom - up + canvas.offset_y);
        return;
    }
    // Moving the canvas moves whole pixels; the cut may be a part of one.
    Canvas place = canvas.picture;
    place.origin_x -= canvas.offset_x;
    place.origin_y -= canvas.offset_y;
    if (up == 0) return qd_outline_fill(place, outline, colour, rule);
    qd_outline_fill(place, outline.moved(0, -up), colour, rule);
}

void fill_poly(const card_canvas& canvas, std::span<const qd_point> points, uint32_t colour) {
    Outline outline;
    for (const qd_point& point : points) outline.line_to(point.x, point.y);
    fill_outline(canvas, outline, colour);
}

void fill_poly(const card_canvas& canvas, std::initializer_list<qd_point> points, uint32_t colour) {
    fill_poly(canvas, std::span(points.begin(), points.size()), colour);
}

void fill_bar(const card_canvas& canvas, double left, double top, double right, double bottom,
              uint32_t colour) {
    fill_poly(canvas, {{left, top}, {right, top}, {right, bottom}, {left, bottom}}, colour);
}

void fill_path(const card_canvas& canvas, std::string_view path, uint32_t colour, bool even_odd) {
    const double scale = canvas.design_width / 10000;
    Outline outline;
    bool move = false;
    // A leading plus is dropped by hand because from_chars refuses it; a value beyond 16 bits
    // fails like other bad text.
    const auto number = [&path](int16_t& value) {
        path.remove_prefix(std::min(path.find_first_not_of(' '), path.size()));
        if (path.starts_with('+')) path.remove_prefix(1);
        const auto end = std::from_chars(path.data(), path.data() + path.size(), value);
        if (end.ec != std::errc()) return false;
        path.remove_prefix(static_cast<size_t>(end.ptr - path.data()));
        return true;
    };
    for (;;) {
        path.remove_prefix(std::min(path.find_first_not_of(' '), path.size()));
        if (path.starts_with('M') || path.starts_with('L')) {
            // Holds for one pair: in "M 0 0 100 0" the second pair already draws a line. On a
            // design 500 pixels wide, 2000 becomes 100 pixels.
            move = path[0] == 'M';
            path.remove_prefix(1);
            continue;
        }
        int16_t x, y;  // anything else, such as "Z", ends the path
        if (!number(x) || !number(y)) break;
        if (move)
            outline.move_to(x * scale, y * scale);
        else
            outline.line_to(x * scale, y * scale);
        move = false;
    }
    fill_outline(canvas, outline, colour, even_odd ? FillRule::even_odd : FillRule::non_zero);
}

void rounded(const card_canvas& canvas, double x, double y, double width, double height,
             double radius) {
    Outline outline;
    outline.rect(x, y, width, height, radius);
    fill_outline(canvas, outline, card_colour::stock);
}

void ee2_arrow(const card_canvas& canvas, bool left, uint32_t colour, double x, double y,
               double length, double height) {
    // The shaft runs from the tail to the middle and the head from there to the tip: with x 10,
    // length 20 and left set, 30 to 20 and 20 to 10.
    const double middle = x + length / 2, tail = left ? x + length : x, tip = left ? x : x + length;
    fill_bar(canvas, std::min(tail, middle), y - 0.19 * height, std::max(tail, middle),
             y + 0.19 * height, colour);
    fill_poly(canvas, {{middle, y - height / 2}, {tip, y}, {middle, y + height / 2}}, colour);
}
