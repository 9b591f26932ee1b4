// How a texture changes the lightness of the pixels of a shape.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "paint/outline.h"
#include "paint/texture.h"
#include "paint/texture_pattern.h"

class TextureShade {
public:
    // `box` is the shape's, over which a light grid is spread.
    TextureShade(const qd_texture& texture, const Outline::Box& box);

    bool active() const { return pattern_ || light_; }
    // What is added to each colour channel of `count` pixels from (x, y) on.
    void row(int x, int y, int count, int8_t* change) const;

private:
    void add_light(int x, int y, int count, int8_t* change) const;

    const qd_texture& texture_;
    Outline::Box box_;
    std::shared_ptr<const TexturePattern> pattern_;
    bool light_ = false;
    int strength_ = 0;  // 256 = the pattern's full range
    int start_x_ = 0, start_y_ = 0;
};
