// Texts in boxes, with a font whose letters are half as wide as high.
#include "cards/picture/text_fit.h"

#include <gtest/gtest.h>

namespace {

// Counts letters and not bytes by skipping UTF-8 continuation bytes. "days" at size 20 is 4 * 20 /
// 2 = 40 wide and 20 high, so the box of the first case fits it exactly.
std::optional<TextMetrics> measure(const std::string& text, int size) {
    double letters = 0;
    for (const char c : text) letters += (c & 0xC0) != 0x80;
    return TextMetrics{letters * size / 2, 0,          letters * size / 2,
                       size * 0.8,         size * 0.2, static_cast<double>(size)};
}

// Puts a layout into one string: the size, then each line after a bar, with ^ for a shifted one.
std::string shown(const std::optional<qd_card_text_layout>& layout) {
    if (!layout) return "none";
    std::string lines = std::to_string(layout->size);
    for (const qd_card_text_line& line : layout->lines)
        lines += (line.shifted ? "|^" : "|") + line.text;
    return lines;
}

TEST(CardTextFit, BreaksLinesAndShrinks) {
    const struct {
        const char* text;
        double width, height;
        const char* lines;
    } cases[] = {
        {"days", 40, 20, "20|days"},
        {"days", 30, 20, "15|days"},
        {"birth date", 50, 40, "20|birth|date"},
        {"in/out", 30, 20, "10|in/out"},
        {"in/out", 30, 40, "20|in/|out"},
        {"in//out", 40, 40, "20|in//|out"},
        {"a b\r\n\r\nc \n", 30, 60, "20|a b||c"},
        {"one two three four five", 40, 16, "8|one two|three…"},
        {"abcdefghijkl", 20, 8, "8|abcd…"},
        {"x", 1, 8, "none"},
        {"bell\a", 40, 20, "none"},
        {"\x80", 40, 20, "none"},
    };
    for (const auto& c : cases) {
        // Sizes run from 20 down to 8. "days" in 30 needs 15, since 4 * 15 / 2 = 30. At 8 a text
        // is cut with an ellipsis, and if even one letter is too wide there is no layout.
        const TextFit fit{{0, 0, c.width, c.height}, 20, 8, 8, TextAlign::centre};
        EXPECT_EQ(shown(qd_card_text_fit(c.text, fit, measure)), c.lines) << c.text;
    }
}

// The shifted label moves to the top wherever it stood. An empty half leaves no blank line behind.
TEST(CardTextFit, PutsTheShiftedLabelFirst) {
    const TextFit fit{{0, 0, 60, 40}, 20, 8, 8, TextAlign::centre};
    EXPECT_EQ(shown(qd_card_text_fit_shifted("SIN; f: ASIN", fit, measure)), "20|^ASIN|SIN");
    EXPECT_EQ(shown(qd_card_text_fit_shifted("SIN\nf: ASIN", fit, measure)), "20|^ASIN|SIN");
    EXPECT_EQ(shown(qd_card_text_fit_shifted("SIN; f:", fit, measure)), "20|SIN");
    EXPECT_EQ(shown(qd_card_text_fit_shifted("f: ASIN", fit, measure)), "20|^ASIN");
    EXPECT_EQ(shown(qd_card_text_fit_shifted(" \nf: ASIN", fit, measure)), "20|^ASIN");
}

TEST(CardTextFit, LeavesTheHeadingItsRoom) {
    const TextFit fit{{10, 0, 100, 20}, 20, 8};
    const auto both = qd_card_text_heading("body", "ID", fit, measure);
    ASSERT_TRUE(both);
    EXPECT_EQ(shown(both->heading), "20|ID");
    // The box ends at 110 and "ID" is 20 wide, so a heading set to the right starts at 90.
    EXPECT_EQ(both->heading.lines[0].pen_x, 90);
    EXPECT_EQ(shown(both->body), "20|body");
    // Even at size 8 this heading is 60 * 8 / 2 = 240 wide, far more than 100.
    EXPECT_FALSE(qd_card_text_heading("", std::string(60, 'W'), fit, measure));
    const auto broken = [](const std::string&, int) { return std::optional<TextMetrics>(); };
    EXPECT_FALSE(qd_card_text_heading("body", "ID", fit, broken));
    EXPECT_FALSE(qd_card_text_fit("body", fit, broken));
}

}  // namespace
