// Where a command stands that the target lacks, and what may stand there instead.
//
// Every recipe returns commands that do the same to X, Y, Z, T and LAST X, as far as they are live
// behind the command, and nothing when there is no such way. It may begin with CHS or a digit, as
// whoever calls it ends a number that is still being keyed; and it ends with the stack lift on.
//
// In place of a test or a counter it runs to its end when the next command is to run, and jumps to
// command_sequence::exit when that is to be skipped.
#pragma once

#include <optional>
#include <string>

#include "translation/liveness.h"
#include "translation/registers.h"
#include "translation/sequence.h"

struct substitute_site {
    std::string source_model, target_model;
    const command_catalog& target;
    free_registers free;  // a copy; what a recipe takes is free again behind it
    int live_after = stack_mask::all;
};

using substitute = std::optional<command_sequence>;

inline substitute finished(command_sequence sequence) {
    if (!sequence.complete()) return {};
    return sequence;
}
