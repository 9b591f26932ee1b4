// A collection of magnetic cards: a folder with a list of them, manifest.xml, and a data file for
// each side of a card. The HP-65's are program cards, the others magnetic-card files.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "base/xml.h"

struct qd_card_entry {
    bool hp65 = true;  // a program card of the HP-65; else one side for the HP-67 and HP-97
    std::string pac;   // that the card belongs to
    std::string pac_name;
    std::string id;    // of the card in it
    std::string name;  // empty: the id stands in
    std::string first_track;
    std::string title;
    std::string file;
    std::string provenance;
    bool resume = false;  // the HP-65 goes on with R/S in place of a lettered key
    bool rad = false;     // and expects radians
    int steps = 0;
    std::array<std::string, 5> labels;  // above the keys A to E

    const std::string& shown_name() const { return name.empty() ? id : name; }
};

struct qd_card_library {
    xml_element root;       // as the file has it
    std::string directory;  // with a "/" at its end
    std::vector<qd_card_entry> entries;

    bool user() const;  // made by the user; all others are write-protected
    bool user(const qd_card_entry& entry) const { return entry.pac == "user-created" || user(); }
};

constexpr size_t most_library_cards = 512;

// Nothing when any part of the manifest is not as it should be; the error says which, in words for
// the user.
std::optional<qd_card_library> qd_card_library_open(const std::string& path, std::string& error);
// The entry's data file; empty when it cannot be read.
std::string qd_card_data_path(const qd_card_library&, const qd_card_entry&);

// --- Collections of the user's own ---

std::optional<qd_card_library> qd_card_library_create(const std::string& path,
                                                      const std::string& pac,
                                                      const std::string& pac_name);
// Whatever is refused leaves the library as it was.
bool qd_card_library_add(qd_card_library&, qd_card_entry);
bool qd_card_library_set_labels(qd_card_library&, size_t index,
                                const std::array<std::string, 5>& labels);
// Empty when the file would be larger than one that can be opened.
std::string qd_card_library_text(const qd_card_library&);
