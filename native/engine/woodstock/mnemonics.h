// The mnemonics of the Woodstock and Spice processors in both dialects. The disassembler prints
// them, and the assembler reads the same tables backwards.
#pragma once

#include <string>

#include "engine/disassembler.h"

enum woodstock_branch { woodstock_jsb, woodstock_goto, woodstock_goto_if_no_carry, woodstock_then };

// With one "%s" in the place of the target.
const char* woodstock_branch_mnemonic(woodstock_branch, int dialect);

// A word that is no branch, with its operand: "a + c -> a[x]", "load constant 5", "return".
// "select rom" has one "%s" for its target. With four ROM banks, a few words switch them.
std::string woodstock_word_mnemonic(int word, int dialect, bool four_banks);

flow_type woodstock_flow(int word);  // of a word that is no branch; "select rom" is a jump

// Whether carry can be set after the word, so that a branch behind it is a conditional one.
bool woodstock_can_set_carry(int word);
// A test takes the word behind it as the address to go to.
bool woodstock_is_test(int word);

constexpr bool woodstock_is_delayed_rom(int word) { return (word & 077) == 064; }
constexpr bool woodstock_is_select_rom(int word) { return (word & 077) == 040; }
constexpr int woodstock_rom_operand(int word) { return word >> 6; }
