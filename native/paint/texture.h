// What a filled shape looks like close up: painted metal, brushed metal, moulded plastic.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

enum qd_texture_kind : uint32_t {
    QD_TEXTURE_NONE = 0,
    QD_TEXTURE_SHEEN = 1,    // metallic lacquer: fine flakes under a soft light
    QD_TEXTURE_BRUSHED = 2,  // streaks along the brush's direction
    QD_TEXTURE_GRAIN = 3,    // the pebbled skin of moulded plastic, lit from above
};

struct qd_texture {
    uint32_t kind = QD_TEXTURE_NONE;
    uint32_t strength = 0;  // 0..32, about the largest change of a colour channel
    uint32_t scale = 1;     // 1..32, size of the structure; grain counts quarter pixels
    uint32_t density = 0;   // grain: 0..12, how crowded the pebbles are
    bool phase_item = false;
    bool signed_sheen = false;    // flakes darken as well as lighten
    uint32_t fade_height = 0;     // for the layout: small pictures get a weaker texture
    uint32_t signed_density = 0;  // signed sheen: flakes on this many of 256 points
    uint32_t grid_w = 0;          // light grid: lightness spread over the shape, 128 = neutral
    uint32_t grid_h = 0;
    std::shared_ptr<const std::vector<uint8_t>> grid;
    // 0xFFFFFFFF asks the layout for an adaptive grain. The layout then puts the height of the
    // whole face in pixels here, and the grain keeps its size relative to the face.
    uint32_t adaptive = 0;
    int32_t brush_sin = 0;  // direction of the streaks on the screen, 4096 = 1
    int32_t brush_cos = 4096;
    uint32_t seed = 0;
    int32_t x = 0;  // where the texture starts, in pixels of the drawing
    int32_t y = 0;
};
