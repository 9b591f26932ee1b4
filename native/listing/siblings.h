// Calculators so much alike that a program moves by its keycodes alone: the HP-67 and HP-97, and
// the HP-19C and HP-29C. An HP-25's program moves to the HP-29C, where most of its keys are the
// same.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "listing/program.h"

struct sibling_step {
    std::vector<std::string> codes;  // on the target; empty: it has no such step
    std::string obstacle;            // then, what the step is called
};

bool are_siblings(std::string_view source, std::string_view target);
sibling_step on_sibling(std::string_view source, std::string_view target, const qd_program_step&);
