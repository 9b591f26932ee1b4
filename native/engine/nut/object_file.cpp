// Lines of a Nut object file: "ADDR:WRD", hexadecimal.
#include <cstdio>

#include "engine/nut/nut.h"

namespace {

// The complaint is a printf format whose %o gets the value of the digits before the bad one: for
// "12x4" that is 0x12, printed as 22.
std::optional<int> hexadecimal(std::string_view digits, const char* complaint) {
    constexpr std::string_view values = "0123456789abcdef";
    int value = 0;
    for (char c : digits) {
        const size_t digit = values.find(c >= 'A' && c <= 'F' ? static_cast<char>(c + 32) : c);
        if (digit == std::string_view::npos) {
            std::fprintf(stderr, complaint, value);
            return std::nullopt;
        }
        value = value << 4 | static_cast<int>(digit);
    }
    return value;
}

}  // namespace

// Lines of another length and lines that begin with # are skipped silently; a line of eight
// characters with a wrong separator or digit is also reported on stderr.
std::optional<rom_line> nut_parse_object_line(std::string_view line) {
    if (line.size() != 8 || line[0] == '#') return std::nullopt;
    if (line[4] != ':') {
        std::fputs("invalid object file format\n", stderr);
        return std::nullopt;
    }
    const auto address = hexadecimal(line.substr(0, 4), "invalid address %o\n");
    if (!address) return std::nullopt;
    const auto word = hexadecimal(line.substr(5), "invalid opcode %o\n");
    if (!word) return std::nullopt;
    return rom_line{1, *address, *word};
}
