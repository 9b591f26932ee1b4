// The mnemonics of the Classic processor in both dialects. The disassembler prints them, and the
// assembler reads the same tables backwards.
#pragma once

#include "engine/octal_disassembler.h"

inline constexpr branch_mnemonics classic_branches{"jsb %s", "go to %s", "if no carry go to %s"};

described_word classic_describe(int word, int dialect, bool hp65);

// Whether carry can be set after the word, so that a branch behind it is a conditional one. A test
// is none of them: the condition is its own.
bool classic_can_set_carry(int word);

delayed_select classic_delayed_select(int word);

constexpr bool classic_is_select_rom(int word) { return (word & 0177) == 0020; }
