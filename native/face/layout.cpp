/*
 * Turns a face in design units into pixel rectangles for one picture size. Both entry points check
 * the size and then hand over to the same sequence, which computes the transform first and lets
 * one step after another fill a shared layout. The order matters: the paper is clipped to the
 * crop, the paper button may borrow the rectangle of a placed key, and the printhead's sweep reads
 * the paper. Boxes are mapped by rounding their edges rather than their sizes, so neighbours stay
 * joined at any scale. If the display's contents cannot be placed, no layout is returned.
 */
#include "face/layout.h"

#include <algorithm>
#include <cmath>

#include "face/layout_steps.h"

namespace {

constexpr double largest_preview = 16777216;
// Dots across the paper of the printers that these faces have.
constexpr double printhead_dots = 168;

int floor_pixel(double position) { return to_pixel(std::floor(position)); }
int ceil_pixel(double position) { return to_pixel(std::ceil(position)); }

// Where nothing keeps its shape: only a Compact group and the removed bands move the box.
qd_rect map_plain(const qd_face& face, const qd_face_xform& whole, const qd_box& box,
                  int group = 0) {
    return map_box(box, control_xform(face, whole, group, std::nullopt, box.x, box.y));
}

// What is painted again takes the pixels that it covers in part, and one around them.
qd_rect map_cover(const qd_box& box, const qd_face_xform& xform, int width, int height) {
    // The extra pixel is added only inside the picture. At scale 1 without offset, an extent from
    // 10.3 to 20.2 becomes 10 to 21 and then 9 to 22; an edge already at 0 or at the limit stays.
    const auto low = [](int edge) { return edge > 0 ? edge - 1 : edge; };
    const auto high = [](int edge, int limit) { return edge < limit ? edge + 1 : edge; };
    const int left = low(floor_pixel(box.x * xform.scale_x + xform.offset_x));
    const int top = low(floor_pixel(box.y * xform.scale_y + xform.offset_y));
    const int right = high(ceil_pixel(box.right() * xform.scale_x + xform.offset_x), width);
    const int bottom = high(ceil_pixel(box.bottom() * xform.scale_y + xform.offset_y), height);
    return {left, top, right - left, bottom - top};
}

void place_crop(const qd_face& face, qd_face_layout& layout) {
    // Without both, `compact` stays false and place_paper() does not clip.
    if (!face.compact || !face.crop) return;
    qd_box crop = *face.crop;
    // The crop is given with the removed bands still in it, so their lengths come off before it is
    // mapped.
    crop.w -= face.band_x.length;
    crop.h -= face.band_y.length;
    layout.compact = true;
    layout.crop_rect = map_box(crop, layout.xform);
}

void place_keys(const qd_face& face, qd_face_layout& layout) {
    // The placed keys keep the order and the number of face.keys, because place_paper() finds the
    // paper button's key by its index.
    for (const qd_face_key& key : face.keys) {
        const qd_face_xform xform =
            control_xform(face, layout.xform, key.group, key.anchor, key.hit.x, key.hit.y);
        qd_layout_key placed;
        placed.code = key.code;
        placed.rect = map_box(key.hit, xform);
        // A key without a cover keeps an empty one, and extent() then falls back to the hit
        // rectangle.
        if (key.cover) placed.cover = map_cover(*key.cover, xform, layout.width, layout.height);
        layout.keys.push_back(placed);
    }
}

void place_magnifier(const qd_face& face, qd_face_layout& layout) {
    const qd_face_display& display = *face.display;
    if (!display.magnifier) return;
    const qd_magnifier_limits& limits = *display.magnifier;
    const qd_box box{limits.left, limits.top, limits.right - limits.left,
                     limits.bottom - limits.top};
    // Uses the group, anchor and corner of the display itself, so that the limits are moved by the
    // same transform as the display.
    layout.magnifier_rect =
        map_box(box, control_xform(face, layout.xform, display.group, display.anchor,
                                   display.area.x, display.area.y));
}

void place_display(const qd_face& face, qd_face_layout& layout) {
    if (!face.display) return;
    const qd_face_display& display = *face.display;
    layout.display_rect = map_plain(face, layout.xform, display.area, display.group);
    layout.display_glass = display.glass;
    layout.display_ink = display.ink;
    place_magnifier(face, layout);
    // The dots take the uniform scale and are centred in the stretched display. An area of 100 by
    // 50 at scale 1.5 in a rectangle of 200 by 75 gives a box of 150 by 75, moved right by 25. The
    // minimum guards against rounding beyond the rectangle.
    if (face.matrix && face.aspect_min == 0) {
        const qd_rect& rect = layout.display_rect;
        const int w = std::min(to_pixel(display.area.w * layout.xform.scale), rect.w);
        const int h = std::min(to_pixel(display.area.h * layout.xform.scale), rect.h);
        layout.matrix_box = {rect.x + (rect.w - w) / 2, rect.y + (rect.h - h) / 2, w, h};
    }
}

void place_printhead(const qd_face& face, qd_face_layout& layout) {
    if (!face.printhead) return;
    const qd_face_printhead& head = *face.printhead;
    const qd_face_xform& xform = layout.xform;
    // Only the anchor follows the stretched face. The rest of the head is measured from it at the
    // uniform scale, so the head keeps its shape.
    const double anchor_x = head.anchor.x * xform.scale_x + xform.offset_x;
    const double anchor_y = head.anchor.y * xform.scale_y + xform.offset_y;
    const auto x_of = [&](double x) { return (x - head.anchor.x) * xform.scale + anchor_x; };
    const auto y_of = [&](double y) { return (y - head.anchor.y) * xform.scale + anchor_y; };

    qd_layout_printhead placed;
    placed.rect.x = floor_pixel(x_of(head.cover.x));
    placed.rect.y = floor_pixel(y_of(head.cover.y));
    placed.rect.w = ceil_pixel(x_of(head.cover.right())) - placed.rect.x;
    placed.rect.h = ceil_pixel(y_of(head.cover.bottom())) - placed.rect.y;
    placed.anchor_x = to_pixel(anchor_x);
    // The difference of two rounded positions, so anchor_x plus travel is exactly the pixel of the
    // far end. It uses the horizontal scale, since the head has to cross the stretched paper.
    placed.travel =
        to_pixel((head.anchor.x + head.travel) * xform.scale_x + xform.offset_x) - placed.anchor_x;
    placed.ink_bottom = y_of(head.ink_bottom);
    placed.dot_pitch = head.travel * xform.scale / printhead_dots;

    const qd_rect paper = layout.paper.value_or(qd_rect{});
    // The sweep must take in the head at rest on the left, the head at full travel on the right,
    // and the lower of head and ink at the bottom.
    const int left = std::min(placed.rect.x, paper.x);
    const int right = std::max(paper.right(), placed.rect.right() + placed.travel);
    const int bottom = std::max(placed.rect.bottom(), ceil_pixel(placed.ink_bottom));
    placed.sweep = {left, paper.y, right - left, bottom - paper.y};
    layout.printhead = placed;
}

void place_paper(const qd_face& face, qd_face_layout& layout) {
    if (face.paper) {
        qd_rect rect = map_plain(face, layout.xform, face.paper->area);
        if (layout.compact) {
            const qd_rect& crop = layout.crop_rect;
            const int left = std::max(rect.x, crop.x);
            const int top = std::max(rect.y, crop.y);
            // Paper that lies wholly outside the crop gets a size of 0, not a negative one: with
            // its right edge at 50 and the crop starting at 80, the width would be -30.
            rect = {left, top, std::max(std::min(rect.right(), crop.right()) - left, 0),
                    std::max(std::min(rect.bottom(), crop.bottom()) - top, 0)};
        }
        layout.paper = rect;
        layout.paper_after_print = face.paper->after_print;
    }
    // Must follow the assignment of layout.paper, which the sweep is built from.
    place_printhead(face, layout);
    if (face.paper_button) {
        layout.paper_button_key = face.paper_button->key;
        // A button that belongs to a key shares that key's rectangle. The index is not checked
        // here, so it must be valid for face.keys.
        layout.paper_button = face.paper_button->key
                                  ? layout.keys[*face.paper_button->key].rect
                                  : map_plain(face, layout.xform, face.paper_button->area);
    }
}

void place_switches(const qd_face& face, qd_face_layout& layout) {
    const auto anchored = [&](const qd_box& box, const auto& anchor) {
        return control_xform(face, layout.xform, 0, anchor, box.x, box.y);
    };
    for (const qd_face_switch& control : face.switches) {
        const qd_face_xform xform = anchored(control.hit, control.anchor);
        qd_layout_switch placed;
        placed.id = control.id;
        placed.positions = control.positions;
        placed.default_position = control.default_position;
        placed.rect = map_box(control.hit, xform);
        placed.area = map_cover(control.area, xform, layout.width, layout.height);
        // The index is the switch position, so a position without a label leaves its slot empty
        // and the others do not move up. placed.labels has four slots, which control.labels must
        // not exceed.
        for (size_t i = 0; i < control.labels.size(); i++) {
            if (const auto& label = control.labels[i]) {
                placed.labels[i] = map_box(label->area, anchored(label->area, label->anchor));
            }
        }
        layout.switches.push_back(placed);
    }
}

std::optional<qd_face_layout> resolve(const qd_face& face, double width, double height,
                                      bool preview) {
    qd_face_layout layout;
    // A preview may have a fractional size: 100.2 needs 101 pixels, while the transform still
    // works with 100.2.
    layout.width = static_cast<int>(std::ceil(width));
    layout.height = static_cast<int>(std::ceil(height));
    layout.xform = resolve_xform(face, width, height);
    layout.background = face.background;
    // An overlay scale that is zero or negative counts as 1.
    layout.overlay_scale = (face.overlay_scale > 0 ? face.overlay_scale : 1) * layout.xform.scale;

    place_crop(face, layout);
    place_keys(face, layout);
    place_display(face, layout);
    place_paper(face, layout);
    if (!place_display_contents(face, preview, layout)) return std::nullopt;
    place_switches(face, layout);
    place_items(face, layout);
    return layout;
}

}  // namespace

