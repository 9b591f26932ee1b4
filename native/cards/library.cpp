/*
 * Reads a collection's XML manifest into entries, adds cards to it and turns it back into text.
 * The library keeps both the XML tree and the list of entries, and the n-th card element always
 * belongs to the n-th entry; opening and adding keep this order, and writing relies on it. Labels
 * are the exception: changes go to the entries alone and reach the XML when the text is made.
 * Checks on reading return a sentence for the user, and an empty string means that all is well.
 */
#include "cards/library.h"

#include <algorithm>
#include <fstream>

#include "base/files.h"
#include "base/text.h"
#include "cards/band.h"

namespace {

// Holds for reading and writing alike, so that a text made here is never too long to be opened
// again.
constexpr size_t largest_manifest = 1 << 20;
constexpr size_t label_size = 40;
constexpr std::string_view keys = "ABCDE";

// One row for each plain text element, shared by reading, checking and writing, so a new one needs
// only a row here. The order of the rows is the order in which a new card's elements are written.
// On reading, the size is one more than the longest text: 32 allows 31 bytes.
struct Field {
    const char* element;
    std::string qd_card_entry::*text;
    size_t size;
    bool required;
};
constexpr Field fields[] = {{"pac", &qd_card_entry::pac, 32, true},
                            {"id", &qd_card_entry::id, 24, true},
                            {"name", &qd_card_entry::name, 32, false},
                            {"first-track", &qd_card_entry::first_track, 24, false},
                            {"title", &qd_card_entry::title, 80, true},
                            {"file", &qd_card_entry::file, 256, true},
                            {"provenance", &qd_card_entry::provenance, 256, true}};

int most_steps(const qd_card_entry& entry) { return entry.hp65 ? 100 : 224; }

// In the collection's folder, whatever the manifest says.
bool is_file_name(std::string_view file) {
    // Separators and colons are refused, so the name cannot lead to another folder or drive. An
    // empty name passes; that "file" is required is checked apart from this.
    return file != "." && file != ".." && file.find_first_of("/\\:") == file.npos;
}

std::string value_of(const xml_element& element, const char* attribute) {
    const std::string* value = element.find(attribute);
    return value ? *value : "";
}

const xml_element* declaration_of(const xml_element& root, const std::string& pac) {
    // Looks through the whole manifest, so a pac may be declared after its cards. The pointer
    // leads into the root's children and does not outlast a change to that list.
    for (const auto& child : root.children)
        if (child.name == "pac" && value_of(child, "id") == pac) return &child;
    return nullptr;
}

bool is_taken(const qd_card_library& library, const qd_card_entry& entry) {
    return std::ranges::any_of(library.entries, [&](const qd_card_entry& other) {
        // An id has to be unique only within its pac.
        return other.pac == entry.pac && other.id == entry.id;
    });
}

// What follows returns what is wrong, in words for the user; nothing when all is well.

// An attribute that may only have this value, and only on a card of the HP-65.
std::string take_flag(const xml_element& element, const char* name, const char* only,
                      qd_card_entry& entry, bool qd_card_entry::*flag) {
    // Needs entry.hp65 to be set already. Without the attribute the flag becomes false, on a card
    // of either kind.
    const std::string* value = element.find(name);
    if (value && (!entry.hp65 || *value != only))
        return format_text("\"%s\" can only be \"%s\", on a card of the HP-65.", name, only);
    entry.*flag = value != nullptr;
    return {};
}

std::string take_text(const xml_element& child, size_t size, std::string& text) {
    if (child.text.size() >= size)
        return format_text("\"%s\" has more than %zu bytes.", child.name.c_str(), size - 1);
    text = child.text;
    return {};
}

std::string take_child(const xml_element& child, qd_card_entry& entry) {
    if (!child.children.empty()) return '"' + child.name + "\" can only hold text.";
    if (child.name == "label") {
        const std::string key = value_of(child, "key");
        if (key.size() != 1 || keys.find(key) == keys.npos)
            return "The \"key\" of a \"label\" is a letter from A to E.";
        // The key's place in "ABCDE" is the label's index, so C goes to labels[2].
        return take_text(child, label_size, entry.labels[keys.find(key)]);
    }
    if (child.name == "steps") {
        // Signs, blanks and long texts are refused besides numbers out of range. The limit depends
        // on the kind of card: 101 is too many for an HP-65 card but fine for an HP-67 one.
        const auto steps = parse_integer(child.text, 10);
        if (child.text.size() > 15 ||
            child.text.find_first_not_of("0123456789") != std::string::npos || !steps ||
            *steps > most_steps(entry))
            return format_text("\"steps\" is a number up to %d.", most_steps(entry));
        entry.steps = static_cast<int>(*steps);
        return {};
    }
    const auto field = std::ranges::find(fields, child.name, &Field::element);
    if (field == std::end(fields)) return '"' + child.name + "\" is unknown.";
    return take_text(child, field->size, entry.*field->text);
}

std::string read_card(const xml_element& element, qd_card_entry& entry) {
    const std::string* kind = element.find("kind");
    // Comes first, because the flags and the limit for steps depend on it. A card without a kind
    // is one of the HP-65.
    entry.hp65 = !kind || *kind == "hp65-prog";
    if (kind && !entry.hp65 && *kind != "hp67-xml")
        return "\"kind\" is \"hp65-prog\" or \"hp67-xml\".";
    std::string fault = take_flag(element, "angle", "rad", entry, &qd_card_entry::rad);
    if (fault.empty()) fault = take_flag(element, "start", "resume", entry, &qd_card_entry::resume);
    std::vector<std::string> seen;
    for (const auto& child : element.children) {
        if (!fault.empty()) break;
        std::string what = child.name;
        // Labels are told apart by their key: A and B may both be there, but a second A is a
        // repetition.
        if (what == "label") what += value_of(child, "key");
        const bool again = std::ranges::find(seen, what) != seen.end();
        fault = again ? '"' + child.name + "\" is there twice." : take_child(child, entry);
        seen.push_back(std::move(what));
    }
    // Checked after all children, when an element that is absent and one that is empty look the
    // same: both count as missing.
    for (const auto& field : fields)
        if (fault.empty() && field.required && (entry.*field.text).empty())
            fault = format_text("\"%s\" is missing.", field.element);
    if (fault.empty() && !is_file_name(entry.file))
        fault = "\"file\" is the name of a file in the same folder.";
    return fault;
}

std::string add_card(qd_card_library& library, const xml_element& element) {
    qd_card_entry entry;
    std::string fault = read_card(element, entry);
    if (!fault.empty()) return fault;
    const xml_element* pac = declaration_of(library.root, entry.pac);
    if (!pac) return "There is no \"pac\" with the \"id\" \"" + entry.pac + "\".";
    // All refusals come before the entry is stored, so a faulty card never joins the list.
    if (is_taken(library, entry)) return "Another card has its \"id\".";
    if (library.entries.size() == most_library_cards) return "It is one card too many.";
    entry.pac_name = value_of(*pac, "name");
    library.entries.push_back(std::move(entry));
    return {};
}

// How the user finds a card in the manifest.
std::string name_of(const xml_element& card, size_t number) {
    const auto id = std::ranges::find(card.children, "id", &xml_element::name);
    // The number is the card's place among the cards, not among all elements. The id may itself be
    // the fault, so it is cut to 23 bytes, the longest that is allowed.
    return format_text("Card %zu", number) +
           (id == card.children.end() ? "" : ", " + std::string(cut_at_character(id->text, 23)));
}

std::string directory_of(const std::string& path) {
    const std::string folder = folder_of(path);
    return folder.empty() ? "./" : folder;
}

}  // namespace

