// Counters.
#pragma once

#include "translation/recipes/site.h"

struct counter_rule {
    int counter = 0;  // its register on the target
    bool up = false;
    // As the HP-65 counts in R8: it leaves 0 < |n| < 1 and |n| >= 1E10 alone, and goes on from 0 to
    // -1 without a skip. Others skip when the integer part is 0.
    bool classic = false;
};
substitute plan_counter(const substitute_site& site, const counter_rule& rule);
