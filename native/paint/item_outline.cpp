/*
 * Turns the items to be drawn into outlines in pixels: filled shapes, strokes, lines and text.
 * Strokes and lines become closed bands, so that they can be filled like any shape. Paths, glyphs
 * and placed points all pass through add_points, which scales each point and then moves it.
 */
#include "paint/item_outline.h"

#include <cmath>

namespace {

void add_points(Outline& outline, std::span<const qd_path_point> points, double offset_x,
                double offset_y, double scale_x, double scale_y) {
    auto x = [&](double value) { return value * scale_x + offset_x; };
    auto y = [&](double value) { return value * scale_y + offset_y; };
    for (const qd_path_point& p : points) {
        switch (p.op) {
            case QD_PATH_MOVE:
                outline.move_to(x(p.x), y(p.y));
                break;
            case QD_PATH_LINE:
                outline.line_to(x(p.x), y(p.y));
                break;
            case QD_PATH_QUAD:
                // The Outline takes control points first and the end point last.
                outline.quad_to(x(p.c1x), y(p.c1y), x(p.x), y(p.y));
                break;
            case QD_PATH_CUBIC:
                outline.cubic_to(x(p.c1x), y(p.c1y), x(p.c2x), y(p.c2y), x(p.x), y(p.y));
                break;
            default:
                break;
        }
    }
}

}  // namespace

// Kinds other than path, ellipse and rectangle give an empty outline.
Outline shape_outline(const qd_raster_item& item) {
    Outline outline;
    if (item.kind == QD_ITEM_PATH)
        add_points(outline, item.points, item.path_offset_x, item.path_offset_y, item.path_scale_x,
                   item.path_scale_y);
    else if (item.kind == QD_ITEM_ELLIPSE)
        outline.ellipse(item.x, item.y, item.w, item.h);
    else if (item.kind == QD_ITEM_RECT)
        outline.rect(item.x, item.y, item.w, item.h, item.radius);
    return outline;
}

// The band from half a stroke outside to half a stroke inside.
Outline stroke_outline(const qd_raster_item& item) {
    // w and h are the size of the hole. A shape 10 wide with a stroke of 4 gets a band 14 wide
    // outside and 6 inside.
    double half = item.stroke_width / 2, w = item.w - 2 * half, h = item.h - 2 * half;
    // When the stroke is as wide as the shape or wider, no hole is left and the band is solid.
    bool hollow = w > 0 && h > 0;
    Outline band;
    if (item.kind == QD_ITEM_ELLIPSE) {
        band.ellipse(item.x - half, item.y - half, item.w + 2 * half, item.h + 2 * half);
        if (hollow) band.ellipse(item.x + half, item.y + half, w, h, true);
    } else {
        // Square corners stay square, while round ones grow by half the stroke to keep the band
        // evenly wide.
        double radius = item.radius > 0 ? item.radius + half : 0;
        band.rect(item.x - half, item.y - half, item.w + 2 * half, item.h + 2 * half, radius);
        if (hollow) band.rect(item.x + half, item.y + half, w, h, item.radius - half, true);
    }
    return band;
}

Outline line_outline(const qd_raster_item& item) {
    Outline band;
    double length = std::hypot(item.w, item.h);
    // A line without length has no direction, and would divide by zero below.
    if (length <= 0) return band;
    // The line's direction turned by a right angle, half a stroke long. For w 3, h 4 and stroke 10
    // the length is 5, and this gives (-4, 3). The corners lie that far to either side of both
    // ends.
    double x = -item.h / length * item.stroke_width / 2,
           y = item.w / length * item.stroke_width / 2;
    band.move_to(item.x + x, item.y + y);
    band.line_to(item.x + item.w + x, item.y + item.h + y);
    band.line_to(item.x + item.w - x, item.y + item.h - y);
    band.line_to(item.x - x, item.y - y);
    return band;
}

Outline placed_outline(std::span<const qd_path_point> points, double x, double y, double scale_x,
                       double scale_y) {
    Outline outline;
    add_points(outline, points, x, y, scale_x, scale_y);
    return outline;
}

Outline text_outline(const qd_raster_item& item, const Font& font) {
    std::vector<PlacedGlyph> glyphs;
    // The width comes in ems, and text_yscale does not change it, as that stretches the height
    // alone.
    double width = font.place(item.text, &glyphs) * item.text_size;
    double height = item.text_size * (item.text_yscale > 0 ? item.text_yscale : 1);
    // Moves the start to the left by half the width for centred text, and by all of it for text
    // aligned right.
    double x = item.x - (item.align == QD_ALIGN_CENTER  ? width / 2
                         : item.align == QD_ALIGN_RIGHT ? width
                                                        : 0);
    // Without the baseline flag, y is the middle of the capitals. At y 100, height 20 and capitals
    // of 0.7 em, the base line comes to 107.
    double y = item.baseline ? item.y : item.y + font.capital_height() * height / 2;
    Outline outline;
    // Glyph outlines already have y downwards, so the height is used without a change of sign.
    for (const PlacedGlyph& placed : glyphs)
        add_points(outline, placed.glyph->outline, x + placed.x * item.text_size, y, item.text_size,
                   height);
    return outline;
}