bool qd_card_library::user() const { return qd_attribute_is(root, "media", "user"); }

std::optional<qd_card_library> qd_card_library_open(const std::string& path, std::string& error) {
    const auto bytes = read_whole(path, largest_manifest);
    // The error is set before each check that may fail, so that a bare return explains itself;
    // read_xml gets the same string for its own words.
    error = "It is larger than 1 MiB, or nobody may read it.";
    auto root = bytes ? read_xml(*bytes, error, {.bytes = largest_manifest}) : std::nullopt;
    if (!root) return std::nullopt;
    error = "It does not begin with <library version=\"1\">.";
    if (root->name != "library" || !qd_attribute_is(*root, "version", "1")) return std::nullopt;
    qd_card_library library{std::move(*root), directory_of(path), {}};
    bool usable = false;  // even without a card
    for (const auto& child : library.root.children) {
        // One pac with a valid id is enough for a collection without cards, such as a newly
        // created one.
        if (child.name == "pac") usable |= qd_card_valid_text(value_of(child, "id"), 32, true);
        if (child.name == "pac" || child.name == "source") continue;
        const size_t number = library.entries.size() + 1;
        error =
            child.name == "card" ? add_card(library, child) : '"' + child.name + "\" is unknown.";
        // An empty error means that the card was taken. The first fault ends the reading, and no
        // partial library is returned.
        if (error.empty()) continue;
        if (child.name == "card") error = name_of(child, number) + ": " + error;
        return std::nullopt;
    }
    error = "It has no cards.";
    if (library.entries.empty() && !usable) return std::nullopt;
    error.clear();
    return library;
}

