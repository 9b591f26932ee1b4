// The instruction set of the Woodstock and Spice processors, from the tables of their disassembler.
#include "engine/woodstock/mnemonics.h"

#include "instruction_set.h"

namespace {

// Within 1024 words.
encoded_words then_branch(int target, int address, int) {
    if (((address + 1) & 06000) != (target & ~01777)) return {};
    return {{target & 01777}};
}

// The word goes on at the next address, in another ROM. A target may be named, but not chosen.
encoded_words select_rom(int target, int address, int base) {
    if (target != woodstock_rom_operand(base) * 256 + ((address + 1) & 0377)) return {};
    return {{base}};
}

encoded_words select_delayed_rom(int rom, int, int base) {
    if (rom < 0 || rom > 15) return {};
    return {{rom << 6 | base}};
}

}  // namespace

instruction_set woodstock_instruction_set() {
    instruction_set set{07777, 0x3FF, {}, {}, woodstock_can_set_carry, delayed_rom};
    for (const bool four_banks : {false, true})
        for (int word = 0; word <= set.highest_word; word += 2) {
            std::string text = single_blanks(woodstock_word_mnemonic(word, 0, four_banks));
            if (woodstock_is_select_rom(word)) {
                text = without_target(text);
                set.operations[text] = {1, select_rom, word};
            }
            set.words.emplace(text, word);
        }
    set.operations["delayed rom"] = {1, select_delayed_rom, 064};
    enter_branches(set, woodstock_branches);
    set.operations[without_target(woodstock_then)] = {1, then_branch, 0, false, true};
    return set;
}
