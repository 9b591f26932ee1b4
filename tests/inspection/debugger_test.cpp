/*
 * Drives the debugger's commands, breakpoints, histories and displays on a small HP-41 whose
 * microcode is known word by word, so that addresses and register contents can be foretold. The
 * tests give a command, let time pass with qd_tick where the calculator has to run, and then read
 * the place and the reason from the debugger's status. Breakpoints and recordings live in the
 * engine's handle, which a change of modules replaces; one test checks what is carried over.
 * Stepping and editing need a stopped calculator, so a stop or a breakpoint comes before them.
 */
#include "inspection/debugger.h"

#include <gtest/gtest.h>

#include "core/clock.h"
#include "core/rebuild.h"
#include "core/sockets.h"
#include "engine/debug.h"
#include "engine/record.h"
#include "inspection/breakpoints.h"
#include "inspection/code.h"
#include "inspection/history.h"
#include "inspection/ram.h"
#include "inspection/registers.h"
#include "own_hp41.h"

namespace {

using enum qd_debug_command;

class Debugger : public testing::Test {
protected:
    // The sockets are global: what one test hooks in would otherwise still be called in the next.
    void TearDown() override { sockets() = {}; }
    // Presses the key that counts, up to the stop that it leads to.
    void press_until_stop() {
        // The key stays down while time passes and is let go only after the stop, so the microcode
        // is halted on its way through the key press.
        qd_pointer(*m.app, 30, 120);
        qd_tick(*m.app, 0.2);
        EXPECT_FALSE(m.sim().running);
        qd_pointer_release(*m.app);
    }
    // Returns whether the command was accepted. After run, run_to, step_over and step_out, time
    // must still pass before the calculator gets anywhere. Banks count from 0 here but from 1 in
    // the text: bank 0 is shown as 1#.
    bool act(qd_debug_command command, int bank = 0, int value = -1) {
        return qd_debug_action(*m.app, command, bank, value);
    }
    std::string at() { return qd_debug_status_now(m.sim(), false).place; }
    std::string reason() { return qd_debug_status_now(m.sim(), false).reason; }

