// What a disassembler writes, the assembler of the same processor turns back into the word.
#include <gtest/gtest.h>

#include "assemble.h"
#include "disassembly.h"
#include "engine/tables.h"

namespace {

// Octal for 576. The org line gets it in decimal, and both directions must use the same address,
// or the targets of jumps would not agree.
constexpr int start = 01100;
int word_there;

struct machine {
    const char* name;
    int arch;
    int arch_variant;
};
void PrintTo(const machine& m, std::ostream* out) { *out << m.name; }

class Disassembled : public testing::TestWithParam<machine> {
protected:
    Disassembled() {
        // Whatever the address, the answer is word_there, so neither a chip nor a ROM is needed to
        // disassemble a word.
        ops.read_rom = [](sim_handle&, int, int) { return std::optional(word_there); };
        ops.disassemble = sim_processor_dispatch(GetParam().arch)->disassemble;
        sim.arch = GetParam().arch;
        sim.arch_variant = GetParam().arch_variant;
        // The simulation keeps a pointer to ops, which is declared before it and therefore
        // destroyed after it.
        sim.ops = &ops;
    }

    std::string text_of(int word, bool carry_clear) {
        word_there = word;
        disassembly_state at;
        at.address = start;
        at.carry_clear = carry_clear;
        return text_with_target(sim, at);
    }

    processor_ops ops;
    sim_handle sim;
};

TEST_P(Disassembled, assembles_to_the_same_word) {
    const instruction_set& set = *find_instruction_set(GetParam().arch);
    // The disassembler is given the state of the carry as well as the word, so all 1024 words of
    // ten bits are tried with both states.
    for (const bool carry_clear : {false, true})
        for (int word = 0; word < 0x400; ++word) {
            const std::string text = text_of(word, carry_clear);
            std::string error;
            const auto words = assemble("org " + std::to_string(start) + "\n" + text, set, error);
            ASSERT_EQ(error, "") << text;
            // The org line only sets the address; the one word must come from the instruction.
            ASSERT_EQ(words.size(), 1u) << text;
            // The text is compared for each word, even for those that are exempt from the
            // comparison of the words below.
            EXPECT_EQ(text_of(words[0].word, carry_clear), text);
            // These have several words, all with the same effect.
            if (text != "data -> c" && text != "nop") {
                EXPECT_EQ(words[0].word, word) << text;
            }
        }
}

INSTANTIATE_TEST_SUITE_P(processors, Disassembled,
                         testing::Values(machine{"Classic", arch_classic, 0},
                                         machine{"HP-65", arch_classic, variant::classic_hp65},
                                         machine{"Cricket", arch_cricket, 0}));

}  // namespace
