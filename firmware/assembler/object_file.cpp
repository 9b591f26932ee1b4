/*
 * Turns the text of a dump or a listing into words, with the line parsers of the processor's own
 * table. The whole text is looked through first to tell which of the two it is, and then each line
 * is held to that form. A line that does not fit, or that contradicts an earlier one, ends the
 * reading with its number in the error and no words at all.
 */
#include "object_file.h"

#include <algorithm>
#include <map>
#include <sstream>

#include "base/text.h"
#include "engine/tables.h"

namespace {

// "0123:3e0" for "0123: 3e0" and "0123 3e0", too, with or without "[banks]" in front.
std::string with_colon(const std::string& line) {
    // The address has four digits. For "[1]0123 3e0" `end` is 3 + 4 = 7, and the blank there
    // becomes a colon. Without a closing bracket, npos + 1 wraps to 0.
    constexpr size_t address = 4;
    const size_t end = (line.starts_with('[') ? line.find(']') + 1 : 0) + address;
    const size_t word = line.find_first_not_of(": \t", std::min(end, line.size()));
    // With no word, or no separator behind the fourth digit, the line is left for the parser to
    // judge.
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
    const auto listed = [&](const std::string& line) {
        return ops->parse_listing_line ? ops->parse_listing_line(line) : std::nullopt;
    };
    std::vector<std::string> lines;
    std::istringstream in(text);
    for (std::string line; std::getline(in, line);) lines.push_back(line);
    // Between the words of a listing there are lines of its own; in a dump such a line is a lost
    // word.
    const bool listing = std::ranges::any_of(lines, &std::optional<rom_line>::has_value, listed);

    std::vector<rom_line> words;
    // Tells a harmless repetition from a contradiction: the same word again at an address is
    // accepted.
    std::map<std::pair<int, int>, int> known;  // by bank and address
    int number = 0;
    const auto refuse = [&](const char* why) {
        error = format_text("line %d ", number) + why + what_is_wanted(arch);
        return std::vector<rom_line>{};
    };
    for (const std::string& line : lines) {
        ++number;
        // A # starts a comment in a dump. The listing parser gets the line uncut.
        const std::string object(trim(line.substr(0, line.find('#'))));
        const auto dumped = ops->parse_object_line(with_colon(object));
        const auto word = listing ? listed(line) : dumped;
        if (!word) {
            // Skipping this line like the other lines of a listing would lose its word silently.
            if (listing && dumped) return refuse("is of a dump, and others are of a listing");
            if (!listing && !object.empty()) return refuse("holds no word");
            continue;
        }
        if (word->word > 0x3FF) return refuse("has a word of more than ten bits");
        // `banks` has one bit for each bank, so a word in several banks is compared in each of
        // them.
        for (int bank = 0; word->banks >> bank; ++bank)
            if (word->banks >> bank & 1 &&
                known.emplace(std::pair(bank, word->address), word->word).first->second !=
                    word->word)
                return refuse("has another word for an address that was there before");
        words.push_back(*word);
    }
    if (words.empty()) error = "there is no word in it" + what_is_wanted(arch);
    return words;
}
