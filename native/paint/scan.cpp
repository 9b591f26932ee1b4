/*
 * Walks down an outline and yields the coverage of one pixel row at a time. The constructor cuts
 * the edges to the clip and sorts them by where they start; next() then steps the active edges
 * through the sub-rows of a row, pairs their crossings into spans and stores these as differences,
 * which a running sum turns into coverage. Call next() before reading y(), left(), count() or
 * coverage(), and stop when it returns false. The coverage buffer is reused, so a row must be used
 * before the next call.
 */
#include "paint/scan.h"

#include <algorithm>
#include <cmath>

namespace {

// Tied to the shift in next(): 16 sub-rows of 256 make 4096, which is 1 << 12.
constexpr int fine_rows = 16;

// The first sub-row whose centre lies at or below y.
int first_centre(double y, int sub_rows, int low, int high) {
    // Sub-row i has its centre at (i + 0.5) / sub_rows. With 16 sub-rows, y = 1.05 gives
    // ceil(16.3) = 17, centred at 1.094. Clamping before the cast keeps far-off values within the
    // range of int.
    double row = std::ceil(y * sub_rows - 0.5);
    return static_cast<int>(std::clamp(row, static_cast<double>(low), static_cast<double>(high)));
}

}  // namespace

Scan::Scan(const Outline& outline, FillRule rule, const ScanClip& clip, bool smooth)
    : rule_(rule), clip_(clip), smooth_(smooth), sub_rows_(smooth ? fine_rows : 1) {
    Outline::Box box = outline.box();
    clip_.left = int(std::clamp<double>(std::floor(box.left), clip.left, clip.right));
    clip_.right = int(std::clamp<double>(std::ceil(box.right), clip_.left, clip.right));
    if (clip_.left >= clip_.right || clip.top >= clip.bottom) return;
    int low = clip.top * sub_rows_, high = clip.bottom * sub_rows_;
    for (const Outline::Edge& edge : outline.edges()) {
        bool down = edge.y0 < edge.y1;
        double top = down ? edge.y0 : edge.y1, bottom = down ? edge.y1 : edge.y0;
        double from = down ? edge.x0 : edge.x1, to = down ? edge.x1 : edge.x0;
        int first = first_centre(top, sub_rows_, low, high);
        int last = first_centre(bottom, sub_rows_, low, high);
        // Drops edges that cross no sub-row centre within the clip. Level edges are among them, so
        // the division below never has a zero height.
        if (first >= last) continue;
        double slope = (to - from) / (bottom - top);
        // Taken at the centre of the first sub-row kept, so an edge that starts above the clip
        // enters at the right place.
        double x = from + ((first + 0.5) / sub_rows_ - top) * slope;
        slopes_.push_back({x, slope / sub_rows_, first, last, down ? 1 : -1});
    }
    std::sort(slopes_.begin(), slopes_.end(),
              [](const Slope& a, const Slope& b) { return a.first < b.first; });
    size_t width = static_cast<size_t>(clip_.right - clip_.left);
    // Two more than the width, because a span that ends at the right border writes at width and
    // width + 1.
    change_.assign(width + 2, 0);
    coverage_.resize(width);
    y_ =
        slopes_.empty()
            ? clip.bottom
            : static_cast<int>(std::floor(static_cast<double>(slopes_.front().first) / sub_rows_)) -
                  1;
}

bool Scan::next() {
    if (y_ + 1 < alike_until_) {
        ++y_;
        return true;
    }
    for (;;) {
        if (active_.empty() && next_slope_ == slopes_.size()) return false;
        ++y_;
        if (active_.empty()) {
            int row = static_cast<int>(
                std::floor(static_cast<double>(slopes_[next_slope_].first) / sub_rows_));
            // Jumps over the empty rows between separate parts of the outline.
            y_ = std::max(y_, row);
        }
        low_ = clip_.right - clip_.left;
        high_ = 0;
        ended_ = false;
        for (int i = 0; i < sub_rows_; ++i) sub_row(y_ * sub_rows_ + i);
        if (low_ >= high_) continue;

        int shift = smooth_ ? 12 : 8;  // full coverage is 256 in each sub-row
        int width = clip_.right - clip_.left;
        int sum = 0;
        for (int x = low_; x < high_; ++x) {
            sum += change_[static_cast<size_t>(x)];
            coverage_[static_cast<size_t>(x - low_)] =
                static_cast<uint8_t>((sum * 255 + (1 << shift) / 2) >> shift);
        }
        // Clears what this row touched, with the two entries past the end that add_span() may have
        // written; leftovers would leak into the next row's sum.
        std::fill(change_.begin() + low_, change_.begin() + std::min(high_ + 2, width + 2), 0);
        left_ = clip_.left + low_;
        count_ = high_ - low_;
        alike_until_ = rows_alike();
        return true;
    }
}

