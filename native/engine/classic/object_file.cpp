// Lines of ROM dumps, "ADDR:WORD" in octal, and of listings:
//
//     .......L00012:  ..1..1..11   the source
#include <cstdio>

#include "engine/classic/classic.h"

namespace {

std::optional<int> octal(std::string_view digits, const char* complaint) {
    int value = 0;
    for (const char c : digits) {
        if (c < '0' || c > '7') {
            std::fprintf(stderr, complaint, static_cast<unsigned>(value));
            return std::nullopt;
        }
        value = value << 3 | (c - '0');
    }
    return value;
}

}  // namespace

std::optional<rom_line> classic_parse_object_line(std::string_view line) {
    if (line.size() != 9 || line[0] == '#') return std::nullopt;
    if (line[4] != ':') {
        std::fputs("invalid object file format\n", stderr);
        return std::nullopt;
    }
    const auto address = octal(line.substr(0, 4), "invalid address %o\n");
    if (!address) return std::nullopt;
    const auto word = octal(line.substr(5), "invalid opcode %o\n");
    if (!word) return std::nullopt;
    return rom_line{1, *address, *word};
}

std::optional<rom_line> classic_parse_listing_line(std::string_view line) {
    constexpr size_t first_bit = 16, bits = 10;
    if (line.size() < first_bit + bits || line[7] != 'L' || line[13] != ':') return std::nullopt;
    const auto place = octal(line.substr(8, 5), "bad address format\n");
    if (!place) return std::nullopt;
    const int group = *place >> 12, rom = *place >> 9 & 7, address = *place & 0777;
    if (group > 1 || address > 255) {
        std::fprintf(stderr, "bad address: group %o rom %o addr %03o\n",
                     static_cast<unsigned>(group), static_cast<unsigned>(rom),
                     static_cast<unsigned>(address));
        return std::nullopt;
    }
    int word = 0;
    for (const char bit : line.substr(first_bit, bits)) {
        if (bit != '1' && bit != '.') {
            std::fputs("bad opcode\n", stderr);
            return std::nullopt;
        }
        word = word << 1 | (bit == '1');
    }
    return rom_line{1, group << 11 | rom << 8 | address, word};
}
