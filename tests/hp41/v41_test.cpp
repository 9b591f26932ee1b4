/*
 * Checks the text that shows HP-41 machine code in columns, in hexadecimal or octal, and the names
 * and breakpoint lines that go with it. Tests write words into the ROM of a simulated machine and
 * compare the line made from them, tabs included. Banks count from 0 in the calls, but a line for
 * bank 2 begins with 3#. Names are found in a built-in list, in a label file beside the
 * calculator's own files, and in function tables in ROM.
 */
#include "hp41/v41.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "engine/debug.h"
#include "hp41.h"
#include "hp41/breakpoint_lines.h"
#include "hp41/system_names.h"

namespace {

constexpr auto hex = v41_radix::hexadecimal;
constexpr auto octal = v41_radix::octal;

// The first word of a long branch, and the second one.
std::vector<int> branch(int target, int kind) {
    // Each word carries eight bits of the address above two low bits: 23DB with kind 0 becomes
    // 36D, from DB, and 08C, from 23.
    return {(target & 0xFF) << 2 | 1, (target >> 8) << 2 | kind};
}

TEST(V41, WritesInstructionsInColumns) {
    // The upper seven bits of word 203 are 40, read with a sign as -64, so the jump from 1000
    // leads to 0FC0. In the last case the word 123 is written in octal, as 0443.
    struct {
        int address;
        std::vector<int> words;
        std::string text;
    } const cases[] = {
        {0x0100, {0x3E0}, "3E0\t\t\trtn"},
        {0x088C, {0x04E}, "04E\t[DEEXP]\t\tc=0\tw"},
        {0x23FA, {0x3E0}, "3E0\t[GSB000]\trtn"},  // eight characters take no second tab
        {0x1000, {0x203}, "203\t\t\t?nc goto\t-64\t0FC0"},
        {0x1000, {0x003}, "003\t\t\t?nc goto\t+0\t1000"},
        {0x1000, {0x130, 0x123}, "130123\t\t\tldi 0443"},
    };
    for (const auto& c : cases) {
        Hp41 m;
        m.rom(c.address, c.words);
        EXPECT_EQ(qd_v41_instruction(*m.sim, 0, c.address, hex), c.text);
    }
}

TEST(V41, TellsWhereABranchWithinThePageLeads) {
    Hp41 m;
    // The word after the branch is a place within a quarter of the page. GOSUB1 takes the quarter
    // at 400, so 123 gives 5523; GOLONG stays in the quarter of the caller, which for 5A00 begins
    // at 5800, and gives 5923. With kind 1 no target is added.
    for (const auto& [entry, kind, end] : {std::tuple{0x23DB, 0, "\t[GOSUB1] 23DB\t;xgosub 5523"},
                                           {0x23DB, 1, "\t[GOSUB1] 23DB"},
                                           {0x0FDA, 0, "\t[GOLONG] 0FDA\t;xgolong 5923"}}) {
        m.rom(0x5A00, branch(entry, kind));
        m.rom(0x5A02, {0x123});
        const std::string text = *qd_v41_instruction(*m.sim, 0, 0x5A00, hex);
        EXPECT_TRUE(text.ends_with(end)) << text;
    }
}

TEST(V41, LinesBeginWithTheirAddress) {
    Hp41 m;
    m.rom(0x0100, {0x3E0});
    m.rom(0x0100, {0x3E0}, 2);
    m.rom(0x088C, {0x3E0});
    EXPECT_EQ(qd_v41_breakpoint_line(*m.sim, 0, 0x0100, hex), "0100: 3E0   rtn");
    EXPECT_EQ(qd_v41_breakpoint_line(*m.sim, 2, 0x0100, hex), "3#0100: 3E0   rtn");
    EXPECT_EQ(qd_v41_breakpoint_line(*m.sim, 0, 0x0100, octal), "0000400: 3E0   rtn");
    EXPECT_EQ(qd_v41_trace_line(*m.sim, 0, 0x0100, hex, true), "0100  3E0\t\t\trtn");
    EXPECT_EQ(qd_v41_trace_line(*m.sim, 0, 0x0100, hex, false), "0100  \t\trtn");
    EXPECT_EQ(qd_v41_trace_line(*m.sim, 0, 0x088C, hex, false), "088C  [DEEXP]\trtn");
    EXPECT_EQ(qd_v41_trace_line(*m.sim, 0, 0x088C, octal, false), "004214  [DEEXP]\t\trtn");
    EXPECT_FALSE(qd_v41_breakpoint_line(*m.sim, 4, 0x0100, hex));
}

TEST(V41, ShowsBitsByTheirNumbers) {
    Hp41 m;
    chip& cpu = *m.sim->chips.front();
    // Bits 13, 5 and 0 are set; each is shown by its number as one digit, 13 as D.
    sim_write_register(cpu, sim_find_register(cpu, "s"), 0, 1 << 13 | 1 << 5 | 1);
    EXPECT_EQ(qd_v41_st(*m.sim), "ST: D----- --5----0");
    EXPECT_EQ(qd_v41_bk(*m.sim), "BK: 11111111 11111111");
    EXPECT_EQ(qd_v41_fi(*m.sim), "FI: --------------");
    EXPECT_EQ(qd_v41_bits(0xFFFF, 2, 5), "");
}

TEST(SystemNames, ComeFromTheListingsThatTheUserHas) {
    Hp41 m;
    const std::string folder = testing::TempDir() + "hp41-names/";
    std::filesystem::create_directories(folder);
    m.sim->qcf_path = folder + "41cx.qcf";
    // The good lines show what may vary: a byte order mark, either line end, lower case, a 0x in
    // front. The last two have no usable address, one with five digits and one with a letter.
    std::ofstream(folder + "hp41-labels.txt")
        << "\uFEFFMASK 2C88\r\n; the mainframe\r\nmemchk 0x0205\nUNKNOWN 1234\nMOD 12345\nRND x\n";
    EXPECT_EQ(qd_breakpoint_lookup_name(*m.sim, "deexp"), 0x088C);
    EXPECT_EQ(qd_breakpoint_lookup_name(*m.sim, "mask"), 0x2C88);
    EXPECT_EQ(qd_breakpoint_label(*m.sim, 0x0205), "MEMCHK");
    EXPECT_EQ(qd_breakpoint_label(*m.sim, 0x23FA), "GSB000") << "the first of four names";
    EXPECT_EQ(qd_breakpoint_label(*m.sim, 0x0001), "");
    for (const char* name : {"", "UNKNOWN", "MOD", "RND", "CLOCK"})
        EXPECT_FALSE(qd_breakpoint_lookup_name(*m.sim, name)) << name;

    // The time functions stand in the calculator's own ROM.
    std::map<size_t, int> page;
    add_function(page, 26, 0, "-TIME 2A", 0x100);
    add_function(page, 26, 1, "CLOCK", 0x200);
    for (const auto& [at, word] : page) m.rom(0x5000 + static_cast<int>(at), {word});
    EXPECT_EQ(qd_breakpoint_lookup_name(*m.sim, "CLOCK"), 0x5200);
    EXPECT_EQ(qd_breakpoint_label(*m.sim, 0x5200), "CLOCK");
    // The name at 5100 belongs to function 0, the heading, and gives no label.
    EXPECT_EQ(qd_breakpoint_label(*m.sim, 0x5100), "");

    EXPECT_FALSE(qd_breakpoint_lookup_name(*open_platform("voyager"), "DEEXP"));
}

TEST(BreakpointLines, NameEveryBankOnItsOwn) {
    Hp41 m;
    EXPECT_EQ(qd_breakpoint_lod_export(*m.sim), "");
    // Set without a bank, this breakpoint holds in all four, hence its four lines below. The first
    // of the five digits is the bank.
    sim_set_breakpoint(*m.sim, 0x1234);
    EXPECT_TRUE(qd_breakpoint_lod_import(*m.sim, 0, 0x20100));
    // Bank 1 is already covered by the breakpoint above, so the 0 for off does not change its
    // line.
    EXPECT_TRUE(qd_breakpoint_lod_import(*m.sim, 0, 0x11234));
    EXPECT_EQ(qd_breakpoint_lod_export(*m.sim),
              ":BREAKPT 0 20100\r\n:BREAKPT 1 01234\r\n:BREAKPT 1 11234\r\n"
              ":BREAKPT 1 21234\r\n:BREAKPT 1 31234\r\n");
    sim_breakpoints_enable(*m.sim, false);
    EXPECT_EQ(qd_breakpoint_lod_export(*m.sim)->find(" 1 "), std::string::npos);

    EXPECT_FALSE(qd_breakpoint_lod_import(*m.sim, 2, 0));
    EXPECT_FALSE(qd_breakpoint_lod_import(*m.sim, 1, 0x40000));
    // Runs until the list is full, whatever it holds already, so that the next import finds no
    // room.
    for (int address = 0; m.sim->debug.breakpoints.size() < max_breakpoints; ++address)
        sim_set_breakpoint(*m.sim, address);
    EXPECT_FALSE(qd_breakpoint_lod_import(*m.sim, 1, 0x5000));
    EXPECT_FALSE(qd_breakpoint_lod_export(*m.sim)) << "four lines for most of them";
}

}  // namespace
