// HP-65 programs as HP-67 and HP-97 listings. The HP-65 skips two steps, keeps one return address,
// counts in R8, overwrites R9 and finds missing labels at the top, so no command-by-command way
// leads there.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "listing/program.h"

struct hp65_options {
    unsigned letter_keys =
        0;                 // that start a program without a label at its top, a bit each; 0: all
    bool radians = false;  // it starts in RAD
    bool resume_start = false;  // it may be started with R/S
    bool strict = false;        // refuse what depends on the angle mode or on a card's R0
};
hp65_options hp65_options_of(const qd_program& program);

// For each step of the source, what its translator knows of it.
struct hp65_step_note {
    bool number_prompt = false;  // a stop at which the user keys a number
    int live_after = 31;         // see liveness.h
};

std::optional<qd_program> hp65_to_hp6797(const qd_program& source, std::string_view target_model,
                                         const hp65_options& options, translation_report& report,
                                         std::vector<hp65_step_note>* notes = nullptr);
