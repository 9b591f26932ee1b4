// Arithmetic on whole pixels.
#pragma once

#include <cstdint>

inline uint32_t divide_by_255(uint32_t value) { return (value + 128 + ((value + 128) >> 8)) >> 8; }

// Two channels at a time: each of the four becomes channel * part / 255.
inline uint32_t scale_pixel(uint32_t pixel, uint32_t part) {
    uint32_t odd = (pixel >> 8 & 0xff00ff) * part + 0x800080;
    uint32_t even = (pixel & 0xff00ff) * part + 0x800080;
    odd = (odd + (odd >> 8 & 0xff00ff)) & 0xff00ff00;
    even = (even + (even >> 8 & 0xff00ff)) >> 8 & 0xff00ff;
    return odd | even;
}

inline uint32_t premultiplied(uint32_t colour) {
    uint32_t alpha = colour >> 24;
    return alpha == 255 ? colour : scale_pixel(colour | 0xff000000, alpha);
}
