// Sizes and places in pixels.
#pragma once

struct qdq_size {
    int width = 0, height = 0;
    bool operator==(const qdq_size&) const = default;
};
struct qdq_rect {
    int x = 0, y = 0, width = 0, height = 0;
    bool operator==(const qdq_rect&) const = default;
};
