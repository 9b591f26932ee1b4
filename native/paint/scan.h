// The scan converter: turns an outline into the coverage of pixels, one row at a time.
#pragma once

#include <cstddef>
#include <cstdint>
#include <limits>
#include <vector>

#include "paint/outline.h"
#include "paint/picture.h"

struct ScanClip {
    int left, top, right, bottom;
};

inline ScanClip clip_of(const Canvas& canvas) {
    return {canvas.origin_x, canvas.origin_y, canvas.origin_x + canvas.width,
            canvas.origin_y + canvas.height};
}

class Scan {
public:
    // `smooth` off: a pixel counts fully when its centre is inside, and not at all otherwise.
    Scan(const Outline& outline, FillRule rule, const ScanClip& clip, bool smooth = true);

    // The next row that the outline reaches: coverage 0..255 of the pixels from left() on.
    bool next();
    int y() const { return y_; }
    int left() const { return left_; }
    int count() const { return count_; }
    const uint8_t* coverage() const { return coverage_.data(); }

private:
    struct Slope {
        double x, step;   // where it crosses the current sub-row, and the way to the next
        int first, last;  // sub-rows, the last excluded
        int winding;
    };
    void sub_row(int index);
    void add_span(double from, double to);
    int rows_alike() const;

    FillRule rule_;
    ScanClip clip_;
    bool smooth_;
    int sub_rows_;
    std::vector<Slope> slopes_;  // by first sub-row
    size_t next_slope_ = 0;
    std::vector<Slope> active_;
    std::vector<int32_t> change_;  // of the coverage from pixel to pixel, full = 256 a sub-row
    std::vector<uint8_t> coverage_;
    int low_ = 0, high_ = 0;  // the part of change_ in use
    bool ended_ = false;      // a slope did, within the row
    static constexpr int no_row = std::numeric_limits<int>::min();
    int alike_until_ = no_row;  // rows before this one have the coverage of the last
    int y_ = 0, left_ = 0, count_ = 0;
};
