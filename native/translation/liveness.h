// Which of the stack's registers a program can still read.
#pragma once

#include <string_view>
#include <vector>

#include "translation/flow.h"

namespace stack_mask {
constexpr int x = 1, y = 2, z = 4, t = 8, last_x = 16;
constexpr int all = 31;
}  // namespace stack_mask

// For each command what is live behind it. At a stop all is, as the user goes on with it.
std::vector<int> math_liveness(const program_flow& flow);

// The same when a user only reads X at a stop. `lift`: the states in which each command begins.
std::vector<int> program_liveness(const program_flow& flow, const std::vector<unsigned>& lift);

// What the program reads of the stack that a user leaves who starts it anywhere, or behind a RTN.
int live_at_entries(const program_flow& flow, const std::vector<unsigned>& lift);

// What is live before a command when `live_after` is live behind it.
int live_before(std::string_view name, int live_after);
