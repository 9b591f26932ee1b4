#include "object_file.h"

#include <sstream>

#include "base/text.h"
#include "engine/tables.h"

std::vector<rom_line> read_object_file(const std::string& text, int arch, std::string& error) {
    // Nobody settled how a dump of the HP-01 looks: it is read like one of the HP-35.
    const processor_ops* ops =
        sim_processor_dispatch(arch == arch_cricket ? int{arch_classic} : arch);
    if (!ops || !ops->parse_object_line) {
        error = "there is no reader for this architecture";
        return {};
    }
    std::vector<rom_line> words;
    std::istringstream lines(text);
    bool listing = false;
    int number = 0, unread = 0;
    for (std::string line; std::getline(lines, line);) {
        ++number;
        const std::string object(trim(line));
        auto word = ops->parse_object_line(object);
        if (!word && ops->parse_listing_line) {
            word = ops->parse_listing_line(line);
            listing |= word.has_value();
        }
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
    if (unread && !listing) error = format_text("line %d holds no word", unread);
    if (error.empty() && words.empty()) error = "there is no word in it";
    return error.empty() ? words : std::vector<rom_line>{};
}
