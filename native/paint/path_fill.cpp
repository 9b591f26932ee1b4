// Stored paths and polygons, straight into pixels.
#include <algorithm>

#include "paint/pixel_math.h"
#include "paint/raster.h"
#include "paint/scan.h"

// Mixes the colour into what is there, weighted by coverage alone. Pixels with no coverage are
// skipped and keep their old alpha, while partly covered ones start from a full alpha byte.
void qd_outline_fill(const Canvas& canvas, const Outline& outline, uint32_t colour, FillRule rule) {
    if (canvas.empty()) return;
    Scan scan(outline, rule, clip_of(canvas));
    while (scan.next()) {
        // The scan counts in pixels of the drawing, so the canvas origin is taken off to find the
        // place in memory.
        uint32_t* row = canvas.row(scan.y() - canvas.origin_y) + (scan.left() - canvas.origin_x);
        for (int i = 0; i < scan.count(); ++i) {
            uint32_t part = scan.coverage()[i], mixed = 0xff000000;
            if (part == 0) continue;
            for (int shift = 0; shift < 24; shift += 8)
                mixed |= divide_by_255((row[i] >> shift & 255) * (255 - part) +
                                       (colour >> shift & 255) * part)
                         << shift;
            row[i] = part == 255 ? colour : mixed;
        }
    }
}

bool qd_path_fill(const Canvas& canvas, std::span<const uint8_t> ops, std::span<const int16_t> xy,
                  double scale, double offset_x, double offset_y, uint32_t colour, bool even_odd) {
    // Coordinate pairs used by each operation: move, line, cubic curve, close.
    constexpr size_t pairs[] = {1, 1, 3, 0};
    Outline outline;
    size_t at = 0;
    for (uint8_t op : ops) {
        // The operation is checked before it indexes the table. What is left must hold two numbers
        // a pair, six for a curve, and since this is checked each time, the subtraction cannot
        // wrap.
        if (op > 3 || xy.size() - at < pairs[op] * 2) return false;
        qd_point p[3];
        // Stored numbers are 64ths of a unit: 128 at scale 2 with offset 10 lands at 128 * 2 / 64
        // + 10 = 14.
        for (size_t i = 0; i < pairs[op]; ++i, at += 2)
            p[i] = {xy[at] * scale / 64 + offset_x, xy[at + 1] * scale / 64 + offset_y};
        if (op == 0) outline.move_to(p[0].x, p[0].y);
        if (op == 1) outline.line_to(p[0].x, p[0].y);
        if (op == 2) outline.cubic_to(p[0].x, p[0].y, p[1].x, p[1].y, p[2].x, p[2].y);
        if (op == 3) outline.close();
    }
    // Painting waits until all operations have been read, so a path that is refused leaves the
    // canvas untouched.
    qd_outline_fill(canvas, outline, colour, even_odd ? FillRule::even_odd : FillRule::non_zero);
    return true;
}

void qd_path_polygon_alpha(const Canvas& mask, const qd_polygon& polygon, double from_x,
                           double from_y, double scale_x, double scale_y) {
    if (mask.empty()) return;
    Outline outline;
    outline.polygon(polygon, from_x, from_y, scale_x, scale_y);
    Scan scan(outline, FillRule::even_odd, clip_of(mask));
    while (scan.next()) {
        uint32_t* row = mask.row(scan.y() - mask.origin_y);
        // The full width of the row is emptied first, so the row is replaced and not added to what
        // an earlier polygon left.
        std::fill_n(row, mask.width, 0U);
        for (int i = 0; i < scan.count(); ++i)
            row[scan.left() - mask.origin_x + i] = uint32_t{scan.coverage()[i]} << 24;
    }
}

void qd_path_polygon_solid(const Canvas& canvas, const qd_polygon& polygon, double from_x,
                           double from_y, double scale_x, double scale_y, uint32_t colour) {
    if (canvas.empty()) return;
    Outline outline;
    outline.polygon(polygon, from_x, from_y, scale_x, scale_y);
    // The outline is scanned without smoothing, and the colour is stored unmixed, so no in-between
    // colours appear along the border.
    Scan scan(outline, FillRule::even_odd, clip_of(canvas), false);
    while (scan.next()) {
        uint32_t* row = canvas.row(scan.y() - canvas.origin_y) + (scan.left() - canvas.origin_x);
        for (int i = 0; i < scan.count(); ++i)
            if (scan.coverage()[i]) row[i] = colour;
    }
}
