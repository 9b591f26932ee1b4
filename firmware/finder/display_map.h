// Finds out which bits of a Voyager's display registers light which segment: by typing digits,
// whose shapes everybody knows.
#pragma once

#include <array>
#include <map>
#include <optional>
#include <string>

#include "bench.h"

struct DisplayMap {
    static constexpr int cells = 11, segments = 10;
    std::array<std::array<int, segments>, cells> bit;  // 0 to 111, over both registers; -1: none
};

// None with the reason. The HP-16C gets keys that come before all others (see Bench), for it has to
// leave whole numbers first.
std::optional<DisplayMap> find_display_map(Bench&, std::string& error);

// Adds the annunciators, once the keys are known that light them; and the key for programs, which
// nothing else tells from others.
void find_annunciators(Bench&, std::map<std::string, int>& keys, DisplayMap&);
