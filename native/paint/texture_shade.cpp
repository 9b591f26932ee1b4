#include "paint/texture_shade.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <mutex>
#include <tuple>

namespace {

using Pattern = TextureShade::Pattern;
// Fine noise can repeat soon without showing it. Hairlines cannot.
constexpr int noise_side = 256, streak_side = 512;

uint32_t scramble(uint32_t value) {
    value = (value ^ value >> 16) * 0x7feb352d;
    value = (value ^ value >> 15) * 0x846ca68b;
    return value ^ value >> 16;
}

float random_value(uint32_t number) {  // -1..1
    return float(scramble(number) >> 8) / float(1 << 23) - 1;
}

// Smooth noise -1..1 with cells of the given size in pixels, without a seam at the pattern's edge.
class Field {
public:
    Field(int side, double cell_x, double cell_y, uint32_t seed)
        : side_(side),
          columns_(cells(cell_x)),
          rows_(cells(cell_y)),
          values_(size_t(columns_) * size_t(rows_)) {
        for (size_t i = 0; i < values_.size(); ++i)
            values_[i] =
                static_cast<float>(scramble(static_cast<uint32_t>(i) + seed * 0x9e3779b9) >> 8) /
                    float(1 << 23) -
                1;
    }
    void add_to(std::vector<float>& sum, float weight) const {
        int side = side_;
        std::vector<std::pair<int, float>> across(static_cast<size_t>(side));
        for (int x = 0; x < side; ++x) across[size_t(x)] = place(x, columns_);
        for (int y = 0; y < side; ++y) {
            auto [row, down] = place(y, rows_);
            const float* above = &values_[size_t(row) * size_t(columns_)];
            const float* below = &values_[size_t((row + 1) % rows_) * size_t(columns_)];
            float* out = &sum[size_t(y) * size_t(side)];
            for (int x = 0; x < side; ++x) {
                auto [column, right] = across[size_t(x)];
                int next = column + 1 == columns_ ? 0 : column + 1;
                float a = above[column] + (above[next] - above[column]) * right;
                float b = below[column] + (below[next] - below[column]) * right;
                out[x] += (a + (b - a) * down) * weight;
            }
        }
    }

private:
    int cells(double size) const { return std::clamp(int(std::lround(side_ / size)), 1, side_); }
    std::pair<int, float> place(int pixel, int count) const {
        float at =
            static_cast<float>(pixel) * static_cast<float>(count) / static_cast<float>(side_);
        int cell = static_cast<int>(at);
        float part = at - static_cast<float>(cell);
        return {cell, part * part * (3 - 2 * part)};
    }
    int side_, columns_, rows_;
    std::vector<float> values_;
};

// Noise without the grid that cells leave: random points, each spread like a drop of the given
// size in pixels.
std::vector<float> drops(double size, uint32_t seed) {
    constexpr int side = noise_side;
    std::vector<float> points(size_t(side) * side), rows(points.size()), spread(points.size());
    for (size_t i = 0; i < points.size(); ++i)
        points[i] = random_value(uint32_t(i) + seed * 0x9e3779b9);
    double sigma = size * 0.45;
    int reach = std::min(int(std::ceil(sigma * 2.5)), side / 4);
    std::vector<float> weights;
    double power = 0;
    for (int i = -reach; i <= reach; ++i)
        weights.push_back(float(std::exp(-i * i / (2 * sigma * sigma))));
    for (float w : weights) power += w * w;
    for (float& w : weights) w /= float(std::sqrt(power));  // as lively at every size
    std::vector<float> around(size_t(side + 2 * reach));
    for (int y = 0; y < side; ++y) {
        const float* from = &points[size_t(y) * side];
        float* to = &rows[size_t(y) * side];
        for (int x = 0; x < side + 2 * reach; ++x)
            around[size_t(x)] = from[(x - reach) & (side - 1)];
        for (size_t k = 0; k < weights.size(); ++k)
            for (int x = 0; x < side; ++x) to[x] += around[size_t(x) + k] * weights[k];
    }
    for (int y = 0; y < side; ++y) {
        float* to = &spread[size_t(y) * side];
        for (int k = -reach; k <= reach; ++k) {
            const float* from = &rows[size_t((y + k) & (side - 1)) * side];
            float weight = weights[size_t(k + reach)];
            for (int x = 0; x < side; ++x) to[x] += from[x] * weight;
        }
    }
    return spread;
}

// To the range of a byte, with the rare peaks cut off so that the middle keeps its contrast.
std::shared_ptr<Pattern> finish(const std::vector<float>& values) {
    double square = 0, mean = 0;
    for (float v : values) mean += v;
    mean /= double(values.size());
    for (float v : values) square += (v - mean) * (v - mean);
    double scale = 127 / std::max(2.6 * std::sqrt(square / double(values.size())), 1e-6);
    auto pattern = std::make_shared<Pattern>();
    pattern->side = int(std::lround(std::sqrt(values.size())));
    pattern->noise.resize(values.size());
    for (size_t i = 0; i < values.size(); ++i)
        pattern->noise[i] = int8_t(std::clamp((values[i] - mean) * scale, -127.0, 127.0));
    return pattern;
}

// Flakes in lacquer: a fine sparkle, and faint clouds where they lie more or less flat.
std::shared_ptr<Pattern> flakes(int scale) {
    std::vector<float> sum = drops(scale, 1);
    Field(noise_side, 24.0 + 8 * scale, 24.0 + 8 * scale, 3).add_to(sum, 0.35F);
    return finish(sum);
}

// Hairlines, drawn out along x. The rows are half a pixel high, the columns four pixels wide.
std::shared_ptr<Pattern> streaks() {
    std::vector<float> sum(size_t(streak_side) * streak_side);
    Field(streak_side, 20, 2, 4).add_to(sum, 1);
    Field(streak_side, 50, 3.1, 5).add_to(sum, 0.7F);
    Field(streak_side, 128, 11, 6).add_to(sum, 0.25F);
    return finish(sum);
}

// The pebbles are heights. What shows is mostly their slope towards a light from above, and that
// little light reaches the ground between them.
std::shared_ptr<Pattern> pebbles(int quarter_pixels, int density) {
    constexpr int side = noise_side;
    double size = std::max(quarter_pixels / 4.0, 1.0);
    std::vector<float> height = drops(size * 1.5, 7), lit(height.size());
    if (density > 0) {
        std::vector<float> between = drops(size * 0.75, 8);
        for (size_t i = 0; i < height.size(); ++i) height[i] += between[i] * float(density) / 12;
    }
    int step = std::max(1, int(std::lround(size / 2)));
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x) {
            size_t here = size_t(y) * side + size_t(x);
            float below = height[size_t((y + step) & (side - 1)) * side + size_t(x)];
            lit[here] = height[here] * 1.5F - below;
        }
    return finish(lit);
}

