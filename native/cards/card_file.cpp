/*
 * Reads and writes card files: an XML "magcard" with the words of one side, or a program text of
 * the HP-65 with an optional lettering behind it. Readers give either a complete card or nothing,
 * also when only the band is bad. Writers build the whole text first and hand it to an atomic
 * write.
 */
#include "cards/card_file.h"

#include <algorithm>

#include "base/atomic_file.h"
#include "base/files.h"
#include "base/text.h"
#include "listing/hp65.h"

namespace {

constexpr size_t largest_file = 65536;
constexpr size_t largest_lettering = 8191;
constexpr std::string_view lettering_line = "CARD QD-LABEL";

// Blanks may stand before the number.
std::optional<uint32_t> word_of(const xml_element& element) {
    std::string_view text = element.text;
    // Text of blanks alone gives npos here; the minimum turns that into an empty view, which is
    // refused next.
    text.remove_prefix(std::min(text.find_first_not_of(" \t\n\r"), text.size()));
    if (!element.children.empty() || text.empty() || text[0] == '-') return std::nullopt;
    const auto word = parse_integer(text, 16);
    if (!word || *word > 0xFFF'FFFF) return std::nullopt;
    return static_cast<uint32_t>(*word);
}

// Where the line with the lettering's name begins, and where the lettering does.
struct Lettering {
    size_t line = std::string_view::npos, begin = std::string_view::npos;
};
// In "AB\nCARD QD-LABEL\n<x" the line begins at 3 and the lettering at 17. The name must fill its
// line, though a carriage return may follow it, and a line end must come after.
Lettering find_lettering(std::string_view text) {
    for (size_t at = 0; at < text.size();) {
        const size_t end = std::min(text.find('\n', at), text.size());
        std::string_view line = text.substr(at, end - at);
        if (line.ends_with('\r')) line.remove_suffix(1);
        if (line == lettering_line && end < text.size()) return {at, end + 1};
        // For a last line without a line end this is one past the size, which ends the loop.
        at = end + 1;
    }
    return {};
}

}  // namespace

std::optional<magcard> qd_magcard_read(const std::string& path) {
    const auto bytes = read_whole(path, largest_file);
    std::string ignored;
    const auto root = bytes ? read_xml(*bytes, ignored) : std::nullopt;
    if (!root || root->name != "magcard" || !qd_attribute_is(*root, "version", "1.0") ||
        !qd_attribute_is(*root, "word-size", "28") || !qd_attribute_is(*root, "word-count", "34"))
        return std::nullopt;
    magcard card;
    card.side.write_protect = qd_attribute_is(*root, "write-protect", "1");
    size_t count = 0;
    for (const auto& child : root->children) {
        // The band may stand before, between or after the words and doesn't count as one.
        if (child.name == "card-slot") {
            card.band = qd_card_slot_read(child);
            if (!card.band) return std::nullopt;
            continue;
        }
        const auto word = word_of(child);
        // The count is compared before the word is stored, so a surplus word rejects the file
        // instead of running past the array.
        if (child.name != "word" || count == std::size(card.side.words) || !word)
            return std::nullopt;
        card.side.words[count++] = *word;
    }
    if (count != std::size(card.side.words)) return std::nullopt;
    return card;
}

bool qd_magcard_write(const std::string& path, const crc_card& side, const card_band* band,
                      const std::string& model) {
    std::string text = format_text(
        "<?xml version=\"1.0\"?>\n<magcard version=\"1.0\" word-size=\"28\" word-count=\"34\" "
        "write-protect=\"%d\">\n",
        side.write_protect);
    // Seven hexadecimal digits hold 28 bits: 0x1F becomes 000001f. A larger value would take eight
    // digits and be refused on reading.
    for (const uint32_t word : side.words) text += format_text("  <word>%07x</word>\n", word);
    if (band) text += "  " + qd_card_slot_text(model, *band) + "\n";
    return qd_write_file_atomic(path, text + "</magcard>\n");
}

bool qd_card_is_second_side(const crc_card& side) {
    // The top four of the 28 bits tell the kind: a first word of 4123456 gives 4.
    const uint32_t kind = side.words[0] >> 24;
    return kind == 2 || kind == 4;
}

std::optional<hp65_card> qd_hp65_card_file(const std::string& path) {
    const auto text = read_text(path, largest_file);
    if (!text || text->find('\0') != std::string::npos) return std::nullopt;
    const auto [line, begin] = find_lettering(*text);
    // Without lettering, line is npos and the program is the whole text.
    hp65_card card{text->substr(0, line), {}};
    // The codes themselves are not kept; the call only tests that the program is a valid listing.
    if (!qd_hp65_listing_codes(card.program)) return std::nullopt;
    if (begin == std::string::npos) return card;
    std::string ignored;
    // The limits allow one element and no children, so nothing nested can come in with the
    // lettering.
    const auto element = read_xml(std::string_view(*text).substr(begin), ignored,
                                  {.bytes = largest_lettering, .elements = 1});
    if (!element || element->name != "card-slot") return std::nullopt;
    card.band = qd_card_slot_read(*element);
    if (!card.band) return std::nullopt;
    return card;
}

bool qd_hp65_card_file_write(const std::string& path, const std::string& program,
                             const card_band* band) {
    std::string text = program;
    // The program has to end with a line end. Otherwise the lettering's name would join its last
    // line and not be found on reading.
    if (band) text += std::string(lettering_line) + "\n" + qd_card_slot_text("65", *band) + "\n";
    return qd_write_file_atomic(path, text);
}