int to_pixel(double position) {
    // Clamping first keeps the rounded value within int, and also the difference of two such
    // values, which the mapping functions take as a width or height.
    constexpr double far_away = 1 << 29;
    return static_cast<int>(std::lround(std::clamp(position, -far_away, far_away)));
}

qd_rect map_box(const qd_box& box, const qd_face_xform& xform) {
    // Each edge is rounded by itself. At scale 1.5, boxes from 1 to 2 and from 2 to 3 become 2 to
    // 3 and 3 to 5: the widths differ, but there is no gap or overlap.
    const int left = to_pixel(box.x * xform.scale_x + xform.offset_x);
    const int top = to_pixel(box.y * xform.scale_y + xform.offset_y);
    return {left, top, to_pixel(box.right() * xform.scale_x + xform.offset_x) - left,
            to_pixel(box.bottom() * xform.scale_y + xform.offset_y) - top};
}

std::optional<qd_face_layout> qd_face_resolve(const qd_face& face, int width, int height) {
    // Both limits are allowed sizes.
    const auto fits = [](int side) { return side >= qd_smallest_side && side <= qd_largest_side; };
    if (!fits(width) || !fits(height)) return std::nullopt;
    return resolve(face, width, height, false);
}

std::optional<qd_face_layout> qd_face_resolve_preview(const qd_face& face, double width,
                                                      double height) {
    // A NaN fails the first comparison, so it is refused along with zero and negative sizes.
    const auto fits = [](double side) { return side > 0 && side <= largest_preview; };
    if (!fits(width) || !fits(height)) return std::nullopt;
    return resolve(face, width, height, true);
}
