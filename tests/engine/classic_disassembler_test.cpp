// Listings of Classic and HP-01 words: dialects, targets, and what a select does to the next
// branch.
#include "classic_machine.h"
#include "cricket_machine.h"

namespace {

// Writes short runs of words into ROM, lists them one after another and compares text, kind of
// flow and target with a table. One disassembly_state goes through a whole run, because a delayed
// select or an instruction that may carry changes how a later word is listed. The text keeps %s in
// place of the target, which is checked as a number. Each test builds its own machines, but the
// dialect is shared by them all.
struct line {
    const char* text;
    flow_type flow;
    int target;
};

// Writing and listing both wrap at 4096, so a run may start at 0xFFF and go on at 0. One word
// makes one line, hence the final address.
template <class Machine>
void expect_listing(Machine& m, int address, const std::vector<int>& words,
                    const std::vector<line>& lines) {
    for (size_t n = 0; n < words.size(); ++n)
        sim_write_rom(*m.sim, 0, (address + static_cast<int>(n)) % 4096, words[n]);
    disassembly_state at;
    at.address = address;
    for (const line& expected : lines) {
        const auto d = sim_disassemble(*m.sim, 0, at);
        ASSERT_TRUE(d) << expected.text;
        EXPECT_EQ(d->text, expected.text);
        EXPECT_EQ(d->flow, expected.flow) << expected.text;
        EXPECT_EQ(d->target, expected.target) << expected.text;
    }
    EXPECT_EQ(at.address, (address + static_cast<int>(lines.size())) % 4096);
}

// A fresh state on each call keeps a pending select or carry of one word out of the text of the
// next.
template <class Machine>
std::string text_of(Machine& m, int word) {
    sim_write_rom(*m.sim, 0, 0, word);
    disassembly_state at;
    return sim_disassemble(*m.sim, 0, at)->text;
}

}  // namespace

TEST(classic_listing, follows_branches) {
    ClassicMachine m;
    // The upper eight bits of a branch are its address within a page: 0517 >> 2 is 0x53, which at
    // 0x5FF gives 0x553. After delayed rom 3 the jsb goes to 0x353. After delayed group 1 the go
    // to at 0x605 keeps ROM 6 and reaches 0x800 + 0x600 + 0x53.
    expect_listing(m, 0x5FE, {00756, 00517, 00102, 00517, 00764, 00515, 01264, 00517, 00420, 00060},
                   {{"c + 1 -> c[w]", flow_none, 0},
                    {"if no carry go to %s", flow_conditional, 0x553},
                    {"if a >= c[p]", flow_conditional, 0},
                    {"go to %s", flow_jump, 0x653},
                    {"delayed rom 3", flow_none, 0},
                    {"jsb %s", flow_call, 0x353},
                    {"delayed group 1", flow_none, 0},
                    {"go to %s", flow_jump, 0xE53},
                    {"select rom 2", flow_jump, 0x207},
                    {"return", flow_return, 0}});
    // A select before anything else still goes to the other ROM.
    expect_listing(m, 0xFFF, {00764, 00000},
                   {{"delayed rom 3", flow_none, 0}, {"nop", flow_jump, 0x300}});
}

TEST(classic_listing, of_the_hp65_keeps_selects_for_the_next_branch) {
    ClassicMachine m("2");
    // The two words between the selects and the branch do not use them up here. The conditional
    // branch reaches 0x800 + 0x300 + 0x53, the jsb after it still takes ROM 3 but not the group,
    // and the go to behind that is back in its own page.
    expect_listing(m, 0x200, {00764, 01264, 01250, 00756, 00517, 00515, 00517, 00420},
                   {{"delayed rom 3", flow_none, 0},
                    {"delayed group 1", flow_none, 0},
                    {"m -> c", flow_none, 0},
                    {"c + 1 -> c[w]", flow_none, 0},
                    {"if no carry go to %s", flow_conditional, 0xB53},
                    {"jsb %s", flow_call, 0x353},
                    {"go to %s", flow_jump, 0x253},
                    {"select rom 2", flow_jump, 0x208}});
}

