// The mnemonics of the Cricket processor. The disassembler prints them, and the assembler reads the
// same tables backwards.
#pragma once

#include <string>

#include "engine/disassembler.h"

enum cricket_branch { cricket_jsb, cricket_goto, cricket_if_no_carry };

// With one "%s" in the place of the target.
const char* cricket_branch_mnemonic(cricket_branch);

struct cricket_instruction {
    std::string text;  // of a word that is no branch, with its operand
    flow_type flow = flow_none;
};
cricket_instruction cricket_describe(int word);

// Whether carry can be set after the word, other than by a test.
bool cricket_can_set_carry(int word);

constexpr bool cricket_is_delayed_rom(int word) { return (word & 077) == 064; }

// The pointer that a code stands for, in "5 -> p" and in "if p # 4"; -1: none. The processor
// compares with other values than the text says, which shows the code.
extern const int cricket_p_set_map[16];
extern const int cricket_p_test_map[16];
