// What the disassembler writes, for the assembler to read.
#pragma once

#include <string>

#include "engine/disassembler.h"

// The instruction's text with its target as a number; empty when there is no instruction.
inline std::string text_with_target(sim_handle& sim, disassembly_state at) {
    const auto d = sim_disassemble(sim, 0, at);
    if (!d) return "";
    std::string text = d->text;
    if (const size_t target = text.find("%s"); target != std::string::npos)
        text.replace(target, 2, std::to_string(d->target));
    return text;
}
