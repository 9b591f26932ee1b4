// What stands on the keys of each model beside their names.
#pragma once

#include <array>
#include <string_view>
#include <vector>

// For each row of keys as they lie, from left to right and by blanks; "·" is none, "_" a blank.
// "[CLEAR|PRGM REG]" puts a bracket with a word of its own above several.
struct ShiftedRow {
    const char* above = "";   // the first shift, or what stands on the case
    const char* front = "";   // on the key's front: the second shift, or the third
    const char* beside = "";  // to the right of the one above, where there are three
};

const std::vector<ShiftedRow>* shifted_legends(std::string_view model);
