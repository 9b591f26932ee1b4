/*
 * Gathers the processors' instruction sets in one table by architecture and holds the text and
 * branch helpers that they are built with. The table is made at the first lookup, and each set
 * gets the operation "con" for a plain word.
 */
#include "instruction_set.h"

#include "engine/tables.h"

std::string single_blanks(const std::string& text) {
    std::string out;
    for (const char c : text) {
        const bool blank = c == ' ' || c == '\t' || c == '\r';
        if (!blank)
            out += c;
        else if (!out.empty() && out.back() != ' ')
            out += ' ';
    }
    if (!out.empty() && out.back() == ' ') out.pop_back();
    return out;
}

// Cuts the last word off: "a  b 12" becomes "a b". A text without a blank stays whole.
std::string without_target(const std::string& mnemonic) {
    const std::string text = single_blanks(mnemonic);
    return text.substr(0, text.rfind(' '));
}

namespace {

encoded_words constant(int operand, int, int) {
    if (operand < 0 || operand > 0x3FF) return {};
    return {{operand}};
}

// `ahead`: the ROM is that of the next word.
template <int ahead>
encoded_words branch(int target, int address, int base) {
    // The address bits above the low eight have to agree. With `ahead` 1, a branch at 0377 counts
    // as being in the ROM at 0400: target 0405 fits and gives 5 << 2 | 3 = 23 for base 3, but
    // target 0005 does not fit.
    if (((address + ahead) & 07400) != (target & ~0377)) return {};
    return {{(target & 0377) << 2 | base}};
}

std::map<int, instruction_set> make_sets() {
    std::map<int, instruction_set> sets = {
        {arch_classic, classic_instruction_set()},
        {arch_woodstock, woodstock_instruction_set()},
        {arch_cricket, cricket_instruction_set()},
        {arch_nut, nut_instruction_set()},
        {arch_capricorn, capricorn_instruction_set()},
    };
    for (auto& [arch, set] : sets) set.operations["con"] = {1, constant, 0};
    return sets;
}

}  // namespace

void enter_branches(instruction_set& set, const branch_mnemonics& names) {
    // branches_from_next_word has to be set before this call, as it is read only here.
    const auto encode = set.branches_from_next_word ? branch<1> : branch<0>;
    set.operations[without_target(names.call)] = {1, encode, 1};
    // Both jumps make the same word; this one is marked as needing a clear carry.
    set.operations[without_target(names.jump)] = {1, encode, 3, true};
    set.operations[without_target(names.jump_if_no_carry)] = {1, encode, 3};
}

const instruction_set* find_instruction_set(int arch) {
    static const std::map<int, instruction_set> sets = make_sets();
    const auto found = sets.find(arch);
    return found == sets.end() ? nullptr : &found->second;
}
