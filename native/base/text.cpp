/*
 * Formats and reads numbers, and trims, compares and cuts text, without regard to the locale in
 * force. Formatting and the reading of fractions use one shared C locale; the case functions
 * change ASCII letters only, so the bytes of other UTF-8 characters pass unaltered.
 */
#include "base/text.h"

#include <locale.h>

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>

#include "base/unicode.h"
#include "base/words.h"

namespace {
locale_t c_locale() {
    // Made at the first call and kept, as every later call uses the same one.
    static const locale_t locale = newlocale(LC_ALL_MASK, "C", nullptr);
    return locale;
}
}  // namespace

std::string format_text(const char* format, ...) {
    va_list args;
    va_start(args, format);
    std::string text = format_list(format, args);
    va_end(args);
    return text;
}

std::string format_list(const char* format, std::va_list args) {
    // uselocale changes the calling thread only, and the old locale has to be back before
    // returning.
    const locale_t before = uselocale(c_locale());
    va_list again;
    // Measuring uses up `args`, so the second pass needs its own copy.
    va_copy(again, args);
    const int length = std::vsnprintf(nullptr, 0, format, args);
    std::string text(length > 0 ? static_cast<size_t>(length) : 0, '\0');
    // The extra byte is the terminating zero, which falls on the string's own. A format that fails
    // has a negative length and gives an empty text.
    if (length > 0) std::vsnprintf(text.data(), text.size() + 1, format, again);
    va_end(again);
    uselocale(before);
    return text;
}

std::optional<double> parse_number(std::string_view text) {
    // strtod would skip blanks in front, but the whole text has to be the number.
    if (text.empty() || is_blank(text.front())) return std::nullopt;
    const std::string copy(text);
    char* end = nullptr;
    const double value = strtod_l(copy.c_str(), &end, c_locale());
    if (end != copy.c_str() + copy.size()) return std::nullopt;
    return value;
}

std::optional<int64_t> parse_integer(std::string_view text, int base) {
    if (text.empty() || is_blank(text.front())) return std::nullopt;
    const std::string copy(text);
    char* end = nullptr;
    // strtoll sets errno only on failure, so an old ERANGE would look like an overflow.
    errno = 0;
    const long long value = std::strtoll(copy.c_str(), &end, base);
    if (errno == ERANGE || end != copy.c_str() + copy.size()) return std::nullopt;
    return value;
}

std::string_view trim(std::string_view text) {
    while (!text.empty() && is_blank(text.front())) text.remove_prefix(1);
    while (!text.empty() && is_blank(text.back())) text.remove_suffix(1);
    return text;
}

bool equal_ignoring_case(std::string_view a, std::string_view b) {
    return std::ranges::equal(a, b, [](char x, char y) { return upper_case(x) == upper_case(y); });
}

std::string upper_case(std::string_view text) {
    std::string result(text);
    for (char& c : result) c = upper_case(c);
    return result;
}

char upper_case(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c; }

std::string lower_case(std::string_view text) {
    std::string result(text);
    for (char& c : result)
        if (c >= 'A' && c <= 'Z') c = static_cast<char>(c - 'A' + 'a');
    return result;
}

// Steps back while the first byte left out continues a character. "aé" has 3 bytes: cut at 2, the
// next byte is A9, so the cut moves to 1 and "a" remains.
std::string_view cut_at_character(std::string_view text, size_t bytes) {
    if (text.size() <= bytes) return text;
    while (bytes > 0 && (static_cast<unsigned char>(text[bytes]) & 0xC0) == 0x80) --bytes;
    return text.substr(0, bytes);
}

size_t character_count(std::string_view text) {
    // Bytes of the form 10xxxxxx continue a character, so counting the others counts the
    // characters.
    return static_cast<size_t>(std::ranges::count_if(
        text, [](char c) { return (static_cast<uint8_t>(c) & 0xC0) != 0x80; }));
}

std::string printable(std::string_view text) {
    std::string clean(text);
    // Line breaks and tabs become "?" too; bytes from 0x80 stay, so UTF-8 survives.
    for (char& c : clean)
        if (static_cast<unsigned char>(c) < 0x20 || c == 0x7F) c = '?';
    return clean;
}
