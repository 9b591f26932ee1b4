/*
 * Enlarges the row of digits in a display, or halves a digit cell. magnify_digits finds where the
 * glyphs lie in the picture and how much height is free, and has qd_face_magnify_layout search for
 * scale, place and pitch. That search is plain geometry: it bounds the room around the row, then
 * shrinks its first guess until no annunciator is in the way. The result is written back as a new
 * design window, cell, pitch and span, so cell and annunciators must have been placed before. When
 * the row cannot grow, the layout stays as it was.
 */
#include "face/magnify.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "face/layout_steps.h"
#include "face/paint.h"

namespace {

// Enough for usual scales: 6 falls below 1.02 after 59 steps of 0.97. A larger one that still
// collides at the end gives no magnification.
constexpr int most_attempts = 64;
constexpr double worth_it = 1.02;       // a smaller scale is no magnification
constexpr double step_back = 0.97;      // per attempt, while an annunciator is in the way
constexpr double tallest_first = 1.75;  // digits may grow taller before they grow wider

struct edges {
    double left, top, right, bottom;
};

// Edges that merely touch do not overlap.
bool overlap(const edges& a, const edges& b) {
    return a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;
}

// The room that annunciators leave around the row, which always keeps its own place.
edges room_around(const edges& row, edges room, std::span<const edges> others, double margin) {
    // The sides come first: annunciators at the row's height limit left and right. The second loop
    // then looks just at those within the columns that remain, so one that stands beside the room
    // does not cost height.
    for (const edges& other : others) {
        if (other.top >= row.bottom || other.bottom <= row.top) continue;
        if (other.right <= row.left) room.left = std::max(room.left, other.right + margin);
        if (other.left >= row.right) room.right = std::min(room.right, other.left - margin);
    }
    // The margin may have pushed the room into the row. With an annunciator ending at 9, a margin
    // of 2 and the row at 10, the left edge would be 11 and goes back to 10. This must happen
    // before the second loop uses the width.
    room.left = std::min(room.left, row.left);
    room.right = std::max(room.right, row.right);
    for (const edges& other : others) {
        if (other.left >= room.right || other.right <= room.left) continue;
        if (other.bottom <= row.top) room.top = std::max(room.top, other.bottom + margin);
        if (other.top >= row.bottom) room.bottom = std::min(room.bottom, other.top - margin);
    }
    room.top = std::min(room.top, row.top);
    room.bottom = std::max(room.bottom, row.bottom);
    return room;
}

}  // namespace

