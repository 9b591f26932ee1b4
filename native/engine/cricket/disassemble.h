/*
 * Declares the disassembler that turns one Cricket word into text.
 */
#pragma once

#include "engine/disassembler.h"

std::optional<disassembly> cricket_disassemble(sim_handle&, unsigned flags, disassembly_state&);
