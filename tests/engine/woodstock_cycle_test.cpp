// How the Woodstock processor runs: branches, ROM banks, flags, keys, power, the trace.
#include "engine/debug.h"
#include "engine/record.h"
#include "woodstock_machine.h"

namespace {

// Runs short programs on a WoodstockMachine and checks the processor's registers, cycle count and
// trace after them. Tests place words with run at the current pc or with put at a chosen address,
// then set registers directly and step with sim_advance or sim_single_inst. Outside signals such
// as flags, keys and the power switch come in through sim_event. The later tests turn to RAM,
// register limits, the debugger, the trace and the parsers for ROM files.
constexpr int nop = 0, return_word = 01020, a_plus_1 = 00672 /* a + 1 -> a[w] */;

TEST(woodstock_cycle, a_carry_lives_for_one_instruction) {
    WoodstockMachine m("spice");
    // All nines overflow when 1 is added, which sets the carry. The branch right after it is
    // therefore not taken, and pc stays at 2.
    m.r().a = 0x99999999999999;
    m.run({a_plus_1, 0203});  // if n/c go to 040
    EXPECT_EQ(m.r().pc, 2);
    m.r().a = 0x99999999999999;
    // With a word in between the carry is gone, so the same branch is taken.
    m.run({a_plus_1, nop, 0203});
    EXPECT_EQ(m.r().pc, 040);
}

TEST(woodstock_cycle, a_test_and_its_address_are_one_instruction) {
    WoodstockMachine m("spice");
    // The address word lies at 01777, the end of its page. The target therefore counts from 02000:
    // 02000 + 0123 = 02123.
    m.put(01776, {0024, 0123});  // if s 0 = 1, then go to 0123 of the 1024 words that follow
    m.r().pc = 01776;
    m.r().s = 1;
    sim_single_inst(*m.sim);
    EXPECT_EQ(m.r().pc, 02123);
    // One instruction, but two cycles, one for each word.
    EXPECT_EQ(m.sim->cycle_count, 2u);
}

TEST(woodstock_cycle, calls_nest_twice) {
    WoodstockMachine m("spice");
    m.put(0, {0101});    // jsb 020
    m.put(020, {0201});  // jsb 040
    m.put(040, {0301});  // jsb 060: one too many
    m.put(060, {return_word});
    m.put(041, {return_word});
    m.put(021, {return_word});
    std::string path;
    for (int n = 0; n < 6; ++n) {
        sim_advance(*m.sim, 1);
        path += std::to_string(m.r().pc) + " ";
    }
    // The stack has two places. Address 1 goes in first, then 17, then 33 over the 1. The returns
    // give 33 and 17, and the last one finds 33 again.
    EXPECT_EQ(path, "16 32 48 33 17 33 ");  // the third call took the place of the first
}

// What the real ROMs rely on, and no more: their tests of p = 0 straight after two increments.
TEST(woodstock_cycle, p_is_not_settled_after_two_increments) {
    // address is where the test of p lies, p the value before the two increments, settled the
    // value after them, and taken whether the test found p = 0.
    struct {
        int address, p, settled, taken;
    } const cases[] = {
        {06102, 12, 0, 1}, {06102, 13, 1, 1}, {06132, 0, 2, 0},  {05217, 13, 0, 1},
        {05217, 0, 2, 0},  {01000, 13, 1, 0}, {01000, 12, 0, 1},
    };
    for (const auto& c : cases) {
        WoodstockMachine m("spice");
        // Two words back, so that the third word, the test, lies at the address of the case.
        m.r().pc = static_cast<uint16_t>(c.address - 2);
        m.r().p = static_cast<uint8_t>(c.p);
        // p counts from 0 to 13, so 12 + 2 settles at 0 and 13 + 2 at 1. At 06102 the test takes
        // that 1 for 0 as well, and at 05217 a start of 13 even settles at 0.
        m.run({0720, 0720, 01344});  // p + 1 -> p, twice; if p = 0
        EXPECT_EQ(m.r().p, c.settled) << std::oct << c.address;
        // A set carry means that the branch is not taken.
        EXPECT_EQ(m.r().carry, !c.taken) << std::oct << c.address;
    }
    WoodstockMachine m("spice");
    // Three words back this time, so that the test still lies at 06102 behind the nop.
    m.r().pc = 06102 - 3;
    m.r().p = 13;
    m.run({0720, 0720, nop, 01344});
    EXPECT_TRUE(m.r().carry) << "a word in between lets it settle";
}

TEST(woodstock_banks, answer_by_page_and_model) {
    // before holds the registers set ahead of the fetch, and bank is the bank that has to answer
    // at address.
    struct {
        const char* platform;
        const char* variant;
        const char* before;
        int address;
        int bank;
    } const cases[] = {
        {"spice", "0", "bank=1", 00100, 1},
        {"spice", "0", "bank=1", 06000, 0},  // bank 1 has no words there
        {"woodstock", "0", "bank=1", 00100, 0},
        {"woodstock", "0", "bank=1", 02100, 1},
        {"spice", "0x20", "bank=1", 02100, 1},
        {"spice", "0x20", "bank=1", 04100, 0},
        {"woodstock", "0x02", "bank=1 s=0", 02100, 0},
        {"woodstock", "0x02", "bank=0 s=1", 02100, 1},
        {"spice", "0x40", "bank=1 bank2=1", 02100, 2},
        {"spice", "0x40", "bank=1 bank2=1", 04100, 1},
        {"spice", "0x40", "bank2=1 bank3=1", 02100, 3},
    };
    for (const auto& c : cases) {
        WoodstockMachine m(c.platform, c.variant);
        const bool four = m.r().has(variant::four_rom_banks);
        for (int bank = 0; bank < (four ? 4 : 2); ++bank)
            for (const int page : {0, 02000, 04000})
                if (bank < 2 || page == 02000)
                    m.put(page + 0100, {bank << 6 | 0030}, bank);  // load constant
        set_registers(m.cpu(), c.before);
        m.r().pc = static_cast<uint16_t>(c.address);
        // 0xF is no bank number, so it would show that no constant was loaded.
        m.r().c = 0xF;
        sim_advance(*m.sim, 1);
        // Nothing was put at 06000, so c says nothing there and the effective bank alone is
        // checked.
        if (c.address < 06000) {
            EXPECT_EQ(m.r().c, static_cast<uint64_t>(c.bank))
                << c.platform << c.variant << " " << c.before << std::oct << " " << c.address;
        }
        EXPECT_EQ(sim_effective_rom_bank(*m.sim, c.address), c.bank);
    }
}

TEST(woodstock_banks, switch_with_words_of_their_own) {
    WoodstockMachine m("spice", "0x40");
    // Gives bank2 and bank3 as two digits after one word. The order of words below shows that
    // turning one on turns the other off.
    const auto banks = [&](int word) {
        m.run({word});
        return std::to_string(m.r().bank2) + std::to_string(m.r().bank3);
    };
    EXPECT_EQ(banks(01510), "10");
    EXPECT_EQ(banks(00200), "01");
    EXPECT_EQ(banks(01510), "10");
    EXPECT_EQ(banks(01560), "00");
    EXPECT_EQ(banks(00200), "01");
    EXPECT_EQ(banks(00600), "00");
}

TEST(woodstock_self_test, runs_to_the_end_of_the_page_and_returns) {
    WoodstockMachine m("spice");
    m.put(04005, {01460});  // rom checksum
    m.r().pc = 04005;
    // The self-test ends like a return, so it needs an address on the stack.
    m.r().stack[0] = 0123;
    m.r().sp = 1;
    sim_single_inst(*m.sim);
    EXPECT_EQ(m.r().pc, 0123);
    EXPECT_EQ(m.r().inst_state, act_instruction);
    // One cycle for the instruction and 1024 for the words of the page.
    EXPECT_EQ(m.sim->cycle_count, 1025u);

    // The last word makes the checksum good, and only one does.
    m.r().pc = 04005;
    // One cycle short of the whole run, so the checksum still lacks the last word, at 05777.
    sim_advance(*m.sim, 1024);
    const int crc = m.r().crc;
    int good = 0;
    for (int word = 0; word < 0x400; ++word) {
        m.put(05777, {word});
        // Each try starts from the same point before the last word; without this the tries would
        // build on one another.
        m.r().pc = 05777;
        m.r().inst_state = act_self_test;
        m.r().crc = crc;
        m.r().s = 0;
        sim_advance(*m.sim, 1);
        // s stays 0 when the checksum comes out right. All 1024 values of a ten-bit word are
        // tried.
        good += m.r().s == 0;
    }
    EXPECT_EQ(good, 1);
}

TEST(woodstock_flags, come_in_at_the_end_of_each_cycle) {
    struct {
        const char* platform;
        const char* variant;
        std::vector<std::pair<uint32_t, bool>> flags;
        const char* s_before;
        int s;
    } const cases[] = {
        {"woodstock", "0", {}, "0", 0x20},
        {"woodstock", "0", {{1, true}}, "0", 0},
        {"woodstock", "0", {{2, true}}, "0", 0x20},
        {"woodstock", "0", {{2, true}}, "1", 1},
        {"woodstock", "0", {{1, true}, {4, true}}, "0", 8},
        {"woodstock", "0", {{1, true}, {5, true}}, "0", 0},
        {"woodstock", "0", {{1, true}, {5, true}}, "1", 9},
        {"spice", "0", {{4, true}}, "0", 8},
        {"spice", "0", {{4, true}, {4, false}}, "0", 0},
        {"kiss", "0x10", {}, "0", 0},
    };
    for (const auto& c : cases) {
        WoodstockMachine m(c.platform, c.variant);
        set_registers(m.cpu(), std::string("s=") + c.s_before);
        // The flags are set before the cycle, but s is compared after it, since that is when they
        // come in.
        for (const auto& [flag, value] : c.flags)
            sim_event(*m.sim, m.cpu(), event_set_flag, flag, value);
        sim_advance(*m.sim, 1);
        EXPECT_EQ(m.r().s, c.s) << c.platform << " " << &c - cases;
    }
}

TEST(woodstock_flags, pulses_last_for_one_cycle) {
    WoodstockMachine m("woodstock");
    // Clearing a flag that was not set acts as a pulse: for one cycle flag 1 holds bit 5 off and
    // flag 4 turns bit 3 on.
    sim_event(*m.sim, m.cpu(), event_clear_flag, 1);
    sim_event(*m.sim, m.cpu(), event_clear_flag, 4);
    sim_advance(*m.sim, 1);
    EXPECT_EQ(m.r().s, 8);
    m.r().s = 0;
    sim_advance(*m.sim, 1);
    // The pulses are over, so bit 5 is back and bit 3 stays off.
    EXPECT_EQ(m.r().s, 0x20);
}

TEST(woodstock_keys, stay_in_their_buffer_after_the_release) {
    WoodstockMachine m("spice");
    sim_event(*m.sim, m.cpu(), event_key, 0x42, 1);
    sim_advance(*m.sim, 1);
    sim_event(*m.sim, m.cpu(), event_key, 0x42, 0);
    EXPECT_EQ(m.r().s, 0x8000);
    // The key is up by now, so the bit stays cleared, but its code can still be read.
    m.run({01714});  // 0 -> s 15
    EXPECT_EQ(m.r().s, 0);
    EXPECT_EQ(m.r().key_buf, 0x42);
}

TEST(woodstock_keys, without_an_encoder_come_from_their_lines) {
    WoodstockMachine m("spice", "0", "", "<key_scanner as_flags='1'/>");
    // s 0 chooses the group of lines, and one cycle scans it. The text gives the code and whether
    // a key counts as down.
    const auto seen = [&](int s) {
        m.r().s = static_cast<uint16_t>(s);
        sim_advance(*m.sim, 1);
        return std::to_string(m.r().key_buf) + (m.r().key_flag ? " down" : "");
    };
    EXPECT_EQ(seen(0), "0");
    EXPECT_EQ(seen(1), "0 down");  // the fifth line of the second group is always there
    sim_event(*m.sim, m.cpu(), event_set_flag, 8, 1);
    EXPECT_EQ(seen(0), "3 down");
    sim_event(*m.sim, m.cpu(), event_set_flag, 12, 1);
    // Flag 12 belongs to the second group, so the first group's answer does not change.
    EXPECT_EQ(seen(0), "3 down");
    EXPECT_EQ(seen(1), "7 down");
}

TEST(woodstock_power, off_stops_everything_and_on_starts_anew) {
    WoodstockMachine m("woodstock");
    m.r().m1 = 7;
    m.r().ram[5] = 8;
    m.run({0210});
    sim_advance(*m.sim, 24);
    EXPECT_EQ(m.text(), "000000000000");
    sim_event(*m.sim, m.cpu(), event_set_flag, 17, 1);
    // The display goes dark with the event itself, without another cycle.
    EXPECT_EQ(m.text(), "");
    const uint64_t cycles = m.sim->cycle_count;
    sim_advance(*m.sim, 100);
    EXPECT_EQ(m.sim->cycle_count, cycles);
    // Switching off leaves pc where it was; it is switching on that sets it to 0.
    EXPECT_NE(m.r().pc, 0);
    sim_event(*m.sim, m.cpu(), event_set_flag, 17, 0);
    EXPECT_EQ(m.r().pc, 0);
    EXPECT_FALSE(m.r().display_enable);
    // The registers checked here outlive the power switch, unlike pc and the display.
    EXPECT_EQ(m.r().m1, 7u);
    EXPECT_EQ(m.r().ram[5], 8u);
}

TEST(woodstock_power, leaves_the_other_switches_where_they_stand) {
    WoodstockMachine m("woodstock");
    sim_event(*m.sim, m.cpu(), event_set_flag, flag_1, 1);
    sim_event(*m.sim, m.cpu(), event_set_flag, flag_power_off, 1);
    sim_event(*m.sim, m.cpu(), event_set_flag, flag_power_off, 0);
    sim_advance(*m.sim, 1);
    // Flag 1 still holds bit 5 off; had the power switch cleared it, s would be 0x20.
    EXPECT_EQ(m.r().s, 0);
}

TEST(woodstock_memory, is_cleared_but_where_it_is_continuous) {
    for (const char* variant : {"0", "0x08"}) {
        WoodstockMachine m("spice", variant);
        m.r().ram.fill(1);
        m.r().c = 0x25;
        // The address 0x25 picks the whole block of sixteen, 0x20 to 0x2F, not one register.
        m.run({01160, 01260});  // c -> data address, clear data registers
        // The second character is the end of the string in "0" and an x in "0x08", so this is true
        // for the continuous model.
        const bool kept = variant[1];
        EXPECT_EQ(m.r().ram[0x20], kept);
        EXPECT_EQ(m.r().ram[0x2F], kept);
        // The neighbours on both sides keep their 1, which makes 2.
        EXPECT_EQ(m.r().ram[0x1F] + m.r().ram[0x30], 2u);
    }
}

TEST(woodstock_memory, keeps_registers_by_address) {
    WoodstockMachine m("spice");
    m.r().c = 0x3F;
    m.run({01160, 01360, 00010, 00070});  // c -> data address, c -> data, clear regs, data -> c
    EXPECT_EQ(m.r().c, 0x3Fu);
    // The register number replaces the low digit of the data address: 0x3F with register 3 gives
    // 0x33.
    m.run({00350, 00010, 00370});  // c -> register 3, clear regs, register -> c 3
    EXPECT_EQ(m.r().c, 0x3Fu);
    EXPECT_EQ(sim_read_ram(*m.sim, 0x33), 0x3Fu);
    EXPECT_FALSE(sim_write_ram(*m.sim, 64, 1));
    // 250 + 7 = 257 would pass the 256 addresses that there are.
    EXPECT_FALSE(sim_create_ram(*m.sim, 250, 7));
}

TEST(woodstock_registers, refuse_what_the_processor_cannot_hold) {
    WoodstockMachine m("spice");
    const std::pair<const char*, uint64_t> impossible[] = {
        {"a", uint64_t{1} << 56}, {"sp", 2},       {"key_buf", 0x100}, {"key_buf", 0xFFFFFFFE},
        {"pc", 010000},           {"stack", 4096}, {"inst_state", 3},  {"p_change", 2},
        {"ram_addr", 256},        {"del_rom", 16}};
    // The registers are compared as a whole, so a refused write must not leave a part of its value
    // behind.
    const std::string before = all_registers(m.cpu());
    for (const auto& [name, value] : impossible)
        EXPECT_FALSE(sim_write_register(m.cpu(), sim_find_register(m.cpu(), name), 0, value))
            << name;
    EXPECT_EQ(all_registers(m.cpu()), before);
    EXPECT_EQ(m.cpu().detail->regs.size(), 29u);
    // Variants add registers to the 29 of the plain processor: two here and three in the next
    // line.
    EXPECT_EQ(WoodstockMachine("spice", "0x40").cpu().detail->regs.size(), 31u);
    EXPECT_EQ(WoodstockMachine("kiss", "0x10").cpu().detail->regs.size(), 32u);
}

TEST(woodstock_debugger, knows_where_jumps_through_registers_go) {
    WoodstockMachine m("spice");
    set_registers(m.cpu(), "pc=100 stack=234 sp=1 a=9a79 key_buf=42");
    const auto target = [&](int word) {
        m.put(0x100, {word});
        sim_stop(*m.sim);
        // -1 stands for a word that does not jump through a register.
        return sim_debug_live_target(*m.sim).value_or(-1);
    };
    EXPECT_EQ(target(return_word), 0x234);
    // The key code replaces the low eight bits of pc: 0x100 and 0x42 give 0x142.
    EXPECT_EQ(target(0020), 0x142);
    // Here the low eight bits are the second and third digits of a from the right: 9a79 gives a7.
    EXPECT_EQ(target(0220), 0x1A7);
    EXPECT_EQ(target(nop), -1);
    set_registers(m.cpu(), "del_rom=7 del_rom_flag=1");
    // The delayed ROM number replaces the top digit of the return address, so 0x234 becomes 0x734.
    EXPECT_EQ(target(return_word), 0x734);
}

TEST(woodstock_debugger, hears_of_calls) {
    WoodstockMachine m("spice");
    // The record has to be open before the call runs, or there is no ring to look into.
    sim_record_open(*m.sim);
    m.run({0101});
    const record_entry& call = m.sim->record->flow_ring.newest();
    EXPECT_EQ(call.note, note_call);
    EXPECT_EQ(call.next_address, 020u);
}

TEST(woodstock_trace, shows_the_state_before_each_instruction) {
    WoodstockMachine m("spice");
    std::string text;
    m.sim->on_trace = [&](const std::string& part) { text += part; };
    // The values are hexadecimal: 205 has bits 0, 2 and 9 set, and 501 is 02401 in octal, as the
    // trace prints it.
    set_registers(m.cpu(), "a=1234 p=3 f=5 s=205 m2=9 pc=501");
    sim_set_debug_flag(*m.sim, debug_flag_trace, true);
    // Runs at 02401, so the call to 020 counts from the page at 02400 and shows as 2420.
    m.run({0101});
    EXPECT_EQ(text,
              "radix=10  p=3  f=5  stat: 0 2 9\n"
              "a:  00000000001234\nb:  00000000000000\nc:  00000000000000\n"
              "m1: 00000000000000\nm2: 00000000000009\ncycle 0\n"
              "pc=02401: jsb 0-2420\n");
}

TEST(woodstock_files, hold_words_in_octal) {
    const auto line = woodstock_parse_object_line("[13]1234:0777");
    ASSERT_TRUE(line);
    // Each digit in the brackets is a bank and sets its bit: 1 and 3 give 0b1010. Without brackets
    // the word belongs to banks 0 and 1.
    EXPECT_EQ(line->banks, 0b1010u);
    EXPECT_EQ(line->address, 01234);
    EXPECT_EQ(line->word, 0777);
    EXPECT_EQ(woodstock_parse_object_line("0000:1777")->banks, 3u);
    // These fail on an empty line, digits that are not octal, a bank of 8, an open bracket, a
    // wrong separator, a word of three digits, and banks with nothing after them.
    for (const char* other : {"", "# 4:6789", "[8]1234:0777", "[1", "1234-0777", "1238:0777",
                              "1234:0787", "1234:077", "[12]"})
        EXPECT_FALSE(woodstock_parse_object_line(other)) << other;

    // A listing has the word before the address, the other way round from an object line; the line
    // number in front and the text behind are passed over.
    const auto listed = woodstock_parse_listing_line("  12     0123  1234  nop");
    ASSERT_TRUE(listed);
    EXPECT_EQ(listed->address, 01234);
    EXPECT_EQ(listed->word, 0123);
    EXPECT_FALSE(woodstock_parse_listing_line("  12     0123  123"));
    EXPECT_FALSE(woodstock_parse_listing_line("  12     0129  1234"));
}

}  // namespace
