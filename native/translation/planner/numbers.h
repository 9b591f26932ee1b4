// Numbers that a branch enters in their middle or at their end.
#pragma once

#include "translation/flow.h"

// The program with digits of its own for each such branch, as a label would end the number for all;
// or only for those of calls.
program_flow copy_shared_numbers(const program_flow& flow, bool only_calls = false);

// An HP-65 program with two stops in place of one that is reached with a number right before it and
// without, as only there the user's number takes the place of what is shown.
program_flow part_prompts(program_flow flow);
