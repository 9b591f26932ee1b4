/*
 * Works out how design units map to pixels, first for the whole face and then for one control.
 * resolve_xform fits the face or its Compact crop into the picture within the allowed aspect
 * range, and control_xform starts from that result and shifts it.
 */
#include "face/geometry.h"

#include <algorithm>
#include <cmath>

namespace {

// Whether a target differs from a picture's proportions by no more than the rounding of its sides.
bool only_rounded(double width, double height, double picture_w, double picture_h) {
    // A 100 by 50 picture shown at 201 by 100 gives 2 * |10050 - 10000| = 100, within 150, so it
    // counts as rounding; at 203 by 100 it gives 300 and is a stretch.
    return picture_w > 0 && picture_h > 0 &&
           picture_w + picture_h >= 2 * std::abs(width * picture_h - height * picture_w);
}

}  // namespace

qd_face_xform resolve_xform(const qd_face& face, double width, double height) {
    qd_box shown{0, 0, face.width, face.height};
    if (face.compact && face.crop) {
        shown = *face.crop;
        shown.w -= face.band_x.length;
        shown.h -= face.band_y.length;
    }
    double sx = width / shown.w, sy = height / shown.h;
    // Either branch makes one scale smaller, so the face still fits. A 100 by 100 face with aspect
    // 1 in 300 by 100 gets sx = 1 instead of 3, and the offset below centres it with 100 pixels on
    // each side.
    if (sx / sy > face.aspect_max)
        sx = face.aspect_max * sy;
    else if (sx / sy < face.aspect_min)
        sy = sx / face.aspect_min;

    qd_face_xform xform;
    xform.scale_x = sx;
    xform.scale_y = sy;
    xform.scale = std::min(sx, sy);
    xform.offset_x = (width - shown.w * sx) / 2 - shown.x * sx;
    xform.offset_y = (height - shown.h * sy) / 2 - shown.y * sy;
    xform.stretched =
        sx != sy && (face.stretch_exact ||
                     !(only_rounded(width, height, shown.w, shown.h) ||
                       only_rounded(width, height, face.source_width, face.source_height)));
    return xform;
}

qd_face_xform control_xform(const qd_face& face, const qd_face_xform& whole, int group,
                            const std::optional<qd_stretch_anchor>& anchor, double x, double y) {
    qd_face_xform xform = whole;
    qd_point fixed;
    if (anchor) fixed = {anchor->x, anchor->y};
    if (face.compact) {
        const qd_point move = face.groups[static_cast<size_t>(group)].move;
        xform.offset_x += move.x * whole.scale_x;
        xform.offset_y += move.y * whole.scale_y;
        // The position after the group's move decides whether the control lies past a removed band
        // and closes up.
        if (x + move.x >= face.band_x.end()) xform.offset_x -= face.band_x.length * whole.scale_x;
        if (y + move.y >= face.band_y.end()) xform.offset_y -= face.band_y.length * whole.scale_y;
        // The offset already contains move.x, so it is taken off here to keep it from counting
        // twice.
        if (anchor)
            fixed = {anchor->compact_x - (anchor->compact_x_only ? move.x : 0), anchor->compact_y};
    }
    if (whole.stretched && anchor) {
        // Keeps the anchor on its pixel while the scale changes: at x = 10 with scales 3 and 2 the
        // offset grows by 10, and 10 * 2 + 10 equals 10 * 3.
        xform.offset_x += fixed.x * (whole.scale_x - whole.scale);
        xform.offset_y += fixed.y * (whole.scale_y - whole.scale);
        xform.scale_x = xform.scale_y = whole.scale;
    }
    return xform;
}

std::optional<qd_extent> glyph_design_box(const qd_face& face) {
    // Starts inside out, so that without any points the test at the end finds no area.
    qd_extent box{1e9, 1e9, -1e9, -1e9};
    for (const qd_polygon& segment : face.segments) {
        if (segment.empty()) continue;
        for (const qd_point& point : segment.front()) {
            box.left = std::min(box.left, point.x);
            box.top = std::min(box.top, point.y);
            box.right = std::max(box.right, point.x);
            box.bottom = std::max(box.bottom, point.y);
        }
    }
    if (box.left >= box.right || box.top >= box.bottom) return std::nullopt;
    return box;
}
