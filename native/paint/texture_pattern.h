// The noise that textures are made of.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

// A square that repeats itself, -127..127.
struct TexturePattern {
    int side = 0;  // a power of two
    std::vector<int8_t> noise;
};

// Made once for each look. `kind` is a qd_texture_kind.
std::shared_ptr<const TexturePattern> texture_pattern(uint32_t kind, int scale, int density);

// A number that looks random and is always the same.
constexpr uint32_t scramble(uint32_t value) {
    value = (value ^ value >> 16) * 0x7feb352d;
    value = (value ^ value >> 15) * 0x846ca68b;
    return value ^ value >> 16;
}
