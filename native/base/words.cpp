/*
 * Splits, joins and searches short texts, such as lists of names parted by blanks. What words
 * returns are views, valid only as long as the text they were cut from.
 */
#include "base/words.h"

#include <algorithm>

#include "base/text.h"

std::vector<std::string_view> words(std::string_view text, std::string_view separators) {
    std::vector<std::string_view> found;
    // Starting at the next byte that is no separator means that several in a row give no empty
    // words.
    for (size_t start = 0; (start = text.find_first_not_of(separators, start)) != text.npos;) {
        const size_t end = std::min(text.find_first_of(separators, start), text.size());
        found.push_back(text.substr(start, end - start));
        start = end;
    }
    return found;
}

bool has_word(std::string_view text, std::string_view word) {
    // A hit inside a longer word does not end the search: in "15c-ce 15c", "15c" fails at 0,
    // before the dash, and fits at 7.
    for (size_t at = 0; (at = text.find(word, at)) != text.npos; ++at) {
        const size_t end = at + word.size();
        if ((at == 0 || text[at - 1] == ' ') && (end == text.size() || text[end] == ' '))
            return !word.empty();
    }
    return false;
}

std::string join(const std::vector<std::string>& parts, std::string_view between) {
    std::string text;
    for (const auto& part : parts) {
        // Compares addresses, not contents, so a part equal to the first still gets its separator.
        if (&part != &parts.front()) text += between;
        text += part;
    }
    return text;
}

bool begins(std::string_view text, std::string_view word) {
    return equal_ignoring_case(text.substr(0, word.size()), word);
}

bool starts_with_any(std::string_view text, std::initializer_list<std::string_view> starts) {
    return std::ranges::any_of(starts, [&](auto start) { return text.starts_with(start); });
}

std::string respelled(std::string_view text, std::span<const Spelling> table) {
    std::string result;
    while (!text.empty()) {
        // The first row that fits wins, so a longer spelling has to stand before its own
        // beginning. None may be empty, or the loop would not advance.
        const auto fits = std::find_if(table.begin(), table.end(), [&](const auto& row) {
            return text.starts_with(row.written);
        });
        const bool found = fits != table.end();
        result += found ? fits->read : text.substr(0, 1);
        text.remove_prefix(found ? fits->written.size() : 1);
    }
    return result;
}

bool is_blank(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }
bool is_digit(char c) { return c >= '0' && c <= '9'; }

bool all_digits(std::string_view text) {
    return !text.empty() && std::all_of(text.begin(), text.end(), is_digit);
}
