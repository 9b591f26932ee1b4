// Functions that the target does not have.
#pragma once

#include "translation/recipes/site.h"

// X^2, PI, ABS, %, DELTA%, %T, RUP, CLSTK, FACT and whatever else can be made of what the target
// has.
substitute plan_arithmetic(const substitute_site& site, std::string_view name);

// RND with this many digits in FIX.
substitute plan_rounding(const substitute_site& site, int digits);

// Arithmetic on a register that the target can only store and recall: "STO+", "RCL*" or "X<>".
constexpr int selected_register_of_i = -2;  // in place of the index
substitute plan_storage(const substitute_site& site, std::string_view operation, int index);
