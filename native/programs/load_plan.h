// What a listing means on a keyboard: for every step its number, its slot and its keys.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "listing/program.h"

struct qd_key_profile;

struct planned_step {
    qd_program_step step;
    char slot = 0;
    int number = 0;  // that the display shows
    std::vector<int> keys;
};

// Nothing, with the reason in the report, when the model's keyboard cannot enter the listing. Where
// no key clears the program memory, the plan fills all of it.
std::optional<std::vector<planned_step>> plan_load(const qd_program&, const std::string& model,
                                                   const qd_key_profile&, bool replace,
                                                   translation_report&);
