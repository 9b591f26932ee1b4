// What the keys of calculators do, as sums that tell them apart.
#pragma once

#include <string_view>
#include <vector>

// The keys by their names; "?" stands for the key in question, "!" for the second of two. Numbers
// are typed digit by digit. "2 ? = -2, 3 ? ? = 3" are two sums that must both come out.
struct Trial {
    const char* keys;  // one name, or two by a blank
    const char* sums;
};

const std::vector<Trial>& trials();
