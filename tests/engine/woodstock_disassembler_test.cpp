// Woodstock words in both dialects, and how a listing walks through them.
#include "engine/disassembler.h"
#include "woodstock_machine.h"

namespace {

// The position in `at` is carried from one call of next() to the following one, so the order of
// calls decides which word is read and what is still pending.
struct WoodstockListing : testing::Test {
    WoodstockMachine m{"spice", "0x40"};
    disassembly_state at;

    // The dialect is global, so a test that changed it would otherwise hand it on to the next one.
    ~WoodstockListing() override { qd_dialect_set(0); }
    disassembly next(unsigned flags = 0) {
        return sim_disassemble(*m.sim, flags, at).value_or(disassembly{"nothing"});
    }
};

TEST_F(WoodstockListing, has_two_dialects) {
    struct {
        int word;
        const char* text[2];
    } const cases[] = {
        {00516, {"a + c -> a[x]", "A + C -> A[X]"}},
        {01466, {"if a >= b[m]", "if A >= B[M]"}},
        {00010, {"clear regs", "CLEAR REGISTERS"}},
        {00200, {"bank 3 on", "bank 3 on"}},
        {00300, {"crc fs?c 1", "crc fs?c 1"}},
        {00060, {"crc sf 8", "CRC SF 8"}},
        {01060, {"bank toggle", "BANK SWITCH"}},
        {00324, {"if s 3 = 1", "if 1 = S 3"}},
        {00314, {"0 -> s 3", "0 -> S3"}},
        {00044, {"if p = 4", "if p = 4"}},
        {00070, {"data -> c", "data -> c"}},
        {00370, {"register -> c 3", "register -> c 3"}},
        {01640, {"select rom @16 (%s)", "select rom 16 (%s)"}},
        {01510, {"bank 2 on", "bank 2 on"}},
        {01710, {"f exchange a[x]", "F EXCHANGE A[X]"}},
        {01374, {"p <- 6", "p <- 6"}},
        {00101, {"jsb %s", "JSB %s"}},
        {00103, {"if n/c go to %s", "IF N/C GO TO %s"}},
    };
    for (const auto& c : cases)
        for (int dialect = 0; dialect < 2; ++dialect) {
            // The word goes to address 0 again, which is where the emptied position starts.
            m.put(0, {c.word});
            qd_dialect_set(dialect);
            at = {};
            EXPECT_EQ(next().text, c.text[dialect]);
        }
    // Variant 0 reads the same two words differently: what was bank 2 on is an unknown word, and
    // bank 3 on becomes crc sf 1.
    WoodstockMachine two_banks("spice");
    two_banks.put(0, {01510, 00200});
    at = {};
    EXPECT_EQ(sim_disassemble(*two_banks.sim, 0, at)->text, "op @1510");
    EXPECT_EQ(sim_disassemble(*two_banks.sim, 0, at)->text, "crc sf 1");
}

TEST_F(WoodstockListing, knows_where_branches_go) {
    // The test is the last word of its 256, so its address word lies at 02400. That word supplies
    // ten bits within its 1024 words: 02000 + 01060 = 03060.
    at.address = 02377;
    // a test with its address, a branch behind it, a branch that carry decides, a select
    m.put(02377, {00044, 01060, 00103, 00672, 00103, 00140, 01020});
    disassembly d = next(disassemble_address | disassemble_label_column);
    EXPECT_EQ(d.text, "2377: 0044  <label>  if p = 4");
    EXPECT_EQ(d.target, 03060);
    d = next();
    EXPECT_EQ(d.text, "  then go to %s");
    EXPECT_EQ(d.flow, flow_conditional);
    EXPECT_EQ(d.target, 03060);
    // Behind the test's address word this is a plain jump: 00103 >> 2 is 020, counted from 02400.
    d = next();
    EXPECT_EQ(d.text, "go to %s");
    EXPECT_EQ(d.flow, flow_jump);
    EXPECT_EQ(d.target, 02420);
    // 00672 is arithmetic and can set carry, which makes the same branch word conditional.
    next();
    EXPECT_EQ(next().flow, flow_conditional);
    // The select at 02404 keeps the low eight bits of the following address, 02405, and puts ROM 1
    // in front.
    d = next();
    EXPECT_EQ(d.flow, flow_jump);
    EXPECT_EQ(d.target, 00405);
    EXPECT_EQ(next().flow, flow_return);
    at.word_state = 2;
    EXPECT_EQ(next().text, "nothing");
}

TEST_F(WoodstockListing, follows_delayed_selects) {
    m.put(0, {00564, 00201, 00564, 00000});
    EXPECT_EQ(next().text, "delayed rom @05");
    // ROM 05 begins at 5 * 0400 = 02400, and 00201 >> 2 adds 040.
    disassembly d = next();
    EXPECT_EQ(d.flow, flow_call);
    EXPECT_EQ(d.target, 02440);
    next();
    // The word at address 3 does nothing itself, but address 4 is then looked for in ROM 05, at
    // 02404.
    d = next();
    EXPECT_EQ(d.flow, flow_jump) << "any word goes on in the other ROM";
    EXPECT_EQ(d.target, 02404);
    EXPECT_EQ(at.delayed_mask, 0);
}

}  // namespace
