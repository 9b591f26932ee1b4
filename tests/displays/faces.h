// Skins whose displays are made of blocks, so that a test can show what it expects.
#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "bridge/qdq.h"
#include "paint/png.h"

constexpr int block = 4;  // pixels

struct Bar {
    char segment;
    int left, top, right, bottom;  // in blocks
};
using Bars = std::vector<Bar>;

// Cells of 6 x 8 blocks; h and i are the point and the tail that makes it a comma.
inline const Bars seven_segments = {{'a', 1, 0, 3, 1}, {'b', 3, 1, 4, 3}, {'c', 3, 4, 4, 6},
                                    {'d', 1, 6, 3, 7}, {'e', 0, 4, 1, 6}, {'f', 0, 1, 1, 3},
                                    {'g', 1, 3, 3, 4}, {'h', 4, 6, 5, 7}, {'i', 4, 7, 5, 8}};
// Cells of 7 x 8 blocks; o to q are the marks.
inline const Bars fourteen_segments = {
    {'a', 1, 0, 4, 1}, {'b', 4, 1, 5, 3}, {'c', 4, 4, 5, 6}, {'d', 1, 6, 4, 7}, {'e', 0, 4, 1, 6},
    {'f', 0, 1, 1, 3}, {'g', 1, 3, 2, 4}, {'h', 2, 3, 4, 4}, {'i', 1, 1, 2, 3}, {'j', 2, 1, 3, 3},
    {'k', 3, 1, 4, 3}, {'l', 1, 4, 2, 6}, {'m', 2, 4, 3, 6}, {'n', 3, 4, 4, 6}, {'o', 5, 6, 6, 7},
    {'p', 5, 7, 6, 8}, {'q', 5, 1, 6, 2}};

constexpr uint32_t glass = 0xFFFFFFFF;

inline std::string at(int x, int y) { return " " + std::to_string(x) + " " + std::to_string(y); }

// A display at (10, 10), one block around its digits, and room for keys below.
inline std::string block_face(int digits, int cell_width, const Bars& bars,
                              const std::string& keys = "key 1 10 150 20 20\n") {
    const int width = (digits * cell_width + 2) * block, height = 12 * block;
    std::string text = "face 1\nsize" + at(width + 20, 200) +
                       "\naspect free\nfont regular \"DejaVuSans.ttf\"\ndisplay 10 10" +
                       at(width, height) + " #ffffff #000000\nrect 10 10" + at(width, height) +
                       " fill #ffffff\ndigits " + std::to_string(digits) +
                       at(10 + block, 10 + block) + at(cell_width * block, 8 * block) + "\n";
    for (const Bar& bar : bars)
        text += std::string("segment ") + bar.segment + at(bar.left * block, bar.top * block) +
                at(bar.right * block, bar.top * block) + at(bar.right * block, bar.bottom * block) +
                at(bar.left * block, bar.bottom * block) + "\n";
    return text + keys;
}

// How dark the part of the calculator's picture is, as the number of black pixels.
inline double ink(const qdq_app* app, int x, int y, int width, int height) {
    double sum = 0;
    for (int row = y; row < y + height; ++row)
        for (int column = x; column < x + width; ++column)
            sum += 255 - (qdq_pixels(app)[row * qdq_width(app) + column] & 0xFF);
    return sum / 255;
}

// One character a block of the calculator's picture. A mostly black one is "#".
inline std::string drawn(const qdq_app* app, int x, int y, int columns, int rows) {
    std::string text = "\n";
    for (int row = 0; row < rows; ++row) {
        std::string line;
        for (int column = 0; column < columns; ++column) {
            const double dark = ink(app, x + column * block, y + row * block, block, block);
            line += dark == 0 ? ' ' : 2 * dark > block * block ? '#' : '+';
        }
        text += line.substr(0, line.find_last_not_of(' ') + 1) + "\n";
    }
    return text;
}
