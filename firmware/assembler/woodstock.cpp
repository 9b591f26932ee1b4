// The instruction set of the Woodstock and Spice processors, from the tables of their disassembler.
#include "engine/woodstock/mnemonics.h"

#include "instruction_set.h"

namespace {

using words = std::optional<std::vector<int>>;

words constant(int operand, int, int) {
    if (operand < 0 || operand > 0x3FF) return {};
    return {{operand}};
}

// Within the 256 words of the ROM in which the next word lies.
words branch(int target, int address, int base) {
    if (((address + 1) & 07400) != (target & ~0377)) return {};
    return {{(target & 0377) << 2 | base}};
}

// Within 1024 words.
words then_branch(int target, int address, int) {
    if (((address + 1) & 06000) != (target & ~01777)) return {};
    return {{target & 01777}};
}

// The word goes on at the next address, in another ROM. A target may be named, but not chosen.
words select_rom(int target, int address, int base) {
    if (target != woodstock_rom_operand(base) * 256 + ((address + 1) & 0377)) return {};
    return {{base}};
}

words delayed_rom(int rom, int, int base) {
    if (rom < 0 || rom > 15) return {};
    return {{rom << 6 | base}};
}

delayed_select selects(int word) {
    if (!woodstock_is_delayed_rom(word)) return {};
    return {07400, woodstock_rom_operand(word) * 256};
}

struct branch_row {
    woodstock_branch branch;
    words (*encode)(int, int, int);
    int base;
    bool needs_clear_carry;
    bool second_word;
};
const branch_row branches[] = {
    {woodstock_jsb, branch, 1, false, false},
    {woodstock_goto, branch, 3, true, false},
    {woodstock_goto_if_no_carry, branch, 3, false, false},
    {woodstock_then, then_branch, 0, false, true},
};

std::string without_target(const std::string& text) { return text.substr(0, text.rfind(" ")); }

}  // namespace

instruction_set woodstock_instruction_set() {
    instruction_set set{07777, 0x3FF, {}, {}, woodstock_can_set_carry, selects};
    for (const bool four_banks : {false, true})
        for (int word = 0; word <= set.highest_word; word += 2) {
            std::string text = single_blanks(woodstock_word_mnemonic(word, 0, four_banks));
            if (woodstock_is_select_rom(word)) {
                text = without_target(text);
                set.operations[text] = {1, select_rom, word};
            }
            set.words.emplace(text, word);
        }
    set.operations["con"] = {1, constant, 0};
    set.operations["delayed rom"] = {1, delayed_rom, 064};
    for (const branch_row& row : branches) {
        const std::string name =
            without_target(single_blanks(woodstock_branch_mnemonic(row.branch, 0)));
        set.operations[name] = {1, row.encode, row.base, row.needs_clear_carry, row.second_word};
    }
    return set;
}
