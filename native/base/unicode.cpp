/*
 * Decodes and encodes Unicode characters one at a time and builds on that to bring whole texts to
 * UTF-8. The two functions that take a character shorten the caller's view only on success, so
 * loops over them stop at the end or at the first bad place, and what is left over tells which it
 * was.
 */
#include "base/unicode.h"

#include <algorithm>

namespace {
// Windows-1252 has these where Latin-1 has control characters.
constexpr std::u32string_view windows_characters =
    U"\u20AC\uFFFD\u201A\u0192\u201E\u2026\u2020\u2021"
    U"\u02C6\u2030\u0160\u2039\u0152\uFFFD\u017D\uFFFD"
    U"\uFFFD\u2018\u2019\u201C\u201D\u2022\u2013\u2014"
    U"\u02DC\u2122\u0161\u203A\u0153\uFFFD\u017E\u0178";

// The character at the start of UTF-16 text; nothing where it is none.
std::optional<char32_t> take_utf16(std::string_view& text, bool big_endian) {
    // Reads two bytes, so the size has to be checked before each call.
    const auto unit = [&](size_t at) {
        const auto a = static_cast<unsigned char>(text[at]);
        const auto b = static_cast<unsigned char>(text[at + 1]);
        return static_cast<char32_t>(big_endian ? a << 8 | b : b << 8 | a);
    };
    if (text.size() < 2) return std::nullopt;
    char32_t character = unit(0);
    size_t length = 2;
    if (character >= 0xD800 && character < 0xE000) {
        if (character >= 0xDC00 || text.size() < 4) return std::nullopt;
        const char32_t low = unit(2);
        if (low < 0xDC00 || low >= 0xE000) return std::nullopt;
        // A pair of surrogates carries 10 bits each: D83D DE00 gives 0x10000 + (0x3D << 10) +
        // 0x200 = 0x1F600.
        character = 0x10000 + ((character - 0xD800) << 10) + (low - 0xDC00);
        length = 4;
    }
    text.remove_prefix(length);
    return character;
}
}  // namespace

void append_character(std::string& text, char32_t character) {
    const auto add = [&](char32_t byte) { text += static_cast<char>(byte); };
    // Adds a continuation byte with the six bits from `bits` upwards: for "é", U+00E9, C3 is
    // followed by A9.
    const auto more = [&](int bits) { add(0x80 | (character >> bits & 0x3F)); };
    if (character < 0x80) {
        add(character);
    } else if (character < 0x800) {
        add(0xC0 | character >> 6);
        more(0);
    } else if (character < 0x10000) {
        add(0xE0 | character >> 12);
        more(6);
        more(0);
    } else {
        add(0xF0 | character >> 18);
        more(12);
        more(6);
        more(0);
    }
}

std::optional<char32_t> take_valid_character(std::string_view& text) {
    if (text.empty()) return std::nullopt;
    const auto first = static_cast<unsigned char>(text[0]);
    const size_t length = first < 0x80 ? 1 : first < 0xE0 ? 2 : first < 0xF0 ? 3 : 4;
    // 80 to BF only continue a character, and C0 and C1 could only begin an overlong one. Beyond
    // F4 lies nothing in Unicode.
    if ((first >= 0x80 && first < 0xC2) || first > 0xF4 || text.size() < length)
        return std::nullopt;
    // Masks off the length marker: three bytes leave 0xFF >> 4, the low four bits.
    char32_t character = length == 1 ? first : first & (0xFF >> (length + 1));
    for (size_t i = 1; i < length; ++i) {
        const auto byte = static_cast<unsigned char>(text[i]);
        if ((byte & 0xC0) != 0x80) return std::nullopt;
        character = character << 6 | (byte & 0x3F);
    }
    // Overlong forms of two bytes are already excluded by the limit C2 above.
    const bool overlong =
        (length == 3 && character < 0x800) || (length == 4 && character < 0x10000);
    const bool surrogate = character >= 0xD800 && character < 0xE000;
    if (overlong || surrogate || character > 0x10FFFF) return std::nullopt;
    text.remove_prefix(length);
    return character;
}

std::string as_utf8(std::string_view text) {
    std::string_view rest = text;
    // A byte of 0 does not end this loop, as the optional then holds a value.
    while (take_valid_character(rest)) {
    }
    if (rest.empty()) return std::string(text);
    std::string result;
    // One invalid byte has the whole text read as Windows-1252, its valid parts too. Only 80 to 9F
    // need the table (80 is "€"); the other bytes equal their Unicode numbers, such as FC for "ü".
    for (const char c : text) {
        const auto byte = static_cast<unsigned char>(c);
        append_character(result,
                         byte >= 0x80 && byte < 0xA0 ? windows_characters[byte - 0x80] : byte);
    }
    return result;
}

std::string plain_text(std::string_view bytes) {
    std::string text;
    const bool big_endian = bytes.starts_with("\xFE\xFF");
    if (big_endian || bytes.starts_with("\xFF\xFE")) {
        bytes.remove_prefix(2);
        while (const auto character = take_utf16(bytes, big_endian))
            append_character(text, *character);
        if (!bytes.empty()) text += '\xFF';  // no Unicode there, and no UTF-8 here
    } else {
        text = bytes.substr(bytes.starts_with("\xEF\xBB\xBF") ? 3 : 0);
    }
    // Where nothing else is found, npos + 1 is 0 and the text becomes empty.
    text.resize(text.find_last_not_of('\x1A') + 1);
    // A text with any line feed keeps its carriage returns, so CR LF pairs stay as they are.
    if (text.find('\n') == text.npos) std::ranges::replace(text, '\r', '\n');
    return text;
}
