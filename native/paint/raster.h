// The painter: drawing items, paths and polygons to pixels. Every shape is anti-aliased.
#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <span>
#include <string>

#include "paint/font.h"
#include "paint/outline.h"
#include "paint/picture.h"
#include "paint/texture.h"

enum qd_item_kind : int32_t {
    QD_ITEM_RECT = 1,
    QD_ITEM_ELLIPSE = 2,
    QD_ITEM_LINE = 3,
    QD_ITEM_TEXT = 4,
    QD_ITEM_PATH = 5,
};

enum qd_path_op : int32_t {
    QD_PATH_MOVE = 1,
    QD_PATH_LINE = 2,
    QD_PATH_QUAD = 3,
    QD_PATH_CUBIC = 4,
};

struct qd_path_point {
    int32_t op = 0;
    double x = 0, y = 0;      // end point
    double c1x = 0, c1y = 0;  // control points; a quadratic curve has the first
    double c2x = 0, c2y = 0;
};

enum qd_align : uint32_t { QD_ALIGN_LEFT = 0, QD_ALIGN_CENTER = 1, QD_ALIGN_RIGHT = 2 };
enum qd_weight : int32_t {
    QD_WEIGHT_REGULAR = 0,
    QD_WEIGHT_BOLD = 1,
    QD_WEIGHT_MEDIUM = 2,
    QD_WEIGHT_BOOK = 3,
};

// The path colour that takes away what is under it, down to full transparency.
constexpr uint32_t qd_letterbox = 0x00FFFFFF;

// One thing to draw, in pixels of the drawing. A colour with alpha 0 paints nothing (but see
// qd_letterbox), so that a shape can have a fill, an outline, or both.
struct qd_raster_item {
    int32_t kind = 0;
    double x = 0, y = 0;  // line: start; text: see align and baseline
    double w = 0, h = 0;  // line: end minus start
    double radius = 0;
    double stroke_width = 0;  // centred on the outline; also the width of a line
    uint32_t fill = 0;        // also the colour of a line, text or path
    uint32_t fill2 = 0;       // where a gradient ends
    bool gradient = false;    // from the top to the bottom of the shape
    bool gradient_horizontal = false;
    qd_texture texture;
    uint32_t stroke = 0;

    double text_size = 0;            // pixels per em
    double text_yscale = 0;          // height relative to the width; 0 as 1
    uint32_t align = QD_ALIGN_LEFT;  // x is the text's left edge, centre or right edge
    int32_t weight = QD_WEIGHT_REGULAR;
    bool baseline = false;  // y is the baseline, otherwise the middle of the capitals
    std::string text;
    FontRef font;  // used in place of the weight's font

    std::span<const qd_path_point> points;  // owned by the caller
    double path_offset_x = 0, path_offset_y = 0;
    double path_scale_x = 1, path_scale_y = 1;
};

// By qd_weight; a weight without a font uses the regular one.
using RasterFonts = std::array<FontRef, 4>;

// Paints one item over a premultiplied canvas (an opaque canvas is both). False when a text has no
// font, or once `stop` is set; then the item may be painted in part.
bool raster_item(const Canvas& canvas, const qd_raster_item& item, const RasterFonts& fonts,
                 const std::atomic<bool>* stop = nullptr);

// The background, made opaque, then the items in order. False without pixels or a needed font.
bool qd_raster_paint(const Canvas& canvas, const RasterFonts& fonts,
                     std::span<const qd_raster_item> items, uint32_t background);

// Fills an outline. Every pixel touched becomes opaque.
void qd_outline_fill(const Canvas& canvas, const Outline& outline, uint32_t colour, FillRule rule);

// Compact paths of stored artwork: operations 0 move, 1 line, 2 cubic curve, 3 close, and their
// coordinate pairs. A pair lands at (x * scale / 64 + offset_x, y * scale / 64 + offset_y). Every
// pixel touched becomes opaque. False for an unknown operation or missing coordinates.
bool qd_path_fill(const Canvas& canvas, std::span<const uint8_t> ops, std::span<const int16_t> xy,
                  double scale, double offset_x, double offset_y, uint32_t colour, bool even_odd);

// Coverage of a polygon by the even-odd rule, in the top byte of each word; rows that the polygon
// does not reach keep what they had. A point lands at ((x - from_x) * scale_x, ...).
void qd_path_polygon_alpha(const Canvas& mask, const qd_polygon& polygon, double from_x,
                           double from_y, double scale_x, double scale_y);

// Fills the pixels whose centre lies in the polygon, without anti-aliasing: for charts whose
// colours are compared exactly.
void qd_path_polygon_solid(const Canvas& canvas, const qd_polygon& polygon, double from_x,
                           double from_y, double scale_x, double scale_y, uint32_t colour);
