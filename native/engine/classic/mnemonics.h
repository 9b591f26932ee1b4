// The mnemonics of the Classic processor in both dialects. The disassembler prints them, and the
// assembler reads the same tables backwards.
#pragma once

#include <string>

#include "engine/disassembler.h"

enum classic_branch { classic_branch_jsb, classic_branch_goto, classic_branch_if_no_carry };

// With one "%s" in the place of the target.
const char* classic_branch_mnemonic(classic_branch, int dialect);

struct classic_instruction {
    std::string text;  // of a word that is no branch, with its operand: "a + c -> c[w]", "5 -> p"
    flow_type flow = flow_none;
};
classic_instruction classic_describe(int word, int dialect, bool hp65);

// Whether carry can be set after the word, so that a branch behind it is a conditional one. A test
// is none of them: the condition is its own.
bool classic_can_set_carry(int word);

// Address bits that a delayed select puts in place of those of the next branch; no mask otherwise.
struct classic_select {
    int mask = 0;
    int value = 0;
};
classic_select classic_delayed_select(int word);

constexpr bool classic_is_select_rom(int word) { return (word & 0177) == 0020; }
