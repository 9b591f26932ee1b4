// The display chips of the HP-41 and of the Voyagers.
#include "engine/nut/lcd_coconut.h"
#include "nut_machine.h"

namespace {

// One transfer between C and the display registers. "after" is applied on top of "before", so it
// names just the registers that change, and an empty one means that the display keeps its
// contents.
struct lcd_transfer {
    const char* name;
    int word;  // C=REGN n is n x 40 + 38, REGN=C n is n x 40 + 28
    const char* before;
    uint64_t c;
    const char* after;
    uint64_t c_after;
};
// GoogleTest finds this by argument-dependent lookup, so it must be in the namespace of the type.
void PrintTo(const lcd_transfer& t, std::ostream* out) { *out << t.name; }

class CoconutLcd : public testing::TestWithParam<lcd_transfer> {};

// Read 3 takes six characters from the left: the leading digits c of A and 2 of B form the low
// byte 2c, and both registers turn by six. Write 4 takes four groups of three digits, the lowest
// first: 1ba puts a in A, b in B and 1 in C. Its third group is 1fe, and the fourth, f21, leaves 1
// in C because one bit is kept there.
INSTANTIATE_TEST_SUITE_P(
    transfers, CoconutLcd,
    testing::Values(
        lcd_transfer{"read 0 turns all of A", 0x038, "a=cba987654321", 0, "", 0x123456789abc},
        lcd_transfer{"read 3 leaves A and B turned by six", 0x0F8, "a=cba987654321 b=222222111111",
                     0, "a=654321cba987 b=111111222222", 0x2728292a2b2c},
        lcd_transfer{"read 5 is the annunciators", 0x178, "ann=ace a=5", 0, "", 0xace},
        lcd_transfer{"read 6 turns C up", 0x1B8, "c=100000000000", 0, "c=1", 1},
        lcd_transfer{"read 7 turns A down", 0x1F8, "a=cba987654321", 0, "a=1cba98765432", 1},
        lcd_transfer{"read 14 takes one whole character", 0x3B8, "a=5 b=6 c=1", 0,
                     "a=500000000000 b=600000000000 c=100000000000", 0x165},
        lcd_transfer{"write 0 fills A from the right", 0x028, "", 0x99cba987654321,
                     "a=cba987654321", 0x99cba987654321},
        lcd_transfer{"write 4 fills a third of all three", 0x128, "a=fff b=0 c=0", 0xf211fe3dc1ba,
                     "a=1eca00000000 b=2fdb00000000 c=111100000000", 0xf211fe3dc1ba},
        lcd_transfer{"write 5 pushes in from the right", 0x168, "a=9 b=0", 0x665544332211,
                     "a=9123456 b=123456", 0x665544332211},
        lcd_transfer{"write 9 keeps one bit of C", 0x268, "c=10", 0xf, "c=100000000001", 0xf},
        lcd_transfer{"write 15 pushes one character", 0x3E8, "a=1 b=0 c=0", 0x122, "a=12 b=2 c=1",
                     0x122}));

TEST_P(CoconutLcd, moves_digits) {
    const lcd_transfer& t = GetParam();
    NutMachine m("coconut"), expected("coconut");
    chip& lcd = *sim_find_chip(*m.sim, "Coconut LCD");
    chip& other = *sim_find_chip(*expected.sim, "Coconut LCD");
    // Both addresses matter: fd selects the display, and RAM address 300 keeps memory from
    // answering the same transfer.
    set_registers(m.cpu(), "pf_addr=fd ram_addr=300");
    set_registers(lcd, t.before);
    set_registers(other, t.before);
    set_registers(other, t.after);
    m.r().c = t.c;
    m.run({t.word});
    EXPECT_EQ(all_registers(lcd), all_registers(other));
    EXPECT_EQ(m.r().c, t.c_after);
}

TEST(coconut_lcd, shows_characters_punctuation_and_annunciators) {
    NutMachine m("coconut");
    chip& lcd = *sim_find_chip(*m.sim, "Coconut LCD");
    // 0x802 has bits 11 and 1 set. Bit 11 belongs to the leftmost of the twelve positions, so the
    // annunciators appear at 0 and 10.
    set_registers(m.cpu(), "pf_addr=fd ram_addr=300 c=802");
    m.run({0x2F0, 0x320});  // DATA=C writes the annunciators; DISTOG
    EXPECT_TRUE(m.r().display_on);
    // "A" with a comma on the left, then code 1 with a point and one with a colon.
    set_registers(lcd, "a=111000000000 b=c48000000000 c=100000000000");
    // The upper two bits of each digit in B are the punctuation: c gives point and comma, 4 the
    // point, and 8 the colon, shown as point and upper dot.
    sim_advance(*m.sim, 16);
    constexpr uint64_t point = 1 << 14, comma = 1 << 15, upper = 1 << 16, annunciator = 1 << 17;
    ASSERT_EQ(m.shown.size(), 12u);
    EXPECT_EQ(m.shown[0], 3 | point | comma | annunciator);
    EXPECT_EQ(m.shown[1], 1 | point);
    EXPECT_EQ(m.shown[2], 1 | point | upper);
    EXPECT_EQ(m.shown[10], annunciator);
    EXPECT_EQ(coconut_lcd_code(*m.sim, 0), 0x41);
    // Positions run from 0 to 11; 12 lies past the end.
    EXPECT_EQ(coconut_lcd_code(*m.sim, 12), -1);

    const int updates = m.updates;
    sim_advance(*m.sim, 1000);
    EXPECT_EQ(m.updates, updates) << "nothing changed";
    m.run({0x2E0, 0, 0});  // DISOFF
    // The display does not go dark within these three cycles but in the next one. Its registers
    // keep their contents.
    EXPECT_EQ(m.updates, updates);
    sim_advance(*m.sim, 1);
    EXPECT_EQ(m.shown, std::vector<uint64_t>(12));
    EXPECT_EQ(sim_register(lcd, "a"), 0x111000000000u);
}

TEST(nut_lcd, goes_without_a_trace) {
    for (const char* platform : {"coconut", "voyager"}) {
        NutMachine m(platform);
        m.run({0x320});
        // On the Voyager this address belongs to the display, so it must stop answering when the
        // chip is removed.
        sim_write_ram(*m.sim, 9, 0x100);
        sim_advance(*m.sim, 20);
        EXPECT_TRUE(m.r().display_on);
        sim_remove_chip(*m.sim, *m.r().display_chip);
        EXPECT_FALSE(m.r().display_on);
        EXPECT_EQ(m.shown, std::vector<uint64_t>(m.shown.size()));
        // The chip's removal must bring back the common instruction table and leave no transfer
        // function behind that could still reach it.
        EXPECT_EQ(m.r().op_fcn, nut_instructions());
        for (const nut_peripheral& one : m.r().peripheral)
            EXPECT_FALSE(one.rd_n || one.wr_n || one.wr);
        EXPECT_FALSE(sim_read_ram(*m.sim, 9));
        EXPECT_EQ(coconut_lcd_code(*m.sim, 0), -1);
        const int updates = m.updates;
        sim_advance(*m.sim, 100);
        EXPECT_EQ(m.updates, updates);
    }
}

TEST(voyager_lcd, lights_the_segments_of_its_map) {
    NutMachine m("voyager");
    m.run({0x320});
    sim_write_ram(*m.sim, 9, 0x1FF);
    sim_write_ram(*m.sim, 10, uint64_t{1} << 55 | 0x80);
    sim_advance(*m.sim, 16);
    ASSERT_EQ(m.shown.size(), 11u);
    EXPECT_EQ(m.shown[0], 1u | 1u << 17);
    EXPECT_EQ(m.shown[10], 4u);
    m.run({0x2E0, 0, 0, 0});
    EXPECT_EQ(m.shown, std::vector<uint64_t>(11));
}

TEST(voyager_lcd, its_registers_lack_six_bits) {
    NutMachine m("voyager");
    // Addresses 8 and 24 keep nothing. At 9 and 10 the low six bits read as zero, so 0xFC5 becomes
    // 0xFC0. At 25 and 26 they read as copies of bit 6, which is set here, and give 0xFFF.
    const std::pair<int, uint64_t> rows[] = {{8, 0},  {9, 0xFC0},  {10, 0xFC0},
                                             {24, 0}, {25, 0xFFF}, {26, 0xFFF}};
    for (const auto& [address, value] : rows) {
        m.r().ram_addr = static_cast<uint16_t>(address);
        m.r().c = 0xFC5;
        m.run({0x2F0, 0x038});
        EXPECT_EQ(m.r().c, value) << address;
    }
    // The address is hexadecimal, so this is 25 again. Bit 6 of 0xFB5 is clear, and the low six
    // bits come back as zeros.
    set_registers(m.cpu(), "ram_addr=19 c=fb5");
    m.run({0x2F0, 0x038});
    EXPECT_EQ(m.r().c, 0xF80u);
}

TEST(voyager_lcd, blinks_in_turns_of_150_refreshes) {
    NutMachine m("voyager");
    sim_write_ram(*m.sim, 9, 0x100);
    // The word goes to the last address of its page; the empty words behind it let thousands of
    // cycles pass without touching the display.
    m.r().pc = 0xFFF;  // empty pages follow
    m.run({0x030});
    std::string seen;
    for (int half = 0; half < 4; ++half) {
        // A turn is 150 refreshes of 16 cycles, or 2400. Sampling after 1200 looks at the middle
        // of each turn, far from the changes.
        sim_advance(*m.sim, 1200);
        seen += m.shown[0] ? '*' : '.';
        sim_advance(*m.sim, 1200);
    }
    EXPECT_EQ(seen, "*.*.");
    // Switching the display off also ends the blinking.
    m.run({0x2E0});
    EXPECT_EQ(sim_register(*sim_find_chip(*m.sim, "Voyager LCD"), "blink"), 0u);
}

}  // namespace
