/*
 * Gives the colours of a shape one row of pixels at a time. A row starts as a plain fill or a
 * dithered gradient, then the texture lightens or darkens it, and last it is multiplied by its
 * alpha. That order matters, because the texture's changes apply to colours that are not yet
 * premultiplied.
 */
#include "paint/ink.h"

#include <algorithm>

namespace {

const qd_texture no_texture;

uint32_t lightened(uint32_t colour, int change) {
    int r = std::clamp(int(colour >> 16 & 255) + change, 0, 255);
    int g = std::clamp(int(colour >> 8 & 255) + change, 0, 255);
    int b = std::clamp(int(colour & 255) + change, 0, 255);
    return (colour & 0xff000000) | uint32_t(r) << 16 | uint32_t(g) << 8 | uint32_t(b);
}

}  // namespace

Ink::Ink(const qd_raster_item& item, const Outline::Box& box)
    : from_(item.fill),
      to_(item.gradient ? item.fill2 : item.fill),
      gradient_(from_ != to_),
      horizontal_(item.gradient_horizontal),
      box_(box),
      shade_(item.texture, box) {}

Ink::Ink(uint32_t colour)
    : from_(colour), to_(colour), box_{0, 0, 0, 0}, shade_(no_texture, box_) {}

void Ink::row(int x, int y, int count, uint32_t* out) {
    if (gradient_ && horizontal_) {
        for (int i = 0; i < count; ++i)
            out[i] = mix(x + i + 0.5 - box_.left, box_.right - box_.left, x + i, y);
    } else if (gradient_) {
        uint32_t pattern[4];  // the finer steps repeat after four pixels
        // A vertical gradient has one colour position per row, so only the dither differs between
        // pixels.
        for (int i = 0; i < 4; ++i)
            pattern[i] = mix(y + 0.5 - box_.top, box_.bottom - box_.top, x + i, y);
        for (int i = 0; i < count; ++i) out[i] = pattern[i & 3];
    } else {
        std::fill_n(out, count, from_);
    }
    if (shade_.active()) {
        change_.resize(size_t(count));
        shade_.row(x, y, count, change_.data());
        for (int i = 0; i < count; ++i) out[i] = lightened(out[i], change_[size_t(i)]);
    }
    if (!opaque())
        for (int i = 0; i < count; ++i) out[i] = premultiplied(out[i]);
}

// Between the two ends. A dark gradient has few steps of colour; spreading each over a pattern
// of pixels hides their edges.
uint32_t Ink::mix(double at, double length, int x, int y) const {
    constexpr int order[4][4] = {{0, 8, 2, 10}, {12, 4, 14, 6}, {3, 11, 1, 9}, {15, 7, 13, 5}};
    // The lower limit on the length keeps a box without extent from dividing by zero.
    int part = int(std::clamp(at / std::max(length, 1e-9), 0.0, 1.0) * 4096);
    // Runs from 128 to 3968 and stays below a full step of 4096. Halfway from 10 to 11 the sum is
    // 43008 + rounding, which reaches 11 * 4096 for the orders from 8 up, so half the pixels
    // become 11.
    int rounding = (order[y & 3][x & 3] * 2 + 1) * 128;
    uint32_t out = 0;
    for (int shift = 0; shift < 32; shift += 8) {
        int a = int(from_ >> shift & 255), b = int(to_ >> shift & 255);
        out |= uint32_t((a * 4096 + (b - a) * part + rounding) >> 12) << shift;
    }
    return out;
}