    OwnHp41 m;
};

TEST_F(Debugger, StopsStepsAndGoesOn) {
    // 0012 is where the microcode goes for any key but ON. The stop comes before the instruction
    // there is executed, so one step leads to 0013.
    ASSERT_TRUE(qd_breakpoint_set(m.sim(), "0012"));
    EXPECT_FALSE(act(step)) << "it runs";
    press_until_stop();
    EXPECT_EQ(at(), "1#0012");
    EXPECT_EQ(reason(), "Breakpoint hit");
    ASSERT_TRUE(act(step));
    EXPECT_EQ(at(), "1#0013");
    EXPECT_EQ(reason(), "");
    EXPECT_EQ(qd_debug_status_now(m.sim(), false).cycles_since_command, 1u);
    ASSERT_TRUE(act(run_to, 0, 0x15));
    qd_tick(*m.app, 0.1);
    EXPECT_EQ(at(), "1#0015");
    // The two steps execute C=C+1 at 0015 and REG=C 3 at 0016, and the second one puts the 1 into
    // X.
    EXPECT_EQ(qd_debug_steps(*m.app, 2), 2);
    EXPECT_EQ(m.ram(register_x), 1u);

    // A register that somebody changes is what the calculator goes on with.
    ASSERT_TRUE(act(set_pc, 0, 0x16));
    // The program counter is at REG=C 3, past the addition, so the edited value goes into X as it
    // is: 25, not 26.
    ASSERT_TRUE(qd_debug_edit_write(*m.app, {false, 0, 2, false}, "0x25"));
    ASSERT_TRUE(act(run));
    qd_tick(*m.app, 0.2);
    EXPECT_TRUE(m.sim().running);
    EXPECT_EQ(m.ram(register_x), 0x25u);
}

TEST_F(Debugger, APauseEndsBetweenTwoInstructionsAndLeavesABreakpoint) {
    ASSERT_TRUE(qd_breakpoint_set(m.sim(), "0007"));
    press_until_stop();
    // Going on from 0007 must not hit the breakpoint at 0007 once more. The key press that was
    // halted is then counted, and X becomes 1.
    EXPECT_FALSE(qd_pause(*m.app)) << "it goes on";
    qd_tick(*m.app, 0.2);
    EXPECT_TRUE(m.sim().running);
    EXPECT_EQ(m.ram(register_x), 1u);

    m.sim().debug.breakpoints.clear();
    m.sim().debug.breakpoints_enabled = false;
    qd_pointer(*m.app, 30, 120);
    while (sim_current_pc(m.sim()) != 8) sim_advance(m.sim(), 1);  // in the middle of LDI
    // LDI takes the words 0007 and 0008. With the program counter on the second one, the stop
    // first lets the instruction finish and so ends at 0009.
    EXPECT_TRUE(act(stop));
    EXPECT_EQ(at(), "1#0009");
}

TEST_F(Debugger, OffersWhatCanBeDoneNow) {
    // The status holds one bit for each command, at the place of its enum value. The shift binds
    // tighter than &, so what is left is that one bit. position tells whether there is an address
    // to run to; without it run_to is not offered.
    const auto offers = [&](qd_debug_command command, bool position = true) {
        return qd_debug_status_now(m.sim(), position).actions >> static_cast<int>(command) & 1;
    };
    EXPECT_TRUE(offers(stop) && !offers(step) && !offers(run_to));
    ASSERT_TRUE(act(stop));
    EXPECT_TRUE(offers(run) && offers(run_to) && !offers(run_to, false));
    EXPECT_FALSE(offers(step)) << "it sleeps";
    EXPECT_NE(reason(), "") << "why there is no step";
    EXPECT_FALSE(act(step));
    ASSERT_TRUE(act(run));
    // Leading zeros may be left out: this is 0013.
    qd_breakpoint_set(m.sim(), "13");
    press_until_stop();
    // The microcode has made no call on its way to 0013, so there is nothing to step out of.
    EXPECT_TRUE(offers(step) && offers(step_over) && !offers(step_out));
}

TEST_F(Debugger, GoesOverCallsAndOutOfThem) {
    // A call to 0300, which calls on; an HP-41's call within the page through 23DE.
    const auto rom = [&](int address, std::initializer_list<int> words) {
        // A failed ASSERT leaves only this lambda; the test itself would go on.
        for (const int word : words) ASSERT_TRUE(sim_write_rom(m.sim(), 0, address++, word));
    };
    // A long call keeps its address in bits 9 to 2 of two words, the low byte first: 001 gives 00
    // and 00C gives 03, together 0300. The two low bits of the second word are 0 for a call that
    // is made when carry is clear.
    rom(0x200, {0x001, 0x00C, 0x04E, 0x3E0});  // NCXQ 0300; C=0 W; RTN
    rom(0x300, {0x22E, 0x001, 0x010, 0x3E0});  // C=C+1 W; NCXQ 0400; RTN
    rom(0x400, {0x22E, 0x3E0});
    ASSERT_TRUE(act(stop));
    ASSERT_TRUE(act(set_pc, 0, 0x200));
    // The calculator was asleep when it was stopped, and a sleeping one cannot step. Carry must be
    // clear too, or NCXQ would not call.
    sim_write_register(*m.sim().chips.front(), sim_find_register(*m.sim().chips.front(), "awake"),
                       0, 1);
    sim_write_register(*m.sim().chips.front(), sim_find_register(*m.sim().chips.front(), "carry"),
                       0, 0);
    const auto rows = qd_debug_code(m.sim(), 0x200, 3);
    ASSERT_EQ(rows.size(), 3u);
    EXPECT_TRUE(rows[0].call);
    EXPECT_EQ(rows[0].target, 0x300);
    EXPECT_EQ(rows[0].words, "001 00C");
    EXPECT_NE(rows[0].text.find("1#0300"), std::string::npos) << rows[0].text;
    // The routine at 0300 calls 0400 in turn. The step must not end at that inner return but at
    // 0202, after the two words of the outer call.
    ASSERT_TRUE(act(step_over));
    qd_tick(*m.app, 0.1);
    EXPECT_EQ(at(), "1#0202");
    EXPECT_EQ(reason(), "Returned to continuation");

    ASSERT_TRUE(act(set_pc, 0, 0x200));
    // The call at 0200, C=C+1 at 0300 and the call at 0301 are the three steps. The second call
    // takes 0301 and 0302, so its return address is 0303.
    EXPECT_EQ(qd_debug_steps(*m.app, 3), 3);
    EXPECT_EQ(at(), "1#0400");
    EXPECT_EQ(qd_debug_returns(m.sim()).front(), "Next   0303");
    ASSERT_TRUE(act(step_out));
    qd_tick(*m.app, 0.1);
    EXPECT_EQ(at(), "1#0303");
    const auto transfers = qd_debug_history(m.sim(), qd_debug_ring::transfers);
    EXPECT_TRUE(transfers.front().starts_with("1#0401  return → 1#0303  cycle ")) << transfers[0];
    // The newest comes first: [0] is the return at 0401, and [1] the addition at 0400 before it.
    const auto done = qd_debug_history(m.sim(), qd_debug_ring::instructions);
    EXPECT_TRUE(done[1].starts_with("1#0400  22E  cycle ")) << done[1];
}

TEST_F(Debugger, KeepsBreakpointsWhenModulesChange) {
    // This hook carries the breakpoints, their switch and the recording settings over to the new
    // machine.
    sockets().machine_bound.push_back(qd_debug_machine_bound);
    qd_breakpoint_set(m.sim(), "2#0123");
    sim_breakpoints_enable(m.sim(), false);
    sim_record_open(m.sim()).device_mask = 2;
    std::string error;
    ASSERT_TRUE(qd_reconfigure(
        *m.app, [](sim_handle&, std::string&) { return true; }, error));
    ASSERT_EQ(m.sim().debug.breakpoints.size(), 1u);
    EXPECT_FALSE(m.sim().debug.breakpoints_enabled);
    EXPECT_EQ(m.sim().record->device_mask, 2u);
    // A new machine that already has breakpoints keeps just those: 2#0123 is not added to them.
    const auto brings_its_own = [](sim_handle& fresh, std::string&) {
        sim_set_breakpoint(fresh, 0x456);
        return true;
    };
    ASSERT_TRUE(qd_reconfigure(*m.app, brings_its_own, error));
    ASSERT_EQ(m.sim().debug.breakpoints.size(), 1u);
    EXPECT_EQ(m.sim().debug.breakpoints[0].address, 0x456);
}

TEST_F(Debugger, ProfilesWhereTheTimeGoes) {
    EXPECT_EQ(qd_debug_profile(m.sim()), "No recorded profile");
    ASSERT_TRUE(act(profile, 0, 1));
    // The addition at 0015 runs once for each key that counts, so one press gives a count of 1.
    m.press(30);
    ASSERT_TRUE(act(profile, 0, 0));
    const std::string profile = qd_debug_profile(m.sim());
    EXPECT_TRUE(profile.starts_with("Stopped  |  ")) << profile;
    EXPECT_NE(profile.find("1#0015               1            1  Built-in\r\n"), std::string::npos)
        << profile;
}

TEST_F(Debugger, BreakpointsAreReadAndWritten) {
    // Bank -1 stands for a text that names no bank; otherwise the bank is one less than the number
    // before #. Addresses are hex unless a small o follows: 777o is 1FF, while 777O is refused.
    struct {
        const char* text;
        int bank, address;  // -2: not understood
    } const cases[] = {
        {"0123", -1, 0x123},  {" 1#0123", 0, 0x123}, {"2#777o", 1, 0x1FF}, {"deexp", -1, 0x88C},
        {"4#0100", 3, 0x100}, {"5#0100", -2, 0},     {"0#0100", -2, 0},    {"777O", -2, 0},
        {"10000", -2, 0},     {"2#", -2, 0},         {"@ROOT", 0, 0x8300}, {"root", 0, 0x8300},
    };
    // A page with one function, ROOT. Word 0 is the module's number, word 1 the count of
    // functions, and words 2 and 3 give the entry: 3 * 100 + 0 = 300 in hex. The name stands
    // backwards before the entry: 12, F, F and 14 are R, O, O and T, and 80 is added to the last
    // letter. In port 1 the page begins at 8000, so ROOT is 8300.
    written_page page{.empty = true};
    for (const auto& [at, word] : {std::pair{0, 1},
                                   {1, 1},
                                   {2, 3},
                                   {3, 0},
                                   {0x2FF, 0x12},
                                   {0x2FE, 0xF},
                                   {0x2FD, 0xF},
                                   {0x2FC, 0x94},
                                   {0x300, 0x3E0}})
        page.words[static_cast<size_t>(at)] = word;
    std::string error;
    ASSERT_TRUE(
        sim_install_module(m.sim(), m.module("math.mod", {.pages = {page}}), 1, false, error));
    for (const auto& c : cases) {
        const auto place = qd_breakpoint_parse(m.sim(), c.text);
        EXPECT_EQ(place ? place->bank : -2, c.bank) << c.text;
        if (place) {
            EXPECT_EQ(place->address, c.address) << c.text;
        }
    }
    qd_breakpoint_set(m.sim(), "1#0012");
    EXPECT_EQ(qd_breakpoint_format(m.sim(), 0), "0012: 04E   c=0 w");
    // The first call switches the breakpoint off, the second one removes it.
    EXPECT_TRUE(qd_breakpoint_cycle(m.sim(), 0, 0x12));
    EXPECT_EQ(qd_breakpoint_format(m.sim(), 0), "0012: 04E   c=0 w (disabled)");
    EXPECT_TRUE(qd_breakpoint_cycle(m.sim(), 0, 0x12));
    EXPECT_TRUE(m.sim().debug.breakpoints.empty());
    // Three breakpoints at one address: for no particular bank, for bank 1 and for bank 2.
    // Clearing with a bank takes that one alone; clearing without a bank takes both that are left.
    for (const char* text : {"0012", "1#0012", "2#0012"}) qd_breakpoint_set(m.sim(), text);
    EXPECT_TRUE(qd_breakpoint_clear(m.sim(), "2#0012"));
    EXPECT_EQ(m.sim().debug.breakpoints.size(), 2u);
    EXPECT_TRUE(qd_breakpoint_clear(m.sim(), "0012"));
    EXPECT_TRUE(m.sim().debug.breakpoints.empty()) << "also that of one bank";
}

TEST_F(Debugger, ShowsRegistersAndMemoryInEveryFormat) {
    // The word has 14 digits. bcd_fields parts them into 1, 10, 1 and 2; ascii reads them as seven
    // bytes, where 23, 45 and 67 are #, E and g, and the others print as dots.
    const std::pair<qd_debug_format, const char*> formats[] = {
        {qd_debug_format::raw, "0123456789ABCD"},
        {qd_debug_format::nibbles, "0 1 2 3 4 5 6 7 8 9 A B C D"},
        {qd_debug_format::bytes, "01 23 45 67 89 AB CD"},
        {qd_debug_format::bcd_fields, "0 123456789A B CD"},
        {qd_debug_format::ascii, "0123456789ABCD |.#Eg...|"},
    };
    for (const auto& [format, text] : formats)
        EXPECT_EQ(qd_debug_word(0x0123456789ABCD, 14, format), text);

    m.ram(4, 0x41);
    // Address 5 is shown within its block of sixteen, which begins at 000, so page[4] is register
    // 4.
    const auto page = qd_debug_memory(m.sim(), 5, qd_debug_format::ascii);
    ASSERT_EQ(page.size(), 16u);
    EXPECT_EQ(page[4], "004  00000000000041 |......A|  Last X");
    // This calculator has the registers 000 to 00F and 0C0 to 0FF: 020 lies in the gap between
    // them, and 100 after the end.
    EXPECT_EQ(qd_debug_memory(m.sim(), 0x20, qd_debug_format::raw)[0], "020  uninstalled  ");
    EXPECT_EQ(qd_debug_memory(m.sim(), 0x100, qd_debug_format::raw),
              std::vector<std::string>{"Address outside data memory"});

    ASSERT_TRUE(act(stop));
    const auto write = [&](int address, const char* text) {
        return qd_debug_edit_write(*m.app, {true, 0, address, false}, text);
    };
    EXPECT_TRUE(write(4, "0xFF"));
    // The last text has 15 digits, one more than a register holds. Signs, spaces and a prefix
    // without digits are refused as well.
    for (const char* bad : {"", "0x", "G", "-1", " 1", "100000000000000"})
        EXPECT_FALSE(write(4, bad)) << bad;
    EXPECT_FALSE(write(0x20, "1")) << "there is no register";
    EXPECT_EQ(m.ram(4), 0xFFu);
    for (const auto& reg : qd_debug_registers(m.sim(), 0, true, qd_debug_format::raw))
        EXPECT_FALSE(reg.label.starts_with("held_keys")) << "none is down";
    ASSERT_TRUE(act(run));
    EXPECT_FALSE(write(4, "1")) << "it runs";
}

}  // namespace
