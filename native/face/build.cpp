/*
 * Lays a face out at a requested size, paints it, and derives the tables that tell which segments
 * lie at each pixel of a digit cell. build_layout settles the geometry, and build_face hands that
 * layout to the painting steps and gathers their results in one qd_face_build. The segment tables
 * come last, because making them may still narrow the digit cell and change the pitch in the
 * build's own layout. A step that reports failure ends the work with an empty optional, so a
 * caller does not receive a half-filled build.
 */
#include "face/build.h"

#include <algorithm>

#include "face/magnify.h"
#include "face/paint.h"
#include "face/pixel_geometry.h"
#include "face/segment_colours.h"

namespace {

// An even factor puts the sample that map_segments takes at offset 2 of each 4 by 4 block, away
// from the block's left and top edges.
constexpr int chart_scale = 4;

// Pictures are stored under the switch's own id, not its slot in the layout. The array is 4 by 4,
// so ids and positions must stay within 0 to 3.
bool paint_switches(const qd_face& face, qd_face_build& build) {
    const qd_face_layout& layout = build.layout;
    for (size_t slot = 0; slot < layout.switches.size(); slot++) {
        const qd_layout_switch& control = layout.switches[slot];
        if (control.area.empty()) return false;
        for (int position = 0; position < control.positions; position++) {
            Picture picture(control.area.w, control.area.h);
            const Canvas canvas(picture, control.area.x, control.area.y);
            if (!qd_face_paint_switch(face, layout, slot, position, canvas)) return false;
            build.switch_pictures[static_cast<size_t>(control.id)][static_cast<size_t>(position)] =
                std::move(picture);
        }
    }
    return true;
}

// Parallel lists: entry i of both belongs to the same segment. Absent segments are left out, so i
// is not a segment number.
struct segment_list {
    std::vector<uint32_t> colours;
    std::vector<uint32_t> bits;
};

segment_list present_segments(const qd_face_layout& layout) {
    segment_list list;
    for (size_t i = 0; i < layout.segments.size(); i++) {
        if (!layout.segments[i]) continue;
        list.colours.push_back(qd_segment_colours[i]);
        // The bit comes from the segment number, not from the place in the list: with only
        // segments 0 and 2 present, the bits are 1 and 4.
        list.bits.push_back(1u << i);
    }
    return list;
}

void chart_segments(const segment_list& present, qd_face_build& build) {
    // Works on a copy, because the sign may be taken out for the chart while build.layout must
    // keep it.
    qd_face_layout charted = build.layout;
    const int w = charted.digit_cell.w;
    const int h = charted.digit_cell.h;
    build.segment_chart = Picture(chart_scale * w, chart_scale * h);
    // The sign is numbered from 1, and 0 means none: sign 8 is segments[7].
    const size_t sign = static_cast<size_t>(charted.sign_segment);
    // The sign may lie across other segments, which a chart cannot tell.
    const bool overlapping = sign != 0 && charted.segments[sign - 1];
    if (overlapping) charted.segments[sign - 1] = nullptr;
    qd_face_paint_segment_chart(charted, build.segment_chart, qd_segment_colours);
    // With the sign left out of the chart, coverage comes from the polygons of build.layout, which
    // still include it. Otherwise it is read back from the chart by colour.
    build.segment_coverage =
        overlapping ? polygon_coverage(build.layout)
                    : qd_segment_coverage_create(build.segment_chart,
                                                 {0, 0, chart_scale * w, chart_scale * h}, w, h,
                                                 present.colours, present.bits);
}

// Takes one sample from the chart for each pixel of the cell, row by row. A sign that
// chart_segments left out of the chart is not found here.
std::vector<uint32_t> map_segments(const segment_list& present, const qd_face_build& build) {
    const int w = build.layout.digit_cell.w;
    const int h = build.layout.digit_cell.h;
    std::vector<uint32_t> map;
    map.reserve(static_cast<size_t>(w) * static_cast<size_t>(h));
    for (int y = 0; y < h; y++) {
        for (int x = 0; x < w; x++) {
            // For a cell 10 wide, pixel (3, 1) samples column 14 of row 6 in a chart 40 wide, at
            // index 254.
            const size_t row = static_cast<size_t>(chart_scale * y + chart_scale / 2);
            const size_t column = static_cast<size_t>(chart_scale * x + chart_scale / 2);
            const uint32_t pixel =
                build.segment_chart
                    .pixels[row * static_cast<size_t>(build.segment_chart.width) + column];
            uint32_t bits = 0;
            for (size_t i = 0; i < present.bits.size(); i++) {
                // The colour table is compared with alpha forced to full. A pixel of no listed
                // colour, such as the background, gives 0.
                if (pixel == (present.colours[i] | 0xFF000000)) bits |= present.bits[i];
            }
            map.push_back(bits);
        }
    }
    return map;
}

// Columns of the cell from the first to the last that any segment covers.
int covered_columns(const qd_face_build& build) {
    // Without coverage the answer is 0, which is below a positive pitch and so ends the narrowing
    // in prepare_segments.
    if (!build.segment_coverage) return 0;
    std::vector<uint8_t> mask;
    qd_segment_coverage_mask(*build.segment_coverage, 0xFFFFFFFF, mask);
    const int w = build.segment_coverage->width;
    // These starting values lie outside the cell, so an empty mask leaves last at -1 and gives 0.
    int first = w;
    int last = -1;
    for (size_t i = 0; i < mask.size(); i++) {
        if (mask[i] == 0) continue;
        const int column = static_cast<int>(i % static_cast<size_t>(w));
        first = std::min(first, column);
        last = std::max(last, column);
    }
    return last < 0 ? 0 : last - first + 1;
}

// A magnified cell can be wider than the distance to the next one. It is narrowed until its
// segments stay clear of that.
void prepare_segments(const qd_rect& plain_cell, qd_face_build& build) {
    qd_face_layout& layout = build.layout;
    const segment_list present = present_segments(layout);
    for (;;) {
        // The chart and the map depend on the cell's width, so both are made again after each
        // change of it.
        chart_segments(present, build);
        build.coverage_map = map_segments(present, build);
        // Cells that do not overlap need no narrowing. The fallback below sets the pitch to 0, so
        // this also ends the loop, after the tables were remade for the plain cell.
        if (layout.digit_pitch <= 0 || layout.digit_pitch >= layout.digit_cell.w) return;
        // Strictly less leaves a free column: at a pitch of 12, at most 11 columns may be covered.
        if (covered_columns(build) < layout.digit_pitch) return;
        // One pixel goes in each pass until the plain width is reached, so the loop ends.
        if (plain_cell.w < layout.digit_cell.w) {
            layout.digit_cell.w--;
        } else {
            layout.digit_cell.w = plain_cell.w;
            layout.digit_cell.x = plain_cell.x;
            layout.digit_pitch = 0;
        }
    }
}

}  // namespace