std::optional<qd_magnified_row> qd_face_magnify_layout(const qd_rect& region, const qd_rect& glyph,
                                                       int digit_count,
                                                       std::span<const qd_rect> annunciators,
                                                       double pitch) {
    if (region.w <= 3 || region.h <= 3 || digit_count < 1 || glyph.empty()) return std::nullopt;
    // A single digit has no neighbour, and a pitch below the glyph's width would make digits
    // overlap.
    if (digit_count == 1 || pitch < glyph.w) pitch = glyph.w;
    const int gaps = digit_count - 1;
    const edges row{static_cast<double>(glyph.x), static_cast<double>(glyph.y),
                    glyph.x + gaps * pitch + glyph.w, static_cast<double>(glyph.bottom())};

    // A region of 200 x 50 gives a margin of 3, a side of 6 and a clearance of 1.5.
    const double margin = std::max<double>(std::lround(std::min(region.w, region.h) * 0.06), 1);
    const double side = std::max<double>(std::lround(region.w * 0.03), margin);
    const double clearance = std::max(0.5 * margin, 1.0);

    std::vector<edges> others;
    for (const qd_rect& rect : annunciators) {
        const edges other{static_cast<double>(region.x + rect.x),
                          static_cast<double>(region.y + rect.y),
                          static_cast<double>(region.x + rect.right()),
                          static_cast<double>(region.y + rect.bottom())};
        // From here on all edges are in picture coordinates. An annunciator that overlaps the row
        // already is left out, for it would block every attempt.
        if (!overlap(other, row)) others.push_back(other);
    }
    // The row may lie closer to the region's edge than the margins allow; the limits then reach
    // out to it.
    const edges limits{std::min(region.x + side, row.left), std::min(region.y + margin, row.top),
                       std::max(region.right() - side, row.right),
                       std::max(region.bottom() - margin, row.bottom)};
    const edges room = room_around(row, limits, others, clearance);

    // The gap as a share of the glyph's width. With a glyph of 10, a pitch of 13 and 10 digits it
    // is 0.3, the row is 1.3 * 9 + 1 = 12.7 glyphs wide, and a room of 254 allows a scale of 2.
    // The cap lets widely spaced digits grow at the expense of their gaps.
    const double spacing = std::clamp((pitch - glyph.w) / glyph.w, 0.0, 0.45);
    const double tallest = (room.bottom - room.top) / glyph.h;
    const double widest = (room.right - room.left) / (((spacing + 1) * gaps + 1) * glyph.w);
    double scale_x = std::max(std::min(tallest, widest), 1.0);
    // With room for 3 times the height but 1.2 times the width, the scales are 1.75 and 1.2.
    double scale_y = std::max(std::min(std::max(scale_x, tallest_first), tallest), 1.0);

    for (int attempt = 0; attempt < most_attempts; attempt++) {
        if (scale_x < worth_it && scale_y < worth_it) return std::nullopt;
        const double w = glyph.w * scale_x;
        const double h = glyph.h * scale_y;
        // Gaps grow with the glyphs until the room's width is used up.
        const double grown_pitch =
            gaps > 0 ? std::min((room.right - room.left - w) / gaps, pitch * scale_x) : pitch;
        const double total = w + gaps * grown_pitch;
        // Centred on the old row, then pushed back into the room; the left edge wins if both
        // cannot hold. The same goes for the top below.
        const double x =
            std::max(std::min((row.left + row.right - total) / 2, room.right - total), room.left);
        const double y =
            std::max(std::min((row.top + row.bottom - h) / 2, room.bottom - h), room.top);
        // What was this close to the row before may stay so.
        const double tolerance = clearance / 2;
        const edges grown{x + tolerance, y + tolerance, x + total - tolerance, y + h - tolerance};
        if (std::none_of(others.begin(), others.end(),
                         [&](const edges& other) { return overlap(other, grown); })) {
            return qd_magnified_row{x, y, scale_x, scale_y, grown_pitch};
        }
        // Neither scale falls below 1, so once one has arrived there the other shrinks alone.
        scale_x = std::max(step_back * scale_x, 1.0);
        scale_y = std::max(step_back * scale_y, 1.0);
    }
    return std::nullopt;
}

