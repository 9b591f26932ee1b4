// The colour of a shape from pixel to pixel: plain, gradient and texture.
#pragma once

#include <cstdint>
#include <vector>

#include "paint/pixel_math.h"
#include "paint/raster.h"
#include "paint/texture_shade.h"

class Ink {
public:
    // A shape's fill; `box` is the shape's.
    Ink(const qd_raster_item& item, const Outline::Box& box);
    explicit Ink(uint32_t colour);

    bool plain() const { return !gradient_ && !shade_.active(); }
    bool opaque() const { return from_ >> 24 == 255 && to_ >> 24 == 255; }
    uint32_t colour() const { return premultiplied(from_); }

    // Premultiplied colours of `count` pixels from (x, y) on.
    void row(int x, int y, int count, uint32_t* out);

private:
    uint32_t mix(double at, double length, int x, int y) const;

    uint32_t from_, to_;
    bool gradient_ = false, horizontal_ = false;
    Outline::Box box_;
    TextureShade shade_;
    std::vector<int8_t> change_;
};
