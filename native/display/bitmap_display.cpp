/*
 * Makes the display of a skin that consists of pictures. The shapes of the segments are taken from
 * the atlas, drawn from the skin's lines and rectangles, or joined from both. They are made once
 * at the skin's own digit size, which also shows where the ink lies, and once more if compact or
 * magnified digits need another size. The annunciators are gathered into one picture with all of
 * them lit. Filling the glass is a separate step on the skin's canvas.
 */
#include "display/bitmap_display.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "display/pixel_boxes.h"
#include "face/magnify.h"
#include "paint/raster.h"

namespace {

// Opaque, with red in the higher bits: 0x12, 0x34 and 0x56 give 0xFF123456.
uint32_t colour_of(const kml_rgb_t& c) {
    return 0xFF000000 | static_cast<uint32_t>(c.red << 16 | c.green << 8 | c.blue);
}

// Lines and rectangles are drawn into a plane each, in the pixels of the skin's own digit cell.
void draw_segment(const kml_segment_t& segment, Picture& planes, int plane, int cell_height) {
    constexpr uint32_t full = 0xFF000000;
    qd_raster_item item;
    item.fill = full;
    item.x = segment.offset.x;
    item.y = segment.offset.y;
    item.w = segment.size.w;
    item.h = segment.size.h;
    item.kind = QD_ITEM_RECT;
    // A line that is at most 1 wide or high runs straight and stays a rectangle, at least one
    // pixel thick: 8 by 0 becomes 8 by 1. Only a slanting one is drawn as a stroke.
    if (segment.kind == kml_segment_kind::line) {
        if (std::min(segment.size.w, segment.size.h) > 1) item.kind = QD_ITEM_LINE;
        item.w = std::max(item.w, 1.0);
        item.h = std::max(item.h, 1.0);
        item.stroke_width = 1;
    }
    // The planes lie below one another. With cells of 12 by 20, plane 2 begins at pixel 40 * 12 =
    // 480. The canvas below covers just that plane, so a segment cannot run into the next one.
    const size_t first =
        static_cast<size_t>(plane * cell_height) * static_cast<size_t>(planes.width);
    raster_item(Canvas(planes.pixels.data() + first, planes.width, cell_height), item, {});
}

std::optional<qd_segment_coverage> drawn_segments(const kml_t& skin, int width, int height) {
    std::vector<uint32_t> bits;
    std::vector<const kml_segment_t*> segments;
    for (size_t n = 0; n < skin.segments.size(); ++n)
        if (const auto& one = skin.segments[n]; one && one->kind != kml_segment_kind::scaled) {
            // The bit comes from the segment's place in the skin and not from its plane: if only
            // segments 0 and 3 are drawn, they get the planes 0 and 1 but the bits 1 and 8.
            bits.push_back(1u << n);
            segments.push_back(&*one);
        }
    if (segments.empty()) return std::nullopt;
    const kml_wh_t& cell = skin.digit_size;
    Picture planes(cell.w, cell.h * static_cast<int>(segments.size()));
    for (size_t n = 0; n < segments.size(); ++n)
        draw_segment(*segments[n], planes, static_cast<int>(n), cell.h);
    return qd_segment_coverage_create_alpha(planes, width, height, bits);
}

// Without alpha, only scaled segments are looked up, each by its colour, and the two lists must
// stay in step. With alpha, every segment that the skin defines is expected in the atlas.
std::optional<qd_segment_coverage> pictured_segments(const kml_t& skin, const Picture& atlas,
                                                     int width, int height) {
    std::vector<uint32_t> bits, colours;
    for (size_t n = 0; n < skin.segments.size(); ++n)
        if (const auto& one = skin.segments[n];
            one && (skin.segments_alpha || one->kind == kml_segment_kind::scaled)) {
            bits.push_back(1u << n);
            colours.push_back(colour_of(one->color));
        }
    if (bits.empty()) return std::nullopt;
    if (skin.segments_alpha) return qd_segment_coverage_create_alpha(atlas, width, height, bits);
    // Without an offset or a size of its own, the area starts at the top left and has the size of
    // the whole atlas.
    const kml_xy_t from = skin.segments_offset.value_or(kml_xy_t{});
    const kml_wh_t size = skin.segments_size.value_or(kml_wh_t{atlas.width, atlas.height});
    return qd_segment_coverage_create(atlas, {from.x, from.y, size.w, size.h}, width, height,
                                      colours, bits);
}

std::optional<qd_segment_coverage> segments_of(const kml_t& skin, const Picture& atlas, int width,
                                               int height) {
    if (skin.digit_size.w <= 0 || skin.digit_size.h <= 0) return std::nullopt;
    auto pictured = pictured_segments(skin, atlas, width, height);
    // An atlas with alpha already holds the lines and rectangles too; drawing them as well would
    // give those segments twice.
    if (pictured && skin.segments_alpha) return pictured;
    auto drawn = drawn_segments(skin, width, height);
    if (!pictured || !drawn) return pictured ? pictured : drawn;
    // Here the pictured segments are the scaled ones and the drawn ones all the others, so no bit
    // occurs twice.
    std::move(drawn->segments.begin(), drawn->segments.end(),
              std::back_inserter(pictured->segments));
    return pictured;
}

// The box around all segments, measured from the corner of the digit cell.
qd_rect inked(const qd_segment_coverage& cell) {
    qd_rect box;
    for (const auto& one : cell.segments)
        box = around(box, {one.box.x, one.box.y, one.box.width, one.box.height});
    return box;
}

// Changes the skin only if a layout is found; otherwise it stays as it was.
bool magnify_cells(kml_t& skin, const qd_segment_coverage& cell) {
    const qd_rect ink = inked(cell);
    // The ink of the first digit in the coordinates of the display. The layout goes by this and
    // not by the cell, which may have empty margins.
    const qd_rect glyph{skin.digit_offset.x + ink.x, skin.digit_offset.y + ink.y, ink.w, ink.h};
    std::vector<qd_rect> annunciators;
    for (const auto& one : skin.annunciators)
        if (one) annunciators.push_back({one->offset.x, one->offset.y, one->size.w, one->size.h});
    const auto row = qd_face_magnify_layout({0, 0, skin.lcd_size.w, skin.lcd_size.h}, glyph,
                                            skin.digit_count, annunciators, skin.digit_pitch);
    if (!row) return false;
    const auto round = [](double value) { return static_cast<int>(std::lround(value)); };
    // The layout says where the ink goes, so the scaled margin is taken off to find the cell: ink
    // to begin at 10 with a margin of 2 at scale 1.5 puts the cell at 7.
    skin.digit_offset = {round(row->x - ink.x * row->scale_x),
                         round(row->y - ink.y * row->scale_y)};
    skin.digit_size = {round(skin.digit_size.w * row->scale_x),
                       round(skin.digit_size.h * row->scale_y)};
    skin.digit_pitch = static_cast<int>(row->pitch);
    // Taken from the exact pitch, as rounding down at each digit would add up: ten digits at 20.6
    // span 185, where nine steps of 20 would make 180.
    skin.digit_span = round(row->pitch * (skin.digit_count - 1));
    return true;
}

bool holds(const Picture& picture, int x, int y) {
    return x >= 0 && y >= 0 && x < picture.width && y < picture.height;
}

// Whether the annunciators lie in their picture as they do in the display. Otherwise it is a strip
// of them, and the skin says where each one is.
bool shows_display(const kml_t& skin, const Picture& strip) {
    return (strip.width == skin.lcd_size.w && strip.height == skin.lcd_size.h) ||
           std::all_of(skin.annunciators.begin(), skin.annunciators.end(),
                       [](const auto& one) { return !one || one->down == kml_xy_t{}; });
}

// All annunciators lit, each at its place in the display.
Picture annunciator_art(const kml_t& skin, const Picture& strip) {
    // A negative size in the skin counts as none.
    Picture art(std::max(skin.lcd_size.w, 0), std::max(skin.lcd_size.h, 0));
    const bool in_place = shows_display(skin, strip);
    for (const auto& one : skin.annunciators) {
        if (!one) continue;
        // Where to read from. The place to write to is the offset in both cases.
        const kml_xy_t& from = in_place ? one->offset : one->down;
        for (int y = 0; y < one->size.h; ++y)
            for (int x = 0; x < one->size.w; ++x) {
                const int to_x = one->offset.x + x, to_y = one->offset.y + y;
                const int from_x = from.x + x, from_y = from.y + y;
                // Tested for each pixel, as an annunciator may reach beyond the display or its own
                // picture; what lies outside is skipped.
                if (holds(art, to_x, to_y) && holds(strip, from_x, from_y))
                    Canvas(art).row(to_y)[to_x] = PictureView(strip).row(from_y)[from_x];
            }
    }
    return art;
}

}  // namespace

