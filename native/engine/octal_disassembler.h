// What the disassemblers of the Classic, the Woodstock and the Cricket have in common: octal
// columns, two dialects, branches within a ROM, and selects that send a branch to another one.
#pragma once

#include "engine/disassembler.h"

// A text of the default dialect, as the given one spells it. The HP factory's has the same texts in
// capitals, but for those that are given.
std::string spelled(const char* text, const char* factory, int dialect);

enum arithmetic_kind { plain, sets_carry, test };
struct arithmetic_row {
    const char* text;  // with a "%s" in the place of the field
    arithmetic_kind kind = plain;
    const char* factory = nullptr;
};
struct arithmetic_mnemonics {
    arithmetic_row operations[32];
    const char* fields[8];

    const arithmetic_row& row(int word) const { return operations[word >> 5]; }
    std::string text(int word, int dialect) const;
    bool can_set_carry(int word) const { return (word & 3) == 2 && row(word).kind == sets_carry; }
};

// With one "%s" in the place of the target.
struct branch_mnemonics {
    const char* call;
    const char* jump;
    const char* jump_if_no_carry;
};

// Of a word that is no branch, with its operand: "a + c -> c[w]", "5 -> p".
struct described_word {
    std::string text;
    flow_type flow = flow_none;
};

// Address bits that a word puts in place of those of the next branch; no mask: none.
struct delayed_select {
    int mask = 0;
    int value = 0;
};
// On the Woodstock and the Cricket: "delayed rom 5".
constexpr delayed_select delayed_rom(int word) {
    return (word & 077) == 064 ? delayed_select{07400, word >> 6 << 8} : delayed_select{};
}

// The address and the word, and then the label column, as far as the flags want them.
std::string octal_columns(unsigned flags, int address_digits, int address, int word);

// A branch within the 256 words around an address. With the carry known to be clear, a jump is none
// that depends on it.
void add_branch(disassembly& out, const branch_mnemonics&, int dialect, int word, int around,
                bool carry_clear);

// Sends the instruction's target where the selects before it say.
void apply_delayed_select(const disassembly_state& at, disassembly& out);
