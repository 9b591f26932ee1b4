// What a display says, as text. Programs are read back through this, so every place counts.
#pragma once

#include <string>
#include <vector>

#include "engine/sim.h"

struct display_place {
    std::string character;  // " " where nothing is lit; empty where a mark has a place of its own
    char mark = 0;          // ".", "," or ":" beside it
    bool operator==(const display_place&) const = default;
};

// `shown` are the words that the simulator reported last.
std::vector<display_place> qd_display_places(sim_handle& sim, const segment_words& shown);

// All places from left to right, blanks included.
std::string qd_display_text(sim_handle& sim, const segment_words& shown);

// For machines whose display has no segments.
using display_reader = std::string (*)(const sim_handle&);
void qd_register_display_reader(int arch, display_reader reader);