void magnify_digits(const qd_face& face, qd_face_layout& layout) {
    const qd_rect display = layout.display_rect;
    if (layout.digit_count == 0 || display.w <= 3 || display.h <= 3) return;
    const auto glyphs = glyph_design_box(face);
    if (!glyphs) return;
    // The new cell holds little more than the glyphs.
    const double margin = face.digits->cell_h * 0.02;
    const double left = std::max(glyphs->left - margin, 0.0);
    const double top = std::max(glyphs->top - margin, 0.0);
    const double right = std::min(glyphs->right + margin, face.digits->cell_w);
    const double bottom = std::min(glyphs->bottom + margin, face.digits->cell_h);
    if (left >= right || top >= bottom) return;  // the segments lie outside of their cell

    const qd_rect& cell = layout.digit_cell;
    // Pixels per design unit, taken from the old window. It must be read before offset and size
    // are replaced below.
    const double unit_x = cell.w / layout.digit_design_size.x;
    const double unit_y = cell.h / layout.digit_design_size.y;
    const double glyph_w = glyphs->right - glyphs->left;
    const double glyph_h = glyphs->bottom - glyphs->top;
    const qd_rect glyph{to_pixel((glyphs->left - layout.digit_design_offset.x) * unit_x + cell.x),
                        to_pixel((glyphs->top - layout.digit_design_offset.y) * unit_y + cell.y),
                        to_pixel(std::max(unit_x * glyph_w, 1.0)),
                        to_pixel(std::max(unit_y * glyph_h, 1.0))};

    // The face's magnifier limits take the place of the display if it has them. free_region merely
    // bounds the row; the whole region becomes the new display.
    const qd_rect region = layout.magnifier_rect.w > 0 ? layout.magnifier_rect : display;
    qd_rect free_region = region;
    double pitch = layout.digit_pitch > 0 ? layout.digit_pitch : cell.w;
    if (layout.sign_segment != 0) {
        if (layout.digit_count > 1 && layout.digit_span > 0) {
            // Span over gaps keeps the fraction: 253 pixels over 10 gaps are 25.3.
            pitch = static_cast<double>(layout.digit_span) / (layout.digit_count - 1);
        }
        for (size_t i = 0; i < layout.annunciators.size(); i++) {
            // Here the row must end above every annunciator. A box may reach higher than its text,
            // so one that starts above the glyphs' bottom is judged by its ink where that can be
            // measured. If too little height is left, the call below returns nothing.
            int top = display.y + layout.annunciators[i].rect.y;
            if (top < glyph.bottom()) {
                const auto ink = qd_face_annunciator_ink(face, layout, i);
                if (ink && ink->w > 0) top = display.y + ink->y;
            }
            free_region.h = std::min(free_region.h, top - free_region.y);
        }
    }
    std::vector<qd_rect> annunciators;
    for (const qd_layout_annunciator& one : layout.annunciators) annunciators.push_back(one.rect);
    const auto row =
        qd_face_magnify_layout(free_region, glyph, layout.digit_count, annunciators, pitch);
    if (!row) return;

    // The frame is stretched along with the display. From a display at 10, 100 wide, to a region
    // at 5, 120 wide, an x of 20 becomes 5 + 10 * 1.2 = 17.
    if (region != display) {
        const double grow_x = static_cast<double>(region.w) / display.w;
        const double grow_y = static_cast<double>(region.h) / display.h;
        for (qd_layout_item& item : layout.items) {
            if (item.kind != QD_ITEM_RECT || item.tag != qd_item_tag::display_frame) continue;
            item.x = region.x + (item.x - display.x) * grow_x;
            item.y = region.y + (item.y - display.y) * grow_y;
            item.w *= grow_x;
            item.h *= grow_y;
        }
    }

    const double grown_x = row->scale_x * glyph.w / glyph_w;
    const double grown_y = row->scale_y * glyph.h / glyph_h;
    layout.digit_design_offset = {left, top};
    layout.digit_design_size = {right - left, bottom - top};
    // The window begins a margin before the glyphs, so the cell's corner moves back by that margin
    // at the new scale; the ink itself then starts at the row's corner.
    layout.digit_cell = {to_pixel(row->x - (glyphs->left - left) * grown_x),
                         to_pixel(row->y - (glyphs->top - top) * grown_y),
                         to_pixel(grown_x * (right - left)), to_pixel(grown_y * (bottom - top))};
    layout.display_rect = region;
    // The pitch is cut to whole pixels while the span keeps the exact sum: 25.6 for 11 digits
    // gives a pitch of 25 and a span of 256.
    layout.digit_pitch = to_pixel(std::floor(row->pitch));
    layout.digit_span = to_pixel(row->pitch * (layout.digit_count - 1));
}

// Halves are rounded up, so a cell of one pixel stays visible, and the cell is centred in its old
// height. Twelve cells of 20 pixels become 10 wide with a distance of 12 * 20 - 10 = 230, so the
// last one ends at 240, where the full row ended. A single cell is centred in its old width
// instead.
int qd_hp10_compact_digits(qd_rect& cell, int digit_count) {
    const qd_rect full = cell;
    cell.w = (full.w + 1) / 2;
    cell.h = (full.h + 1) / 2;
    cell.y += (full.h - cell.h) / 2;
    if (digit_count >= 2) return digit_count * full.w - cell.w;
    cell.x += (full.w - cell.w) / 2;
    return 0;
}
