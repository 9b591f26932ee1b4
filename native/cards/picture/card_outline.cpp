/*
 * Builds the contour of a card as one ring and cuts a painted picture to it. The corners are arcs
 * strung together clockwise from the top left; the clip turns the same ring into a coverage mask,
 * so both agree on the shape.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include "cards/picture/card.h"
#include "paint/raster.h"

qd_ring qd_card_vector_outline(bool hp65, unsigned notches, double width, double height) {
    const double radius = std::min(height / 2, width * (hp65 ? 0.026 : 0.025) / 1.121);
    const double round = std::min(width * (hp65 ? 0.035 / 3 : 0.01) / 1.121, height / 4);
    // The extra term makes up for the rounding: at 225 and 45 degrees the arcs then touch the
    // diagonal of a sharp clip, so the straight edge lies on it.
    const double clip =
        std::min(height / 2, width * 0.066 / 1.121) + round * (std::numbers::sqrt2 - 1);
    // The HP-65 card has only side 1's notch, at the top left, where other cards have side 2's.
    const bool top_left = notches & (hp65 ? 1 : 2), bottom_right = !hp65 && notches & 1;

    qd_ring ring;
    const auto arc = [&](double x, double y, double r, int from, int to) {
        for (int angle = from; angle <= to; angle += 9) {
            const double a = angle * std::numbers::pi / 180;
            ring.push_back({x + r * std::cos(a), y + r * std::sin(a)});
        }
    };
    if (top_left)
        arc(clip, round, round, 225, 270);
    else
        arc(radius, radius, radius, 180, 270);
    arc(width - radius, radius, radius, 270, 360);
    if (bottom_right) {
        arc(width - round, height - clip, round, 0, 45);
        arc(width - clip, height - round, round, 45, 90);
    } else {
        arc(width - radius, height - radius, radius, 0, 90);
    }
    arc(radius, height - radius, radius, 90, 180);
    // Ends at 225 degrees, where the first arc began, so the closing side of the ring is the
    // clipped edge.
    if (top_left) arc(round, clip, round, 180, 225);
    return ring;
}

void qd_card_vector_clip(const Canvas& picture, bool hp65, unsigned notches, uint32_t outside) {
    if (picture.empty()) return;
    Picture mask(picture.width, picture.height);
    qd_path_polygon_alpha(
        mask, {qd_card_vector_outline(hp65, notches, picture.width, picture.height)}, 0, 0, 1, 1);
    const uint32_t outer = outside >> 24;
    for (size_t i = 0; i < mask.pixels.size(); ++i) {
        uint32_t& pixel = picture.pixels[i];
        const uint32_t inside = mask.pixels[i] >> 24;
        if (inside == 255) {
            pixel |= 0xff000000;
        } else if (inside == 0) {
            pixel = outside;
        } else if (outer == 0) {
            pixel = (pixel & 0xffffff) | inside << 24;
        } else {
            // Weighs the colours by their alpha. With inside 128 and outer 128, u is 32640 and v
            // 16256, which gives an alpha of 192.
            const uint32_t u = 255 * inside, v = outer * (255 - inside), sum = u + v;
            uint32_t mixed = (sum + 127) / 255 << 24;
            for (int shift = 0; shift < 24; shift += 8)
                mixed |= ((pixel >> shift & 255) * u + (outside >> shift & 255) * v + sum / 2) / sum
                         << shift;
            pixel = mixed;
        }
    }
}
