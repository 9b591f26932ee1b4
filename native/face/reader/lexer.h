// The words of a face file's line.
#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <vector>

namespace face_file {

struct token {
    std::string_view text;
    bool quoted = false;

    // A word of the format itself, which a quoted text never is.
    bool is(std::string_view word) const { return !quoted && text == word; }
};
using fields = std::span<const token>;

// Empty for a blank line or a comment; nothing when a quote stays open or there are over 128 words.
std::optional<std::vector<token>> split_line(std::string_view line);

}  // namespace face_file
