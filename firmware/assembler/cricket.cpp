// The instruction set of the Cricket processor, from the tables of its disassembler.
#include "engine/cricket/mnemonics.h"

#include "instruction_set.h"

namespace {

using words = std::optional<std::vector<int>>;

words constant(int operand, int, int) {
    if (operand < 0 || operand > 0x3FF) return {};
    return {{operand}};
}

// Within the 256 words of the page in which the next word lies.
words branch(int target, int address, int base) {
    if (((address + 1) & 07400) != (target & ~0377)) return {};
    return {{(target & 0377) << 2 | base}};
}

delayed_select selects(int word) {
    if (!cricket_is_delayed_rom(word)) return {};
    return {07400, word >> 6 << 8};
}

}  // namespace

instruction_set cricket_instruction_set() {
    instruction_set set{07777, 0x3FF, {}, {}, cricket_can_set_carry, selects};
    for (int word = 0; word <= set.highest_word; word += 2)
        set.words.emplace(cricket_describe(word).text, word);
    set.operations["con"] = {1, constant, 0};
    set.operations["jsb"] = {1, branch, 1};
    set.operations["go to"] = {1, branch, 3, true};
    set.operations["if no carry go to"] = {1, branch, 3};
    return set;
}
