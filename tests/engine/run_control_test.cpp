// Running, stopping, keys and switches, whatever the processor.
#include "engine/debug.h"
#include "engine/disassembler.h"
#include "engine/realtime.h"
#include "toy_machine.h"

namespace {
// Checks how the machine is started, advanced, stopped and fed with input, using the toy processor
// so that each cycle can be counted. Most tests load a short loop, set a condition for stopping,
// advance further than needed and look at where the program counter stands. The later ones send
// keys and switches to a listening chip, and check register bounds, the log, the realtime rules
// and the dialects. The chip type registry, the dialect and similar settings outlive a machine, so
// a test that changes them puts them back.
struct RunControl : ToyMachine {};
}  // namespace

TEST_F(RunControl, AdvancesOnlyWhileItRuns) {
    open();
    sim_advance(*sim, 5);
    sim_start(*sim);
    sim_advance(*sim, 0);
    sim_set_io_pause_flag(*sim, true);
    sim_advance(*sim, 5);
    EXPECT_EQ(sim->cycle_count, 0u);
    sim_set_io_pause_flag(*sim, false);
    // Only this advance counts: the first came before the start, the second asked for 0 cycles and
    // the third fell into the pause.
    sim_advance(*sim, 5);
    EXPECT_EQ(sim->cycle_count, 5u);
    // 56 bit times a word cycle.
    EXPECT_DOUBLE_EQ(sim->cycles_per_us, 0.1);
}

TEST_F(RunControl, ABurstAfterALongBreakIsShort) {
    open();
    program({toy_jump + 0});
    // At this rate even a microsecond of real time asks for a billion cycles, so the first burst
    // that is not empty meets the limit of 5000. The loop is for calls that come before the clock
    // has moved.
    sim->cycles_per_us = 1e9;
    while (sim->cycle_count == 0) sim_run(*sim);
    EXPECT_EQ(sim->cycle_count, 5000u);
}

TEST_F(RunControl, BreakpointStopsEveryTimeItIsReached) {
    open();
    program({toy_nop, toy_nop, toy_nop, toy_jump + 0});
    sim_set_breakpoint(*sim, 2);
    sim_debug_resume(*sim);
    for (int round = 1; round <= 3; ++round) {
        sim_advance(*sim, 100);
        EXPECT_FALSE(sim->running);
        EXPECT_EQ(pc(), 2);
        EXPECT_EQ(sim->debug.stop_count, static_cast<uint64_t>(round));
        // The first stop comes after the 2 cycles from 0 to 2, each later one after a full loop of
        // 4: 2, 6, 10. Resuming must execute the instruction at 2 without stopping there again.
        EXPECT_EQ(sim->cycle_count, 4u * static_cast<uint64_t>(round) - 2);
        sim_debug_resume(*sim);
    }
    sim_breakpoints_enable(*sim, false);
    sim_advance(*sim, 100);
    EXPECT_TRUE(sim->running);
}

TEST_F(RunControl, SleepingAtABreakpointDoesNotEndTheStepOff) {
    open();
    sim_set_breakpoint(*sim, 0);
    toy_of(*sim).awake = false;
    sim_debug_resume(*sim);
    // Ten cycles pass without an instruction. The permission to leave address 0 must last through
    // them, or the machine would stop at the same breakpoint on waking.
    sim_advance(*sim, 10);
    EXPECT_TRUE(sim->running);
    toy_of(*sim).awake = true;
    sim_advance(*sim, 1);
    EXPECT_EQ(pc(), 1);
}

TEST_F(RunControl, StopsOnlyBetweenInstructionsAndInTheRightBank) {
    open();
    program({toy_long, toy_nop, toy_nop, toy_nop, toy_jump + 0});
    sim_set_breakpoint(*sim, 1);     // the second word of the first instruction
    sim_set_breakpoint(*sim, 2, 1);  // the other bank
    sim_set_breakpoint(*sim, 3, 0);
    sim_debug_resume(*sim);
    // The long instruction takes words 0 and 1, so the counter passes 1 in the middle of it.
    // Address 2 is reached in bank 0, while its breakpoint is for bank 1. That leaves 3.
    sim_advance(*sim, 100);
    EXPECT_EQ(pc(), 3);
}

TEST_F(RunControl, RunsToAnAddressOnce) {
    open();
    program({toy_nop, toy_nop, toy_nop, toy_jump + 0});
    sim_run_to(*sim, 0, 3);
    sim_advance(*sim, 100);
    EXPECT_EQ(pc(), 3);
    sim_start(*sim);
    // The loop passes 3 many times more, but the target was used up by the first stop.
    sim_advance(*sim, 100);
    EXPECT_TRUE(sim->running);
    EXPECT_FALSE(sim_debug_set_pc(*sim, 0, 1)) << "the machine runs";
    sim_stop(*sim);
    EXPECT_FALSE(sim_debug_set_pc(*sim, 1, 1)) << "the other bank";
    EXPECT_FALSE(sim_debug_set_pc(*sim, 0, 256));
    EXPECT_TRUE(sim_debug_set_pc(*sim, 0, 1));
    EXPECT_EQ(pc(), 1);
}

