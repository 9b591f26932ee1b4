/*
 * Follows printed paper from columns of dots to its other forms. A line is up to 168 bytes, one a
 * column, with bit 0 as the top dot. The tests check the limits of the roll and its saved form,
 * its picture as a bitmap file and in a window, and the text that PrinterCharacters recognises in
 * the dots. The last one moves the paper out of a face step by step. printed() makes lines from
 * the printer's own character table, so that the text tests know what must come out.
 */
#include "display/paper.h"

#include "display/face_paper.h"
#include "display/paper_text.h"
#include "engine/printer_font.h"
#include "machine.h"

namespace {

// As the printers do it: each character in 7 columns, the first of them blank.
std::vector<uint8_t> printed(const std::string& text, size_t from = 0) {
    // A number of blank columns to start with shifts the text off the grid of seven, or to the
    // right edge.
    std::vector<uint8_t> columns(from);
    for (const char c : text) {
        columns.push_back(0);
        const auto& glyph = helios_chargen[static_cast<size_t>(c)];
        columns.insert(columns.end(), glyph.begin(), glyph.end());
        columns.push_back(0);
    }
    return columns;
}

TEST(PaperRoll, KeepsTheNewestLines) {
    Paper paper;
    // One column more than a line holds is refused, and the revision does not move.
    EXPECT_FALSE(paper.print(std::vector<uint8_t>(169)));
    EXPECT_EQ(paper.revision(), 0u);
    for (int n = 0; n < 1025; ++n) EXPECT_TRUE(paper.print(std::vector<uint8_t>{uint8_t(n)}));
    EXPECT_EQ(paper.count(), 1024);
    EXPECT_EQ(paper.printed(), 1025u);
    EXPECT_EQ(paper.lines().front()[0], 1);
    EXPECT_EQ(paper.lines().back()[0], 0);

    Paper copy;
    EXPECT_TRUE(paper_from_bytes(copy, paper_bytes(paper)));
    EXPECT_EQ(copy.lines(), paper.lines());
    const unsigned before = copy.revision();
    // The saved form has 168 bytes a line: 170 is no whole number of lines, and 1025 lines are
    // more than the roll keeps. Either is refused without touching the paper that is there.
    EXPECT_FALSE(paper_from_bytes(copy, std::string(170, 'x')));
    EXPECT_FALSE(paper_from_bytes(copy, std::string(1025 * 168, 'x')));
    EXPECT_EQ(copy.revision(), before);
}

TEST(PaperRoll, IsTwelveBlankRowsAndThenDots) {
    Paper paper;
    EXPECT_EQ(paper_pbm(paper), "");
    paper.print(std::vector<uint8_t>{0x81});
    const std::string bitmap = paper_pbm(paper);
    ASSERT_EQ(bitmap.substr(0, 10), "P1\n168 20\n");
    // Two characters for each dot, and one to end the row. The header is 10 bytes long.
    const size_t row = 168 * 2 + 1;
    ASSERT_EQ(bitmap.size(), 10 + 20 * row);
    // Bit 0 of 0x81 is the first row after the twelve blank ones, bit 7 is the last of the twenty.
    EXPECT_EQ(bitmap.find('1', 10), 10 + 12 * row);
    EXPECT_EQ(bitmap[10 + 19 * row], '1');

    // The same in a window: one dot is 2 x 2 pixels.
    Picture picture(336, 10);
    // The view starts 22 pixels down the roll. Twelve blank rows are 24 pixels, so the first dot
    // appears in rows 2 and 3 of the picture and in its columns 0 and 1.
    paper_render(paper, 22, picture, paper_blue);
    EXPECT_EQ(picture.pixels[336], 0xFFFFFFFF);
    EXPECT_EQ(picture.pixels[2 * 336 + 1], paper_blue);
    EXPECT_EQ(picture.pixels[2 * 336 + 2], 0xFFFFFFFF);
    EXPECT_EQ(picture.pixels[4 * 336], 0xFFFFFFFF);
    // Three lines and a blank one are 40 rows of dots: 40 * 380 / 168 is 90.5 pixels, given as 90.
    // One line is 10 rows, 22.6 pixels, given as 23.
    EXPECT_EQ(paper_roll_pixels(3, 380), 90);
    EXPECT_EQ(paper_line_pixels(380), 23);
}

TEST(PaperText, ReadsWhatAnHp41Printed) {
    const auto sim = machine("hp41",
                             "arch='nut' platform='coconut' model='41cx'><chip id='coconut_lcd_0' "
                             "type='coconut_lcd'><chargen type='segment' count='1'/></chip>"
                             "<chip id='cpu' type='nut_cpu'><inst_clock freq='360000'/></chip>");
    const PrinterCharacters characters(*sim);
    ASSERT_EQ(characters.kind(), 3);
    Paper paper;
    paper.print(printed("01*LBL \"SUM\""));
    // Seven characters take 49 columns. The 119 before them are 17 whole blanks, which the text
    // keeps.
    paper.print(printed("X\x1DY? O0", 168 - 7 * 7));  // justified to the right
    // Four columns are less than a character, so they leave no blank in the text.
    paper.print(printed("RCL", 4));                   // after single columns
    paper.print({});
    EXPECT_EQ(characters.text(paper), "01*LBL \"SUM\"\n                 X≠Y? O0\nRCL\n");

    const auto cells = characters.cells(paper.lines()[0]);
    ASSERT_TRUE(cells);
    EXPECT_EQ(cells->size(), 24u);
    // Cell 2 starts at column 14 with the blank one; the column reported is the first of the
    // glyph.
    EXPECT_EQ((*cells)[2].column, 15);
    EXPECT_EQ((*cells)[2].character, U'*');
    EXPECT_EQ((*cells)[6].character, U' ');

    Paper plot;
    // A line across the top has no blank column between characters, so it is a plot. One such line
    // leaves the whole paper without text.
    plot.print(std::vector<uint8_t>(168, 1));
    EXPECT_FALSE(characters.cells(plot.lines()[0]));
    EXPECT_FALSE(characters.text(plot));
}

TEST(PaperText, KnowsTheDesktopModelsByTheirOwnCharacters) {
    // Code 0 and code 27 look the same, as a 0 and an O do there.
    const auto glyph = [](char like) {
        // 35 dots, row by row from the top, five to a row, as the bitmap characters of the
        // definition below have them.
        std::string dots;
        for (int row = 0; row < 7; ++row)
            for (const uint8_t column : helios_chargen[static_cast<size_t>(like)])
                dots += column >> row & 1 ? '*' : '.';
        return dots;
    };
    std::string characters;
    const std::pair<int, char> set[] = {{0, 'O'},  {5, '5'},  {11, 'L'}, {12, 'B'}, {13, 'G'},
                                        {14, 'T'}, {20, '#'}, {27, 'O'}, {63, ' '}};
    for (const auto& [code, like] : set) characters += character(code, glyph(like));
    const auto sim = machine(
        "desktop",
        "arch='woodstock' platform='topcat' model='97'>"
        "<chip id='rom_0_anode_driver' type='woodstock_rom_anode_driver'>"
        "<inst_clock freq='196000'/>" +
            led_characters(0, '.') +
            "</chip><chip id='pick' type='woodstock_pick'><chargen type='bitmap' count='35'>" +
            characters + "</chargen></chip>");
    const PrinterCharacters known(*sim);
    ASSERT_EQ(known.kind(), 1);
    Paper paper;
    paper.print(printed(" GTO5 LBLO #", 1));
    // The same dots are read as the letter in GTO and as the digit after LBL, so what stands
    // around them decides. Code 20 has the shape of # here and is read as √.
    EXPECT_EQ(known.text(paper), " GTO5 LBL0 √");
}

TEST(FacePaper, CreepsOutLineByLine) {
    FacePaper face;
    // The place is as wide as a line has columns, so one dot is one pixel, and 40 pixels are four
    // lines of ten rows.
    face.set_art(qd_paper_art{{0, 0, 168, 40}, true, std::nullopt});
    Paper paper;
    EXPECT_FALSE(face.view(paper)) << "no paper before the first line";
    paper.print(std::vector<uint8_t>(168, 0xFF));
    face.line_arrived();
    EXPECT_TRUE(face.moving());
    double before = 0;
    // At most 20 steps of 0.05 seconds, so that paper that never comes to rest fails the test
    // instead of hanging it. The lower edge of the view may not move back.
    for (int step = 0; face.advance(0.05); ++step) {
        ASSERT_LT(step, 20);
        const auto view = face.view(paper);
        ASSERT_TRUE(view);
        EXPECT_GE(view->first + view->rows, before);
        before = view->first + view->rows;
    }
    EXPECT_EQ(before, 20) << "a blank line and this one";

    // The dots of a line fill the lowest eight of its ten rows.
    Picture picture(168, 40, 0xFF00FF00);
    // The 20 rows of paper fill the lower half of the place: rows 20 to 39. The printed line has
    // the last ten of them, two blank and eight with dots.
    face.paint(paper, ink_of_paper(paper, {}, 0, 1, {}, 1), 0xFF202020, picture, {0, 0, 168, 40});
    const auto at = [&](int y) { return picture.pixels[static_cast<size_t>(y) * 168 + 80]; };
    EXPECT_EQ(at(19), 0xFF00FF00) << "the face above the paper";
    EXPECT_EQ(at(31), 0xFFFFFFF8);
    EXPECT_EQ(at(32), 0xFF202020);
    EXPECT_EQ(at(39), 0xFF202020);
}

}  // namespace
