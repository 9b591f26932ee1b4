// Gives a sequence its labels or step numbers, and makes program steps of it.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "listing/program.h"
#include "translation/sequence.h"

struct laid_out {
    std::vector<qd_program_step> steps;
    std::map<int, std::string> places;  // what GTO takes to get there: a label, or a step's number
    std::map<int, int> positions;       // the step that stands there, from 1
    bool new_labels = false;
};

// Every place that a jump leads to must be marked in the sequence. `entries` are places that get a
// label even if no jump leads there, with the one that they would like. The reason for a refusal is
// in the report; its step is not.
std::optional<laid_out> lay_out(const command_sequence& program, std::string_view model,
                                translation_report& report,
                                const std::map<int, std::string>& entries = {});
