// Finds out which bits of a Voyager's display registers light which segment: by typing digits,
// whose shapes everybody knows.
#pragma once

#include <array>
#include <optional>
#include <string>

#include "bench.h"

struct DisplayMap {
    static constexpr int cells = 11, segments = 10;
    std::array<std::array<int, segments>, cells> bit;  // 0 to 111, over both registers; -1: none
};

// None with the reason.
std::optional<DisplayMap> find_display_map(Bench&, std::string& error);
