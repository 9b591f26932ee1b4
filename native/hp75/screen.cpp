/*
 * Composes the screen as one flat list of cells, row after row, and paints it. The hp75_add
 * functions append rows to a list, show() takes the finished list with its layout and tells which
 * rectangles changed, and paint() draws the cells that touch a given part. A cell's place follows
 * from its index and the layout's columns alone, so each appended row must be exactly that wide.
 * Masks of drawn characters are kept between paints until the layout or the number of cells
 * changes.
 */
#include "hp75/screen.h"

#include <algorithm>

#include "display/pixel_boxes.h"

namespace {

constexpr uint8_t high_bit = 0x80;

hp75_screen_cell terminal_cell(const hp75_terminal& terminal, int column, int row,
                               bool cursor_lit) {
    const auto& now = terminal.now;
    // A terminal smaller than the screen leaves the rest blank; at() is not asked beyond its size.
    if (column >= now.columns || row >= now.rows) return {};
    const uint8_t character = terminal.at(column, row);
    hp75_screen_cell cell{.code = character};
    // Without eight-bit characters, bit 7 means inverse: 193 becomes an inverse 65, "A". 255 is
    // left as it is.
    if (!now.eight_bit && character > 127 && character < 255) {
        cell.code &= 0x7F;
        cell.inverse = true;
    }
    if (character == 127) cell.inverse = true;
    if (cursor_lit && now.cursor_shown && column == now.cursor_column && row == now.cursor_row) {
        if (now.insert_cursor)
            cell.sign = hp75_sign::insert_cursor;
        else
            cell.inverse = !cell.inverse;
    }
    return cell;
}

uint32_t hint_colour(uint32_t paper, uint32_t ink) {
    uint32_t mixed = 0xFF000000;
    // Two parts ink to one part paper for each colour, the added 1 rounding to the nearest: paper
    // 25 and ink 231 give 488 / 3 = 162. The result is opaque whatever the paper is.
    for (int shift = 0; shift < 24; shift += 8)
        mixed |= ((paper >> shift & 0xFF) + 2 * (ink >> shift & 0xFF) + 1) / 3 << shift;
    return mixed;
}

}  // namespace

void hp75_add_terminal(hp75_screen_cells& cells, int columns, int rows,
                       const hp75_terminal* terminal, bool cursor_lit) {
    // Without a terminal the rows are still added, blank, so that what follows keeps its place in
    // the grid.
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column)
            cells.push_back(terminal ? terminal_cell(*terminal, column, row, cursor_lit)
                                     : hp75_screen_cell{});
}

void hp75_add_hint(hp75_screen_cells& cells, int columns, const std::string& text) {
    // Longer text is cut at the edge and shorter text filled with spaces, which keeps the row at
    // full width.
    for (size_t n = 0; n < static_cast<size_t>(columns); ++n)
        cells.push_back({.code = static_cast<uint8_t>(n < text.size() ? text[n] & 0x7F : ' '),
                         .ink = hp75_screen_cell::hint});
}

void hp75_add_line(hp75_screen_cells& cells, int columns, const hp75_screen_line& line,
                   bool cursor_lit) {
    for (int n = 0; n < columns; ++n) {
        const auto at = static_cast<size_t>(n);
        const auto character = static_cast<uint8_t>(at < line.text.size() ? line.text[at] : ' ');
        hp75_screen_cell cell{.code = static_cast<uint8_t>(character & ~high_bit),
                              .sign = hp75_sign::lcd,
                              .ink = hp75_screen_cell::line,
                              .underlined = (character & high_bit) != 0};
        // A cursor of -1 matches no column, so such a line shows none.
        if (n == line.cursor && cursor_lit)
            cell.sign = line.inserts ? hp75_sign::insert_cursor : hp75_sign::replace_cursor;
        cells.push_back(cell);
    }
}

qd_rect hp75_screen::place(int column, int row) const {
    const qd_rect& box = layout_.box;
    // Both edges are multiplied before dividing, so neighbours share an edge and the cells fill
    // the box exactly. In 100 pixels for 32 columns, column 0 runs from 0 to 3 and column 7 from
    // 21 to 25: widths differ by a pixel, but no gap appears.
    const int left = box.w * column / layout_.columns,
              right = box.w * (column + 1) / layout_.columns;
    const int top = box.h * row / layout_.rows, bottom = box.h * (row + 1) / layout_.rows;
    return {box.x + left, box.y + top, right - left, bottom - top};
}

