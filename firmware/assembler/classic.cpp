// The instruction set of the Classic processor, from the tables of its disassembler.
#include "engine/classic/mnemonics.h"

#include "instruction_set.h"

namespace {

using words = std::optional<std::vector<int>>;

words constant(int operand, int, int) {
    if (operand < 0 || operand > 0x3FF) return {};
    return {{operand}};
}

// Within the 256 words of the branch's own ROM.
words branch(int target, int address, int base) {
    if ((address & 07400) != (target & ~0377)) return {};
    return {{(target & 0377) << 2 | base}};
}

delayed_select selects(int word) {
    const classic_select select = classic_delayed_select(word);
    return {select.mask, select.value};
}

}  // namespace

instruction_set classic_instruction_set() {
    instruction_set set{07777, 0x3FF, {}, {}, classic_can_set_carry, selects, false};
    for (const bool hp65 : {false, true})
        for (int word = 0; word <= set.highest_word; word += 2)
            set.words.emplace(classic_describe(word, 0, hp65).text, word);
    set.operations["con"] = {1, constant, 0};
    set.operations["jsb"] = {1, branch, 1};
    set.operations["go to"] = {1, branch, 3, true};
    set.operations["if no carry go to"] = {1, branch, 3};
    return set;
}
