// How far a drawing reaches.
#include <algorithm>

#include "face/fonts.h"
#include "face/reader/drawing.h"

namespace face_file {

qd_extent artwork_extent(const qd_face& face, const qd_face_item& item) {
    if (item.kind == QD_ITEM_TEXT) {
        const double width = qd_face_text_width(face, item.text, item.text_size);
        // Alignment decides how much of the width lies left of the point. A centered text 40 wide
        // at x 100 reaches from 80 to 120.
        const double left = item.x - width * (item.align == QD_ALIGN_CENTER  ? 0.5
                                              : item.align == QD_ALIGN_RIGHT ? 1
                                                                             : 0);
        const double reach = item.text_size * item.text_yscale;
        return {left, item.y - reach, left + width, item.y + reach};
    }
    if (item.kind != QD_ITEM_PATH) {
        const double edge = item.kind == QD_ITEM_LINE ? item.stroke_width / 2 : 0;
        // A line's width and height may be negative, hence the sorting. From x 10 with width -6
        // and stroke 2 it reaches from 3 to 11.
        return {std::min(item.x, item.x + item.w) - edge, std::min(item.y, item.y + item.h) - edge,
                std::max(item.x, item.x + item.w) + edge, std::max(item.y, item.y + item.h) + edge};
    }
    // Starts inside out so that the first point sets all four sides. A path without points returns
    // it that way.
    qd_extent box{1e9, 1e9, -1e9, -1e9};
    const auto add = [&](double x, double y) {
        box = {std::min(box.left, x), std::min(box.top, y), std::max(box.right, x),
               std::max(box.bottom, y)};
    };
    for (const qd_path_point& point : item.points) {
        add(point.x, point.y);
        // A curve stays within the hull of its end and control points, so the box holds it but may
        // be larger.
        if (point.op == QD_PATH_QUAD || point.op == QD_PATH_CUBIC) add(point.c1x, point.c1y);
        if (point.op == QD_PATH_CUBIC) add(point.c2x, point.c2y);
    }
    return box;
}

}  // namespace face_file
