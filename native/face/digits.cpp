// The row of digit cells, and the annunciators around it. A cell is a whole number of pixels, so
// that every digit looks the same; annunciators grow where they would be too small to read.
#include <algorithm>
#include <cmath>
#include <limits>

#include "face/layout_steps.h"
#include "face/paint.h"
#include "face/pixel_geometry.h"

namespace {

constexpr double readable_text = 7;     // pixels
constexpr double touching = 1;          // design units between annunciators that belong together
constexpr double smallest_gap = 2;      // design units that growing leaves between the others
constexpr double rounding_loss = 1e-9;  // what an exact product may lack

// The small addition saves products that fall just short: 0.29 * 100 is 28.999999999999996 in a
// double and would otherwise floor to 28 instead of 29.
int whole_pixels(double size) { return to_pixel(std::floor(size + rounding_loss)); }

qd_face_xform display_xform(const qd_face& face, const qd_face_layout& layout) {
    // The face must have a display; place_display_contents returns early without one.
    const qd_face_display& display = *face.display;
    return control_xform(face, layout.xform, display.group, std::nullopt, display.area.x,
                         display.area.y);
}

void place_plain_row(const qd_face& face, qd_face_layout& layout) {
    const qd_digit_block& digits = *face.digits;
    const qd_face_xform xform = display_xform(face, layout);
    const int w = whole_pixels(layout.xform.scale * digits.cell_w);
    const int h = whole_pixels(layout.xform.scale * digits.cell_h);
    // The row is centred where the design has it, so the pixels lost by flooring are shared
    // between both ends. Ten cells of 10.6 units at scale 1 are 106 wide in design and 100 in
    // pixels, and the row starts 3 pixels further right.
    const double centre_x =
        (digits.x + digits.count * digits.cell_w * 0.5) * xform.scale_x + xform.offset_x;
    const double centre_y = (digits.y + digits.cell_h * 0.5) * xform.scale_y + xform.offset_y;
    // Only the left and top edges are held here; row_fits judges the right and bottom.
    layout.digit_cell = {
        std::max(to_pixel(centre_x - w * digits.count * 0.5), layout.display_rect.x),
        std::max(to_pixel(centre_y - h * 0.5), layout.display_rect.y), w, h};
}

// Cells take every pixel that they touch, so a row that fills its display may stick out by the
// rounding. It moves back, or becomes that much smaller.
void hold_in_display(qd_face_layout& layout, double scale) {
    constexpr int rounding = 2;
    const qd_rect& display = layout.display_rect;
    qd_rect& cell = layout.digit_cell;
    // Moves back as far as there is room before the start, then takes the rest off the length.
    // With 2 pixels over and 1 pixel of room, the start moves by 1 and the length loses 1. A
    // larger excess is not rounding and stays for row_fits to judge.
    const auto hold = [&](int& start, int first, int over, int& length) {
        if (over <= 0 || over > rounding) return;
        const int back = std::clamp(start - first, 0, over);
        start -= back;
        length -= over - back;
    };
    // Horizontally the span shrinks, not the cell, so digits keep their width and stand slightly
    // closer. Vertically the cell itself loses height.
    hold(cell.x, display.x, cell.right() + layout.digit_span - display.right(), layout.digit_span);
    hold(cell.y, display.y, cell.bottom() - display.bottom(), cell.h);
    // The cell's height may just have changed, so its size in design units is worked out again.
    layout.digit_design_size.y = cell.h / scale;
}

// A row with a sign of its own is scaled together with the annunciators. Gives the row's scale.
double place_signed_row(const qd_face& face, qd_face_layout& layout) {
    // Needs more than one digit, since the pitch divides by count - 1; place_display_contents
    // checks that.
    const qd_digit_block& digits = *face.digits;
    const qd_box& display = face.display->area;
    const qd_face_xform xform = display_xform(face, layout);
    const auto glyphs = glyph_design_box(face);

    // Without glyphs or annunciators these values stand, and the row stays where the design puts
    // it.
    double scale = layout.xform.scale;
    double left = digits.x * xform.scale_x + xform.offset_x;
    double top = digits.y * xform.scale_y + xform.offset_y;
    if (glyphs && !face.annunciators.empty()) {
        const double content_top = digits.y + glyphs->top;
        double content_bottom = digits.y + glyphs->bottom;
        for (const qd_face_annunciator& annunciator : face.annunciators) {
            // The text's bottom is taken as the middle of its area plus 0.6 of its size: an area
            // at 50 with height 10 and size 10 reaches 61.
            content_bottom =
                std::max(content_bottom,
                         annunciator.area.y + 0.5 * annunciator.area.h + 0.6 * annunciator.size);
        }
        const double content = content_bottom - content_top;
        // Glyphs and annunciators together may take at most 80% of the display's height. With 100
        // pixels of height and 50 units of content the limit is 1.6, so a horizontal scale of 2 is
        // cut to 1.6.
        scale = std::min(xform.scale_x, 0.8 * display.h * xform.scale_y / content);
        // The share of the free height that goes above the content. An uncut scale keeps the
        // design's share: content of 30 units starting 4 below the top of a display of 40 gives 4
        // / 10 = 0.4. A cut scale centres it.
        const double place = scale == xform.scale_x && display.h > content
                                 ? (content_top - display.y) / (display.h - content)
                                 : 0.5;
        const double centre = display.x + display.w / 2;
        // Scaling about the display's centre keeps the row's horizontal balance when the scale was
        // cut.
        left = centre * xform.scale_x + xform.offset_x + scale * (digits.x - centre);
        top = display.y * xform.scale_y + xform.offset_y +
              (display.h * xform.scale_y - content * scale) * place +
              scale * (digits.y - content_top);
    }

    const double cell_w = digits.cell_w * scale;
    // The cell takes every pixel it touches: a left edge at 10.4 and a width of 12.3 end at 22.7,
    // so the cell starts at 10 and is 13 wide.
    const int x = to_pixel(std::floor(left));
    const int y = to_pixel(std::floor(top));
    layout.digit_cell = {x, y, to_pixel(std::ceil(left + cell_w)) - x,
                         to_pixel(std::ceil(top + digits.cell_h * scale)) - y};
    layout.digit_design_size = {layout.digit_cell.w / scale, layout.digit_cell.h / scale};
    // Keeps what rounding the start outwards moved, in design units; it is zero or negative, and
    // is taken before hold_in_display may move the cell.
    layout.digit_design_offset = {(x - left) / scale, (y - top) / scale};
    // The span is rounded once for the whole row, so errors do not add up. Twelve digits of 12.3
    // pixels span 135, while eleven whole pitches of 12 would reach only 132.
    layout.digit_span = to_pixel((digits.count - 1) * cell_w);
    hold_in_display(layout, scale);
    // Follows hold_in_display, which may have shortened the span.
    layout.digit_pitch = layout.digit_span / (digits.count - 1);
    return scale;
}

bool row_fits(const qd_face_layout& layout) {
    const qd_rect& cell = layout.digit_cell;
    // A span of 0 means that the cells stand side by side, each one cell width from the last.
    const int span = layout.digit_span != 0 ? layout.digit_span : (layout.digit_count - 1) * cell.w;
    return cell.x + span + cell.w <= layout.display_rect.right() &&
           cell.bottom() <= layout.display_rect.bottom();
}

// Boxes that only meet at an edge do not share rows.
bool share_rows(const qd_box& a, const qd_box& b) { return a.y < b.bottom() && b.y < a.bottom(); }

// The centre of the run of touching annunciators that one belongs to; it grows about that.
double run_centre(const std::vector<qd_face_annunciator>& all, const qd_box& start) {
    double left = start.x;
    double right = start.right();
    // Passes repeat until one adds nothing, because the list need not be in order from left to
    // right. Each step must widen the run, so the loop ends. Boxes at 0 to 10, 10 to 20 and 20 to
    // 30 in one row all get the centre 15.
    for (bool grown = true; grown;) {
        grown = false;
        for (const qd_face_annunciator& other : all) {
            const qd_box& area = other.area;
            if (!share_rows(start, area)) continue;
            if (std::abs(area.right() - left) < touching && area.x < left) {
                left = area.x;
                grown = true;
            } else if (std::abs(area.x - right) < touching && area.right() > right) {
                right = area.right();
                grown = true;
            }
        }
    }
    return (left + right) / 2;
}

double smallest_text(const std::vector<qd_face_annunciator>& all) {
    // An empty list keeps this huge value, which readable_growth turns into no growth.
    double smallest = std::numeric_limits<double>::max();
    for (const qd_face_annunciator& annunciator : all) {
        smallest = std::min(smallest, annunciator.size);
    }
    return smallest;
}

double readable_growth(const std::vector<qd_face_annunciator>& all, double scale) {
    const double pixels = smallest_text(all) * scale;
    // Text of 5 pixels gives a growth of 7 / 5 = 1.4. Larger text is never shrunk.
    return pixels < readable_text ? readable_text / pixels : 1;
}

qd_layout_annunciator begin_annunciator(const qd_face_annunciator& annunciator, double scale) {
    qd_layout_annunciator placed;
    placed.id = annunciator.id;
    placed.text = annunciator.text;
    placed.weight = annunciator.weight;
    placed.yscale = annunciator.yscale;
    placed.text_size = annunciator.size * scale;
    return placed;
}

void place_digit_annunciators(const qd_face& face, double scale, qd_face_layout& layout) {
    const auto& all = face.annunciators;
    std::vector<double> centres;
    for (const qd_face_annunciator& annunciator : all) {
        // Members of a touching run share one centre, so they still touch after growing.
        centres.push_back(run_centre(all, annunciator.area));
    }
    double limit = std::numeric_limits<double>::max();
    for (size_t i = 0; i < all.size(); i++) {
        for (size_t j = 0; j < all.size(); j++) {
            // Only pairs with j to the right of i count. Annunciators closer than this belong
            // together and do not limit each other.
            const double gap = all[j].area.x - all[i].area.right();
            if (gap < touching || !share_rows(all[i].area, all[j].area)) continue;
            // How much of the distance is lost for each unit of growth. Edges 8 and 7 units from
            // centres 10 and 40 close by 15, so leaving a gap of 2 limits growth to (30 - 2) / 15,
            // about 1.87.
            const double closing =
                (all[i].area.right() - centres[i]) - (all[j].area.x - centres[j]);
            if (closing <= 0) continue;
            limit =
                std::min(limit, (centres[j] - centres[i] - std::min(gap, smallest_gap)) / closing);
        }
    }
    // The limit can hold growth back but cannot shrink an annunciator below its design size.
    const double growth = std::max(1.0, std::min(readable_growth(all, scale), limit));

    const qd_rect& display = layout.display_rect;
    const qd_rect& cell = layout.digit_cell;
    for (size_t i = 0; i < all.size(); i++) {
        const qd_box& area = all[i].area;
        const double w = area.w * scale * growth;
        const double h = area.h * scale * growth;
        // Measured from the digits in the design and from the cell in pixels, so annunciators
        // follow the row wherever it was placed.
        double top = (area.y + 0.5 * area.h - face.digits->y) * scale + cell.y - h / 2;
        top = std::min(top, display.bottom() - h);
        double left =
            ((area.x - centres[i]) * growth + centres[i] - face.digits->x) * scale + cell.x;
        // The right edge is applied last, so it wins when the annunciator is wider than the
        // display.
        left = std::min(std::max<double>(left, display.x), display.right() - w);

        qd_layout_annunciator placed = begin_annunciator(all[i], scale * growth);
        // Both edges are converted and the width is their difference, so neighbours with a common
        // edge get the same pixel there. The rectangle is relative to the display.
        const int x = to_pixel(left);
        const int y = to_pixel(top);
        placed.rect = {x - display.x, y - display.y, to_pixel(left + w) - x, to_pixel(top + h) - y};
        layout.annunciators.push_back(placed);
    }
}

void place_matrix_annunciators(const qd_face& face, qd_face_layout& layout) {
    // One growth serves all annunciators, each about its own centre; unlike the digit case,
    // neighbours set no limit.
    const double growth = readable_growth(face.annunciators, layout.xform.scale);
    for (const qd_face_annunciator& annunciator : face.annunciators) {
        const qd_box& area = annunciator.area;
        const qd_face_xform xform =
            control_xform(face, layout.xform, annunciator.group, std::nullopt, area.x, area.y);
        const int w = to_pixel(area.w * xform.scale_x * growth);
        const int h = to_pixel(area.h * xform.scale_y * growth);
        const int centre_x = to_pixel((area.x + area.w / 2) * xform.scale_x + xform.offset_x);
        const int centre_y = to_pixel((area.y + area.h / 2) * xform.scale_y + xform.offset_y);

        qd_layout_annunciator placed = begin_annunciator(annunciator, layout.xform.scale * growth);
        placed.rect = {centre_x - w / 2 - layout.display_rect.x,
                       centre_y - h / 2 - layout.display_rect.y, w, h};
        layout.annunciators.push_back(placed);
    }
}

void hold_ink(const qd_face& face, qd_face_layout& layout, decltype(qd_face_annunciator_ink)* ink) {
    std::vector<qd_rect> boxes;
    for (size_t i = 0; i < layout.annunciators.size(); i++) {
        // An annunciator without ink gets an empty box, so that boxes and annunciators keep the
        // same indices.
        boxes.push_back(ink(face, layout, i).value_or(qd_rect{}));
    }
    hold_annunciator_ink(layout, boxes);
}

}  // namespace

