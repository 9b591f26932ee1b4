// The instruction set of the Classic processor, from the tables of its disassembler.
#include "engine/classic/mnemonics.h"

#include "instruction_set.h"

instruction_set classic_instruction_set() {
    instruction_set set{07777, 0x3FF, {}, {}, classic_can_set_carry, classic_delayed_select, false};
    for (const bool hp65 : {false, true})
        for (int word = 0; word <= set.highest_word; word += 2)
            set.words.emplace(classic_describe(word, 0, hp65).text, word);
    enter_branches(set, classic_branches);
    return set;
}
