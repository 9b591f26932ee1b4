// The instruction set of the Cricket processor, from the tables of its disassembler.
#include "engine/cricket/mnemonics.h"

#include "instruction_set.h"

instruction_set cricket_instruction_set() {
    instruction_set set{07777, 0x3FF, {}, {}, cricket_can_set_carry, delayed_rom};
    for (int word = 0; word <= set.highest_word; word += 2)
        set.words.emplace(cricket_describe(word).text, word);
    enter_branches(set, cricket_branches);
    return set;
}
