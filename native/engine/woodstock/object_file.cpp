// Lines of Woodstock object files, "[banks]ADDR:WORD" in octal, and of their listings.
#include "engine/object_line.h"

#include "engine/woodstock/woodstock.h"

namespace {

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
    const auto banks = take_banks(line);
    auto word = parse_address_and_word(line, 8, 4);
    if (!banks || !word) return std::nullopt;
    word->banks = *banks;
    return word;
}

std::optional<rom_line> woodstock_parse_listing_line(std::string_view line) {
    constexpr size_t word_column = 9, address_column = 15, digits = 4;
    if (line.size() < address_column + digits) return std::nullopt;
    const auto address = parse_digits(line.substr(address_column, digits), 8);
    const auto word = parse_digits(line.substr(word_column, digits), 8);
    if (!address || !word) return std::nullopt;
    return rom_line{1, *address, *word};
}
