// On the HP-67 and HP-97, FIX, SCI and ENG choose the format and keep the digits, and DSP chooses
// the digits and keeps the format. Other models set both at once.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "translation/flow.h"

// Bit d is FIX with d digits, 11 + d SCI and 22 + d ENG; d = 10: as many as I says.
using display_state_set = uint64_t;
// Beside them: the digits can still be those that a new calculator shows.
constexpr display_state_set first_digits_shown = display_state_set{1} << 33;

// The displays with which each command can be reached, when nobody but the program changes them.
std::vector<display_state_set> display_states(const program_flow& flow);

// "FIX4" for a FIX or a DSP4 that always means that; empty when it can mean several.
std::string topcat_display_operand(std::string_view name, display_state_set before);

// For RND: the digits of the one FIX that is in force; -1: another format, or several.
int fixed_digits(display_state_set before);