std::shared_ptr<const Pattern> pattern_for(uint32_t kind, int scale, int density) {
    constexpr size_t most_kept = 24;
    static std::mutex lock;
    static std::map<std::tuple<uint32_t, int, int>, std::shared_ptr<const Pattern>> kept;
    std::lock_guard hold(lock);
    std::tuple key{kind, scale, density};
    if (auto known = kept.find(key); known != kept.end()) return known->second;
    if (kept.size() >= most_kept) kept.clear();
    std::shared_ptr<const Pattern> made = kind == QD_TEXTURE_SHEEN     ? flakes(scale)
                                          : kind == QD_TEXTURE_BRUSHED ? streaks()
                                                                       : pebbles(scale, density);
    kept.emplace(key, made);
    return made;
}

int8_t limited(int change) { return static_cast<int8_t>(std::clamp(change, -127, 127)); }

}  // namespace

TextureShade::TextureShade(const qd_texture& texture, const Outline::Box& box)
    : texture_(texture), box_(box) {
    int scale = std::clamp(int(texture.scale), 1, 32);
    int density = 0;
    strength_ = std::min(int(texture.strength), 32) * 2;
    if (texture.kind == QD_TEXTURE_GRAIN) {
        density = std::min(int(texture.density), 12);
        if (texture.adaptive != 0 && texture.adaptive != ~0U) {
            // Designed for a face 800 pixels high. Pebbles below a pixel blur into a plain colour.
            constexpr double designed = 800;
            double size = scale * std::min(texture.adaptive, 16384U) / designed;
            strength_ = int(strength_ * std::min(size / 4, 1.0));
            scale = std::clamp(int(std::lround(size)), 4, 64);
        }
    }
    if (texture.kind >= QD_TEXTURE_SHEEN && texture.kind <= QD_TEXTURE_GRAIN && strength_ > 0)
        pattern_ =
            pattern_for(texture.kind, texture.kind == QD_TEXTURE_BRUSHED ? 1 : scale, density);
    uint32_t start = scramble(texture.seed);
    start_x_ = int(start & 0xffff);
    start_y_ = int(start >> 16);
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
        const int8_t* noise = &pattern_->noise[size_t(py & (side - 1)) * size_t(side)];
        for (int i = 0; i < count; ++i)
            change[i] = static_cast<int8_t>(noise[(px + i) & (side - 1)] * strength_ / 256);
        if (texture_.kind == QD_TEXTURE_SHEEN) {
            // Plain sheen only lightens. Signed sheen has flakes on some points, dark and light.
            int density = int(std::min(texture_.signed_density, 256U));
            for (int i = 0; i < count; ++i) {
                if (!texture_.signed_sheen) {
                    change[i] = static_cast<int8_t>((change[i] + strength_ / 2) / 2);
                } else if (density < 256) {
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
        int64_t here = std::clamp<int64_t>(at, 0, last - 1);
        int column = int(here >> 16), right = int(here >> 8 & 255);
        int level = (light(column) * (256 - right) + light(column + 1) * right) >> 16;
        change[i] = limited(change[i] + (level - 128) / 4);
    }
}
