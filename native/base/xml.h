// XML documents that come from outside, as trees of values. They declare nothing, refer to nothing,
// and keep within limits.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

struct xml_element {
    std::string name;
    std::vector<std::pair<std::string, std::string>> attributes;
    std::string text;  // its own, in one piece
    std::vector<xml_element> children;

    const std::string* find(std::string_view attribute) const;  // its value, or none
};

struct xml_limits {
    size_t bytes = 64u << 20;
    size_t elements = 262144;
    size_t depth = 16;
    size_t attributes = 32;  // of an element
};

// The root; none with the reason, in words for the user, which begin with the line.
std::optional<xml_element> read_xml(std::string_view bytes, std::string& error,
                                    const xml_limits& = {});

// As a whole document in UTF-8. An element has text or children, and what XML cannot hold becomes
// "?".
std::string write_xml(const xml_element& root);
