// Tests and flags.
#pragma once

#include "translation/recipes/site.h"

// Any of the comparisons of X with 0 or Y, also with the only one that the target has.
substitute plan_test(const substitute_site& site, std::string_view test);

// A flag as a register that holds 0 or 1. Flags 2 and 3 of the HP-67 and HP-97 are cleared by a
// test.
substitute plan_flag_test(const substitute_site& site, int flag_register, bool clears);
substitute store_flag(const substitute_site& site, int flag_register, bool set);

// A flag that the target has, but whose test does not clear it there.
substitute plan_clearing_test(const substitute_site& site, int flag);
