/*
 * Cuts a line from the front into views of the caller's text, which must outlive the tokens;
 * quoted text knows no escapes.
 */
#include "face/reader/lexer.h"

namespace face_file {
namespace {
constexpr size_t most_tokens = 128;
constexpr std::string_view spaces = " \t\r";

// Expects at least one character. "# note" is a comment but "#abc" stays a word.
bool starts_comment(std::string_view rest) {
    return rest[0] == '#' && (rest.size() == 1 || spaces.find(rest[1]) != spaces.npos);
}
}  // namespace

std::optional<std::vector<token>> split_line(std::string_view line) {
    std::vector<token> tokens;
    while (true) {
        const size_t start = line.find_first_not_of(spaces);
        if (start == line.npos || starts_comment(line.substr(start))) return tokens;
        // Follows the end test, so exactly 128 words still pass.
        if (tokens.size() == most_tokens) return std::nullopt;
        line.remove_prefix(start);
        if (line[0] == '"') {
            const size_t end = line.find('"', 1);
            if (end == line.npos) return std::nullopt;
            tokens.push_back({line.substr(1, end - 1), true});
            line.remove_prefix(end + 1);
        } else {
            const size_t end = std::min(line.find_first_of(spaces), line.size());
            tokens.push_back({line.substr(0, end)});
            line.remove_prefix(end);
        }
    }
}

}  // namespace face_file
