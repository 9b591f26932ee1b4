// Branches to the label that a number in I selects.
#pragma once

#include <string_view>
#include <vector>

#include "listing/program.h"
#include "translation/flow.h"

// The labels that such a branch can find; none for other commands.
std::vector<int> selectable_labels(const program_flow& flow, const source_command& branch);

// Finds out what I can hold at these branches. False, with the reason, when one of them would find
// another label on the target.
bool settle_computed_branches(program_flow& flow, std::string_view target_model,
                              translation_report& report);
