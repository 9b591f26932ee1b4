// The colour of each segment, a to q, in charts of a digit cell.
#pragma once

#include <array>
#include <cstdint>

constexpr std::array<uint32_t, 17> qd_segment_colours = {
    0xFF0000, 0x00FF00, 0x0000FF, 0xFFFF00, 0xFF00FF, 0x00FFFF, 0xFF8000, 0xFF0080, 0x800000,
    0x008000, 0x000080, 0x808000, 0x800080, 0x008080, 0x8080FF, 0xFF8080, 0x80FF80};
