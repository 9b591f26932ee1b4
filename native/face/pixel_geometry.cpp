/*
 * Works on laid-out items in whole-picture pixels: it measures and refits them, finds the key that
 * an item belongs to, widens annunciators to hold their ink, and turns segment outlines into
 * coverage. item_extent is the base of the key search: item_key compares that extent with keys and
 * switches, and legend_key falls back on related items when item_key finds nothing. The functions
 * keep no state; hold_annunciator_ink alone changes the layout it is given.
 */
#include "face/pixel_geometry.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

// Inside out, so the first point sets all four edges. A path without points returns it unchanged,
// with left greater than right.
constexpr qd_extent nowhere{std::numeric_limits<double>::max(), std::numeric_limits<double>::max(),
                            std::numeric_limits<double>::lowest(),
                            std::numeric_limits<double>::lowest()};

void add_point(qd_extent& extent, double x, double y) {
    extent.left = std::min(extent.left, x);
    extent.top = std::min(extent.top, y);
    extent.right = std::max(extent.right, x);
    extent.bottom = std::max(extent.bottom, y);
}

bool within(const qd_extent& inner, const qd_rect& outer, double tolerance) {
    return inner.left >= outer.x - tolerance && inner.top >= outer.y - tolerance &&
           inner.right <= outer.right() + tolerance && inner.bottom <= outer.bottom() + tolerance;
}

// The switch's rectangle, its area and each label are tried separately, with 2 pixels to spare; an
// extent that spans two of them does not count.
bool beside_switch(const qd_face_layout& layout, const qd_extent& extent) {
    for (const qd_layout_switch& one : layout.switches) {
        if (within(extent, one.rect, 2) || within(extent, one.area, 2)) return true;
        for (const auto& label : one.labels)
            if (label && within(extent, *label, 2)) return true;
    }
    return false;
}

// By how much each half of a side must grow for the ink to fit around the side's centre.
int growth(int start, int length, int ink_start, int ink_length) {
    // A box from 10 to 30 has its centre at 20. Ink from 8 to 35 reaches 15 from there, so each
    // half grows by 5 and the box becomes 5 to 35.
    const double centre = start + length / 2.0;
    const double reach = std::max(ink_start + ink_length - centre, centre - ink_start);
    return std::max(0, static_cast<int>(std::ceil(reach - length / 2.0)));
}

}  // namespace

// A text yields just its anchor point, for its size is not measured here; item_key adds the
// height.
qd_extent item_extent(const qd_layout_item& item) {
    qd_extent extent = nowhere;
    if (item.kind != QD_ITEM_PATH) {
        add_point(extent, item.x, item.y);
        if (item.kind != QD_ITEM_TEXT) add_point(extent, item.x + item.w, item.y + item.h);
        return extent;
    }
    const auto add = [&](double x, double y) {
        add_point(extent, x * item.path_scale_x + item.path_offset_x,
                  y * item.path_scale_y + item.path_offset_y);
    };
    for (const qd_path_point& point : item.points) {
        add(point.x, point.y);
        // A curve stays within the hull of its end and control points, so the extent may be too
        // large but not too small.
        if (point.op == QD_PATH_QUAD || point.op == QD_PATH_CUBIC) add(point.c1x, point.c1y);
        if (point.op == QD_PATH_CUBIC) add(point.c2x, point.c2y);
    }
    return extent;
}

qd_layout_item fit_item(const qd_layout_item& item, const qd_rect& from, const qd_rect& to) {
    // A side without length is moved but not scaled.
    const double fx = from.w > 0 ? static_cast<double>(to.w) / from.w : 1;
    const double fy = from.h > 0 ? static_cast<double>(to.h) / from.h : 1;
    // Strokes, text sizes and radii have one value for both directions and take the smaller
    // factor: from 100 x 50 to 200 x 75 that is 1.5, not 2.
    const double uniform = std::min(fx, fy);
    const auto map_x = [&](double x) { return to.x + (x - from.x) * fx; };
    const auto map_y = [&](double y) { return to.y + (y - from.y) * fy; };

    qd_layout_item fitted = item;
    fitted.stroke_width *= uniform;
    // The points stay in their own units; offset and scale alone carry the change.
    if (item.kind == QD_ITEM_PATH) {
        fitted.path_offset_x = map_x(item.path_offset_x);
        fitted.path_offset_y = map_y(item.path_offset_y);
        fitted.path_scale_x *= fx;
        fitted.path_scale_y *= fy;
        return fitted;
    }
    fitted.x = map_x(item.x);
    fitted.y = map_y(item.y);
    if (item.kind == QD_ITEM_TEXT) {
        fitted.text_size *= uniform;
    } else {
        fitted.w *= fx;
        fitted.h *= fy;
        fitted.radius *= uniform;
    }
    return fitted;
}