TEST(classic_listing, has_two_dialects) {
    const struct {
        int word;
        const char* text[2];
    } cases[] = {
        {00000, {"nop", "NO OPERATION"}},
        {00142, {"if c[p] >= 1", "IF 0 # C[P]"}},
        {01726, {"a + c -> a[ms]", "A + C -> A[MS]"}},
        {00024, {"if s0 = 0", "IF 0 = S0"}},
        {01754, {"if p # 15", "IF P # 15"}},
        {00515, {"jsb %s", "JSB %s"}},
        {01130, {"load constant 9", "LOAD CONSTANT 9"}},
        {01230, {"op @1230", "op @1230"}},
    };
    ClassicMachine m;
    for (const auto& c : cases)
        for (const int dialect : {0, 1, 2}) {
            qd_dialect_set(dialect);
            EXPECT_EQ(text_of(m, c.word), c.text[dialect % 2]);
        }
    // The dialect belongs to no machine, so it is put back for the tests that follow.
    qd_dialect_set(0);
}

TEST(classic_listing, knows_the_words_of_the_hp65) {
    ClassicMachine hp45, hp65("2");
    const std::pair<int, std::array<const char*, 2>> cases[] = {
        {00100, {"op @0100", "buffer -> rom address"}},
        {00640, {"op @0640", "1 -> f 3"}},
        {00040, {"op @0040", "op @0040"}},
        {00740, {"op @0740", "fs?c 3"}},
        {00304, {"1 -> s3", "1 -> s3"}},
    };
    for (const auto& [word, text] : cases) {
        EXPECT_EQ(text_of(hp45, word), text[0]);
        EXPECT_EQ(text_of(hp65, word), text[1]);
    }
}

TEST(cricket_listing, shows_codes_and_its_own_page) {
    CricketMachine m;
    // The bits above the low six are 4 in both 0414 and 0454, yet the first reads 5 -> p and the
    // second p # 4. The jsb at 0x201 stays in page 0x200 although delayed rom 5 stands before it.
    expect_listing(m, 0x1FC, {00414, 00014, 00454, 00517, 00564, 00001, 00220, 00540, 01230},
                   {{"5 -> p", flow_none, 0},
                    {"op @0014", flow_none, 0},
                    {"if p # 4", flow_conditional, 0},
                    {"if no carry go to %s", flow_conditional, 0x153},
                    {"delayed rom 5", flow_none, 0},
                    {"jsb %s", flow_call, 0x200},
                    {"keys -> rom address", flow_keys_jump, 0},
                    {"select rom 5", flow_none, 0},
                    {"op @1230", flow_none, 0}});
}

TEST(listings, begin_with_address_and_word_where_asked) {
    ClassicMachine classic;
    CricketMachine cricket;
    sim_write_rom(*classic.sim, 0, 01234, 00060);
    sim_write_rom(*cricket.sim, 0, 01234, 00520);
    disassembly_state at;
    at.address = 01234;
    // Copied first, because listing a word moves the state on.
    disassembly_state again = at;
    constexpr unsigned all = disassemble_address | disassemble_label_column;
    EXPECT_EQ(sim_disassemble(*classic.sim, all, at)->text, "01234: 0060  <label>  return");
    EXPECT_EQ(sim_disassemble(*cricket.sim, all, again)->text, "1234: 0520  <label>  return");
    EXPECT_FALSE(sim_disassemble(*classic.sim, all, at)) << "there is no word";
    // The word at 01234 exists, so it is the 1 in the third place that makes both calls fail.
    at = {0, 01234, 1, false, 0, 0};
    EXPECT_FALSE(sim_disassemble(*classic.sim, all, at)) << "no instruction has a second word";
    EXPECT_FALSE(sim_disassemble(*cricket.sim, all, at));
}
