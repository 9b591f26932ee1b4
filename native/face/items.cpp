// The drawings of a face in pixels: which ones are shown, what keeps its shape when the face is
// stretched, and textures that suit the picture's size.
#include <algorithm>

#include "face/layout_steps.h"

namespace {

// The group's move in design units, zero outside the Compact view. `group` is used as an index
// unchecked, so it must name an entry of `face.groups` there.
qd_point group_move(const qd_face& face, int group) {
    return face.compact ? face.groups[static_cast<size_t>(group)].move : qd_point{};
}

// Pressed key artwork moves with its key.
qd_point press_travel(const qd_face& face, const qd_face_xform& xform, const qd_face_item& item) {
    // Drawings for other key states stay where they are, as does pressed artwork whose key code is
    // not on the face.
    if (!item.key_art || item.key_state != 1) return {};
    const auto key = std::find_if(face.keys.begin(), face.keys.end(),
                                  [&](const qd_face_key& k) { return k.code == item.key_code; });
    if (key == face.keys.end()) return {};
    // An anchored key keeps its shape, so its travel takes the uniform scale as well. With scale 2
    // and scale_y 3, a travel of 4 down becomes 8 pixels, not 12.
    if (xform.stretched && key->anchor) {
        return {key->travel.x * xform.scale, key->travel.y * xform.scale};
    }
    return {key->travel.x * xform.scale_x, key->travel.y * xform.scale_y};
}

// Where a drawing lies on one axis, with the move of its Compact group.
struct reach {
    // Tells how a drawing lies to a removed band; a band without a line matches nothing. For a
    // band from 100 to 150, a drawing from 80 to 120 is across, one from 110 to 140 is also
    // within, and one from 150 on is behind. Mere touching is not across, so a drawing is never
    // both across and behind, and the band is not taken off twice.
    double start, end;
    bool across(const qd_compact_band& band) const {
        return band.line && start < band.end() && end > band.start;
    }
    bool within(const qd_compact_band& band) const {
        return across(band) && start >= band.start && end <= band.end();
    }
    bool behind(const qd_compact_band& band) const { return band.line && start >= band.end(); }
};

struct reaches {
    reach x, y;
};

// Key artwork goes where its key goes, whatever of it sticks out.
reaches reach_of(const qd_face& face, const qd_face_item& item) {
    const qd_point move = group_move(face, item.group);
    const auto moved = [&](double left, double top, double right, double bottom) {
        return reaches{{left + move.x, right + move.x}, {top + move.y, bottom + move.y}};
    };
    // The hit area of the first key with this code stands in for the artwork's own extent. Without
    // such a key, the drawing's own shape counts, as below.
    if (item.key_art)
        for (const qd_face_key& key : face.keys)
            if (key.code == item.key_code)
                return moved(key.hit.x, key.hit.y, key.hit.right(), key.hit.bottom());
    // A line's w or h may be negative, so the two ends are sorted: x 80 with w -30 reaches from 50
    // to 80.
    if (item.kind != QD_ITEM_PATH || item.points.empty())
        return moved(std::min(item.x, item.x + item.w), std::min(item.y, item.y + item.h),
                     std::max(item.x, item.x + item.w), std::max(item.y, item.y + item.h));
    const auto by_x = [](const auto& a, const auto& b) { return a.x < b.x; };
    const auto by_y = [](const auto& a, const auto& b) { return a.y < b.y; };
    // Just the path's own points count here; a curve whose control points lie further out is not
    // measured by them.
    const auto [left, right] = std::minmax_element(item.points.begin(), item.points.end(), by_x);
    const auto [top, bottom] = std::minmax_element(item.points.begin(), item.points.end(), by_y);
    return moved(left->x, top->y, right->x, bottom->y);
}

// Takes the removed bands out of a drawing that lies across them.
void cut_bands(const qd_face& face, const reaches& at, qd_face_item& item) {
    const qd_point move = group_move(face, item.group);
    // `moved` serves to compare with the band, which lies where the group has been moved to; the
    // value itself stays unmoved because place_item adds the move later.
    const auto cut_axis = [&](const qd_compact_band& band, double moved, double& start,
                              double& length, auto... coordinates) {
        const auto without = [&](double& value) {
            // Coordinates before the band stay, those inside fall onto its start, and those after
            // it lose its full length. With a band at 100 of length 50 and no move, 80 stays 80,
            // 120 becomes 100 and 200 becomes 150, so a drawing from 80 to 200 ends up 70 long.
            value -= std::clamp(value + moved - band.start, 0.0, band.length);
        };
        double end = start + length;
        without(start);
        without(end);
        length = end - start;
        // Control points are cut by the same rule as the points, or curves would bulge out of the
        // shortened shape.
        for (qd_path_point& point : item.points) (without(point.*coordinates), ...);
    };
    if (at.x.across(face.band_x))
        cut_axis(face.band_x, move.x, item.x, item.w, &qd_path_point::x, &qd_path_point::c1x,
                 &qd_path_point::c2x);
    if (at.y.across(face.band_y))
        cut_axis(face.band_y, move.y, item.y, item.h, &qd_path_point::y, &qd_path_point::c1y,
                 &qd_path_point::c2y);
}

// The point about which an item keeps its shape.
std::optional<qd_point> fixed_point(const qd_face& face, const qd_face_xform& xform,
                                    const qd_face_item& item) {
    // Under stretch an anchor takes precedence over `uniform`; without stretch it is ignored.
    if (!xform.stretched || !item.anchor) return item.uniform;
    const qd_stretch_anchor& anchor = *item.anchor;
    if (!face.compact) return qd_point{anchor.x, anchor.y};
    // place_item adds the group's move to the point again, so taking it off here makes the point
    // land at compact_x itself. compact_y is used as it is.
    const double move = anchor.compact_x_only ? group_move(face, item.group).x : 0;
    return qd_point{anchor.compact_x - move, anchor.compact_y};
}

void adapt_texture(const qd_face& face, const qd_face_layout& layout, size_t index,
                   qd_texture& texture) {
    if (texture.kind == QD_TEXTURE_NONE) return;
    // Gives each such drawing its own pattern. `index` counts in the face's list, hidden drawings
    // included, so hiding some does not change the grain of others. The + 1 lets the first
    // drawing's seed change too, and the product may wrap around.
    if (texture.phase_item) texture.seed ^= static_cast<uint32_t>(index + 1) * 0x9E3779B1u;
    if (texture.adaptive == 0 && texture.fade_height == 0) return;

    const qd_face_xform& xform = layout.xform;
    const int left = to_pixel(xform.offset_x);
    const int top = to_pixel(xform.offset_y);
    // Both edges are turned into pixels before subtracting, so that the height agrees with the
    // rows on which they fall.
    const int height = layout.compact
                           ? layout.crop_rect.h
                           : to_pixel(face.height * xform.scale_y + xform.offset_y) - top;
    texture.x = layout.compact ? layout.crop_rect.x : left;
    texture.y = layout.compact ? layout.crop_rect.y : top;
    const auto reference = static_cast<uint32_t>(std::max(height, 0));
    // Zero means not adaptive, so a picture without height still has to give 1.
    if (texture.adaptive != 0) texture.adaptive = std::max(reference, 1u);
    // A fade_height of 0 never passes this test, which also keeps the division below from dividing
    // by zero.
    if (reference < texture.fade_height) {
        // Fades in smoothly between nothing and 256.
        const uint32_t v = static_cast<uint32_t>(uint64_t{reference} * 256 / texture.fade_height);
        // v is at most 255 here, so the product fits into 32 bits. At a quarter of fade_height v
        // is 64 and fade 40, and a strength of 100 drops to 16; at half of it v and fade are both
        // 128.
        const uint32_t fade = ((384 - v) * v * v * 2 + 32768) / 65536;
        texture.strength = (texture.strength * fade + 128) / 256;
        texture.signed_density = (texture.signed_density * fade + 128) / 256;
    }
}

// Painted through the stretched scales, the moved points keep their distance to their anchors.
std::vector<qd_path_point> hold_path_anchors(const qd_face_item& item, const qd_face_xform& xform) {
    std::vector<qd_path_point> points = item.points;
    // The share of the way to the anchor that makes up for the stretch. With scale 2, scale_x 3
    // and an anchor at 10, a point at 16 is pulled by a third to 14 and painted at 42: the
    // anchor's 30 plus 6 * 2.
    const double pull_x = (xform.scale_x - xform.scale) / xform.scale_x;
    const double pull_y = (xform.scale_y - xform.scale) / xform.scale_y;
    for (const qd_path_anchor& part : item.path_anchors) {
        // A point that lies in two parts with an anchor on the same axis would be pulled twice,
        // and end_point must not exceed the number of points.
        for (size_t i = part.first_point; i < part.end_point; i++) {
            qd_path_point& point = points[i];
            if (const auto x = part.anchor.x) {
                // The control points are pulled along with their point, so that the curve keeps
                // its form.
                for (double* value : {&point.x, &point.c1x, &point.c2x}) {
                    *value += (*x - *value) * pull_x;
                }
            }
            if (const auto y = part.anchor.y) {
                for (double* value : {&point.y, &point.c1y, &point.c2y}) {
                    *value += (*y - *value) * pull_y;
                }
            }
        }
    }
    return points;
}

// Does for a line in pixels what hold_path_anchors does in design units: `placed` already holds
// the stretched ends, and each anchored end is moved back by its distance to the anchor times the
// surplus scale. The caller must have checked that `line_anchors` is set.
void hold_line_anchors(const qd_face_item& item, const qd_face_xform& xform,
                       qd_layout_item& placed) {
    const auto correction = [](const std::optional<double>& anchor, double end, double surplus) {
        return anchor ? (*anchor - end) * surplus : 0;
    };
    const double surplus_x = xform.scale_x - xform.scale;
    const double surplus_y = xform.scale_y - xform.scale;
    const auto& [first, second] = *item.line_anchors;
    const double start_x = correction(first.x, item.x, surplus_x);
    const double start_y = correction(first.y, item.y, surplus_y);
    placed.x += start_x;
    placed.y += start_y;
    // x has already moved by start_x, so w changes by the difference of the two corrections;
    // otherwise the far end would shift with the near one.
    placed.w += correction(second.x, item.x + item.w, surplus_x) - start_x;
    placed.h += correction(second.y, item.y + item.h, surplus_y) - start_y;
}

// `removed`: how much the Compact view took out before the item.
qd_layout_item place_item(const qd_face& face, qd_face_layout& layout, const qd_face_item& item,
                          size_t index, qd_point removed) {
    const qd_face_xform& xform = layout.xform;

    qd_layout_item placed;
    placed.kind = item.kind;
    placed.line = item.line;
    placed.fill = item.fill;
    placed.fill2 = item.fill2;
    placed.gradient = item.gradient;
    placed.gradient_horizontal = item.gradient_horizontal;
    placed.stroke = item.stroke;
    placed.align = item.align;
    placed.weight = item.weight;
    placed.text = item.text;
    placed.switch_index = item.switch_index;
    placed.switch_position = item.switch_position;
    placed.key_art = item.key_art;
    placed.key_code = item.key_code;
    placed.key_state = item.key_state;
    placed.tag = item.tag;
    // Radius and stroke width take the uniform scale, so corners stay round and strokes equally
    // thick in both directions under stretch.
    placed.radius = item.radius * xform.scale;
    placed.stroke_width = item.stroke_width * xform.scale;
    placed.texture = item.texture;
    adapt_texture(face, layout, index, placed.texture);

    // A design point p lies at p * scale + base.
    const qd_point move = group_move(face, item.group);
    const qd_point travel = press_travel(face, xform, item);
    // Move and removed length are design units and are scaled; the travel is in pixels already.
    qd_point base{(move.x - removed.x) * xform.scale_x + xform.offset_x + travel.x,
                  (move.y - removed.y) * xform.scale_y + xform.offset_y + travel.y};
    qd_point scale{xform.scale_x, xform.scale_y};
    if (const auto fixed = fixed_point(face, xform, item)) {
        placed.uniform = true;
        // Makes the fixed point land where the stretch would put it while all else keeps its
        // distance to it. With scale 2, scale_x 3 and a fixed x of 10, base grows by 10: 10 lands
        // at 30 either way, and 16 at 42 instead of 48.
        base.x += fixed->x * (xform.scale_x - xform.scale);
        base.y += fixed->y * (xform.scale_y - xform.scale);
        scale = {xform.scale, xform.scale};
    }

    if (item.kind == QD_ITEM_PATH) {
        // These points are not copied but referred to, so their owner has to outlive the layout or
        // hand them over, as keep_points does.
        placed.points = item.points;
        if (xform.stretched && !item.path_anchors.empty()) {
            // The changed points need an owner that lasts as long as the layout. Each set is a
            // separate shared vector, so further ones can be added without moving those in use.
            layout.path_points.push_back(
                std::make_shared<const std::vector<qd_path_point>>(hold_path_anchors(item, xform)));
            placed.points = *layout.path_points.back();
        }
        // Path points stay in design units and carry offset and scale along; x, y, w and h are
        // left unset.
        placed.path_offset_x = base.x;
        placed.path_offset_y = base.y;
        placed.path_scale_x = scale.x;
        placed.path_scale_y = scale.y;
        return placed;
    }
    placed.x = item.x * scale.x + base.x;
    placed.y = item.y * scale.y + base.y;
    if (item.kind == QD_ITEM_TEXT) {
        placed.text_size = item.text_size * xform.scale;
        placed.text_yscale = item.text_yscale;
        placed.text_uniform = item.uniform;
        return placed;
    }
    placed.w = item.w * scale.x;
    placed.h = item.h * scale.y;
    // A uniformly scaled line keeps its shape already, and the correction for stretched ends would
    // displace it.
    if (xform.stretched && item.line_anchors && !placed.uniform) {
        hold_line_anchors(item, xform, placed);
    }
    return placed;
}

// The last item placed refers to the points of an item that ends.
void keep_points(qd_face_layout& layout, qd_face_item& item) {
    auto& points = layout.items.back().points;
    // After hold_path_anchors the placed item refers to points that the layout already owns, so
    // there is nothing to hand over.
    if (item.points.empty() || points.data() != item.points.data()) return;
    layout.path_points.push_back(
        std::make_shared<const std::vector<qd_path_point>>(std::move(item.points)));
    // Set again to the vector that now owns the points, as the item's own has been emptied by the
    // move.
    points = *layout.path_points.back();
}

}  // namespace

