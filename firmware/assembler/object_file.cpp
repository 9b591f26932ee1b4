#include "object_file.h"

#include <sstream>

#include "base/text.h"
#include "engine/tables.h"

namespace {

// "0123:3e0" for "0123: 3e0" and "0123 3e0", too, with or without "[banks]" in front.
std::string with_colon(const std::string& line) {
    constexpr size_t address = 4;
    const size_t end = (line.starts_with('[') ? line.find(']') + 1 : 0) + address;
    const size_t word = line.find_first_not_of(": \t", std::min(end, line.size()));
    if (word == std::string::npos || word == end) return line;
    return line.substr(0, end) + ':' + line.substr(word);
}

std::string what_is_wanted(int arch) {
    return std::string(". A dump has one word a line, its address in front: ") +
           (arch == arch_nut ? "0123:3e0, in hexadecimal" : "0123:1740, in octal") +
           ". docs/calculators.md shows the forms";
}

}  // namespace

std::vector<rom_line> read_object_file(const std::string& text, int arch, std::string& error) {
    // Nobody settled how a dump of the HP-01 looks: it is read like one of the HP-35.
    const processor_ops* ops =
        sim_processor_dispatch(arch == arch_cricket ? int{arch_classic} : arch);
    if (!ops || !ops->parse_object_line) {
        error = "there is no reader for this architecture";
        return {};
    }
    if (text.find('\0') != std::string::npos) {
        error = "this is no text file" + what_is_wanted(arch);
        return {};
    }
    std::vector<rom_line> words;
    std::istringstream lines(text);
    bool listing = false;
    int number = 0, unread = 0;
    for (std::string line; std::getline(lines, line);) {
        ++number;
        const std::string object(trim(line));
        // The listing first: a line of it that has but word and address would look like a dump's.
        auto word = ops->parse_listing_line ? ops->parse_listing_line(line) : std::nullopt;
        listing |= word.has_value();
        if (!word) word = ops->parse_object_line(with_colon(object));
        if (word && (word->word < 0 || word->word > 0x3FF)) {
            error = format_text("line %d: the word has more than ten bits", number);
            return {};
        }
        if (word)
            words.push_back(*word);
        else if (!unread && !object.empty() && object[0] != '#')
            unread = number;
    }
    // A listing has lines of its own between the words; in a dump such a line is a lost word.
    if (unread && !listing)
        error = format_text("line %d holds no word", unread) + what_is_wanted(arch);
    if (error.empty() && words.empty()) error = "there is no word in it" + what_is_wanted(arch);
    return error.empty() ? words : std::vector<rom_line>{};
}
