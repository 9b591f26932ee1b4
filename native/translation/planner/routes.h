// The ways to write a program for another model, from the most exact one on.
#pragma once

#include <optional>
#include <string_view>

#include "translation/planner/plan.h"

std::optional<written_listing> translate_program(const qd_program& source,
                                                 std::string_view target_model,
                                                 translation_report& report);

// The same when the program has been described already.
std::optional<written_listing> translate_described(const qd_program& source, program_flow flow,
                                                   std::string_view target_model,
                                                   translation_report& report);
