// Lines of Woodstock object files, "[banks]ADDR:WORD" in octal, and of their listings.
#include "engine/object_line.h"

#include <cstdio>

#include "engine/woodstock/woodstock.h"

namespace {

std::optional<rom_line> refuse(const char* complaint, std::string_view line) {
    std::fprintf(stderr, "%s in object line '%.*s'\n", complaint, static_cast<int>(line.size()),
                 line.data());
    return std::nullopt;
}

// Takes "[01]" off the front of the line. None when a bank does not exist or the bracket is open.
std::optional<unsigned> take_banks(std::string_view& line) {
    constexpr unsigned first_two = 3;
    if (line.empty() || line[0] != '[') return first_two;
    unsigned banks = 0;
    for (size_t n = 1; n < line.size(); ++n) {
        const char c = line[n];
        if (c == ']') {
            line.remove_prefix(n + 1);
            return banks;
        }
        if (c < '0' || c > '7') break;
        banks |= 1u << (c - '0');
    }
    return std::nullopt;
}

}  // namespace

std::optional<rom_line> woodstock_parse_object_line(std::string_view line) {
    if (line.empty() || line[0] == '#') return std::nullopt;
    std::string_view rest = line;
    const auto banks = take_banks(rest);
    if (!banks) return refuse("invalid bank", line);
    if (rest.size() != 9 && rest.size() != 10) return std::nullopt;
    if (rest[4] != ':') return refuse("no colon", line);
    const auto address = parse_digits(rest.substr(0, 4), 8),
               word = parse_digits(rest.substr(5, 4), 8);
    if (!address) return refuse("invalid address", line);
    if (!word) return refuse("invalid opcode", line);
    return rom_line{*banks, *address, *word};
}

std::optional<rom_line> woodstock_parse_listing_line(std::string_view line) {
    constexpr size_t word_column = 9, address_column = 15, digits = 4;
    if (line.size() < address_column + digits) return std::nullopt;
    const auto address =
        parse_digits(line.substr(address_column, digits), 8, "invalid address %o\n");
    if (!address) return std::nullopt;
    const auto word = parse_digits(line.substr(word_column, digits), 8, "invalid opcode %o\n");
    if (!word) return std::nullopt;
    return rom_line{1, *address, *word};
}
