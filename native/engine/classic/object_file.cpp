// Lines of ROM dumps, "ADDR:WORD" in octal, and of listings:
//
//     .......L00012:  ..1..1..11   the source
#include "engine/object_line.h"

#include "engine/classic/classic.h"

std::optional<rom_line> classic_parse_object_line(std::string_view line) {
    return parse_address_and_word(line, 8, 4);
}

// The five octal digits hold group, rom and a three-digit address: 13245 is group 1, rom 3, word
// 0245, which becomes 1 << 11 | 3 << 8 | 0245.
std::optional<rom_line> classic_parse_listing_line(std::string_view line) {
    constexpr size_t first_bit = 16, bits = 10;
    if (line.size() < first_bit + bits || line[7] != 'L' || line[13] != ':') return std::nullopt;
    const auto place = parse_digits(line.substr(8, 5), 8);
    if (!place) return std::nullopt;
    const int group = *place >> 12, rom = *place >> 9 & 7, address = *place & 0777;
    // Three octal digits reach 0777, but a ROM has 256 words, and a larger address would spill
    // into the rom bits.
    if (group > 1 || address > 255) return std::nullopt;
    int word = 0;
    for (const char bit : line.substr(first_bit, bits)) {
        if (bit != '1' && bit != '.') return std::nullopt;
        // The leftmost mark is the highest bit: ..1..1..11 is 0223.
        word = word << 1 | (bit == '1');
    }
    return rom_line{1, group << 11 | rom << 8 | address, word};
}
