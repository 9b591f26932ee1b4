/*
 * Works out how strongly each segment of a display cell covers each cell pixel, and joins chosen
 * segments into one mask. Both create functions build the area shares for columns and rows once,
 * then run the same averaging for every segment; they differ in how a source pixel's coverage is
 * read, from the alpha of stacked planes or from a colour match in a chart. Each segment is stored
 * cropped to the box it touches. The mask function later adds the crops back at their places in
 * the cell.
 */
#include "paint/segment_coverage.h"

#include <algorithm>

namespace {

constexpr int largest_side = 4096;

// For each cell pixel along one axis, the source pixels under it with their parts of its side.
struct Share {
    // Starts on a real source pixel, and the parts add up to 1 apart from rounding.
    int first = 0;
    std::vector<float> parts;
};
std::vector<Share> shares(int source, int cell) {
    std::vector<Share> all(static_cast<size_t>(cell));
    // Source 5 to cell 2 gives a step of 2.5: pixel 0 gets parts 0.4, 0.4, 0.2 from source pixel 0
    // on, and pixel 1 gets 0.2, 0.4, 0.4 from source pixel 2 on. When enlarging, a cell pixel that
    // lies inside one source pixel gets a single part of 1.
    double step = static_cast<double>(source) / cell;
    for (int i = 0; i < cell; ++i) {
        double from = i * step, to = from + step;
        Share& share = all[static_cast<size_t>(i)];
        share.first = std::min(static_cast<int>(from), source - 1);
        for (int k = share.first; k < source && k < to; ++k)
            share.parts.push_back(static_cast<float>(
                (std::min<double>(to, k + 1) - std::max<double>(from, k)) / step));
    }
    return all;
}

// `source` gives the coverage of a pixel, 0..1, by x and y.
template <typename Source>
qd_segment_coverage::Segment segment(uint32_t bit, const std::vector<Share>& columns,
                                     const std::vector<Share>& rows, const Source& source) {
    int width = static_cast<int>(columns.size()), height = static_cast<int>(rows.size());
    std::vector<uint8_t> cell(columns.size() * rows.size());
    // The box starts inside out, so the first covered pixel sets all four sides; right is still 0
    // when there was none.
    int left = width, top = height, right = 0, bottom = 0;
    for (int y = 0; y < height; ++y) {
        const Share& row = rows[static_cast<size_t>(y)];
        for (int x = 0; x < width; ++x) {
            const Share& column = columns[static_cast<size_t>(x)];
            float sum = 0;
            for (size_t j = 0; j < row.parts.size(); ++j)
                for (size_t i = 0; i < column.parts.size(); ++i)
                    sum +=
                        row.parts[j] * column.parts[i] *
                        source(column.first + static_cast<int>(i), row.first + static_cast<int>(j));
            // Rounded to the nearest step, so coverage below about 0.002 becomes 0 and does not
            // widen the box.
            auto alpha = static_cast<uint8_t>(std::min(sum * 255 + 0.5F, 255.0F));
            if (!alpha) continue;
            cell[static_cast<size_t>(y) * columns.size() + static_cast<size_t>(x)] = alpha;
            left = std::min(left, x);
            right = std::max(right, x + 1);
            top = std::min(top, y);
            bottom = y + 1;
        }
    }
    qd_segment_coverage::Segment made;
    made.bit = bit;
    // A segment that covers nothing is still returned with its bit and no alpha, so the list keeps
    // one entry for each bit, in order.
    if (right == 0) return made;
    made.box = {left, top, right - left, bottom - top};
    for (int y = top; y < bottom; ++y) {
        auto row = cell.begin() + static_cast<ptrdiff_t>(y) * width;
        made.alpha.insert(made.alpha.end(), row + left, row + right);
    }
    return made;
}

// Besides refusing empty sizes, this bounds the work buffer of a segment to 4096 x 4096 bytes.
bool sound(int width, int height) {
    return width > 0 && height > 0 && width <= largest_side && height <= largest_side;
}

}  // namespace

std::optional<qd_segment_coverage> qd_segment_coverage_create_alpha(
    const PictureView& planes, int width, int height, std::span<const uint32_t> bits) {
    int count = static_cast<int>(bits.size());
    // The count is tested for 0 before it divides. The height must split evenly: 90 rows for 3
    // bits make planes of 30, and plane 1 starts at row 30.
    if (planes.empty() || !sound(width, height) || count == 0 || planes.height % count != 0)
        return std::nullopt;
    int plane_height = planes.height / count;
    auto columns = shares(planes.width, width), rows = shares(plane_height, height);
    qd_segment_coverage coverage{width, height, {}};
    for (int i = 0; i < count; ++i)
        coverage.segments.push_back(
            segment(bits[static_cast<size_t>(i)], columns, rows, [&](int x, int y) {
                return static_cast<float>(planes.row(i * plane_height + y)[x] >> 24) / 255;
            }));
    return coverage;
}

std::optional<qd_segment_coverage> qd_segment_coverage_create(const PictureView& chart,
                                                              const PixelBox& region, int width,
                                                              int height,
                                                              std::span<const uint32_t> colours,
                                                              std::span<const uint32_t> bits) {
    // Only the size of the region is checked here; it may reach past the chart, which the pixel
    // reader below deals with.
    if (chart.empty() || !sound(width, height) || !sound(region.width, region.height) ||
        colours.size() != bits.size())
        return std::nullopt;
    auto columns = shares(region.width, width), rows = shares(region.height, height);
    qd_segment_coverage coverage{width, height, {}};
    for (size_t i = 0; i < bits.size(); ++i)
        coverage.segments.push_back(segment(bits[i], columns, rows, [&](int x, int y) {
            x += region.x;
            y += region.y;
            // Pixels outside the chart count as uncovered, so a region over its border still
            // works.
            if (x < 0 || y < 0 || x >= chart.width || y >= chart.height) return 0.0F;
            uint32_t pixel = chart.row(y)[x];
            // A match is all or nothing, and a half-transparent pixel of the right colour counts
            // in full. Soft edges come from the area averaging alone.
            return pixel >> 24 != 0 && ((pixel ^ colours[i]) & 0xffffff) == 0 ? 1.0F : 0.0F;
        }));
    return coverage;
}

void qd_segment_coverage_mask(const qd_segment_coverage& coverage, uint32_t bits,
                              std::vector<uint8_t>& mask) {
    // Sets the size and clears whatever the caller's buffer held, so one buffer can serve many
    // calls.
    mask.assign(static_cast<size_t>(coverage.width) * static_cast<size_t>(coverage.height), 0);
    for (const qd_segment_coverage::Segment& segment : coverage.segments) {
        if (!(segment.bit & bits)) continue;
        const uint8_t* from = segment.alpha.data();
        for (int y = 0; y < segment.box.height; ++y) {
            // The crop is packed without gaps, so its pointer just runs on, while the target
            // pointer is set anew for each row of the cell.
            uint8_t* to =
                &mask[static_cast<size_t>((segment.box.y + y) * coverage.width + segment.box.x)];
            // Adding instead of taking the larger value closes seams: two segments that share a
            // pixel with 128 and 127 fill it to 255. A sum such as 200 + 100 stops at 255.
            for (int x = 0; x < segment.box.width; ++x, ++from, ++to)
                *to = static_cast<uint8_t>(std::min(*to + *from, 255));
        }
    }
}
