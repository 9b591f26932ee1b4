// Labels for the places of a sequence. Calculators look for a label from the branch on, and then
// from the top, so one label can stand at several places as long as each branch finds its own
// first.
#pragma once

#include <map>
#include <string>
#include <string_view>

#include "translation/sequence.h"

struct place_labels {
    std::map<int, std::string> places;                 // with a label that was there or is new
    std::map<size_t, const catalog_command*> defined;  // new ones, by the item that they stand at
    bool enough = true;
};

// `entries` are places that the user starts, with the label that they would like; those without one
// only need some label.
constexpr const char* any_label = "any";  // as long as no other place has it
place_labels label_places(const command_sequence& program, std::string_view model,
                          const std::map<int, std::string>& entries);
