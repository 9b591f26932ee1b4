// Pictures at another size: averaged when smaller, smooth when larger.
#pragma once

#include <cstdint>

#include "paint/picture.h"

// Straight colour in and out. Empty when a side is outside 1..16384.
Picture resample(const PictureView& source, int width, int height);

// Keeps its last result, and hands it back for the same source, frame number and sizes.
class qd_resampler {
public:
    // Valid until the next call; null when a side is outside 1..16384.
    const uint32_t* get(const uint32_t* source, int source_width, int source_height, uint64_t frame,
                        int width, int height);

private:
    const uint32_t* source_ = nullptr;
    int source_width_ = 0;
    int source_height_ = 0;
    uint64_t frame_ = 0;
    Picture result_;
};
