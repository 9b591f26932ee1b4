/*
 * Cuts the text of a skin into tokens, one for each call of next(). That method skips blanks and
 * comments, counts lines, and lets the first byte of a token decide which helper reads it. The
 * helpers move pos_ past what they took, so the following call starts there. String tokens are
 * views into the text, which must therefore outlive them. Whatever fits no rule is thrown as a
 * kml_fault with the current line. Fetching a line for a message starts again from the top of the
 * text and leaves the scanning position alone.
 */
#include "face/kml_scan.h"

#include <algorithm>
#include <iterator>
#include <limits>

#include "base/text.h"
#include "base/words.h"

namespace {

// Entries must be lower case and consist of letters only: word() collects nothing but letters, and
// the reader compares the spelling given here exactly.
constexpr std::string_view keywords[] = {
    "alpha",    "annunciator", "annunciators", "author",      "background",  "bitmap",
    "button",   "card",        "cardclip",     "character",   "color",       "credit",
    "debug",    "default",     "digits",       "display",     "dmstyle",     "down",
    "else",     "end",         "face",         "flag",        "global",      "hardware",
    "ifflag",   "ifpressed",   "image",        "keycode",     "label",       "lcd",
    "line",     "listing",     "map",          "matrix",      "menuitem",    "model",
    "nohold",   "offset",      "ondown",       "onup",        "orientation", "outin",
    "overlay",  "paper",       "paperbutton",  "position",    "press",       "print",
    "rect",     "release",     "resetflag",    "rom",         "scaled",      "scancode",
    "segment",  "segments",    "setflag",      "sign",        "size",        "switch",
    "terminal", "title",       "transparency", "transparent", "type",        "virtual",
    "zoom",
};

// Comments that carry numbers which older readers of the format skip.
constexpr std::string_view markers[] = {"#@cardscale", "#@switchlabel"};

bool is_octal(char c) { return c >= '0' && c <= '7'; }
bool is_letter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }
bool is_hex(char c) { return is_digit(c) || (c >= 'a' && c <= 'f') || (c >= 'A' && c <= 'F'); }
// A skin written on Windows ends its lines with a carriage return more.
bool is_space(char c) { return c == ' ' || c == '\t' || c == '\r'; }

}  // namespace

void kml_scanner::fail(const char* message) const { throw kml_fault{message, line_}; }

template <typename Test>
std::string_view kml_scanner::run(Test test) {
    const size_t start = pos_;
    while (pos_ < text_.size() && test(text_[pos_])) pos_++;
    return text_.substr(start, pos_ - start);
}

kml_token kml_scanner::next() {
    while (pos_ < text_.size()) {
        const char c = text_[pos_];
        if (c == '\n') {
            line_++;
            pos_++;
        } else if (is_space(c)) {
            pos_++;
        } else if (c == '#') {
            // A marker counts only with a blank right after it. "#@cardscale 2" yields the keyword
            // and then the integer 2, while "#@cardscales 2" is skipped as a comment.
            for (std::string_view marker : markers) {
                const size_t after = pos_ + marker.size();
                if (text_.substr(pos_, marker.size()) == marker && after < text_.size() &&
                    is_space(text_[after])) {
                    pos_ = after;
                    return {kml_token_kind::keyword, 0, marker, line_};
                }
            }
            // Stops in front of the newline, so that the branch above still counts the line.
            run([](char other) { return other != '\n'; });
        } else if (c == '"' || c == '\'') {
            return quoted(c);
        } else if (is_letter(c)) {
            return word();
        } else {
            return number();
        }
    }
    return {kml_token_kind::end, 0, {}, line_};
}

kml_token kml_scanner::number() {
    const std::string_view rest = text_.substr(pos_);
    // Reading past the end gives '\0', which is no digit, so the tests below need no length
    // checks.
    const auto at = [&](size_t i) { return i < rest.size() ? rest[i] : '\0'; };
    // "@17" is octal and gives 15, as does "017" further down.
    if (at(0) == '@' && is_octal(at(1))) {
        pos_++;
        return integer(run(is_octal), 8);
    }
    if (at(0) == '0' && (at(1) == 'x' || at(1) == 'X') && is_hex(at(2))) {
        pos_ += 2;
        return integer(run(is_hex), 16);
    }
    if (at(0) == '0') return integer(run(is_octal), 8);
    // The flag doubles as an index: `at(negative)` is the first byte after an optional minus. A
    // sign is taken for decimal numbers only, and "-0" or a lone "-" is refused.
    const bool negative = at(0) == '-';
    if (!is_digit(at(negative)) || at(negative) == '0') fail("invalid character");
    pos_ += negative;
    return integer(run(is_digit), 10, negative);
}

kml_token kml_scanner::integer(std::string_view digits, int base, bool negative) {
    constexpr int64_t most = std::numeric_limits<int32_t>::max();
    int64_t value = 0;
    for (char c : digits) {
        // Setting bit 0x20 turns a capital into a small letter, so 'F' and 'f' both give 15.
        value = value * base + (is_digit(c) ? c - '0' : (c | 0x20) - 'a' + 10);
        // Checked after every digit, so the 64-bit value cannot overflow however long the number
        // is. The added 1 admits -2147483648 while 2147483648 fails.
        if (value > most + negative) fail("integer out of range");
    }
    return {kml_token_kind::integer, static_cast<int>(negative ? -value : value), {}, line_};
}

kml_token kml_scanner::quoted(char quote) {
    const std::string_view rest = text_.substr(pos_ + 1);
    if (quote == '\'') {
        // Exactly one byte between the quotes, with no escapes; a newline is refused.
        if (rest.size() < 2 || rest[0] == '\n' || rest[1] != quote) fail("invalid character");
        pos_ += 3;
        // The cast makes the value the same whether plain char is signed or not: byte 0xE9 gives
        // -23.
        return {kml_token_kind::character, static_cast<signed char>(rest[0]), {}, line_};
    }
    // There are no escapes, so the first double quote ends the string, and a string cannot run
    // over a line end.
    const size_t length = rest.find_first_of("\"\n");
    if (length == rest.npos || rest[length] == '\n') fail("invalid character");
    const std::string_view content = rest.substr(0, length);
    if (content.find('\0') != content.npos) fail("NUL byte in KML string");
    pos_ += length + 2;
    return {kml_token_kind::text, 0, content, line_};
}

kml_token kml_scanner::word() {
    const std::string_view spelled = run(is_letter);
    const auto* found =
        std::find_if(std::begin(keywords), std::end(keywords),
                     [&](std::string_view word) { return equal_ignoring_case(word, spelled); });
    if (found == std::end(keywords)) fail("unknown keyword");
    // Returns the table's spelling, not the file's, so "Digits" and "DIGITS" both arrive as
    // "digits".
    return {kml_token_kind::keyword, 0, *found, line_};
}

std::string_view kml_scanner::line_text(int line) const {
    size_t start = 0;
    // Lines count from 1. A number beyond the last line leaves start at the end of the text and
    // gives an empty view.
    for (int i = 1; i < line && start < text_.size(); i++) {
        const size_t newline = text_.find('\n', start);
        start = newline == text_.npos ? text_.size() : newline + 1;
    }
    // Without a further newline the length comes out far too large, and substr cuts it to what
    // remains.
    return text_.substr(start, text_.find('\n', start) - start);
}
