// What is printed and cut on one magnetic card, as far as the calculator that holds it knows. It is
// kept as an element "card-slot", in saved states and in the files of cards.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>

#include "base/xml.h"

struct card_band {
    std::string pac;   // the collection that the card belongs to
    std::string id;    // of the card in it
    std::string file;  // there
    std::string name;  // shown for it: its name in the collection, or its id
    std::string title;
    std::array<std::string, 5> labels;  // above the keys A to E
    int side = 0;                       // that faces the reader, 1 or 2; 0: there is no card
    unsigned clipped = 0;               // write-protected: side 1 as bit 0, side 2 as bit 1
    bool labelled = false;              // title and labels are the user's own
    bool hp65_source = false;           // a card of the HP-65 in another calculator

    bool protects() const { return side && clipped >> (side - 1) & 1; }
    bool operator==(const card_band&) const = default;
};

// Well-formed UTF-8 without control characters but tabs and line ends, in less than `size` bytes.
bool qd_card_valid_text(std::string_view text, size_t size, bool required = false);
// For a key: two lines, or three on a card of the HP-65.
bool qd_card_valid_label(std::string_view text, bool hp65);

bool qd_attribute_is(const xml_element& element, std::string_view name, std::string_view value);

// The element as files and saved states have it. Nothing when any part is not valid.
std::optional<card_band> qd_card_slot_read(const xml_element& element);
xml_element qd_card_slot_element(const std::string& model, const card_band& band);
std::string qd_card_slot_text(const std::string& model, const card_band& band);  // on one line
