/*
 * Checks what is printed on a card and turns it into a "card-slot" element and back. Reading is
 * strict: one missing or invalid attribute rejects the whole band, so a caller never gets half of
 * one. Writing puts out each attribute that reading asks for, and reading and writing share one
 * table of text fields, so that names and limits can't drift apart.
 */
#include "cards/band.h"

#include <algorithm>
#include <span>

#include "base/unicode.h"

namespace {

constexpr const char* keys[] = {"A", "B", "C", "D", "E"};

// Ties an attribute to the member that holds its text. The size is in bytes and is itself too
// long: 32 admits up to 31.
struct Field {
    const char* name;
    std::string card_band::*text;
    size_t size;
};
// The order matters to the writer, which takes the first four together and puts the title in later
// by itself. A new field has to respect that.
constexpr Field fields[] = {{"pac", &card_band::pac, 32},
                            {"id", &card_band::id, 24},
                            {"file", &card_band::file, 256},
                            {"name", &card_band::name, 32},
                            {"title", &card_band::title, 80}};
constexpr size_t label_size = 40;

// A single digit up to `most`.
std::optional<int> digit_of(const xml_element& element, const char* name, int most) {
    const std::string* text = element.find(name);
    if (!text || text->size() != 1 || (*text)[0] < '0' || (*text)[0] > '0' + most)
        return std::nullopt;
    return (*text)[0] - '0';
}

// An absent attribute fails just as a bad one does; an empty one passes. The text is left alone on
// failure.
bool take_text(const xml_element& element, const char* name, size_t size, std::string& text) {
    const std::string* value = element.find(name);
    if (!value || !qd_card_valid_text(*value, size)) return false;
    text = *value;
    return true;
}

// Cards that are named otherwise today. Files that were written before find them in their
// collection.
struct Renamed {
    const char *pac, *old_id, *old_file, *id, *file;
};
constexpr Renamed renamed[] = {
    {"games67", "GM17", "GM-17.xml", "GA17A-1", "GA-17A-1.xml"},
    {"games67", "GM17-2", "GM-17-2.xml", "GA17A-2", "GA-17A-2.xml"},
};

}  // namespace

bool qd_card_valid_text(std::string_view text, size_t size, bool required) {
    if (text.size() >= size || (required && text.empty())) return false;
    while (!text.empty()) {
        const auto character = take_valid_character(text);
        // XML 1.0 allows neither these two code points nor the control characters refused below,
        // so text that passes can be written to a file.
        if (!character || *character == 0xFFFE || *character == 0xFFFF) return false;
        if (*character < ' ' && *character != '\t' && *character != '\n' && *character != '\r')
            return false;
    }
    return true;
}

bool qd_card_valid_label(std::string_view text, bool hp65) {
    // Counts line ends, not lines: one line end makes two lines.
    return qd_card_valid_text(text, label_size) && std::ranges::count(text, '\n') <= (hp65 ? 2 : 1);
}

bool qd_attribute_is(const xml_element& element, std::string_view name, std::string_view value) {
    const std::string* text = element.find(name);
    return text && *text == value;
}

std::optional<card_band> qd_card_slot_read(const xml_element& element) {
    card_band band;
    const auto side = digit_of(element, "side", 2);
    const auto clipped = digit_of(element, "clipped", 3);
    const auto labelled = digit_of(element, "labelled", 1);
    // A stored band always has a side, so 0 is refused here although digit_of lets it through.
    if (!side || *side == 0 || !clipped || !labelled) return std::nullopt;
    band.side = *side;
    band.clipped = static_cast<unsigned>(*clipped);
    band.labelled = *labelled == 1;
    for (const auto& [name, text, size] : fields)
        if (!take_text(element, name, size, band.*text)) return std::nullopt;
    for (size_t i = 0; i < band.labels.size(); ++i)
        if (!take_text(element, keys[i], label_size, band.labels[i])) return std::nullopt;
    // Only a match of collection, id and file together is renamed: "games67", "GM17", "GM-17.xml"
    // becomes "GA17A-1" in "GA-17A-1.xml". The shown name and title stay as they were read.
    for (const auto& [pac, old_id, old_file, id, file] : renamed)
        if (band.pac == pac && band.id == old_id && band.file == old_file) {
            band.id = id;
            band.file = file;
        }
    return band;
}

xml_element qd_card_slot_element(const std::string& model, const card_band& band) {
    xml_element element{"card-slot", {{"model", model}}, "", {}};
    const auto add = [&](const char* name, std::string value) {
        element.attributes.emplace_back(name, std::move(value));
    };
    if (band.hp65_source) add("source-model", "65");
    for (const auto& [name, text, size] : std::span(fields).first<4>()) add(name, band.*text);
    // A band without a card, side 0, is written as side 1, since the reader refuses 0.
    add("side", band.side == 2 ? "2" : "1");
    // Keeps the two bits that stand for sides, and with them the range 0 to 3 that the reader
    // accepts.
    add("clipped", std::to_string(band.clipped & 3));
    add("labelled", band.labelled ? "1" : "0");
    add("title", band.title);
    for (size_t i = 0; i < band.labels.size(); ++i) add(keys[i], band.labels[i]);
    return element;
}

std::string qd_card_slot_text(const std::string& model, const card_band& band) {
    std::string text = write_xml(qd_card_slot_element(model, band));
    text.erase(0, text.find('\n') + 1);  // the declaration
    // Drops the last line end, as the callers that write files add their own.
    text.pop_back();
    return text;
}
