/*
 * Decodes the word at the state's address, then advances the state.
 */
#pragma once

#include "engine/disassembler.h"

std::optional<disassembly> classic_disassemble(sim_handle&, unsigned flags, disassembly_state&);
