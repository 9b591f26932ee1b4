/*
 * Checks the conversions between text and the calculator's numbers in both directions. Typed or
 * pasted text becomes a real or an integer register value, or an error message for the user;
 * display text is compared with a number, joined from several windows, or tidied for copying. The
 * tests are tables of input and expected result, and no calculator is opened, since mode, word
 * size and decimal mark are passed in.
 */
#include "core/numbers.h"

#include <gtest/gtest.h>

#include "core/paste.h"

namespace {
TEST(Numbers, AreReadAsPeopleWriteThem) {
    const std::string groups = "Digit groups must have three digits.",
                      none = "Enter a number, such as 12.5, -3E-7 or 6.02E23.",
                      point = "The calculator writes fractions with a point, as in 12.5.",
                      strange = "This is not a number the calculator can hold.",
                      range =
                          "Out of range: the calculator holds numbers from 1E-99 to "
                          "9.999999999E99.";
    // A real is fourteen decimal digits of four bits each: a sign of 0 or 9, ten digits of
    // mantissa and three of exponent. 1,234.5 is 0 1234500000 003. A negative exponent is stored
    // as 1000 plus its value, so -7 becomes 993 and -99 becomes 901.
    const struct {
        const char* text;
        // True when the comma is the decimal mark and the point separates groups, so 1.234,5 is
        // valid only with it.
        bool comma;
        uint64_t value;
        std::string error;
    } cases[] = {
        {"1,234.5", false, 0x01234500000003, ""},
        {"1.234,5", true, 0x01234500000003, ""},
        {"-12.5", false, 0x91250000000001, ""},
        {"  +3E-7\t", false, 0x03000000000993, ""},
        {"1.5      -03", false, 0x01500000000997, ""},
        {"2.5 12", false, 0x02500000000012, ""},
        {".05", false, 0x05000000000998, ""},
        {"00012", false, 0x01200000000001, ""},
        {"0.0000", false, 0, ""},
        {"-0E999", false, 0, ""},
        {"1.23456789049", false, 0x01234567890000, ""},
        {"1.23456789050", false, 0x01234567891000, ""},
        {"99999999999", false, 0x01000000000011, ""},
        {"9.999999999E99", false, 0x09999999999099, ""},
        {"1E-99", false, 0x01000000000901, ""},
        {"9.9999999995E99", false, 0, range},
        {"0.1E-99", false, 0, range},
        {"1,2345", false, 0, groups},
        {"12345,678", false, 0, groups},
        {"1,234,5.6", false, 0, groups},
        {"1,", false, 0, groups},
        {"0,125", false, 0, point},
        {"1.2.3", false, 0, strange},
        {"1.234,5", false, 0, strange},
        {"1E12345", false, 0, strange},
        {"1.5 x", false, 0, strange},
        {"E5", false, 0, none},
        {"-", false, 0, none},
        {",5", false, 0, none},
        {"", false, 0, none},
        {"2E", false, 0, "The exponent needs digits after E."},
    };
    // The eleventh digit decides the rounding: 1.23456789049 keeps ...890 and 1.23456789050
    // becomes ...891. A carry can raise the exponent, as 99999999999 gives 1E11, and
    // 9.9999999995E99 is refused because it would become 1E100.
    for (const auto& c : cases) {
        std::string error;
        // A refusal counts as 0 here, just like a real zero. The comparison of the error text
        // tells them apart, and a success has to leave it empty.
        EXPECT_EQ(qd_register_parse_real(c.text, c.comma, error).value_or(0), c.value) << c.text;
        EXPECT_EQ(error, c.error) << c.text;
    }
    std::string error;
    EXPECT_FALSE(qd_register_parse_real(std::string(65, '1'), false, error));
    EXPECT_EQ(error, "The number is too large.");
    // These 92 characters are accepted while 65 digits before the point are not, so length alone
    // is no reason to refuse.
    EXPECT_TRUE(qd_register_parse_real("0." + std::string(90, '1'), false, error));
}

TEST(Numbers, ComeFromWebPagesAndSpreadsheets) {
    // No-break spaces around the number go, and the typographic minus sign becomes a plain hyphen.
    EXPECT_EQ(plain_number("\u00A0 \u202F−12.5\u00A0\n"), "-12.5");
    // The space inside must stay, or 1 and 2 would turn into 12.
    EXPECT_EQ(plain_number("1\u00A02"), "1\u00A02") << "two numbers";
    EXPECT_EQ(plain_number("\u00A0"), "");
}

TEST(Numbers, AreIntegersInTheCalculatorsMode) {
    // These go into mode.radix as plain integers, so their order has to match the numbering used
    // there.
    enum { hex, dec, oct, bin };
    constexpr auto none = qd_y_complement::none, ones = qd_y_complement::ones,
                   twos = qd_y_complement::twos;
    const std::string too_large = "Too large for the 8-bit word size in this complement mode.";
    // The first word of a value holds the low 64 bits. In 8 bits, -128 in twos complement is 256 -
    // 128 = 0x80, and -127 in ones complement is 255 - 127 = 0x80 as well, which is why -128 no
    // longer fits there. A letter after a space names the base and must agree with the mode.
    const struct {
        int radix;
        qd_y_complement complement;
        int word_size;
        const char* text;
        wide_integer value;
        std::string error;
    } cases[] = {
        {hex, twos, 16, "1F h", {0x1F}, ""},
        {hex, twos, 16, "ab cd", {0xABCD}, ""},
        {hex, twos, 16, "1F d", {}, "The calculator is in HEX mode, not DEC."},
        {hex, twos, 16, "12g", {}, "'g' is not a HEX digit."},
        {hex, twos, 16, "-1", {}, "Enter a negative number in DEC mode, or its bit pattern here."},
        {hex, twos, 16, "10000", {}, "Too large for the 16-bit word size."},
        {oct, twos, 16, "18", {}, "'8' is not a OCT digit."},
        {bin, twos, 3, "101", {5}, ""},
        {dec, twos, 8, "-128", {0x80}, ""},
        {dec, twos, 8, "128", {}, too_large},
        {dec, twos, 8, "-129", {}, too_large},
        {dec, ones, 8, "-127", {0x80}, ""},
        {dec, ones, 8, "-128", {}, too_large},
        {dec, none, 8, "255", {0xFF}, ""},
        {dec, none, 8, "256", {}, "Too large for the 8-bit word size."},
        {dec, none, 1, "9", {}, "Too large for the 1-bit word size."},
        {dec,
         none,
         8,
         "-1",
         {},
         "The calculator is in unsigned mode: negative numbers are not allowed."},
        {dec, twos, 128, "-1", {~uint64_t{0}, ~uint64_t{0}}, ""},
        {hex, none, 128, "FFFFFFFFFFFFFFFFFFFFFFFFFFFFFFFF", {~uint64_t{0}, ~uint64_t{0}}, ""},
        {dec, twos, 8, " ", {}, "Enter a number."},
    };
    for (const auto& c : cases) {
        qd_y_format mode;
        mode.integer = true;
        mode.radix = c.radix;
        mode.complement = c.complement;
        mode.word_size = c.word_size;
        std::string error;
        EXPECT_EQ(qd_register_parse_integer(mode, c.text, error).value_or(wide_integer{}), c.value)
            << c.text;
        EXPECT_EQ(error, c.error) << c.text;
    }
    std::string error;
    // A default mode is not an integer mode, so even a plain 1 is refused.
    EXPECT_FALSE(qd_register_parse_integer({}, "1", error));
    EXPECT_EQ(error, "The calculator is not in an integer mode.");
}

TEST(Numbers, AreKnownOnTheDisplay) {
    // A real leaves the digits empty, while the integer helper below fills them and leaves the
    // real at 0.
    const auto real = [](uint64_t value, bool comma = false) {
        return NumberEntry{{}, value, comma, ""};
    };
    const auto integer = [](const char* digits) { return NumberEntry{{}, 0, false, digits}; };
    // The second is -1.602E-19: sign 9, mantissa 1602000000, and exponent 1000 - 19 = 981.
    const NumberEntry pi = real(0x03141592653000), tiny = real(0x91602000000981);
    // The display may show fewer digits than the number has, cut or rounded: 3.14 and 3,1416 both
    // match pi, but 3.15 does not. Integers match without regard to case or leading zeros. A dot
    // before the base letter means that more digits lie to the left, so eight shown digits can
    // match a number of nine.
    const struct {
        const char* shown;
        NumberEntry number;
        bool same;
    } cases[] = {
        {" 3.141592653", pi, true},
        {" 3.14        ", pi, true},
        {" 3.           ", pi, true},
        {" 3.15        ", pi, false},
        {" 33.14       ", pi, false},
        {" 3.14_       ", pi, true},
        {" 3,1416      ", real(pi.real, true), true},
        {"-1.602000-19", tiny, true},
        {"-1.602    -19", tiny, true},
        {" 1.602    -19", tiny, false},
        {"  Error 0", real(0), false},
        {"001-       5", real(0x05000000000000), false},  // in program mode
        {" 0.00", real(0), true},
        {"bEEF h", integer("BEEF"), true},
        {"01010101 .b", integer("101010101"), true},  // its last eight digits
        {"-128 d", integer("-128"), true},
        {"0 o", integer("0"), true},
        {"00FF h", integer("FF"), true},
        {"FF h", integer("F"), false},
    };
    for (const auto& c : cases) EXPECT_EQ(shows(c.shown, c.number), c.same) << c.shown;
}

TEST(Numbers, AreCopiedWholeFromSeveralWindows) {
    // The lowest window comes first. A dot before the letter says that a higher window follows,
    // and one after it that lower ones exist. 01010101 and then 1 join to 101010101, so the zeros
    // of a lower window must be kept. The sign appears once in the result, and a window that is no
    // integer makes the whole result empty.
    const std::pair<std::vector<std::string>, const char*> cases[] = {
        {{" 01010101 .b", "1 b."}, "101010101 b"},
        {{"-23456789 .d", "-1 d."}, "-123456789 d"},
        {{"   FF h"}, "FF h"},
        {{" 00000000 .b", " 00000000 .b.", " 1 b."}, "10000000000000000 b"},
        {{" 01010101 .b", "  Error 0"}, ""},
        {{" 0.50"}, ""},
    };
    // at() throws beyond the listed windows, so the function must stop by itself at the highest
    // one.
    for (const auto& [windows, whole] : cases)
        EXPECT_EQ(integer_of_windows([&](int n) { return windows.at(static_cast<size_t>(n)); }),
                  whole);
}

TEST(Numbers, LeaveTheDisplayAsTheyCanComeBack) {
    // The last three places of a number can be its exponent, with a blank for plus, so 6.020000 23
    // becomes 6.020000E23. The cursor is dropped, and so are the spaces within other text.
    const std::pair<const char*, const char*> cases[] = {
        {"  1,234.50 ", "1,234.50"},
        {" 6.020000 23", "6.020000E23"},
        {"-1.5     -07", "-1.5E-07"},
        {"-1.000000-12", "-1.000000E-12"},
        {"3.14_       ", "3.14"},
        {"      FF h", "FF h"},
        {"HELLO WORLD", "HELLOWORLD"},
        {"  Error 0", "Error0"},
        {"       ", ""},
    };
    for (const auto& [shown, value] : cases) EXPECT_EQ(value_of_display(shown), value);
}
}  // namespace
