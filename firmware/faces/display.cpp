/*
 * Writes the drawing commands for a display: the frame and glass, the place of the digits, the
 * outlines of the segments and, unless it is an LED display, the annunciators below. The window's
 * size and the number of cells give the cell size, which the segment shapes are then scaled to.
 * Those shapes are written once, relative to a cell, and not for each digit.
 */
#include "display.h"

#include <algorithm>
#include <cmath>

#include "base/words.h"

namespace {

// Segments are strokes with pointed ends, leaning to the right.
struct Stroke {
    // Ends are given in fractions of the digit's width and height, with y running downwards.
    char letter;
    double x1, y1, x2, y2;
};
constexpr Stroke seven[] = {{'a', 0, 0, 1, 0},  {'b', 1, 0, 1, .5}, {'c', 1, .5, 1, 1},
                            {'d', 0, 1, 1, 1},  {'e', 0, .5, 0, 1}, {'f', 0, 0, 0, .5},
                            {'g', 0, .5, 1, .5}};
constexpr Stroke fourteen[] = {
    {'a', 0, 0, 1, 0},    {'b', 1, 0, 1, .5},        {'c', 1, .5, 1, 1},
    {'d', 0, 1, 1, 1},    {'e', 0, .5, 0, 1},        {'f', 0, 0, 0, .5},
    {'g', 0, .5, .5, .5}, {'h', .5, .5, 1, .5},      {'i', .08, .04, .46, .46},
    {'j', .5, 0, .5, .5}, {'k', .92, .04, .54, .46}, {'l', .08, .96, .46, .54},
    {'m', .5, .5, .5, 1}, {'n', .92, .96, .54, .54}};

void draw_segments(FaceFile& f, const DisplayKind& kind, double cell_w, double cell_h) {
    const double thick = kind.letters ? 0.075 * cell_h : kind.led ? 0.1 * cell_h : 0.095 * cell_h;
    const double lean = 0.09, w = cell_w * (kind.letters ? 0.56 : 0.54), h = cell_h * 0.72;
    const double left = cell_w * 0.12, top = cell_h * 0.09;
    // Shifts a point further right the higher it is: by nothing at the foot of the digit and by
    // 0.09 h at its top.
    const auto px = [&](double x, double y) { return left + x + lean * (h - y); };
    const auto polygon = [&](char letter, std::initializer_list<std::pair<double, double>> points) {
        std::string line = format_text("segment %c", letter);
        for (const auto& [x, y] : points) line += format_text(" %.2f %.2f", px(x, y), top + y);
        f.put("%s", line.c_str());
    };
    const auto draw = [&](const Stroke& s) {
        const double x1 = s.x1 * w, y1 = s.y1 * h, x2 = s.x2 * w, y2 = s.y2 * h;
        // The direction is taken after scaling, since a digit is higher than wide and a slanting
        // stroke changes its angle.
        const double length = std::hypot(x2 - x1, y2 - y1), dx = (x2 - x1) / length,
                     dy = (y2 - y1) / length;
        // Both ends are drawn in by 14% of the thickness, so that strokes which share a corner
        // stay apart.
        const double t = thick / 2, gap = thick * 0.14;
        const double ax = x1 + dx * gap, ay = y1 + dy * gap, bx = x2 - dx * gap, by = y2 - dy * gap;
        // A hexagon from tip to tip. For a horizontal stroke the corners lie t inwards from the
        // tips and t above or below the line, which makes the ends meet at right angles. The lean
        // is added afterwards by px.
        polygon(s.letter, {{ax, ay},
                           {ax + (dx + dy) * t, ay + (dy - dx) * t},
                           {bx - (dx - dy) * t, by - (dy + dx) * t},
                           {bx, by},
                           {bx - (dx + dy) * t, by - (dy - dx) * t},
                           {ax + (dx - dy) * t, ay + (dy + dx) * t}});
    };
    if (kind.letters)
        for (const Stroke& s : fourteen) draw(s);
    else
        for (const Stroke& s : seven) draw(s);
    const double p = thick * 1.05, x = w + thick * 1.05, y = h - p / 2;
    // The letters go on where the strokes end: h and i after a to g, o and p after a to n. A new
    // stroke in either table would have to move them.
    const char point = kind.letters ? 'o' : 'h';
    polygon(point, {{x, y}, {x + p, y}, {x + p, y + p}, {x, y + p}});
    polygon(static_cast<char>(point + 1), {{x + p * .2, y + p * 1.2},
                                           {x + p, y + p * 1.2},
                                           {x + p * .2, y + p * 2.3},
                                           {x - p * .3, y + p * 2.3}});
    // A second square dot above the point, for the displays with letters only.
    if (kind.letters)
        polygon('q', {{x, h * .3}, {x + p, h * .3}, {x + p, h * .3 + p}, {x, h * .3 + p}});
}

}  // namespace

void draw_display(FaceFile& f, const DisplayKind& kind, double x, double y, double w, double h) {
    f.put("rect %.1f %.1f %.1f %.1f radius 8 fill #0c0c0d", x - 8, y - 8, w + 16, h + 16);
    f.put("rect %.1f %.1f %.1f %.1f radius 7.5 stroke #FFFFFF28 1", x - 7.5, y - 7.5, w + 15,
          h + 15);
    f.put("display %.1f %.1f %.1f %.1f glass ink", x, y, w, h);
    f.put("rect %.1f %.1f %.1f %.1f radius 3 gradient glass glass_low", x, y, w, h);
    const bool marks = !kind.led;
    // Eight units stay free on either side. With w = 256 and 10 cells a cell is 24 wide and at
    // most 37.2 high for LEDs or 36 for the others; a low window limits the height further.
    const double cell_w = (w - 16) / kind.cells,
                 cell_h = std::min(cell_w * (kind.led ? 1.55 : 1.5), h - (marks ? 20 : 12));
    // Centred in the height that the strip of 12 for the annunciators leaves.
    f.put("digits %d %.1f %.1f %.2f %.2f", kind.cells, x + 8,
          y + (h - cell_h - (marks ? 12 : 0)) / 2 + 1, cell_w, cell_h);
    draw_segments(f, kind, cell_w, cell_h);
    if (!marks) return;
    // The position in this list is the number that the annunciator is written with, so a change of
    // order renumbers them.
    const auto names = words(kind.letters ? "BAT USER G RAD SHIFT 0 1 2 3 4 PRGM ALPHA"
                                          : "✱ USER f g BEGIN G RAD D.MY C PRGM");
    // As much room between them as their texts leave.
    constexpr double size = 8.5;
    // What the texts leave of the width is divided equally among the gaps between them, so the
    // first begins and the last ends at the margins.
    double space = w - 16;
    for (const auto name : names) space -= text_width(std::string(name), size);
    space /= static_cast<double>(names.size() - 1);
    double at = x + 8;
    for (size_t n = 0; n < names.size(); ++n) {
        const std::string name(names[n]);
        const double width = text_width(name, size);
        f.put("annunciator %zu %.1f %.1f %.1f 11 %.1f %s \"%s\"", n, at - 1, y + h - 13, width + 2,
              size, name == "✱" ? "medium" : "bold", name.c_str());
        at += width + space;
    }
}
