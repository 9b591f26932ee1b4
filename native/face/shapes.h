// Rectangles of a face: real design units, and whole pixels of a picture.
#pragma once

#include "paint/outline.h"

// An area in design units.
struct qd_box {
    double x = 0, y = 0, w = 0, h = 0;
    double right() const { return x + w; }
    double bottom() const { return y + h; }
    bool operator==(const qd_box&) const = default;
};

// The same by its edges, for extents that are collected point by point.
struct qd_extent {
    double left = 0, top = 0, right = 0, bottom = 0;
    bool operator==(const qd_extent&) const = default;
};

// An area in pixels.
struct qd_rect {
    int x = 0, y = 0, w = 0, h = 0;
    int right() const { return x + w; }
    int bottom() const { return y + h; }
    bool empty() const { return w <= 0 || h <= 0; }
    bool operator==(const qd_rect&) const = default;
};
