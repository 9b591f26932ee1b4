// The first line is the digest of the module file; each other one has page, bank, address and name.
#include "engine/nut/module_labels.h"

#include <algorithm>
#include <optional>
#include <set>

#include "base/files.h"
#include "base/text.h"

namespace {

// The limits bound what a text file can make the program hold: longest_line counts characters
// without the line break, and file_limit is 4 MiB.
constexpr size_t most_labels = 4096;
constexpr size_t longest_line = 179;
constexpr size_t longest_name = 63;
constexpr size_t file_limit = 4 << 20;

// Cuts the first line off rest and returns it as a view into the same text, so the text must
// outlive it. Both min calls turn "not found" into the end of the text, so a last line without a
// line break is taken whole and rest becomes empty.
std::string_view take_line(std::string_view& rest) {
    const size_t end = std::min(rest.find('\n'), rest.size());
    std::string_view line = rest.substr(0, end);
    rest.remove_prefix(std::min(end + 1, rest.size()));
    if (line.ends_with('\r')) line.remove_suffix(1);
    return line;
}

// Returns an empty word once nothing but blanks is left. parse_label relies on that: has_only
// refuses an empty word, so a missing field needs no test of its own.
std::string_view take_word(std::string_view& rest) {
    rest.remove_prefix(std::min(rest.find_first_not_of(" \t"), rest.size()));
    const std::string_view word = rest.substr(0, rest.find_first_of(" \t"));
    rest.remove_prefix(word.size());
    return word;
}

bool has_only(std::string_view word, std::string_view allowed) {
    return !word.empty() && word.find_first_not_of(allowed) == std::string_view::npos;
}

// Reads "12 1 0A3 START" as page 12, bank 0, address 0xA3 and the name START. The bank counts from
// 1 in the file and from 0 in the label.
std::optional<private_label> parse_label(std::string_view line, int page_count) {
    constexpr std::string_view digits = "0123456789", hex_digits = "0123456789abcdefABCDEF";
    constexpr std::string_view name_characters =
        "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_.$-";
    if (line.size() > longest_line) return std::nullopt;
    const std::string_view page = take_word(line), bank = take_word(line),
                           address = take_word(line), name = take_word(line);
    if (!take_word(line).empty()) return std::nullopt;
    if (!has_only(page, digits) || page.size() > 3) return std::nullopt;
    if (!has_only(bank, "1234") || bank.size() > 1) return std::nullopt;
    if (!has_only(address, hex_digits) || address.size() != 3) return std::nullopt;
    if (!has_only(name, name_characters) || name.size() > longest_name) return std::nullopt;
    // The integers are taken without a test because the checks above have left one to three valid
    // digits in each.
    private_label label{static_cast<int>(*parse_integer(page, 10)), bank[0] - '1',
                        static_cast<int>(*parse_integer(address, 16)), std::string(name)};
    if (label.page >= page_count) return std::nullopt;
    return label;
}

}  // namespace

std::vector<private_label> read_private_labels(const std::string& module_path,
                                               std::string_view digest, int page_count) {
    const auto text = read_text(module_path + ".sym", file_limit);
    if (!text) return {};
    std::string_view rest = *text;
    // The digest ties the names to one exact module file. After any change to that file the
    // addresses may mean something else, so all the names are dropped.
    if (take_line(rest) != digest) return {};
    std::vector<private_label> labels;
    std::set<std::array<int, 3>> places;
    while (!rest.empty()) {
        const std::string_view line = take_line(rest);
        if (line.empty() || line.front() == '#') continue;
        // A single bad line, a label beyond the 4096th or a second one for the same page, bank and
        // address discards the labels read so far too. The same name at two places is accepted.
        auto label = parse_label(line, page_count);
        if (!label || labels.size() == most_labels ||
            !places.insert({label->page, label->bank, label->address}).second)
            return {};
        labels.push_back(std::move(*label));
    }
    return labels;
}