std::string qd_card_data_path(const qd_card_library& library, const qd_card_entry& entry) {
    if (entry.file.empty() || entry.file.find_first_of("/\\") != std::string::npos) return {};
    const std::string path = named_file(library.directory, entry.file);
    // Tries to open the file as well, so an empty path also stands for one that exists but cannot
    // be read.
    return file_exists(path) && std::ifstream(path) ? path : "";
}

std::optional<qd_card_library> qd_card_library_create(const std::string& path,
                                                      const std::string& pac,
                                                      const std::string& pac_name) {
    // Builds the collection in memory only; nothing is written to the path, which just gives the
    // folder.
    if (!qd_card_valid_text(pac, 32, true) || !qd_card_valid_text(pac_name, 80, true))
        return std::nullopt;
    const xml_element declared{"pac", {{"id", pac}, {"name", pac_name}}, "", {}};
    return qd_card_library{
        {"library", {{"version", "1"}, {"media", "user"}}, "", {declared}}, directory_of(path), {}};
}

bool qd_card_library_add(qd_card_library& library, qd_card_entry entry) {
    const xml_element* pac = declaration_of(library.root, entry.pac);
    const auto has_file = [&](const qd_card_entry& other) {
        // Names that differ only in case are one file on some systems, so "A.xml" and "a.xml" may
        // not both be listed.
        return equal_ignoring_case(other.file, entry.file);
    };
    if (!pac || library.entries.size() == most_library_cards || is_taken(library, entry) ||
        std::ranges::any_of(library.entries, has_file) || !is_file_name(entry.file) ||
        entry.steps < 0 || entry.steps > most_steps(entry) ||
        (!entry.hp65 && (entry.rad || entry.resume)))
        return false;
    for (const auto& field : fields)
        if (!qd_card_valid_text(entry.*field.text, field.size, field.required)) return false;
    for (const auto& label : entry.labels)
        if (!qd_card_valid_text(label, label_size)) return false;
    // Has to come before the card is appended to the root's children, which may move the element
    // that pac points to.
    entry.pac_name = value_of(*pac, "name");

    xml_element card{"card", {{"kind", entry.hp65 ? "hp65-prog" : "hp67-xml"}}, "", {}};
    if (entry.rad) card.attributes.emplace_back("angle", "rad");
    if (entry.resume) card.attributes.emplace_back("start", "resume");
    // Optional elements are left out when empty. Labels are not written here; qd_card_library_text
    // adds them.
    for (const auto& field : fields)
        if (field.required || !(entry.*field.text).empty())
            card.children.push_back({field.element, {}, entry.*field.text, {}});
    card.children.push_back({"steps", {}, std::to_string(entry.steps), {}});
    library.root.children.push_back(std::move(card));
    library.entries.push_back(std::move(entry));
    return true;
}

bool qd_card_library_set_labels(qd_card_library& library, size_t index,
                                const std::array<std::string, 5>& labels) {
    if (index >= library.entries.size()) return false;
    qd_card_entry& entry = library.entries[index];
    // All five are checked before any is stored, so a refusal leaves the old labels whole.
    for (const auto& label : labels)
        if (!qd_card_valid_label(label, entry.hp65)) return false;
    entry.labels = labels;
    return true;
}

std::string qd_card_library_text(const qd_card_library& library) {
    xml_element root = library.root;
    auto entry = library.entries.begin();
    for (auto& child : root.children) {
        if (child.name != "card") continue;
        // Old labels are dropped and all five written anew from the entry, empty ones included.
        // The work is done on a copy, so the library itself does not change.
        std::erase_if(child.children, [](const auto& part) { return part.name == "label"; });
        for (size_t i = 0; i < keys.size(); ++i)
            child.children.push_back(
                {"label", {{"key", std::string(1, keys[i])}}, entry->labels[i], {}});
        // Advances for card elements only, past pac and source, to stay in step with the entries.
        ++entry;
    }
    std::string text = write_xml(root);
    // An empty text means that the manifest has grown beyond what qd_card_library_open accepts.
    return text.size() > largest_manifest ? "" : text;
}
