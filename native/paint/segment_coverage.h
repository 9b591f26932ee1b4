// How much of each pixel of a display cell each of its segments covers.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "paint/picture.h"

struct qd_segment_coverage {
    struct Segment {
        uint32_t bit = 0;
        PixelBox box;                // the part of the cell that it touches
        std::vector<uint8_t> alpha;  // box.width x box.height
    };
    int width = 0;
    int height = 0;
    std::vector<Segment> segments;
};

// From one plane a segment, stacked in one picture, with the coverage in the top byte of each
// word: plane i belongs to bits[i] and is scaled to the cell. None when the planes do not hold
// that many segments.
std::optional<qd_segment_coverage> qd_segment_coverage_create_alpha(const PictureView& planes,
                                                                    int width, int height,
                                                                    std::span<const uint32_t> bits);

// From a chart in which every segment has a colour of its own (compared without alpha; fully
// transparent pixels belong to none): the part `region` of the chart is scaled to the cell.
std::optional<qd_segment_coverage> qd_segment_coverage_create(const PictureView& chart,
                                                              const PixelBox& region, int width,
                                                              int height,
                                                              std::span<const uint32_t> colours,
                                                              std::span<const uint32_t> bits);

// One byte a pixel of the cell: the coverage of all given segments together, at most 255.
void qd_segment_coverage_mask(const qd_segment_coverage& coverage, uint32_t bits,
                              std::vector<uint8_t>& mask);
