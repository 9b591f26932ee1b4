// The instruction set of the Nut, from the tables of its disassembler.
#include "engine/nut/mnemonics.h"

#include "instruction_set.h"

namespace {

// Takes two words, the instruction and then the constant, which has ten bits like any word.
encoded_words load_constant(int operand, int, int base) {
    if (operand < 0 || operand > 0x3FF) return {};
    return {{base, operand}};
}

// 64 words back to 63 ahead.
encoded_words short_branch(int target, int address, int base) {
    const int offset = target - address;
    if (offset < -64 || offset > 63) return {};
    // Seven bits of two's complement above the three low bits: one word back is -1, thus 0x7F << 3
    // | 3 = 0x3FB with base 3.
    return {{base | (offset & 0x7F) << 3}};
}

encoded_words long_branch(int target, int, int base) {
    if (target < 0 || target > 0xFFFF) return {};
    // The low byte goes first. Target 0x1234 with base 2 gives 0x0D1 and 0x04A; the condition is
    // in the second word.
    return {{(target & 0xFF) << 2 | 1, target >> 8 << 2 | base}};
}

struct branch_row {
    nut_branch branch;
    int size;
    encoded_words (*encode)(int, int, int);
    int base;  // on no carry
    int on_carry;
};
const branch_row branches[] = {
    {nut_short_branch, 1, short_branch, 3, 4},
    {nut_long_jump, 2, long_branch, 2, 1},
    {nut_long_call, 2, long_branch, 0, 1},
};

}  // namespace

instruction_set nut_instruction_set() {
    instruction_set set{0xFFFF, 0x3FF, {}, {}, nut_can_set_carry};
    for (int word = 0; word <= set.highest_word; ++word) {
        // The low bits 1 and 3 belong to the branches, which are entered below with their
        // operands.
        const bool one_word = (word & 3) == 0 || (word & 3) == 2;
        // emplace keeps the lowest word when several have the same text.
        if (one_word && word != nut_ldi)
            set.words.emplace(single_blanks(nut_word_mnemonic(word, 0, true)), word);
    }
    set.operations["ldi"] = {2, load_constant, nut_ldi};
    for (const branch_row& row : branches) {
        for (const nut_condition when : {nut_on_no_carry, nut_on_carry, nut_always}) {
            const std::string name = without_target(nut_branch_mnemonic(row.branch, when, 0));
            const int base = row.base | (when == nut_on_carry ? row.on_carry : 0);
            // An unconditional branch has the word of the one on no carry, so it is marked as
            // needing a clear carry.
            set.operations[name] = {row.size, row.encode, base, when == nut_always};
        }
    }
    return set;
}
