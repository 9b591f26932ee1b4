// What the next digit does: it begins a new number and pushes the stack, it begins one in place of
// X, or it goes on with the number being keyed. A substitute for a command must leave that as it
// was.
#pragma once

#include <string_view>
#include <vector>

#include "translation/flow.h"

// A set of these, since a command can be reached in several ways.
namespace entry_state {
constexpr unsigned pushes = 1;    // the stack lift is on
constexpr unsigned replaces = 2;  // it is off, after ENTER, CLX, Σ+ and Σ-
constexpr unsigned goes_on = 4;   // a number is being keyed
constexpr unsigned any = 7;
}  // namespace entry_state

// The states in which each command can begin. Where a model's way is not known, both are possible.
// With `lift_on` the user leaves it on wherever a program begins or goes on.
std::vector<unsigned> entry_states(const program_flow& flow, bool lift_on = false);

// The states behind a command that begins in these.
unsigned state_after(std::string_view name, unsigned before);

// No path that begins with this command uses the stack lift before something sets it.
bool lift_is_dead(const program_flow& flow, int from);
