// The assembler reads what the disassembler writes, and says what is wrong with the rest.
#include "assemble.h"

#include <gtest/gtest.h>

#include "disassembly.h"
#include "engine/tables.h"

namespace {

// A ROM of a few words, for the disassembler.
std::vector<int> rom;

const processor_ops rom_only = [] {
    processor_ops ops{};
    // Reads the vector above; an address past its end gives no word. A negative one turns into a
    // huge size_t and is caught by the same test.
    ops.read_rom = [](sim_handle&, int, int address) -> std::optional<int> {
        if (static_cast<size_t>(address) >= rom.size()) return {};
        return rom[static_cast<size_t>(address)];
    };
    ops.get_max_rom_bank = [](sim_handle&) { return 1; };
    ops.get_max_rom_addr = [](sim_handle&) { return 0x10000; };
    ops.disassemble = sim_processor_dispatch(arch_nut)->disassemble;
    return ops;
}();

// The text of the instruction at address 64, with its target as a number.
std::string disassembled(const std::vector<int>& words, bool carry_clear) {
    sim_handle sim;
    sim.arch = arch_nut;
    sim.platform = platform_voyager;
    sim.ops = &rom_only;
    // The zeros leave room for jumps that point back from address 64.
    rom.assign(64, 0);
    rom.insert(rom.end(), words.begin(), words.end());
    disassembly_state at;
    at.address = 64;
    at.carry_clear = carry_clear;
    return text_with_target(sim, at);
}

std::vector<int> assembled(const std::string& source) {
    std::string error;
    std::vector<int> words;
    for (const rom_line& line : assemble(source, *find_instruction_set(arch_nut), error))
        words.push_back(line.word);
    EXPECT_EQ(error, "");
    return words;
}

}  // namespace

TEST(assembler, gives_every_word_back_from_its_text) {
    for (const bool carry_clear : {false, true}) {
        for (int word = 0; word < 0x400; ++word) {
            // The second word is there for instructions that take two.
            const std::vector<int> words = {word, 0x123};
            const std::string text = disassembled(words, carry_clear);
            const std::vector<int> back = assembled("org 64\n" + text);
            ASSERT_FALSE(back.empty()) << text;
            // Compares the text of the whole instruction, so the second word of a long one counts
            // as well.
            EXPECT_EQ(disassembled(back, carry_clear), text);
            // Two illegal words share the text of a flag that does not exist.
            if (text != "? ext -1") {
                EXPECT_EQ(back[0], word) << text;
            }
        }
    }
}

TEST(assembler, knows_names_and_sums) {
    // The goto at address 1 jumps back to 0 and holds -1 in 0x3FB. $100 is hex, so the constant is
    // 0x100 - 5 = 0x0FB. gosub takes two words, which puts end at address 5, as the first of them,
    // 0x015, says.
    EXPECT_EQ(assembled("five = 2*2+1  ; a comment\n"
                        "start: lc five\n"
                        "       goto start\n"
                        "       con  $100-five\n"
                        "       gosub end\n"
                        "end:   rtn\n"),
              (std::vector<int>{0x150, 0x3FB, 0x0FB, 0x015, 0x000, 0x3E0}));
}

TEST(assembler, says_what_is_wrong_and_where) {
    const struct {
        const char* source;
        const char* error;
    } cases[] = {
        {"nop\n frobnicate\n", "line 2: \"frobnicate\" is no instruction"},
        {"lc 16", "line 1: \"lc 16\" is no instruction"},
        {"lc here", "line 1: \"here\" is not defined"},
        {"a: nop\na: nop", "line 2: \"a\" is defined twice"},
        {"goto far\norg 65\nfar: nop", "line 1: \"far\" is out of reach"},
        {"con 1024", "line 1: \"1024\" is out of reach"},
        {"org 5\nnop\norg 5\nnop", "line 4: there is a word at this address already"},
        {"a: a=a+1 w\ngoto a", "line 2: carry can be set here: write the condition"},
        {"con 1/0", "line 1: division by zero"},
        {"org $10000", "line 1: there is no such address"},
    };
    for (const auto& c : cases) {
        std::string error;
        // A fault leaves no lines at all, not even those before it.
        EXPECT_TRUE(assemble(c.source, *find_instruction_set(arch_nut), error).empty());
        EXPECT_EQ(error, c.error);
    }
}
