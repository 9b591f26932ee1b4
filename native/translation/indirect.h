// Which registers and labels a program selects through I, found by running it with what is known.
#pragma once

#include <optional>
#include <vector>

#include "translation/flow.h"

enum class indirect_result {
    resolved,
    unknown,   // some path does not say what I is
    varies,    // different paths select different registers
    too_high,  // I is outside the source's registers
    counts,    // a counter on the register that I selects
};

struct indirect_registers {
    indirect_result result = indirect_result::resolved;
    int offender = nowhere;    // the command that decided a failure
    std::vector<int> indices;  // for each command its register_index; -1: it selects none
};
constexpr int several_registers = -2;  // among the indices, where that is tolerated

indirect_registers resolve_bank_indices(const program_flow& flow, bool tolerant);

// With GTO and GSB to the labels themselves, where the program keys the number right before them.
std::optional<program_flow> resolve_literal_selectors(const program_flow& flow);
