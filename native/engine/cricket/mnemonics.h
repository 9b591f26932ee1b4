// The mnemonics of the Cricket processor. The disassembler prints them, and the assembler reads the
// same tables backwards.
#pragma once

#include "engine/octal_disassembler.h"

inline constexpr branch_mnemonics cricket_branches{"jsb %s", "go to %s", "if no carry go to %s"};

described_word cricket_describe(int word);

// Whether carry can be set after the word, other than by a test.
bool cricket_can_set_carry(int word);

// The pointer that a code stands for, in "5 -> p" and in "if p # 4"; -1: none.
// Mnemonics show the code, and the processor compares with what it stands for.
extern const int cricket_p_set_map[16];
extern const int cricket_p_test_map[16];