TEST_F(RunControl, BreakpointsAreKeptInOrderAndLimited) {
    open();
    sim_set_breakpoint(*sim, 0x80, 2);
    sim_set_breakpoint(*sim, 0x80);
    sim_set_breakpoint(*sim, 0x7F, 0);
    sim_set_breakpoint(*sim, 0x80);
    // The ROM ends at 255, and a bank is 0 to 3 or -1 for any bank; none of these four is taken.
    for (const auto& [address, bank] : {std::pair{256, 0}, {-1, 0}, {5, 4}, {5, -2}})
        sim_set_breakpoint(*sim, address, bank);
    std::string places;
    for (const auto& b : sim->debug.breakpoints)
        places += std::to_string(b.address) + "/" + std::to_string(b.bank) + " ";
    // Sorted by address, then by bank, with -1 in front. The second request for 0x80 in any bank
    // added nothing.
    EXPECT_EQ(places, "127/0 128/-1 128/2 ");
    sim_breakpoint_set_enabled(*sim, 2, false);
    // There are three entries, so index 3 is out of range and is ignored.
    sim_breakpoint_set_enabled(*sim, 3, false);
    EXPECT_FALSE(sim->debug.breakpoints[2].enabled);
    // Clearing by bank needs the exact bank: 0x80 has entries for -1 and 2, and neither goes. Only
    // 0x7F is removed by the next line, while clearing without a bank takes both that are left.
    sim_clear_breakpoint_bank(*sim, 0x80, 1);
    sim_clear_breakpoint_bank(*sim, 0x7F, 0);
    EXPECT_EQ(sim->debug.breakpoints.size(), 2u);
    sim_clear_breakpoint(*sim, 0x80);
    EXPECT_TRUE(sim->debug.breakpoints.empty());
    for (int n = 0; n < 120; ++n) sim_set_breakpoint(*sim, n);
    EXPECT_EQ(sim->debug.breakpoints.size(), 100u);
}

TEST_F(RunControl, HookMaySetABreakpointForTheNextInstruction) {
    open();
    sim->instruction_hook = [&](sim_handle& running) {
        // No breakpoint exists when the machine starts, so the list has to be looked at again for
        // every instruction.
        if (pc() == 4) sim_set_breakpoint(running, 5);
    };
    sim_start(*sim);
    sim_advance(*sim, 100);
    EXPECT_EQ(pc(), 5);
}

namespace {
struct listener {
    std::vector<std::string> events;
};
const chip_detail listener_detail{
    "Listener",
    chip_type::woodstock_cathode_driver_12,
    {},
    [](sim_handle&, chip& c, chip_event_code code, uint32_t a, uint32_t b) {
        // Each event becomes the text "code a b", so that whole sequences can be compared at once.
        chip_data<listener>(c).events.push_back(event_text(code, a, b));
    }};
chip* install_listener(sim_handle& sim, plugin_module* module, chip_type, int, int) {
    return &install_chip<listener>(sim, module, listener_detail);
}
}  // namespace