// Between upright edges, as in the body of a rectangle, every row is like the one before.
int Scan::rows_alike() const {
    if (ended_) return no_row;
    int first = y_ * sub_rows_;
    // With 16 sub-rows, upright edges from 0 to 40 give floor(2.5) = 2: row 1 repeats row 0, and
    // row 2 is scanned again because the edges end inside it.
    int until =
        next_slope_ < slopes_.size() ? slopes_[next_slope_].first : clip_.bottom * sub_rows_;
    for (const Slope& slope : active_) {
        if (slope.step != 0 || slope.first > first) return no_row;
        until = std::min(until, slope.last);
    }
    return static_cast<int>(std::floor(static_cast<double>(until) / sub_rows_));
}

void Scan::sub_row(int index) {
    while (next_slope_ < slopes_.size() && slopes_[next_slope_].first <= index)
        active_.push_back(slopes_[next_slope_++]);
    if (active_.empty()) return;
    bool inside_row = index % sub_rows_ != 0;
    // An edge that ends just at the top of a row leaves the whole row uniform, so only an end
    // further down sets the flag.
    if (std::erase_if(active_, [&](const Slope& s) { return s.last <= index; }) && inside_row)
        ended_ = true;
    // Nearly in order from the sub-row before.
    for (size_t i = 1; i < active_.size(); ++i) {
        Slope slope = active_[i];
        size_t at = i;
        for (; at > 0 && active_[at - 1].x > slope.x; --at) active_[at] = active_[at - 1];
        active_[at] = slope;
    }
    int winding = 0;
    double from = 0;
    for (Slope& slope : active_) {
        // Two overlapping shapes of the same direction count 0, 1, 2, 1, 0: one span by the
        // non-zero rule, two by the even-odd rule.
        bool was_inside = rule_ == FillRule::non_zero ? winding != 0 : (winding & 1) != 0;
        winding += slope.winding;
        bool inside = rule_ == FillRule::non_zero ? winding != 0 : (winding & 1) != 0;
        if (!was_inside && inside) from = slope.x;
        if (was_inside && !inside) add_span(from, slope.x);
        slope.x += slope.step;
    }
}

// A span from 1.25 to 3.5 becomes 320 to 896 in 1/256 pixel. It adds 192 and 64 at pixels 1 and 2
// and takes 128 each at 3 and 4, so the running sum reads 192, 256, 128, 0.
void Scan::add_span(double from, double to) {
    double width = clip_.right - clip_.left;
    from = std::clamp(from - clip_.left, 0.0, width);
    to = std::clamp(to - clip_.left, 0.0, width);
    if (!smooth_) {
        // Moves both ends to whole pixels by their centres: a centre exactly on the left end
        // counts, one exactly on the right end does not.
        from = std::ceil(from - 0.5);
        to = std::ceil(to - 0.5);
    }
    int a = static_cast<int>(from * 256 + 0.5), b = static_cast<int>(to * 256 + 0.5);
    if (a >= b) return;
    size_t first = static_cast<size_t>(a >> 8), last = static_cast<size_t>(b >> 8);
    int32_t into_first = a & 255, into_last = b & 255;
    change_[first] += 256 - into_first;
    change_[first + 1] += into_first;
    change_[last] -= 256 - into_last;
    change_[last + 1] -= into_last;
    low_ = std::min(low_, static_cast<int>(first));
    high_ = std::max(high_, (b + 255) >> 8);
}