std::optional<SegmentDisplay> qd_bitmap_display(kml_t& skin, const Picture& atlas,
                                                const Picture& annunciators, bool magnify) {
    const kml_wh_t size = skin.digit_size;
    auto cell = segments_of(skin, atlas, size.w, size.h);
    if (!cell) return std::nullopt;
    // The skin's own layout sets digit cells side by side, and a span of 0 goes with it until one
    // of the layouts below gives another.
    skin.digit_pitch = size.w;
    skin.digit_span = 0;
    // The display gets this copy with its changed offset and size. The caller's skin keeps its own
    // and receives only the pitch and span, further down.
    kml_t shown = skin;
    if (skin.model == "10" && !magnify) {
        qd_rect compact{skin.digit_offset.x, skin.digit_offset.y, size.w, size.h};
        // Also moves and resizes `compact`, which is why its fields are read only after the call.
        shown.digit_span = qd_hp10_compact_digits(compact, skin.digit_count);
        shown.digit_offset = {compact.x, compact.y};
        shown.digit_size = {compact.w, compact.h};
    } else if (magnify) {
        // The result can be ignored: without a layout the copy is unchanged and the digits appear
        // at their normal size.
        magnify_cells(shown, *cell);
    }
    // Made again from the atlas and the lines, not stretched from the first cell. The size to
    // compare with is the one saved at the start.
    if (shown.digit_size != size)
        cell = segments_of(skin, atlas, shown.digit_size.w, shown.digit_size.h);
    if (!cell) return std::nullopt;
    skin.digit_pitch = shown.digit_pitch;
    skin.digit_span = shown.digit_span;
    // Without an ink of its own the display is written in the first colour after its surface.
    if (!shown.lcd_colors[2]) shown.lcd_colors[2] = shown.lcd_colors[1];
    return SegmentDisplay(shown, std::move(*cell), annunciator_art(skin, annunciators));
}

// Does nothing for a transparent display or one without a surface colour, so the canvas shows
// through as it is.
void qd_bitmap_glass(const kml_t& skin, Picture& canvas) {
    if (skin.lcd_transparent || !skin.lcd_colors[0]) return;
    // Cut to the canvas, since the skin may place its display partly outside and the rows are
    // written without further checks.
    const qd_rect glass =
        overlap({skin.lcd_offset.x, skin.lcd_offset.y, skin.lcd_size.w, skin.lcd_size.h},
                {0, 0, canvas.width, canvas.height});
    for (int y = glass.y; y < glass.bottom(); ++y)
        std::fill_n(Canvas(canvas).row(y) + glass.x, std::max(glass.w, 0),
                    colour_of(*skin.lcd_colors[0]));
}
