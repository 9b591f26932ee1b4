/*
 * Keeps the printed lines, oldest first, and turns them into pixels, picture files and bare bytes.
 * The pictures go by the rows of the whole roll: one helper maps a row and column to a bit of a
 * line, another maps dots to pixel edges. Whatever changes the lines raises the revision, while
 * only printing raises the count of printed lines.
 */
#include "display/paper.h"

#include <algorithm>
#include <cstring>

#include "base/text.h"
#include "paint/png.h"

namespace {

constexpr int blank_rows = 2, dot_rows = 8;
constexpr uint32_t white = 0xFFFFFFFF;

int roll_rows(const Paper& paper) { return (paper.count() + 1) * paper_line_rows; }

bool has_dot(const Paper& paper, int row, int column) {
    const int line = row / paper_line_rows - 1, dot = row % paper_line_rows - blank_rows;
    return line >= 0 && line < paper.count() && dot >= 0 &&
           paper.lines()[static_cast<size_t>(line)][static_cast<size_t>(column)] >> dot & 1;
}

// The edges between dots, rounded to whole pixels.
int edge(int dot, int width) {
    // Neighbours share an edge, so there are no gaps, but sizes differ: at a width of 252 the
    // first three dots take 2, 1 and 2 pixels.
    return static_cast<int>((int64_t{dot} * width * 2 + paper_columns) / (2 * paper_columns));
}

}  // namespace

bool Paper::print(std::span<const uint8_t> columns) {
    if (columns.size() > paper_columns) return false;
    if (lines_.size() == paper_most_lines) lines_.erase(lines_.begin());
    // The new line starts as zeros, so a narrow one leaves its other columns blank.
    std::copy(columns.begin(), columns.end(), lines_.emplace_back().begin());
    ++revision_;
    ++printed_;
    return true;
}

void Paper::clear() {
    lines_.clear();
    ++revision_;
}

void Paper::replace(std::vector<paper_line> lines) {
    lines_ = std::move(lines);
    if (lines_.size() > paper_most_lines)
        lines_.erase(lines_.begin(), lines_.end() - paper_most_lines);
    ++revision_;
}

int paper_roll_pixels(int lines, int width) {
    // Rounds as edge() does, so the last row ends exactly at this height.
    return static_cast<int>(((int64_t{lines} + 1) * paper_line_rows * width + paper_columns / 2) /
                            paper_columns);
}

int paper_line_pixels(int width) {
    return static_cast<int>((int64_t{paper_line_rows} * width + paper_columns / 2) / paper_columns);
}

void paper_render(const Paper& paper, int top, const Canvas& canvas, uint32_t ink) {
    if (canvas.empty()) return;
    std::fill_n(canvas.pixels, size_t(canvas.width) * size_t(canvas.height), white);
    // Starts one row early: a row that ends above `top` has from >= to and paints nothing. A `top`
    // beyond the roll leaves plain white.
    const int64_t first = int64_t{std::max(top, 0)} * paper_columns / canvas.width - 1;
    for (int row = static_cast<int>(std::clamp<int64_t>(first, 0, roll_rows(paper)));
         row < roll_rows(paper); ++row) {
        const int from = std::max(edge(row, canvas.width) - top, 0);
        if (from >= canvas.height) return;
        const int to = std::min(edge(row + 1, canvas.width) - top, canvas.height);
        for (int column = 0; from < to && column < paper_columns; ++column) {
            if (!has_dot(paper, row, column)) continue;
            const int left = edge(column, canvas.width), right = edge(column + 1, canvas.width);
            for (int y = from; y < to; ++y)
                std::fill(canvas.row(y) + left, canvas.row(y) + right, ink);
        }
    }
}

std::string paper_png(const Paper& paper, uint32_t ink) {
    if (!paper.count()) return {};
    // Twice the size of the dots, for programs that smooth what they enlarge.
    constexpr int scale = 2;
    const int width = scale * paper_columns;
    Picture picture(width, paper_roll_pixels(paper.count(), width));
    paper_render(paper, 0, picture, ink);
    return png_encode(picture);
}

std::string paper_pbm(const Paper& paper) {
    if (!paper.count()) return {};
    std::string text = format_text("P1\n%d %d\n", paper_columns, roll_rows(paper));
    for (int row = 0; row < roll_rows(paper); ++row) {
        for (int column = 0; column < paper_columns; ++column)
            text += has_dot(paper, row, column) ? "1 " : "0 ";
        text += '\n';
    }
    return text;
}

std::string paper_bytes(const Paper& paper) {
    std::string bytes;
    for (const paper_line& line : paper.lines()) bytes.append(line.begin(), line.end());
    return bytes;
}

bool paper_from_bytes(Paper& paper, std::string_view bytes) {
    // Empty input passes and empties the paper; a refusal leaves it untouched.
    if (bytes.size() % paper_columns || bytes.size() / paper_columns > paper_most_lines)
        return false;
    std::vector<paper_line> lines(bytes.size() / paper_columns);
    for (size_t n = 0; n < lines.size(); ++n)
        std::memcpy(lines[n].data(), bytes.data() + n * paper_columns, paper_columns);
    paper.replace(std::move(lines));
    return true;
}
