// Takes the detours out of a sequence: jumps that lead to jumps, or to what comes next anyway. What
// stands for a command ends with such jumps where the next command begins with one.
#pragma once

#include <map>
#include <string>

#include "translation/sequence.h"

// The user starts at `entries`, see labels.h.
void take_shortcuts(command_sequence& program, const std::map<int, std::string>& entries);
