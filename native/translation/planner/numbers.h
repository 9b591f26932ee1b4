// Numbers that a branch enters in their middle.
#pragma once

#include "translation/flow.h"

// The program with digits of its own for each such branch, as a label would end the number for all;
// or only for those of calls.
program_flow copy_shared_numbers(const program_flow& flow, bool only_calls = false);
