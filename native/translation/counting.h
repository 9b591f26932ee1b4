// What is in the register that counts and selects, as far as the program itself says it: I, R0 of
// the HP-19C and HP-29C, R8 of the HP-65.
#pragma once

#include <vector>

#include "translation/flow.h"

// A whole number in a range, and a fraction that is always the same: ISG and DSE count to it.
struct counter_value {
    enum class what { unreached, given, known, anything } is = what::unreached;
    int low = 0, high = 0;
    int fraction = 0;  // of 100,000

    bool known() const { return is == what::known; }
    bool whole() const { return known() && fraction == 0; }
    bool operator==(const counter_value&) const = default;
};
constexpr int counter_limit = 99999;  // beyond this nothing is known

// Before each command. The HP-15C counts in any register, so there it can be asked for another.
std::vector<counter_value> counter_values(const program_flow& flow, int counter = -1);
// Only what the program itself puts there, and not what its user has left: that is `given`.
std::vector<counter_value> own_counter_values(const program_flow& flow);
