// The printer's paper: a roll of dot lines. One blank line lies above the first, and a line is two
// blank rows and eight rows of dots high.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "paint/picture.h"

constexpr int paper_columns = 168;
constexpr int paper_line_rows = 10;
constexpr int paper_most_lines = 1024;

// One byte a dot column from left to right, bit 0 the top dot.
using paper_line = std::array<uint8_t, paper_columns>;

class Paper {
public:
    // The oldest line of a full roll falls off. False for a line wider than the paper.
    bool print(std::span<const uint8_t> columns);
    void clear();
    void replace(std::vector<paper_line> lines);  // the newest of them

    const std::vector<paper_line>& lines() const { return lines_; }
    int count() const { return static_cast<int>(lines_.size()); }
    unsigned revision() const { return revision_; }  // changes whenever the paper does
    uint64_t printed() const { return printed_; }    // lines ever, those gone since too

private:
    std::vector<paper_line> lines_;
    unsigned revision_ = 0;
    uint64_t printed_ = 0;
};

// Pixels of a roll, and of one line, on paper that is `width` pixels wide.
int paper_roll_pixels(int lines, int width);
int paper_line_pixels(int width);

constexpr uint32_t paper_black = 0xFF000000, paper_blue = 0xFF0020A0;

// A part of the roll from `top` on, in dots on white.
void paper_render(const Paper& paper, int top, const Canvas& canvas, uint32_t ink);

// The whole roll. Empty for empty paper, and for one too long for a picture.
std::string paper_png(const Paper& paper, uint32_t ink);
std::string paper_pbm(const Paper& paper);

// The bare lines, 168 bytes each.
std::string paper_bytes(const Paper& paper);
bool paper_from_bytes(Paper& paper, std::string_view bytes);  // false when they are no whole lines
