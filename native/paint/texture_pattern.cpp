#include "paint/texture_pattern.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <mutex>
#include <tuple>

#include "paint/texture.h"

namespace {

// Fine noise can repeat soon without showing it. Hairlines cannot.
constexpr int noise_side = 256, streak_side = 512;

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
            values_[i] = random_value(uint32_t(i) + seed * 0x9e3779b9);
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
std::shared_ptr<TexturePattern> finish(const std::vector<float>& values) {
    double square = 0, mean = 0;
    for (float v : values) mean += v;
    mean /= double(values.size());
    for (float v : values) square += (v - mean) * (v - mean);
    double scale = 127 / std::max(2.6 * std::sqrt(square / double(values.size())), 1e-6);
    auto pattern = std::make_shared<TexturePattern>();
    pattern->side = int(std::lround(std::sqrt(values.size())));
    pattern->noise.resize(values.size());
    for (size_t i = 0; i < values.size(); ++i)
        pattern->noise[i] = int8_t(std::clamp((values[i] - mean) * scale, -127.0, 127.0));
    return pattern;
}

// Flakes in lacquer: a fine sparkle, and faint clouds where they lie more or less flat.
std::shared_ptr<TexturePattern> flakes(int scale) {
    std::vector<float> sum = drops(scale, 1);
    Field(noise_side, 24.0 + 8 * scale, 24.0 + 8 * scale, 3).add_to(sum, 0.35F);
    return finish(sum);
}

// Hairlines, drawn out along x. The rows are half a pixel high, the columns four pixels wide.
std::shared_ptr<TexturePattern> streaks() {
    std::vector<float> sum(size_t(streak_side) * streak_side);
    Field(streak_side, 20, 2, 4).add_to(sum, 1);
    Field(streak_side, 50, 3.1, 5).add_to(sum, 0.7F);
    Field(streak_side, 128, 11, 6).add_to(sum, 0.25F);
    return finish(sum);
}

// The pebbles are heights. What shows is mostly their slope towards a light from above, and that
// little light reaches the ground between them.
std::shared_ptr<TexturePattern> pebbles(int quarter_pixels, int density) {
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

}  // namespace

std::shared_ptr<const TexturePattern> texture_pattern(uint32_t kind, int scale, int density) {
    constexpr size_t most_kept = 24;
    static std::mutex lock;
    static std::map<std::tuple<uint32_t, int, int>, std::shared_ptr<const TexturePattern>> kept;
    std::lock_guard hold(lock);
    std::tuple key{kind, scale, density};
    if (auto known = kept.find(key); known != kept.end()) return known->second;
    if (kept.size() >= most_kept) kept.clear();
    std::shared_ptr<const TexturePattern> made = kind == QD_TEXTURE_SHEEN ? flakes(scale)
                                                 : kind == QD_TEXTURE_BRUSHED
                                                     ? streaks()
                                                     : pebbles(scale, density);
    kept.emplace(key, made);
    return made;
}
