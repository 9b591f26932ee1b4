/*
 * Checks the parsing of numbers and the handling of text: comparing, cutting, printing and
 * decoding. Where a locale could change the result, the test sets it and puts "C" back, because it
 * holds for the whole process.
 */
#include "base/text.h"

#include <gtest/gtest.h>

#include "../enter_locale.h"
#include "base/unicode.h"

TEST(Numbers, ReadTheWholeTextWhateverTheLocale) {
    std::setlocale(LC_ALL, "de_DE.UTF-8");  // harmless where it is not installed
    EXPECT_EQ(parse_number("+1.5"), 1.5);
    EXPECT_EQ(parse_number("0x10"), 16.0);
    EXPECT_EQ(format_text("%.2f", 0.25), "0.25");
    for (const char* bad : {"", " 1", "1 ", "1,5", "1x"}) EXPECT_FALSE(parse_number(bad)) << bad;
    std::setlocale(LC_ALL, "C");
    // A leading zero means octal, so -017 is -15 and "08" below is no number.
    EXPECT_EQ(parse_integer("-017"), -15);
    EXPECT_EQ(parse_integer("0x3FF"), 1023);
    for (const char* bad : {"", "08", "12a", "99999999999999999999"})
        EXPECT_FALSE(parse_integer(bad)) << bad;
}

TEST(Text, IsComparedWithoutCapitalsWhateverTheLocale) {
    enter_locale("tr_TR");  // where the small letter of I is another one than i
    EXPECT_TRUE(equal_ignoring_case("TITLE", "title"));
    std::setlocale(LC_ALL, "C");
}

TEST(Text, IsCutBetweenCharacters) {
    // The ü takes two bytes; a cut at 2 would split it, so it is dropped whole.
    EXPECT_EQ(cut_at_character("aü", 2), "a");
    EXPECT_EQ(cut_at_character("aü", 3), "aü");
    EXPECT_EQ(printable("a\x1b[2J"), "a?[2J");
}

TEST(Text, IsReadFromFilesOfManyEditors) {
    using namespace std::string_view_literals;
    // Byte order marks choose the encoding and disappear, as do trailing \x1A bytes. An unpaired
    // surrogate becomes \xFF. Lone carriage returns turn into newlines only where the text has no
    // newline at all.
    const std::pair<std::string_view, std::string_view> files[] = {
        {"\uFEFFa\r\n\xFC\x1A\x1A", "a\r\n\xFC"},
        {"\xFF\xFE\x42\x26\x3D\xD8\x00\xDE\x1A\0"sv, "♂😀"},
        {"\xFE\xFF\0a\0\0\xD8\x3D"sv, "a\0\xFF"sv},
        {"a\rb\r", "a\nb\n"},
        {"a\rb\n", "a\rb\n"},
        {"\x1A", ""},
    };
    for (const auto& [bytes, text] : files) EXPECT_EQ(plain_text(bytes), text);
}
