/*
 * Reads numbers in a given radix and, with them, the address and word of a dump line, giving
 * nothing when the form is wrong.
 */
#include "engine/object_line.h"

std::optional<int> parse_digits(std::string_view digits, int radix) {
    constexpr std::string_view values = "0123456789abcdef";
    int value = 0;
    for (const char c : digits) {
        const size_t digit = values.find(c >= 'A' && c <= 'F' ? static_cast<char>(c + 32) : c);
        // An unknown character gives npos, which exceeds any radix, so one test also refuses an 8
        // in octal.
        if (digit >= static_cast<size_t>(radix)) return std::nullopt;
        value = value * radix + static_cast<int>(digit);
    }
    return value;
}

std::optional<rom_line> parse_address_and_word(std::string_view line, int radix,
                                               size_t word_digits) {
    // The length comes first, so that line[4] exists.
    if (line.size() != 5 + word_digits || line[4] != ':') return std::nullopt;
    const auto address = parse_digits(line.substr(0, 4), radix);
    const auto word = parse_digits(line.substr(5), radix);
    if (!address || !word) return std::nullopt;
    return rom_line{1, *address, *word};
}