// Fills `layout.items` in file order, leaving out hidden groups and, in the Compact view, what
// lies within a removed band. The scales, the crop rectangle and, if the face has a printhead,
// `layout.printhead` must be set before.
void place_items(const qd_face& face, qd_face_layout& layout) {
    // The printhead's drawings are found by their place among those that are shown.
    const auto mark_printhead = [&](size_t index) {
        if (!face.printhead) return;
        // Drawings left out so far are not counted: if two of the first five are, a first_item of
        // 5 becomes 3.
        if (index == face.printhead->first_item) layout.printhead->first_item = layout.items.size();
        if (index == face.printhead->end_item) layout.printhead->end_item = layout.items.size();
    };
    const bool has_bands = face.compact && (face.band_x.line || face.band_y.line);
    layout.items.reserve(face.items.size());
    for (size_t i = 0; i < face.items.size(); i++) {
        mark_printhead(i);
        const auto group = static_cast<size_t>(face.items[i].group);
        if (face.compact && face.groups[group].hidden) continue;
        if (!has_bands) {
            // With no bands the face's own items are placed without a copy, so paths go on
            // referring to the face's points.
            layout.items.push_back(place_item(face, layout, face.items[i], i, {}));
            continue;
        }
        const reaches at = reach_of(face, face.items[i]);
        // Lying within one of the bands is enough for a drawing to disappear.
        if (at.x.within(face.band_x) || at.y.within(face.band_y)) continue;
        // A copy, because cutting changes the coordinates and the face must stay as it is for
        // other layouts.
        qd_face_item item = face.items[i];
        cut_bands(face, at, item);
        // A drawing behind a band moves up by its full length. One across it was shortened by
        // cut_bands instead and must not be shifted as well.
        layout.items.push_back(place_item(face, layout, item, i,
                                          {at.x.behind(face.band_x) ? face.band_x.length : 0,
                                           at.y.behind(face.band_y) ? face.band_y.length : 0}));
        keep_points(layout, item);
    }
    // The end may lie one past the last drawing, an index that the loop does not reach.
    mark_printhead(face.items.size());
}