TEST_F(RunControl, KeysAndSwitchesReachTheChipsThatTheDefinitionNames) {
    // Any kind that no processor installs will do.
    sim_register_chip_type(listener_detail.type, install_listener);
    open(toy_definition("", R"(
<chip id="pick" type="woodstock_cathode_driver_12"/>
<keyboard>
  <key user_keycode="11" hw_keycode="0263"/>
  <key user_keycode="12" hw_keycode="7" ret_line="pkd,KA"/>
  <key user_keycode="-5" hw_keycode="9" ret_line="ka,pke"/>
  <switch number="1">
    <switch_pos position="0"><flag chip_id="pick" number="pka" value="1"/></switch_pos>
    <switch_pos position="2">
      <flag number="f2" value="0"/><flag chip_id="pick" number="pkc" value="1"/>
    </switch_pos>
  </switch>
</keyboard>)"));
    // The definition has been read and the chip exists, so the type can be given back before an
    // assertion might leave the test.
    sim_register_chip_type(listener_detail.type, nullptr);
    chip* pick = sim_find_chip(*sim, "Listener");
    ASSERT_TRUE(pick);
    auto& to_pick = chip_data<listener>(*pick).events;
    auto& to_cpu = toy_of(*sim).events;
    // Drops what the processor was sent while the machine was opened.
    to_cpu.clear();
    const auto expect = [&](std::vector<std::string> cpu, std::vector<std::string> other) {
        EXPECT_EQ(to_cpu, cpu);
        EXPECT_EQ(to_pick, other);
        to_cpu.clear();
        to_pick.clear();
    };

    sim_key(*sim, 11, true);  // no return line
    // Event 12 carries a key code and whether the key is down. The code in the definition is
    // octal: 0263 is 2 * 64 + 6 * 8 + 3 = 179.
    expect({"12 179 1"}, {});
    sim_key(*sim, 12, true);
    // The first name in ret_line is for the processor, the second for the other chip. KA, in
    // either case, passes the key code on; a flag name sends event 13 instead, with the flag's
    // number and state, here flag 7.
    expect({"13 7 1"}, {"12 7 1"});
    sim_key(*sim, -5, false);
    expect({"12 9 0"}, {"13 0 0"});
    sim_key(*sim, 99, true);
    sim_key(*sim, 1234, true);
    // Codes that the definition does not list reach nobody.
    expect({}, {});

    EXPECT_TRUE(sim_set_switch(*sim, 1, 2));
    expect({"13 4 0"}, {"13 1 1"});
    // Position 1 has no entry in the definition but lies between 0 and 2, so it is accepted and
    // sends no flags. Position 3 is refused and leaves the switch at 1.
    EXPECT_TRUE(sim_set_switch(*sim, 1, 1));
    EXPECT_FALSE(sim_set_switch(*sim, 1, 3));
    EXPECT_FALSE(sim_set_switch(*sim, 4, 0));
    expect({}, {});
    EXPECT_EQ(sim_get_switch(*sim, 1), 1);
    EXPECT_FALSE(sim_get_switch(*sim, 4));

    // A removed chip hears of it, and nobody talks to it afterwards.
    sim_remove_chip(*sim, *pick);
    sim_key(*sim, 12, true);
    // With the second chip gone, the key code goes to the processor itself, followed by its flag.
    EXPECT_EQ(to_cpu, (std::vector<std::string>{"12 7 1", "13 7 1"}));
}

TEST_F(RunControl, RegistersAreReadAndWrittenWithinTheirBounds) {
    open();
    chip& cpu = *sim->chips.front();
    const int ram = sim_find_register(cpu, "ram");
    // Starts at 7 to show that a refused read sets the value to 0.
    uint64_t value = 7;
    EXPECT_FALSE(sim_read_register(cpu, ram, 4, value));
    EXPECT_EQ(value, 0u);
    EXPECT_FALSE(sim_read_register(cpu, -1, 0, value));
    EXPECT_FALSE(sim_write_register(cpu, ram, -1, 0));
    EXPECT_FALSE(sim_write_register(cpu, sim_find_register(cpu, "pc"), 0, 256));
    EXPECT_TRUE(sim_write_register(cpu, ram, 3, 0x0012'3456'7890'1234));
    EXPECT_EQ(sim_register(cpu, "ram", 3), 0x0012'3456'7890'1234u);
    // The whole name has to match; a longer name that begins with "pc" is not found.
    EXPECT_EQ(sim_find_register(cpu, "pcs"), -1);
    // Register 3 is not installed, but a saved state reaches it.
    EXPECT_FALSE(sim_read_ram(*sim, 3));
    EXPECT_TRUE(sim_read_snapshot_ram(*sim, 3));
}

TEST_F(RunControl, LogGathersUntilItIsSent) {
    open();
    std::string received;
    sim->on_trace = [&](const std::string& text) { received += "[" + text + "]"; };
    log_printf(*sim, "a=%d ", 1);
    log_printf(*sim, "%s", std::string(200, 'x').c_str());
    log_send(*sim);
    log_printf(*sim, "b");
    log_send(*sim);
    // Each send delivers everything gathered since the last one as a single text, and the next
    // text starts empty.
    EXPECT_EQ(received, "[a=1 " + std::string(200, 'x') + "][b]");
}

TEST(Realtime, RulesFollowTheModel) {
    const auto cx = realtime_rules_for("41CX");
    EXPECT_EQ(cx.pse_address, 412);
    EXPECT_EQ(cx.pse_cycles, 96u);
    EXPECT_EQ(cx.realtime_address, 2975);
    EXPECT_TRUE(cx.realtime_on_fo);
    EXPECT_EQ(realtime_rules_for("34c").pse_bank, 1);
    // An unknown model gets -1, which no address equals; "34" is not taken for the beginning of
    // "34c".
    EXPECT_EQ(realtime_rules_for("34").pse_address, -1);
}

TEST(Dialects, AreFoundByNameAndFallBackToTheFirst) {
    EXPECT_EQ(qd_dialect_parse("Zencode"), 3);
    EXPECT_FALSE(qd_dialect_parse(""));
    EXPECT_EQ(qd_dialect_name(9), "quenderil");
    qd_dialect_set(3);
    // 4 is beyond the last dialect and leaves 3 in force. The classic processor has no dialect 3,
    // so it gets the first.
    qd_dialect_set(4);
    EXPECT_EQ(qd_dialect_for(arch_nut), 3);
    EXPECT_EQ(qd_dialect_for(arch_classic), 0);
    // The choice is global and would otherwise carry over into other tests.
    qd_dialect_set(0);
    EXPECT_FALSE(qd_dialect_supported(0, 1));
}
