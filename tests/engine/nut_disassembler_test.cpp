// Nut words in the four dialects, and how a listing walks through them.
#include <gtest/gtest.h>

#include "engine/disassembler.h"
#include "engine/nut/mnemonics.h"
#include "engine/sim.h"
#include "engine/tables.h"

namespace {

// The program being listed. It is global because the read function below captures nothing; tests
// replace it before they call next().
std::vector<int> rom;
constexpr int start = 0x2100;

// Supplies the few operations a listing needs: the Nut's own disassembler, with words read from
// the vector. Outside the vector a read yields no value, and the listing ends there.
const processor_ops rom_only = [] {
    processor_ops ops{};
    ops.read_rom = [](sim_handle&, int, int address) -> std::optional<int> {
        const int n = address - start;
        if (n < 0 || static_cast<size_t>(n) >= rom.size()) return {};
        return rom[static_cast<size_t>(n)];
    };
    ops.get_max_rom_bank = [](sim_handle&) { return 1; };
    ops.get_max_rom_addr = [](sim_handle&) { return 0x10000; };
    ops.disassemble = sim_processor_dispatch(arch_nut)->disassemble;
    return ops;
}();

struct nut_listing : testing::Test {
    sim_handle sim;
    // Carries the address and what is known of the carry and of peripheral control from one next()
    // to the following one.
    disassembly_state at;

    nut_listing() {
        sim.arch = arch_nut;
        sim.platform = platform_coconut;
        sim.ops = &rom_only;
        at.address = start;
    }
    // The dialect is global, so it is set back for the tests that come after.
    ~nut_listing() override { qd_dialect_set(0); }

    disassembly next(unsigned flags = 0) {
        return sim_disassemble(sim, flags, at).value_or(disassembly{"nothing"});
    }
    std::string text_of(std::vector<int> words, int dialect) {
        rom = std::move(words);
        qd_dialect_set(dialect);
        // A fresh state keeps knowledge from the previous case out: a carry known to be clear
        // would turn "?nc goto" into "goto".
        at = {};
        at.address = start;
        return next().text;
    }
};

}  // namespace

TEST_F(nut_listing, has_four_dialects) {
    // The texts are in the order of the dialect numbers. The %s is kept where the target's name or
    // address will go.
    const struct {
        std::vector<int> words;
        const char* text[4];
    } cases[] = {
        {{0x146}, {"a=a+c   x", "A=A+C   X", "A=A+C   S&X", "A=A+C   X"}},
        {{0x3E0}, {"rtn", "RTN", "RTN", "RTN"}},
        {{0x2D0}, {"lc 11", "LC 11", "LD@R B", "LC B"}},
        {{0x14C}, {"? s=1 6", "?S6=1", "?FSET 6", "?FS 6"}},
        {{0x0AC}, {"? ext 5", "?F5=1", "?FI= 5", "?EDAV"}},
        {{0x1FC}, {"rcr -1", "RCR -1", "RCR -1", "RCR -1"}},
        {{0x038}, {"c=data", "C=DATA", "READDATA", "RDATA"}},
        {{0x080}, {"con $080", "#080", "#080", "#080"}},
        {{0x030}, {"romblk", "ROMBLK", "ROMBLK", "ROMBLK"}},
        {{0x130, 0x0FF}, {"ldi 0377", "LDI 0FF", "LDIS&X 0FF", "LDI 0FF"}},
        {{0x00F}, {"?c goto %s", "GOC %s", "JC %s", "JC %s"}},
        {{0x001, 0x002}, {"?nc golong %s", "GOLNC %s", "?NCGO %s", "NCGO %s"}},
        {{0x001, 0x001}, {"?c  gosub %s", "GSUBC %s", "?CXQ %s", "CXQ %s"}},
    };
    for (const auto& c : cases)
        for (int dialect = 0; dialect < dialect_count; ++dialect)
            EXPECT_EQ(text_of(c.words, dialect), c.text[dialect]);
    // The same word has another meaning on the Voyagers, so the platform counts as well as the
    // dialect.
    sim.platform = platform_voyager;
    EXPECT_EQ(text_of({0x030}, 2), "disp blink");
}

TEST_F(nut_listing, knows_where_branches_go) {
    // A test, a branch on it, the same branch with a clear carry, a call.
    rom = {0x14C, 0x203, 0x203, 0x3F9, 0x084, 0x3E0};
    EXPECT_EQ(next().flow, flow_none);
    disassembly d = next();
    EXPECT_EQ(d.text, "?nc goto %s");
    EXPECT_EQ(d.flow, flow_conditional);
    // The upper seven bits of 0x203 are 0x40, which as a signed number is -64, counted from the
    // branch's own address.
    EXPECT_EQ(d.target, start + 1 - 64);
    // A carry lasts for one instruction. Past the first branch it is known to be clear, so the
    // same word now reads as an unconditional jump.
    d = next();
    EXPECT_EQ(d.text, "goto %s");
    EXPECT_EQ(d.flow, flow_jump);
    d = next(disassemble_address | disassemble_label_column);
    EXPECT_EQ(d.text, "2103: 3f9 084      <label>  gosub %s");
    EXPECT_EQ(d.flow, flow_call);
    // 0x3F9 >> 2 is 0xFE and 0x084 >> 2 is 0x21, the low and high bytes of the target.
    EXPECT_EQ(d.target, 0x21FE);
    EXPECT_EQ(next().flow, flow_return);
    EXPECT_EQ(next().text, "nothing");
    // The failed read past the end did not move the address.
    EXPECT_EQ(at.address, start + 6);
}

TEST_F(nut_listing, reads_calls_within_a_page_as_three_words) {
    rom = {0x379, 0x03C, 0x123, 0x379, 0x03C, 0x123};
    at.carry_clear = true;
    disassembly d = next(disassemble_os_calls);
    EXPECT_EQ(d.text, "xgosub %s");
    // The first two words call 0x0FDE; with the flag, the third is taken as an address in the
    // caller's page, so 0x2000 + 0x123. Without it the listing stops after two words and shows the
    // plain call.
    EXPECT_EQ(d.target, 0x2123);
    EXPECT_EQ(at.address, start + 3);
    d = next();
    EXPECT_EQ(d.text, "gosub %s");
    EXPECT_EQ(d.target, 0x0FDE);
    EXPECT_EQ(at.address, start + 5);
}

TEST_F(nut_listing, hands_over_to_a_peripheral_until_bit_0) {
    // 0x003 has bit 0 set and is the last word read for the peripheral. It is also a question, so
    // the branch after it is listed as conditional.
    rom = {0x164, 0x028, 0x0BA, 0x003, 0x00B, 0x000};
    for (const char* text :
         {"selpf 5", "pfchnr 0x0a", "c=pfnr 2", "?pfsft 0", "?nc goto %s", "nop"})
        EXPECT_EQ(next().text, text);
}

// The argument matches the low two bits of a long branch's second word: 0 calls without carry, 3
// jumps with carry. A dialect without a relative form gives a null pointer.
TEST_F(nut_listing, spells_long_branches_in_the_current_dialect) {
    EXPECT_STREQ(nut_long_branch_spelling(3).mnemonic, "?c golong %s");
    EXPECT_EQ(nut_long_branch_spelling(3).relative, nullptr);
    qd_dialect_set(1);
    EXPECT_STREQ(nut_long_branch_spelling(0).mnemonic, "GSUBNC %s");
    EXPECT_STREQ(nut_long_branch_spelling(0).relative, "GSB41C %s");
}
