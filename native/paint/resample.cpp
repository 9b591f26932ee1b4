/*
 * Scales a picture with separate weights for columns and rows. The source rows that a target row
 * needs are turned into premultiplied floats and added up by weight into one row as wide as the
 * source; that row is then added up across and turned back to straight colour. Both directions use
 * the same weight builder, so a picture can shrink one way and grow the other. The class at the
 * end holds one result and works it out again when the source pointer, the frame number or a size
 * changes.
 */
#include "paint/resample.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int largest_side = 16384;

// Four channels in one vector register: blue, green, red, alpha.
using Channels = float __attribute__((vector_size(16)));

// The source pixels that make one target pixel along an axis, and their weights.
struct Taps {
    int first = 0;
    std::vector<float> weights;
};

// Smaller: what lies under the target pixel, by area. Larger: a cubic curve through the four
// nearest, which keeps edges crisp.
std::vector<Taps> taps(int source, int target) {
    std::vector<Taps> all(static_cast<size_t>(target));
    double step = static_cast<double>(source) / target;
    for (int i = 0; i < target; ++i) {
        Taps& tap = all[static_cast<size_t>(i)];
        if (source >= target) {
            // Shrinking 3 pixels to 2 gives a step of 1.5: target 0 takes 0.667 of pixel 0 and
            // 0.333 of pixel 1, target 1 takes 0.333 of pixel 1 and 0.667 of pixel 2.
            double from = i * step, to = from + step;
            tap.first = std::min(static_cast<int>(from), source - 1);
            // The small margin stops rounding from adding one more pixel with a weight of almost
            // nothing.
            for (int k = tap.first; k < source && k < to - 1e-9; ++k)
                tap.weights.push_back(static_cast<float>(
                    (std::min<double>(to, k + 1) - std::max<double>(from, k)) / step));
            continue;
        }
        double centre = (i + 0.5) * step - 0.5;
        int base = static_cast<int>(std::floor(centre));
        double t = centre - base;
        double cubic[4] = {((-0.5 * t + 1) * t - 0.5) * t, (1.5 * t - 2.5) * t * t + 1,
                           ((-1.5 * t + 2) * t + 0.5) * t, (0.5 * t - 0.5) * t * t};
        int last = source - 1;
        tap.first = std::clamp(base - 1, 0, last);
        // Near an edge several of the four positions clamp to the same pixel. Doubling 2 pixels to
        // 4 puts target 0 at -0.25, so base is -1: three weights fall on pixel 0 and one on pixel
        // 1, and they still add up to 1.
        tap.weights.assign(static_cast<size_t>(std::clamp(base + 2, 0, last) - tap.first + 1), 0);
        for (int k = 0; k < 4; ++k)  // beyond the edge, the edge goes on
            tap.weights[static_cast<size_t>(std::clamp(base - 1 + k, 0, last) - tap.first)] +=
                static_cast<float>(cubic[k]);
    }
    return all;
}

// Colour is scaled by alpha before averaging, so that a transparent pixel does not bleed its
// hidden colour into its neighbours.
void premultiply(const uint32_t* pixels, int count, Channels* out) {
    for (int i = 0; i < count; ++i) {
        uint32_t p = pixels[i];
        auto alpha = static_cast<float>(p >> 24);
        float part = alpha / 255;
        out[i] =
            Channels{static_cast<float>(p & 255) * part, static_cast<float>(p >> 8 & 255) * part,
                     static_cast<float>(p >> 16 & 255) * part, alpha};
    }
}

// Cubic weights can be negative, so sums may leave 0..255 and are clamped. Alpha that would round
// to 0 gives an all-zero pixel, which also avoids dividing by almost nothing.
uint32_t straight(Channels c) {
    float alpha = c[3];
    if (alpha < 0.5F) return 0;
    float part = alpha >= 254.5F ? 1 : 255 / alpha;
    auto channel = [&](int i) {
        return static_cast<uint32_t>(std::clamp(c[i] * part + 0.5F, 0.0F, 255.0F));
    };
    return static_cast<uint32_t>(std::min(alpha + 0.5F, 255.0F)) << 24 | channel(2) << 16 |
           channel(1) << 8 | channel(0);
}

}  // namespace

Picture resample(const PictureView& source, int width, int height) {
    // This must come before taps(), which divides by the target size and allocates by it.
    for (int side : {source.width, source.height, width, height})
        if (side < 1 || side > largest_side) return {};
    if (source.empty()) return {};
    Picture target(width, height);
    std::vector<Taps> columns = taps(source.width, width), rows = taps(source.height, height);
    size_t most = 0;
    for (const Taps& row : rows) most = std::max(most, row.weights.size());

    // The source rows in use, each converted once.
    size_t stride = static_cast<size_t>(source.width);
    bool enlarged = height > source.height;
    // When shrinking, neighbouring target rows share at most the source row on their border, the
    // last one converted, so one slot is enough. When enlarging, the slots form a ring: with four,
    // row 5 replaces row 1, which is no longer needed because the first row of the taps never goes
    // back.
    size_t kept = enlarged ? most : 1;
    std::vector<Channels> ready(kept * stride), sum(stride);
    std::vector<int> ready_row(kept, -1);
    for (int y = 0; y < height; ++y) {
        const Taps& row = rows[static_cast<size_t>(y)];
        std::fill(sum.begin(), sum.end(), Channels{});
        for (size_t k = 0; k < row.weights.size(); ++k) {
            int from = row.first + static_cast<int>(k);
            size_t slot = static_cast<size_t>(from) % kept;
            Channels* pixels = &ready[slot * stride];
            if (ready_row[slot] != from) premultiply(source.row(from), source.width, pixels);
            ready_row[slot] = from;
            float weight = row.weights[k];
            for (size_t x = 0; x < stride; ++x) sum[x] += pixels[x] * weight;
        }
        uint32_t* out = &target.pixels[static_cast<size_t>(y) * static_cast<size_t>(width)];
        for (const Taps& column : columns) {
            Channels value{};
            const Channels* from = &sum[static_cast<size_t>(column.first)];
            for (float weight : column.weights) value += *from++ * weight;
            *out++ = straight(value);
        }
    }
    return target;
}

const uint32_t* qd_resampler::get(const uint32_t* source, int source_width, int source_height,
                                  uint64_t frame, int width, int height) {
    // Pixels are compared by address, not by content: a caller that redraws into the same buffer
    // must pass another frame number to get a new result.
    bool same = source == source_ && source_width == source_width_ &&
                source_height == source_height_ && frame == frame_ && width == result_.width &&
                height == result_.height;
    if (!same || result_.empty()) {
        result_ = resample({source, source_width, source_height}, width, height);
        source_ = source;
        source_width_ = source_width;
        source_height_ = source_height;
        frame_ = frame;
    }
    return result_.empty() ? nullptr : result_.pixels.data();
}
