// The elements that a definition file may hold: where, with which attributes, and what they mean.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "engine/calcdef_record.h"

struct definition_element {
    struct attribute {
        std::string name;
        std::string value;
    };
    std::vector<attribute> attributes;  // in the file's order
    std::optional<std::string> text;    // inside the element

    const std::string* find(std::string_view name) const;
    int number(std::string_view name) const;  // of an attribute that was checked; 0 without it
};

struct definition_reader {
    calcdef& def;
    std::string error;
    size_t elements = 0;
    size_t rom_words = 0;
    int current_char = 0;
    int current_digit = 0;

    // Keeps the first message; always false.
    [[gnu::format(printf, 2, 3)]] bool fail(const char* format, ...);
};

struct element_rule {
    const char* name;
    const char* parents;     // separated by blanks; empty: the root
    const char* attributes;  // the known ones; others draw a warning, where any are known
    bool (*read)(definition_reader&, const definition_element&);
};

// None when there is no such element, or not at this place.
const element_rule* find_element_rule(std::string_view name, std::string_view parent);

// Whether every value keeps to its attribute's form and range, whatever the element.
bool check_attribute_values(definition_reader&, std::string_view element,
                            const definition_element&);

// Warns of attributes that nobody reads, then reads the element.
bool read_element(definition_reader&, const element_rule&, const definition_element&);
