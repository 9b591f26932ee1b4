// Counters.
#pragma once

#include "translation/recipes/site.h"

struct counter_rule {
    int counter = 0;  // its register on the target
    bool up = false;
    int step = 1;
    // Skips when the integer part is zero; or, with an end, as ISG and DSE do.
    bool whole = false;  // the counter has no fraction
    int end = -1;
    // As the HP-65 counts: it leaves what is below 1 or above 1E10 alone, but not zero.
    bool classic = false;
    bool selected = false;  // the counter is the register that I selects
};
substitute plan_counter(const substitute_site& site, const counter_rule& rule);

// ISZ and DSZ in I for whole numbers, without any other register.
substitute plan_whole_counter(const substitute_site& site, bool up);

// ISG and DSE, whose end and step are only known when they run.
substitute plan_field_counter(const substitute_site& site, int counter, bool up);
