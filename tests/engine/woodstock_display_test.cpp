// What the displays of the Woodstock, Spice and HP-10 calculators make of registers A and B.
#include "woodstock_machine.h"

namespace {

// Both registers are written with the highest digit first, and a digit of B says how the digit of
// A at the same place is shown.
struct picture {
    const char* name;
    const char* platform;
    const char* variant;
    bool fourteen;
    const char* registers;
    const char* text;
};
// Names the case in a failure instead of printing the bytes of the struct.
void PrintTo(const picture& p, std::ostream* out) { *out << p.name; }

class WoodstockDisplay : public testing::TestWithParam<picture> {};
// In "signs and blanks" a 2 in B turns the leading 9 of A into a minus and the digits behind
// 123456 into blanks, which text() then cuts off. In fourteen digits the twelfth place holds both
// signs: 8 gives two minuses, 1 gives none. On a Spice a 1 in B is a point, a 2 is a comma, and a
// 6 makes a 9 a minus and a 0 a blank.
INSTANTIATE_TEST_SUITE_P(
    pictures, WoodstockDisplay,
    testing::Values(picture{"twelve digits and a point", "woodstock", "0", false,
                            "a=12345678901234 b=00100000000000", "123.456789012"},
                    picture{"signs and blanks", "woodstock", "0", false,
                            "a=91234560010700 b=20000002222200", "-123456"},
                    picture{"fourteen digits share a place for two signs", "topcat", "0", true,
                            "a=01234567890805 b=00000000000000", "-01234567890-05"},
                    picture{"fourteen digits without signs", "topcat", "0", true,
                            "a=01234567890105 b=00010000000000", " 0123.4567890 05"},
                    picture{"the HP-95C leaves out the last place", "clyde", "0", true,
                            "a=12345678901234 b=00010000000000", " 1234.567890123"},
                    picture{"the HP-95C in twelve digits leaves out the first place", "clyde", "0",
                            false, "a=12345678901234 b=0", " 23456789012"},
                    picture{"a Spice number", "spice", "0", false,
                            "a=01234567890000 b=00010020000000", " 123.456,7890"},
                    picture{"a negative Spice number", "spice", "0", false,
                            "a=01234567890000 b=04000000000000", "-1234567890"},
                    picture{"a negative Spice number with its own 8", "spice", "0", false,
                            "a=08234567890000 b=02000000000000", "-8,234567890"},
                    picture{"an exponent's sign", "spice", "0", false,
                            "a=01234567901000 b=00000000660000", " 1234567- 1"},
                    picture{"the HP-10", "kiss", "0x10", false, "a=99123456789012 b=11111111111111",
                            "123456789012"}));

TEST_P(WoodstockDisplay, shows) {
    const picture& p = GetParam();
    WoodstockMachine m(p.platform, p.variant);
    // The word runs before the registers are set, so that it cannot disturb them.
    if (p.fourteen) m.run({0320});  // reset twf
    set_registers(m.cpu(), p.registers);
    set_registers(m.cpu(), "display_enable=1");
    sim_advance(*m.sim, 30);
    EXPECT_EQ(m.text(), p.text);
    // Switching off has to send an empty picture too, or the last number would stay readable in
    // `shown`.
    m.run({0310});  // display off
    sim_advance(*m.sim, 30);
    EXPECT_EQ(m.text(), "");
}

TEST(woodstock_display, is_drawn_anew_when_a_state_is_restored) {
    WoodstockMachine m("spice");
    set_registers(m.cpu(), "a=01234567890000 display_enable=1");
    // Stands for an outdated picture: these words would read as eights with commas, so the text
    // below can only come from a new drawing.
    m.shown.fill(~uint64_t{0});
    sim_event(*m.sim, event_restore_done);
    EXPECT_EQ(m.text(), " 1234567890");
    // A state saved with the power off has to come back dark, although display_enable is still 1
    // in it.
    m.r().ext_flag |= flag_bit(flag_power_off);
    sim_event(*m.sim, event_restore_done);
    EXPECT_EQ(m.text(), "");
}

TEST(woodstock_display, tells_only_of_changes) {
    WoodstockMachine m("woodstock");
    set_registers(m.cpu(), "a=91234567890123 b=20000000000000 display_enable=1");
    // Long enough for the display to be scanned many times, yet a picture that stays the same is
    // reported once.
    sim_advance(*m.sim, 1200);
    EXPECT_EQ(m.updates, 1);
}

}  // namespace