std::vector<qd_rect> hp75_screen::show(const Layout& layout, hp75_screen_cells cells) {
    // The equal number of cells is also what makes the comparison by index below possible.
    const bool all = layout != layout_ || cells.size() != cells_.size();
    if (all) {
        const qd_rect before = layout_.box;
        layout_ = layout;
        cells_ = std::move(cells);
        // The keys of drawn_ do not contain the font, so masks of the old one would be taken for
        // the new.
        drawn_.clear();
        // The old box is included, as the screen may have left a part of it.
        return {before, layout_.box};
    }
    std::vector<qd_rect> changed;
    for (size_t n = 0; n < cells.size(); ++n)
        if (cells[n] != cells_[n])
            changed.push_back(place(static_cast<int>(n) % layout_.columns,
                                    static_cast<int>(n) / layout_.columns));
    cells_ = std::move(cells);
    return changed;
}

hp75_screen::Colours hp75_screen::colours_of(const hp75_screen_cell& cell) const {
    Colours colours{layout_.background, layout_.foreground};
    if (cell.ink == hp75_screen_cell::line)
        colours = {layout_.line_background, layout_.line_foreground};
    else if (cell.ink == hp75_screen_cell::hint)
        colours.ink = hint_colour(colours.paper, colours.ink);
    if (cell.inverse) std::swap(colours.paper, colours.ink);
    return colours;
}

// Only the LCD has a sign for the place of the next character; the others underline what is there.
const std::vector<uint8_t>& hp75_screen::drawn(const hp75_screen_cell& cell, int width,
                                               int height) {
    const hp75_screen_font& font = hp75_screen_fonts()[static_cast<size_t>(layout_.font)];
    hp75_sign sign = cell.sign;
    bool underlined = cell.underlined;
    if (sign == hp75_sign::replace_cursor && font.kind != hp75_screen_font::lcd) {
        sign = hp75_sign::lcd;
        underlined = true;
    }
    // The code has bits 0 to 7, the underline bit 8, the sign bits 9 to 15, the height bits 16 to
    // 31, and the width those above. A height of 65536 or more would run into the width.
    const uint64_t key = static_cast<uint64_t>(width) << 32 | static_cast<uint64_t>(height) << 16 |
                         static_cast<uint64_t>(sign) << 9 | static_cast<uint64_t>(underlined) << 8 |
                         cell.code;
    // The reference stays good when later characters are added, as an unordered_map does not move
    // its elements; clearing the map ends it.
    std::vector<uint8_t>& coverage = drawn_[key];
    if (coverage.empty())
        coverage = hp75_draw_cell(font, sign, cell.code, width, height, underlined);
    return coverage;
}

void hp75_screen::paint(const Canvas& picture, const qd_rect& part) {
    if (cells_.empty() || picture.empty()) return;
    const qd_rect whole{0, 0, picture.width, picture.height};
    // Clipped to the box and to the picture, so the loops below write no pixel outside either.
    const qd_rect wanted = overlap(overlap(part, layout_.box), whole);
    if (wanted.empty()) return;
    for (size_t n = 0; n < cells_.size(); ++n) {
        const qd_rect cell =
            place(static_cast<int>(n) % layout_.columns, static_cast<int>(n) / layout_.columns);
        const qd_rect shown = overlap(cell, wanted);
        if (shown.empty()) continue;
        const std::vector<uint8_t>& coverage = drawn(cells_[n], cell.w, cell.h);
        const auto [paper, ink] = colours_of(cells_[n]);
        for (int y = shown.y; y < shown.bottom(); ++y) {
            // Moved back by the cell's left edge, so that the picture's x serves as index for both
            // rows.
            const uint8_t* from = &coverage[static_cast<size_t>((y - cell.y) * cell.w)] - cell.x;
            uint32_t* to = picture.row(y);
            for (int x = shown.x; x < shown.right(); ++x)
                to[x] = from[x] == 255 ? ink : inked(paper >> 24 ? paper : to[x], ink, from[x]);
        }
    }
}
