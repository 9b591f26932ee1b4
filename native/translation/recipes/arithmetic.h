// Functions that the target does not have.
#pragma once

#include "translation/recipes/site.h"

// X^2, PI, ABS, INT, FRAC, %, DELTA%, %T, RUP, RDOWN, CLSTK, H.MS+, H.MS- and whatever else can be
// made of what the target has.
substitute plan_arithmetic(const substitute_site& site, std::string_view name);

// RND with this many digits in FIX.
substitute plan_rounding(const substitute_site& site, int digits);
