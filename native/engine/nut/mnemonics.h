// The mnemonics of the Nut in all dialects. The disassembler prints them, and the assembler reads
// the same tables backwards.
#pragma once

#include <string>

// The number that bits 9..6 of a word stand for in instructions on status bits, pointers, flags and
// rotations; -1: none.
inline constexpr int nut_operands[16] = {3, 4, 5, 10, 8, 6, 11, -1, 2, 9, 7, 13, 1, 12, 0, -1};

// One word that is no branch, with its operand: "a=a+c   w", "lc 5", "rtn". The constant of "ldi"
// is the next word's business.
std::string nut_word_mnemonic(int word, int dialect, bool voyager);

// Whether carry can be set after the word, so that a branch behind it is a conditional one.
bool nut_can_set_carry(int word);

constexpr int nut_ldi = 0x130;
std::string nut_ldi_mnemonic(int constant, int dialect);

enum nut_branch { nut_short_branch, nut_long_jump, nut_long_call, nut_rel_jump, nut_rel_call };
enum nut_condition { nut_on_no_carry, nut_on_carry, nut_always };

// With one "%s" in the place of the target; none for the relative ones of dialect 0, whose names
// depend on the routine called.
const char* nut_branch_mnemonic(nut_branch, nut_condition, int dialect);

// The current dialect's spelling of a long branch and of one within the page.
struct nut_branch_spelling {
    const char* mnemonic;
    const char* relative;  // none in dialect 0
};
nut_branch_spelling nut_long_branch_spelling(unsigned flags);  // bit 0: on carry, bit 1: a jump