// The smallest rectangle around all keys. There must be at least one key, since front() has no
// meaning on an empty list.
qd_rect keyboard(const qd_face_layout& layout) {
    qd_rect all = layout.keys.front().extent();
    for (const qd_layout_key& key : layout.keys) {
        const qd_rect& one = key.extent();
        // Both far edges are taken before x and y move, because right() and bottom() depend on
        // them.
        const int right = std::max(all.right(), one.right());
        const int bottom = std::max(all.bottom(), one.bottom());
        all.x = std::min(all.x, one.x);
        all.y = std::min(all.y, one.y);
        all.w = right - all.x;
        all.h = bottom - all.y;
    }
    return all;
}

// Gives the index of the first key that holds the item, qd_whole_keyboard for a small legend
// between the keys, or else qd_no_key.
int item_key(const qd_face_layout& layout, const qd_rect& area, const qd_layout_item& item) {
    qd_extent extent = item_extent(item);
    const bool text = item.kind == QD_ITEM_TEXT;
    if (text) {
        extent.top -= item.text_size / 2;
        extent.bottom += item.text_size / 2;
    }
    for (size_t i = 0; i < layout.keys.size(); ++i)
        if (within(extent, layout.keys[i].extent(), text ? 0.5 : 1.5)) return static_cast<int>(i);
    // Asked before the keyboard test, or a switch's label inside `area` would pass for a legend of
    // the keyboard.
    if (beside_switch(layout, extent)) return qd_no_key;

    const bool legend = item.tag == qd_item_tag::none || item.tag == qd_item_tag::legend;
    // Less than 0.35 of the first key's height: under 14 pixels for a key of 40.
    const bool small =
        !layout.keys.empty() && extent.bottom - extent.top < 0.35 * layout.keys.front().extent().h;
    return legend && small && within(extent, area, 1) ? qd_whole_keyboard : qd_no_key;
}

// An item that belongs to no key by its own place takes the key of another one with the same
// text_uniform point, switch position and key code. A real key ends the search at once; the whole
// keyboard is kept as second best, in case a key still follows.
int legend_key(const qd_face_layout& layout, const qd_rect& area, size_t index) {
    const qd_layout_item& item = layout.items[index];
    const int own = item_key(layout, area, item);
    if (own != qd_no_key || !item.text_uniform) return own;
    int found = qd_no_key;
    for (size_t i = 0; i < layout.items.size(); ++i) {
        const qd_layout_item& other = layout.items[i];
        if (i == index || !other.text_uniform || other.text_uniform->x != item.text_uniform->x ||
            other.text_uniform->y != item.text_uniform->y ||
            other.switch_index != item.switch_index ||
            other.switch_position != item.switch_position || other.key_code != item.key_code)
            continue;
        const int key = item_key(layout, area, other);
        if (key != qd_no_key && key != qd_whole_keyboard) return key;
        if (key == qd_whole_keyboard) found = key;
    }
    return found;
}

void hold_annunciator_ink(qd_face_layout& layout, std::span<const qd_rect> ink) {
    auto& all = layout.annunciators;
    int taller = 0;
    // `ink` goes by the annunciators' order and coordinates, and may be shorter. Boxes without ink
    // ask for no growth but still get the common height below.
    for (size_t i = 0; i < std::min(all.size(), ink.size()); ++i) {
        if (ink[i].w <= 0) continue;
        qd_rect& box = all[i].rect;
        const int wider = growth(box.x, box.w, ink[i].x, ink[i].w);
        box.x -= wider;
        box.w += 2 * wider;
        taller = std::max(taller, growth(box.y, box.h, ink[i].y, ink[i].h));
    }
    // All together, so that a row of annunciators stays a row.
    for (auto& one : all) {
        // If one box needs 3 pixels, each moves up by 3 and gets 6 taller, so centres stay where
        // they were.
        one.rect.y -= taller;
        one.rect.h += 2 * taller;
    }
}

// Paints each segment that exists into a plane of the cell's size, with the planes stacked in one
// picture, and passes them on with one bit for each plane.
std::optional<qd_segment_coverage> polygon_coverage(const qd_face_layout& layout) {
    const int w = layout.digit_cell.w, h = layout.digit_cell.h;
    const auto count = std::count_if(layout.segments.begin(), layout.segments.end(),
                                     [](const auto* segment) { return segment != nullptr; });
    if (count == 0 || layout.digit_cell.empty()) return std::nullopt;
    Picture planes(w, h * static_cast<int>(count));
    std::vector<uint32_t> bits;
    for (size_t letter = 0; letter < layout.segments.size(); ++letter) {
        if (!layout.segments[letter]) continue;
        // bits.size() is the number of planes done so far, so the bit is added after painting.
        // With segments 0 and 2 and a cell of 10 x 20, segment 2 starts at pixel 200 and has bit
        // value 4.
        const Canvas plane(planes.pixels.data() + bits.size() * static_cast<size_t>(w * h), w, h);
        qd_path_polygon_alpha(plane, *layout.segments[letter], layout.digit_design_offset.x,
                              layout.digit_design_offset.y, w / layout.digit_design_size.x,
                              h / layout.digit_design_size.y);
        bits.push_back(uint32_t{1} << letter);
    }
    return qd_segment_coverage_create_alpha(planes, w, h, bits);
}
