// The HP-75's screen as a picture.
#include "hp75/screen.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "hp75/characters.h"

namespace {

// Paints characters into a picture in memory and counts or compares its pixels, which covers
// fonts, inverse video, cursors and underlines. The cells are filled from the top, with terminal,
// hint and line in that order. show() takes them with a layout and returns the rectangles that
// changed, and paint() then draws a given rectangle into the picture. A cell of the layout has 8
// by 16 pixels, so 128 is a full block.
constexpr uint32_t paper = 0xFF000000, ink = 0xFFFFFFFF;

hp75_screen::Layout layout(int columns, int rows, int font) {
    return {{0, 0, columns * 8, rows * 16}, columns, rows, font, paper, ink, paper, ink};
}

// The LCD's font is the last one in the list, and the test by name below holds it there.
int lcd() { return static_cast<int>(hp75_screen_fonts().size()) - 1; }

// How many pixels of a cell have ink.
int inked_pixels(const Picture& picture, int column, int row) {
    // Whatever differs from the paper counts, so the smoothed edge of a character does too.
    int count = 0;
    for (int y = 16 * row; y < 16 * row + 16; ++y)
        for (int x = 8 * column; x < 8 * column + 8; ++x)
            count += picture.pixels[static_cast<size_t>(y * picture.width + x)] != paper;
    return count;
}

TEST(Hp75Screen, HasItsFontsByName) {
    EXPECT_EQ(hp75_find_screen_font("HP-75 LCD"), lcd());
    EXPECT_EQ(hp75_find_screen_font("hp-75 lcd"), -1);
    for (const auto& font : hp75_screen_fonts())
        EXPECT_EQ(hp75_find_screen_font(font.name), &font - hp75_screen_fonts().data());
}

// A character that nobody can read is worse than one in another font.
TEST(Hp75Screen, DrawsEveryCharacterInEveryFont) {
    for (const auto& font : hp75_screen_fonts())
        for (int code = 0; code < 256; ++code) {
            const auto drawn = [&](hp75_sign sign) {
                const auto cell = hp75_draw_cell(font, sign, static_cast<uint8_t>(code), 9, 17);
                // Dots go up to 255; the limit of 100 keeps a faint trace of smoothing from
                // passing for a character.
                return std::ranges::any_of(cell, [](uint8_t dot) { return dot > 100; });
            };
            const bool blank =
                code == ' ' || (code >= 127 && code < 160) || code == 160 || code == 255;
            EXPECT_EQ(drawn(hp75_sign::screen), !blank) << font.name << " " << code;
            if (code < 126) {
                EXPECT_EQ(drawn(hp75_sign::lcd), code != ' ') << font.name << " " << code;
            }
        }
}

// The LCD underlines with its last row of dots, which are as wide as a character.
TEST(Hp75Screen, UnderlinesWithTheDotsOfTheLcd) {
    const auto cell = hp75_draw_cell(hp75_screen_fonts().back(), hp75_sign::lcd, ' ', 16, 27, true);
    for (size_t n = 0; n < cell.size(); ++n) {
        // Rows 24 to 26 and columns 2 to 11, ten pixels for the width of a character. The sign is
        // a blank, so there must be no ink elsewhere.
        const bool dot = n / 16 >= 24 && n % 16 >= 2 && n % 16 < 12;
        EXPECT_EQ(cell[n], dot ? 255 : 0) << n;
    }
}

TEST(Hp75Screen, ShowsTerminalHintsAndLine) {
    hp75_terminal terminal(4, 3);
    terminal.put('A');
    // C1 is the A, 41, with its top bit set, which the terminal shows inverse. In the line below,
    // E2 is a b marked the same way, and there it means underlined.
    terminal.put(0xC1);
    hp75_screen_cells cells;
    hp75_add_terminal(cells, 5, 3, &terminal, true);
    hp75_add_hint(cells, 5, "F1");
    hp75_add_line(cells, 5, {"a\xE2", 2, false}, true);
    hp75_screen screen;
    // Rows 0 to 2 are the terminal's, row 3 is the hint and row 4 the line.
    screen.show(layout(5, 5, lcd()), cells);
    Picture picture(40, 80);
    screen.paint(picture, {0, 0, 40, 80});
    EXPECT_GT(inked_pixels(picture, 0, 0), 20);
    EXPECT_LT(inked_pixels(picture, 0, 0), 64);
    EXPECT_GT(inked_pixels(picture, 1, 0), 64) << "the same character, inverse";
    EXPECT_EQ(inked_pixels(picture, 2, 0), 128) << "the cursor";
    EXPECT_EQ(inked_pixels(picture, 4, 0), 0) << "the terminal is narrower";
    EXPECT_GT(inked_pixels(picture, 0, 3), 0);
    EXPECT_GT(inked_pixels(picture, 1, 4), inked_pixels(picture, 0, 4)) << "underlined";
    EXPECT_GT(inked_pixels(picture, 2, 4), 50) << "the line's cursor";

    // B takes the place of the cursor in column 2 and the cursor moves to column 3, so just the
    // cells at x 16 and 24 may be reported.
    terminal.put('B');
    cells.clear();
    hp75_add_terminal(cells, 5, 3, &terminal, true);
    hp75_add_hint(cells, 5, "F1");
    hp75_add_line(cells, 5, {"a\xE2", 2, false}, true);
    const auto changed = screen.show(layout(5, 5, lcd()), cells);
    EXPECT_EQ(changed, (std::vector<qd_rect>{{16, 0, 8, 16}, {24, 0, 8, 16}}));
    // Only the first rectangle is painted, over the old picture. Fewer than 100 pixels show that
    // the cursor's full block has gone from it.
    screen.paint(picture, changed[0]);
    EXPECT_LT(inked_pixels(picture, 2, 0), 100);
}

}  // namespace
