/*
 * Turns a texture, and the light spread over a shape, into a signed change of lightness for each
 * pixel. The constructor settles strength, pattern and starting point once; row then fills the
 * caller's buffer from the repeating noise and lets add_light put the light grid on top. Both read
 * the texture through a reference, so it has to outlive the shade. Drawing a row changes no state,
 * so rows can be asked for in any order.
 */
#include "paint/texture_shade.h"

#include <algorithm>
#include <cmath>

namespace {

int8_t limited(int change) { return static_cast<int8_t>(std::clamp(change, -127, 127)); }

}  // namespace

TextureShade::TextureShade(const qd_texture& texture, const Outline::Box& box)
    : texture_(texture), box_(box) {
    int scale = std::clamp(int(texture.scale), 1, 32);
    int density = 0;
    // Doubled because 256 stands for the full range: strength 32 becomes 64, and a noise peak of
    // 127 * 64 / 256 changes a channel by 31.
    strength_ = std::min(int(texture.strength), 32) * 2;
    if (texture.kind == QD_TEXTURE_GRAIN) {
        density = std::min(int(texture.density), 12);
        // ~0U is still the request for an adaptive grain, not a height, so the plain scale is kept
        // then.
        if (texture.adaptive != 0 && texture.adaptive != ~0U) {
            // Designed for a face 800 pixels high. Pebbles below a pixel blur into a plain colour.
            constexpr double designed = 800;
            double size = scale * std::min(texture.adaptive, 16384U) / designed;
            // Below 4 quarter pixels the grain gets weaker instead of smaller: scale 8 on a face
            // of 200 pixels gives size 2, so half the strength and a scale of 4.
            strength_ = int(strength_ * std::min(size / 4, 1.0));
            scale = std::clamp(int(std::lround(size)), 4, 64);
        }
    }
    // texture_pattern makes pebbles of any kind it does not know, so the kind is checked first.
    // Streaks ignore the scale; asking with 1 lets all scales share one pattern, which row
    // stretches.
    if (texture.kind >= QD_TEXTURE_SHEEN && texture.kind <= QD_TEXTURE_GRAIN && strength_ > 0)
        pattern_ =
            texture_pattern(texture.kind, texture.kind == QD_TEXTURE_BRUSHED ? 1 : scale, density);
    uint32_t start = scramble(texture.seed);
    start_x_ = int(start & 0xffff);
    start_y_ = int(start >> 16);
    // Blending also reads the next column and row, hence at least two of each.
    light_ = texture.kind == QD_TEXTURE_SHEEN && texture.grid_w > 1 && texture.grid_h > 1 &&
             texture.grid && texture.grid->size() >= size_t{texture.grid_w} * texture.grid_h;
}

void TextureShade::row(int x, int y, int count, int8_t* change) const {
    int side = pattern_ ? pattern_->side : 0;
    if (!pattern_) {
        std::fill_n(change, count, int8_t{0});
    } else if (texture_.kind == QD_TEXTURE_BRUSHED) {
        // Along and across the brush, in 1/4096 pixel.
        int64_t px = x - texture_.x, py = y - texture_.y;
        int64_t sine = texture_.brush_sin, cosine = texture_.brush_cos;
        int64_t scale = std::clamp<int64_t>(texture_.scale, 1, 32);
        int64_t along = (px * cosine + py * sine) / scale,
                across = (py * cosine - px * sine) / scale;
        int32_t along_step = int32_t(cosine / scale), across_step = int32_t(-sine / scale);
        // With 4096 to a pixel, a shift by 14 gives columns four pixels wide and one by 11 gives
        // rows half a pixel high. The sums may wrap, also below zero, because the side is a power
        // of two.
        uint32_t u = uint32_t(along) + (uint32_t(start_x_) << 14);
        uint32_t v = uint32_t(across) + (uint32_t(start_y_) << 11);
        const int8_t* noise = pattern_->noise.data();
        uint32_t mask = uint32_t(side) - 1;
        for (int i = 0; i < count; ++i) {
            uint32_t at = (v >> 11 & mask) * (mask + 1) + (u >> 14 & mask);
            change[i] = static_cast<int8_t>(noise[at] * strength_ / 256);
            u += uint32_t(along_step);
            v += uint32_t(across_step);
        }
    } else {
        int px = x - texture_.x + start_x_, py = y - texture_.y + start_y_;
        // The mask wraps negative positions too: with side 256, -1 becomes 255.
        const int8_t* noise = &pattern_->noise[size_t(py & (side - 1)) * size_t(side)];
        for (int i = 0; i < count; ++i)
            change[i] = static_cast<int8_t>(noise[(px + i) & (side - 1)] * strength_ / 256);
        if (texture_.kind == QD_TEXTURE_SHEEN) {
            // Plain sheen only lightens. Signed sheen has flakes on some points, dark and light.
            int density = int(std::min(texture_.signed_density, 256U));
            for (int i = 0; i < count; ++i) {
                if (!texture_.signed_sheen) {
                    // At strength_ 64 the noise gives -31..31, which becomes 0..31 here.
                    change[i] = static_cast<int8_t>((change[i] + strength_ / 2) / 2);
                } else if (density < 256) {
                    // Hashed from the position before masking, so the choice of flakes does not
                    // repeat with the pattern. A density of 64 keeps about a quarter of the
                    // points.
                    uint32_t point =
                        scramble(uint32_t(px + i) * 0x9e3779b9 ^ uint32_t(py) * 0x85ebca6b);
                    if (int(point & 255) >= density) change[i] = 0;
                }
            }
        }
    }
    if (light_) add_light(x, y, count, change);
}

void TextureShade::add_light(int x, int y, int count, int8_t* change) const {
    const std::vector<uint8_t>& grid = *texture_.grid;
    int columns = int(texture_.grid_w), rows = int(texture_.grid_h);
    // The outer samples lie on the shape's edges.
    double down = (y + 0.5 - box_.top) / std::max(box_.bottom - box_.top, 1.0) * (rows - 1);
    down = std::clamp(down, 0.0, double(rows - 1));
    // On the bottom edge row stays at rows - 2 and part becomes 256, so the last samples count in
    // full and nothing behind them is read.
    int row = std::min(int(down), rows - 2);
    int part = int((down - row) * 256);
    auto light = [&](int column) {
        size_t at = size_t(row) * size_t(columns) + size_t(column);
        return grid[at] * (256 - part) + grid[at + size_t(columns)] * part;
    };
    double step = (columns - 1) / std::max(box_.right - box_.left, 1.0);
    int64_t at = int64_t((x + 0.5 - box_.left) * step * 65536), forward = int64_t(step * 65536);
    int64_t last = (int64_t{columns} - 1) << 16;
    for (int i = 0; i < count; ++i, at += forward) {
        // Staying one below the last column keeps column + 1 inside the grid.
        int64_t here = std::clamp<int64_t>(at, 0, last - 1);
        int column = int(here >> 16), right = int(here >> 8 & 255);
        // Each of the two blends brings a factor of 256, which the shift removes. Level 255 then
        // adds 31, level 0 takes away 32.
        int level = (light(column) * (256 - right) + light(column + 1) * right) >> 16;
        change[i] = limited(change[i] + (level - 128) / 4);
    }
}
