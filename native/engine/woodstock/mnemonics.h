// The mnemonics of the Woodstock and Spice processors in both dialects. The disassembler prints
// them, and the assembler reads the same tables backwards.
#pragma once

#include "engine/octal_disassembler.h"

inline constexpr branch_mnemonics woodstock_branches{"jsb %s", "go to %s", "if n/c go to %s"};
inline constexpr const char* woodstock_then = "  then go to %s";  // the second word of a test

// The pointer's value that an operand stands for, in tests and in "p <- n".
inline constexpr int woodstock_tested_p[16] = {4, 8, 12, 2, 9, 1, 6, 3, 1, 13, 5, 0, 11, 10, 7, 4};
inline constexpr int woodstock_set_p[16] = {14, 4, 7, 8, 11, 2, 10, 12, 1, 3, 13, 6, 0, 9, 5, 14};

// A word that is no branch, with its operand: "a + c -> a[x]", "load constant 5", "return".
// "select rom" has one "%s" for its target. With four ROM banks, a few words switch them.
std::string woodstock_word_mnemonic(int word, int dialect, bool four_banks);

flow_type woodstock_flow(int word);  // of a word that is no branch; "select rom" is a jump

// Whether carry can be set after the word, so that a branch behind it is a conditional one.
bool woodstock_can_set_carry(int word);
// A test takes the word behind it as the address to go to.
bool woodstock_is_test(int word);

constexpr bool woodstock_is_select_rom(int word) { return (word & 077) == 040; }
constexpr int woodstock_rom_operand(int word) { return word >> 6; }
