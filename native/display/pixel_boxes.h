// Parts of a picture, and laying ink over them.
#pragma once

#include <algorithm>
#include <cstdint>

#include "face/shapes.h"

inline qd_rect overlap(const qd_rect& a, const qd_rect& b) {
    const int x = std::max(a.x, b.x), y = std::max(a.y, b.y);
    return {x, y, std::min(a.right(), b.right()) - x, std::min(a.bottom(), b.bottom()) - y};
}

inline qd_rect around(const qd_rect& a, const qd_rect& b) {
    if (a.empty()) return b;
    if (b.empty()) return a;
    const int x = std::min(a.x, b.x), y = std::min(a.y, b.y);
    return {x, y, std::max(a.right(), b.right()) - x, std::max(a.bottom(), b.bottom()) - y};
}

// The pixel under `alpha` (0 to 255) of a colour; it becomes opaque.
inline uint32_t inked(uint32_t under, uint32_t colour, uint32_t alpha) {
    uint32_t result = 0xFF000000;
    for (int shift = 0; shift < 24; shift += 8) {
        const uint32_t old = under >> shift & 0xFF, ink = colour >> shift & 0xFF;
        result |= (old * (255 - alpha) + ink * alpha + 127) / 255 << shift;
    }
    return result;
}
