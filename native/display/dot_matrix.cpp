/*
 * Turns up to twelve characters a line into a bitmap of 84 columns and paints its set dots as
 * small rectangles. show composes new columns, compares them with the stored ones and reports the
 * area to paint again; paint then works from the stored columns alone. It draws set dots and
 * clears nothing, so the bare face has to be back in place before it runs. A new view takes effect
 * at the next show.
 */
#include "display/dot_matrix.h"

#include <algorithm>

#include "base/hp41_characters.h"
#include "display/pixel_boxes.h"
#include "engine/printer_font.h"

namespace {

constexpr int cell_columns = 7;  // five for the character, two for a point or comma
constexpr int small_rows = 8;

// Searches from the last code down, so the highest code wins where several share a character. An
// unknown character becomes a blank, except "~", which takes glyph 0x1F.
const printer_glyph& glyph_of(const std::string& character) {
    for (size_t code = helios_chargen.size(); code-- > 0;)
        if (HP82143A_TO_UTF8[code] == character) return helios_chargen[code];
    return helios_chargen[character == "~" ? 0x1F : ' '];
}

// A mark in the two columns beside its character. Large ones stand below the line, where they touch
// no neighbour.
struct mark_dots {
    char mark;
    std::array<uint32_t, 2> large, small;
};
// Bit n is row n: the large comma's 0x1C000 sets rows 14 to 16, and row 16 is the extra one below
// the box.
constexpr mark_dots marks[] = {
    {'.', {0xC000, 0xC000}, {0x40, 0}},
    {',', {0x1C000, 0xC000}, {0xC0, 0}},
    {':', {0x3018, 0x3018}, {0x44, 0}},
};

// Row r becomes rows 2r and 2r + 1: 0x41, rows 0 and 6, gives 0x3003, rows 0, 1, 12 and 13.
uint32_t twice_as_tall(uint32_t dots) {
    uint32_t tall = 0;
    for (int row = 0; row < small_rows; ++row)
        if (dots >> row & 1) tall |= 3u << 2 * row;
    return tall;
}

using dot_columns = std::array<uint32_t, DmDisplay::columns>;

void write(dot_columns& dots, const std::vector<display_place>& places, int top, bool large) {
    // 84 / 7 = 12 places fit and later ones are dropped; ten places start at column 14.
    const int count = std::min(static_cast<int>(places.size()), DmDisplay::columns / cell_columns);
    int column = DmDisplay::columns - count * cell_columns;  // ends at the right
    for (int n = 0; n < count; ++n, column += cell_columns) {
        const display_place& place = places[static_cast<size_t>(n)];
        const printer_glyph& glyph = glyph_of(place.character);
        for (size_t c = 0; c < glyph.size(); ++c)
            dots[static_cast<size_t>(column) + c] |=
                (large ? twice_as_tall(glyph[c]) : uint32_t{glyph[c]}) << top;
        for (const mark_dots& one : marks)
            for (size_t c = 0; c < 2 && one.mark == place.mark; ++c)
                dots[static_cast<size_t>(column) + glyph.size() + c] |=
                    (large ? one.large : one.small)[c] << top;
    }
}

}  // namespace

void DmDisplay::set_views(int views) { views_ = std::clamp(views, 0, dm_view_count - 1); }

qd_rect DmDisplay::inked_area() const {
    // One more row of dots, rounded up: a box 100 high gives 107.
    return {box_.x, box_.y, box_.w, box_.h + (box_.h + rows - 1) / rows};
}

qd_rect DmDisplay::show(const std::vector<display_place>& places,
                        const std::vector<display_place>& above) {
    dot_columns now{};
    if (views_ == dm_two_lines) {
        write(now, above, 0, false);
        write(now, places, small_rows, false);
    } else {
        write(now, places, 0, true);
    }
    if (now == dots_) return {};
    dots_ = now;
    return inked_area();
}

void DmDisplay::paint(const Canvas& picture, const qd_rect& part) const {
    const qd_rect visible = overlap(part, {0, 0, picture.width, picture.height});
    // Rounds each edge from the whole size, so that errors do not add up: 84 columns on 200 pixels
    // have edges at 0, 2, 5 and so on, and the last at exactly 200.
    const auto edge = [](int dot, int dots, int size) {
        return (2 * dot * size + dots) / (2 * dots);
    };
    const int gap = box_.w >= 4 * columns ? 1 : 0;  // between dots that are large enough
    for (int column = 0; column < columns; ++column)
        for (int row = 0; row <= rows; ++row) {
            if (!(dots_[static_cast<size_t>(column)] >> row & 1)) continue;
            const int x = edge(column, columns, box_.w), y = edge(row, rows, box_.h);
            const qd_rect dot =
                overlap({box_.x + x, box_.y + y, edge(column + 1, columns, box_.w) - x - gap,
                         edge(row + 1, rows, box_.h) - y - gap},
                        visible);
            for (int line = dot.y; line < dot.bottom(); ++line)
                for (int at = dot.x; at < dot.right(); ++at)
                    picture.row(line)[at] = 0xFF000000 | ink_;
        }
}

int qd_dm41_views(const DmDisplay& display) { return display.views(); }
