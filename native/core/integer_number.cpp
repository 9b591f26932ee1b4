// Integers of the HP-16C: 1F h, or -128 in decimal.
#include "base/text.h"
#include "core/numbers.h"

namespace {
// Wide enough for the longest word, 128 bits; __extension__ keeps pedantic compilers from
// complaining about a type outside the standard.
__extension__ using wide = unsigned __int128;

struct Radix {
    const char* name;
    char suffix;
    unsigned base;
};
// Indexed by mode.radix, so the order of the rows matters.
constexpr Radix radices[] = {{"HEX", 'h', 16}, {"DEC", 'd', 10}, {"OCT", 'o', 8}, {"BIN", 'b', 2}};

// The radix that the text ends with, if any.
const Radix* suffix_of(std::string_view text) {
    // At least one character, a space and the letter, as in "1F h".
    if (text.size() < 3 || text[text.size() - 2] != ' ') return nullptr;
    // Setting bit 0x20 turns a capital into a small letter, so "1F H" works too.
    for (const auto& radix : radices)
        if ((text.back() | 0x20) == radix.suffix) return &radix;
    return nullptr;
}

// Accepts hexadecimal digits whatever the radix; the caller compares the value with its base.
std::optional<unsigned> digit_value(char c) {
    if (c >= '0' && c <= '9') return static_cast<unsigned>(c - '0');
    if (const char letter = static_cast<char>(c | 0x20); letter >= 'a' && letter <= 'f')
        return static_cast<unsigned>(letter - 'a' + 10);
    return std::nullopt;
}

// Takes the UTF-8 continuation bytes along, so that a message shows "×" whole and not its first
// byte.
std::string_view character_at(std::string_view text, size_t first) {
    size_t end = first + 1;
    while (end < text.size() && (text[end] & 0xC0) == 0x80) ++end;
    return text.substr(first, end - first);
}
}  // namespace

std::optional<wide_integer> qd_register_parse_integer(const qd_y_format& mode,
                                                      std::string_view text, std::string& error) {
    const auto refuse = [&](std::string reason) {
        error = std::move(reason);
        return std::nullopt;
    };
    // A word size of 0 stands for 128 bits.
    const int size = mode.word_size ? mode.word_size : 128;
    if (!mode.integer || size < 1 || size > 128 || mode.radix < 0 || mode.radix > 3)
        return refuse("The calculator is not in an integer mode.");
    const Radix& radix = radices[mode.radix];
    const bool decimal = radix.base == 10, with_signs = mode.complement != qd_y_complement::none;
    text = trim(text);
    if (const Radix* suffix = suffix_of(text)) {
        // Both point into radices, so comparing addresses is enough.
        if (suffix != &radix)
            return refuse(
                format_text("The calculator is in %s mode, not %s.", radix.name, suffix->name));
        text.remove_suffix(2);
    }
    const bool minus = !text.empty() && text.front() == '-';
    if (minus && !decimal)
        return refuse("Enter a negative number in DEC mode, or its bit pattern here.");
    if (minus && !with_signs)
        return refuse("The calculator is in unsigned mode: negative numbers are not allowed.");
    if (minus || (!text.empty() && text.front() == '+')) text.remove_prefix(1);

    // In the other radices the text is a bit pattern, and FF is fine for 8 bits even in a
    // complement mode.
    const bool in_complement = decimal && with_signs;
    const auto too_large = [&] {
        return refuse(format_text("Too large for the %d-bit word size%s.", size,
                                  in_complement ? " in this complement mode" : ""));
    };
    // For 8 bits the shift by 120 leaves 255. The size was checked above, since a shift by 128
    // would be undefined.
    const wide all_ones = ~wide{0} >> (128 - size);
    wide value = 0;
    bool any = false;
    for (size_t at = 0; at < text.size(); ++at) {
        if (text[at] == ' ') continue;
        const auto digit = digit_value(text[at]);
        if (!digit || *digit >= radix.base)
            return refuse("'" + printable(character_at(text, at)) + "' is not a " + radix.name +
                          " digit.");
        // Tested before multiplying, so nothing overflows. With 8 bits in DEC, 25 followed by 6
        // fails, as (255 - 6) / 10 is 24, while 255 passes. The first test keeps the subtraction
        // from wrapping in very short words.
        if (*digit > all_ones || value > (all_ones - *digit) / radix.base) return too_large();
        value = value * radix.base + *digit;
        any = true;
    }
    if (!any) return refuse("Enter a number.");

    if (in_complement) {
        const wide sign_bit = wide{1} << (size - 1);
        // Two's complement reaches one further down than up: with 8 bits -128 is accepted, but 128
        // is not.
        const bool lowest = minus && mode.complement == qd_y_complement::twos && value == sign_bit;
        if (value >= sign_bit && !lowest) return too_large();
    }
    // With 8 bits, -5 becomes 251 in two's complement and 250 in ones' complement, where -0 gives
    // 255.
    if (minus) value = (mode.complement == qd_y_complement::ones ? ~value : ~value + 1) & all_ones;
    return wide_integer{static_cast<uint64_t>(value), static_cast<uint64_t>(value >> 64)};
}
