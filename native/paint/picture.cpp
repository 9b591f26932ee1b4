/*
 * Finds the part of a picture that has ink, and undoes premultiplied alpha in place.
 */
#include "paint/picture.h"

#include <algorithm>

PixelBox inked_box(const PictureView& picture) {
    int left = picture.width, top = picture.height, right = 0, bottom = 0;
    for (int y = 0; y < picture.height; ++y) {
        const uint32_t* row = picture.row(y);
        for (int x = 0; x < picture.width; ++x) {
            if (row[x] >> 24 == 0) continue;
            left = std::min(left, x);
            right = std::max(right, x + 1);
            top = std::min(top, y);
            bottom = y + 1;
        }
    }
    // Any pixel found sets right to at least 1, so 0 means that there was none.
    if (right == 0) return {};
    return {left, top, right - left, bottom - top};
}

void make_straight(const Canvas& canvas) {
    size_t count = canvas.empty() ? 0 : static_cast<size_t>(canvas.width) * canvas.height;
    for (size_t i = 0; i < count; ++i) {
        uint32_t pixel = canvas.pixels[i], alpha = pixel >> 24;
        // Alpha 0 would divide by zero, and at 255 both forms are the same.
        if (alpha == 0 || alpha == 255) continue;
        uint32_t straight = alpha << 24;
        for (int shift = 0; shift < 24; shift += 8) {
            // Half of alpha is added to round to the nearest: channel 64 at alpha 128 gives (16320
            // + 64) / 128 = 128. The cap below stops a channel larger than its alpha from spilling
            // into the next one.
            uint32_t channel = ((pixel >> shift & 255) * 255 + alpha / 2) / alpha;
            straight |= std::min(channel, 255u) << shift;
        }
        canvas.pixels[i] = straight;
    }
}
