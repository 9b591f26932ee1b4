// Subroutines for calculators that have none, or that return from fewer calls: the routine's
// commands stand again where it is called. A flow knows its branches by command, so copies need no
// labels.
#pragma once

#include <optional>

#include "listing/program.h"
#include "translation/flow.h"

// The program without any call.
std::optional<program_flow> inline_calls(const program_flow& flow, translation_report& report);

// The program with no more than so many calls within each other.
std::optional<program_flow> fit_call_stack(const program_flow& flow, int calls,
                                           translation_report& report);

// The calls that can wait within each other, as far as the model keeps them.
int deepest_call(const program_flow& flow);

// The other way round: a subroutine for a command that takes many steps on the target.
program_flow share_command(const program_flow& flow, std::string_view name);