// False means that the face cannot be shown at this size. A preview skips the checks of size and
// fit and the holding of ink.
bool place_display_contents(const qd_face& face, bool preview, qd_face_layout& layout) {
    if (!face.display) return true;

    if (!face.digits) {
        if (face.annunciators.empty()) return true;
        place_matrix_annunciators(face, layout);
        if (!preview) hold_ink(face, layout, qd_face_annunciator_ink_around);
        return true;
    }

    const qd_digit_block& digits = *face.digits;
    const double scale = layout.xform.scale;
    if (!preview &&
        (whole_pixels(scale * digits.cell_w) <= 1 || whole_pixels(scale * digits.cell_h) <= 1)) {
        return false;
    }
    for (size_t i = 0; i < face.segments.size(); i++) {
        // The layout keeps pointers into the face, so the face must outlive it and its copies.
        if (!face.segments[i].empty()) layout.segments[i] = &face.segments[i];
    }
    layout.sign_segment = face.sign_segment;
    layout.digit_count = digits.count;
    layout.digit_design_size = {digits.cell_w, digits.cell_h};
    double row_scale = scale;
    if (face.sign_segment != 0 && digits.count > 1) {
        row_scale = place_signed_row(face, layout);
    } else {
        place_plain_row(face, layout);
    }
    if (!preview && !row_fits(layout)) return false;

    if (!face.annunciators.empty()) {
        // Takes the row's scale, which place_signed_row may have cut, so that digits and
        // annunciators stay in proportion.
        place_digit_annunciators(face, row_scale, layout);
        if (!preview) hold_ink(face, layout, qd_face_annunciator_ink);
    }
    return true;
}
