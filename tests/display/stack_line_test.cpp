/*
 * Checks the text that is shown for the Y register of a Voyager, and how its format is found. The
 * first tests set up a qd_y_format by hand and compare the text for real numbers, matrices and
 * integers. The last two go the other way: they put segments, and in one case a number, into a
 * simulated calculator and let qd_stack_y_read work out the format from what is lit. It gives
 * nothing if the display does not fit.
 */
#include "display/stack_line.h"

#include "engine/chip.h"
#include "machine.h"

namespace {

using enum qd_y_mode;

struct number_case {
    uint64_t value;
    qd_y_kind kind;
    qd_y_mode mode;
    int digits;
    const char* shown;
};

TEST(StackLine, ShowsNumbersLikeTheCalculator) {
    // A register has 14 decimal digits: the sign (9 is minus), ten of the mantissa and three of
    // the exponent, where negative ones are counted down from 1000. So 0x96626200000966 is -6.6262
    // with an exponent of 966 - 1000 = -34.
    constexpr uint64_t pi = 0x03141592654000, minus_small = 0x96626200000966,
                       big = 0x01234567890008;
    // Ten digits limit the decimals: 123456789 with two decimals has room for one. With four
    // decimals 5e-5 still rounds up to 0.0001, while 4.999e-5 would be zero and is shown with an
    // exponent.
    const number_case cases[] = {
        {pi, y_15c, fix, 4, " 3.1416      "},
        {pi, y_15c, fix, 9, " 3.141592654"},
        {pi, y_15c, sci, 3, " 3.142    00"},
        {big, y_15c, fix, 2, " 123,456,789.0"},
        {big, y_15c, eng, 3, " 123.5    06"},
        {0x01234567890012, y_15c, fix, 2, " 1.23     12"},
        {0x01234567890012, y_12c, fix, 2, " 1.234568 12"},
        {minus_small, y_15c, fix, 4, "-6.6262  -34"},
        {0x05000000000995, y_15c, fix, 4, " 0.0001     "},  // rounds up into the last decimal
        {0x04999000000995, y_15c, fix, 4, " 4.9990  -05"},
        {0x09999999999009, y_15c, fix, 0, " 9,999,999,999."},
        {0x09999990000000, y_15c, sci, 2, " 1.00     01"},
        {0x09999999999099, y_15c, sci, 4, " 9.9999   99"},  // 100 has no place
        {0, y_15c, fix, 4, " 0.0000      "},
        {0x03000000000000, y_15c, fix, 0, " 3."},
    };
    for (const auto& c : cases) {
        qd_y_format format;
        format.kind = c.kind;
        format.mode = c.mode;
        format.digits = c.digits;
        const auto trimmed = [](std::string text) {
            // For a blank text npos + 1 wraps to 0 and everything is erased.
            text.erase(text.find_last_not_of(' ') + 1);
            return text;
        };
        EXPECT_EQ(trimmed(qd_y_text(qd_y_line(format, c.value))), trimmed(c.shown))
            << std::hex << c.value;
    }
}

TEST(StackLine, ShowsWhatIsNoNumber) {
    qd_y_format format;
    format.kind = y_15c;
    format.matrix_rows = 2;
    format.matrix_columns = 12;
    // A sign digit of 1 with a B after it names matrix B. The register does not hold its size, so
    // rows and columns come from the format.
    EXPECT_EQ(qd_y_text(qd_y_line(format, 0x1B000000000000)), " B     2 12");
    EXPECT_FALSE(qd_y_real_from_register(0x3B000000000000)) << "a sign of 3";
    format.comma = true;
    // With the comma as the decimal mark, the point separates the thousands.
    EXPECT_EQ(qd_y_text(qd_y_line(format, 0x01234500000003)), " 1.234,5000  ");
}

TEST(StackLine, ShowsIntegersInTheirRadix) {
    struct {
        // As the cases show, 0 is hexadecimal, 1 decimal, 2 octal and 3 binary. Only decimal
        // numbers have a sign here.
        int radix, word_size;
        qd_y_complement complement;
        uint64_t value, high;
        // 0x155 has nine binary digits: window 0 shows the lower eight and window 1 the one left
        // over. The point stands on the side of the b where there are more digits. Bits beyond the
        // word size are dropped, so 0x1FF in 8 bits is 377 octal.
        int window;
        const char* text;
    } cases[] = {
        {0, 16, qd_y_complement::twos, 0xBEEF, 0, -1, "bEEF h"},
        {1, 16, qd_y_complement::twos, 0xFFFF, 0, -1, "-1 d"},
        {1, 16, qd_y_complement::ones, 0xFFFE, 0, -1, "-1 d"},
        {1, 16, qd_y_complement::none, 0xFFFF, 0, -1, "65535 d"},
        {3, 16, qd_y_complement::twos, 0x0155, 0, 0, "01010101 .b"},
        {3, 16, qd_y_complement::twos, 0x0155, 0, 1, "1 b."},
        {1, 128, qd_y_complement::none, 0, 1, -1, "18446744073709551616 d"},
        {2, 8, qd_y_complement::twos, 0x1FF, 0, -1, "377 o"},
    };
    for (const auto& c : cases) {
        qd_y_format format;
        format.integer = true;
        format.radix = c.radix;
        format.word_size = c.word_size;
        format.complement = c.complement;
        EXPECT_EQ(qd_y_integer_text(format, c.value, c.high, c.window), c.text);
    }
}

TEST(StackLine, FindsTheModeThatADisplayIsIn) {
    const auto sim = voyager();
    chip& cpu = *sim_find_chip(*sim, "Nut");
    // The number that the display has to agree with. Only the segments change below.
    ASSERT_TRUE(sim_write_register(cpu, sim_find_register(cpu, "n"), 0, 0x03141592654000));
    // Segments a to g are bits 0 to 6, a comma has bits 7 and 8.
    constexpr uint64_t zero = 0x3F, one = 0x06, three = 0x4F, four = 0x66, comma = 0x180;
    // The first word is the place of the sign, and the last two are the exponent.
    sim->display_segments = {0, three | comma, one, four, 0, 0, 0, 0, 0, zero, zero};
    const auto format = qd_stack_y_read(*sim);
    ASSERT_TRUE(format) << "3,14 00 is pi";
    EXPECT_EQ(format->mode, sci);
    EXPECT_EQ(format->digits, 2);
    EXPECT_TRUE(format->comma);
    // Pi has no format that would show 3,44, so there is no result.
    sim->display_segments[2] = four;
    EXPECT_FALSE(qd_stack_y_read(*sim)) << "and 3,44 is not";
}

TEST(StackLine, TakesNoStepForAnInteger) {
    const auto sim = voyager("16c");
    constexpr uint64_t zero = 0x3F, one = 0x06, four = 0x66, minus = 0x40, b = 0x7C;
    // A program step and an integer can both end in b. The first display has a step number and key
    // codes, the second only a signed number before the letter.
    sim->display_segments = {0, zero, zero, one, minus, 0, 0, four, four, 0, b};
    EXPECT_FALSE(qd_stack_y_read(*sim)) << "001- 44 b is STO B";
    sim->display_segments = {0, 0, 0, 0, 0, 0, 0, minus, one, 0, b};
    EXPECT_TRUE(qd_stack_y_read(*sim)) << "-1 b";
}

}  // namespace