qd_build_options qd_build_options::of(const kml_t& kml) {
    qd_build_options options;
    options.dm_style = kml.dm_style;
    options.model_10 = kml.model == "10";
    return options;
}

std::optional<qd_face_layout> build_layout(const qd_face& face, int width, int height,
                                           const qd_build_options& options, qd_rect* plain_cell) {
    auto layout = qd_face_resolve(face, width, height);
    if (!layout) return std::nullopt;
    // Taken before the display is changed, as prepare_segments falls back to this cell.
    if (plain_cell) *plain_cell = layout->digit_cell;
    if (options.dm_style) {
        // The Voyagers have eleven digits, the HP-41 twelve.
        if (layout->digit_count == 11) {
            qd_face_layout_dm_display(face, *layout, options.magnify);
        } else {
            qd_face_layout_dm_line(*layout);
        }
    } else if (options.magnify) {
        // With magnify set, a model 10 keeps its resolved cell: it is neither magnified nor
        // compacted.
        if (!options.model_10) magnify_digits(face, *layout);
    } else if (options.model_10 && layout->digit_count > 0) {
        layout->digit_span = qd_hp10_compact_digits(layout->digit_cell, layout->digit_count);
        if (layout->digit_span != 0) {
            layout->digit_pitch = layout->digit_span / (layout->digit_count - 1);
        }
    }
    // The order matters: guise and labels are applied to the layout as the overlay left it.
    if (options.overlay && !options.overlay(face, *layout)) return std::nullopt;
    if (options.guise) qd_face_apply_guise(*options.guise, *layout);
    if (!options.labels.empty()) qd_face_apply_keymap(options.labels, *layout);
    return layout;
}

std::optional<qd_face_build> build_face(const qd_face& face, int width, int height,
                                        const qd_build_options& options, Picture painted) {
    qd_rect plain_cell;
    auto layout = build_layout(face, width, height, options, &plain_cell);
    if (!layout) return std::nullopt;
    if (face.matrix && layout->digit_cell.w <= 0) {
        // A 1 by 1 cell gives the segment chart a size to work with, while the count of 0 says
        // that there are no digits.
        layout->digit_count = 0;
        layout->digit_cell = {layout->display_rect.x, layout->display_rect.y, 1, 1};
    }

    qd_face_build build;
    build.layout = std::move(*layout);
    build.face_pixels = std::move(painted);
    // Only the size is compared, so the caller must see to it that the picture was painted for
    // this layout.
    if (build.face_pixels.width != build.layout.width ||
        build.face_pixels.height != build.layout.height) {
        build.face_pixels = Picture(build.layout.width, build.layout.height);
        if (!qd_face_paint(face, build.layout, build.face_pixels)) return std::nullopt;
    }
    build.annunciator_plane =
        Picture(std::max(build.layout.display_rect.w, 0), std::max(build.layout.display_rect.h, 0));
    if (!qd_face_paint_annunciators(face, build.layout, build.annunciator_plane)) {
        return std::nullopt;
    }
    if (!paint_switches(face, build)) return std::nullopt;
    prepare_segments(plain_cell, build);
    return build;
}
