// Every instruction as a manual tells it, and the arithmetic class digit by digit.
#include "arithmetic_by_text.h"
#include "cricket_machine.h"
#include "engine/cricket/mnemonics.h"
#include "instruction_examples.h"

namespace {

// Checks the instruction set in three ways, all through the register state of small machines. Each
// table row runs on one machine while its stated result is written into a second one, and the
// registers of both are then compared. Arithmetic words are left out of the table and checked
// against their own mnemonic text, and the call stack is tested with a short program. Words are
// octal but register values hexadecimal: 0515 calls 0x53 of the current page, so from page 1 pc
// becomes 153.
constexpr instruction_example examples[] = {
    {"nop", "1700", "carry=1", "prev_carry=1"},
    {"1 -> s 15", "1704", "s=0", "s=8000"},
    {"0 -> s 15", "1744", "s=ffff", "s=7fff"},
    {"if s 5 = 0, set", "0524", "s=20", "carry=1"},
    {"if s 5 = 0, clear", "0524", "s=ffdf", ""},
    {"clear s 0-7", "0020", "s=ffff", "s=ff00"},
    {"clear s 8-15", "0120", "s=ffff", "s=ff"},

    {"5 -> p", "0414", "", "p=5"},
    {"1 -> p", "0714", "", "p=1"},
    {"p is set by no such code", "0014 0514 1214 1714", "", ""},
    {"if p # 4 compares with 5", "0454", "p=5", "carry=1"},
    {"if p # 4 differs from 4", "0454", "p=4", ""},
    {"if p # 0 compares with 1", "0054", "p=1", "carry=1"},
    {"if p # 7 never holds", "0754", "p=1", ""},
    {"p + 1 -> p, wrapping", "0320", "p=b", "p=0"},
    {"p - 1 -> p, wrapping", "0420", "p=0", "p=b"},
    {"load constant 7, wrapping", "0730", "p=0 a=25", "a=27 p=b"},
    {"load constant 15", "1730", "p=b a=0", "a=f00000000000 p=a"},

    {"clear registers", "0034", "m=5 dsp=6", "a=0 b=0 c=0 d=0"},
    {"c exchange d", "0134", "c=5 d=6", "c=6 d=5"},
    {"m -> c", "0234", "m=5", "c=5"},
    {"d -> c", "0334", "d=5", "c=5"},
    {"c -> m", "0434", "c=5", "m=5"},
    {"dsp -> a", "1734", "dsp=5", "a=5"},
    {"f -> a[p]", "1234", "f=5 p=2 a=1111", "a=1511"},
    {"a[p] -> f", "1334", "p=2 a=1234", "f=2"},
    {"display on", "0734", "", "display_on=1"},
    {"display blink", "1134", "", "blink=1"},
    {"display off", "1034", "display_on=1 blink=1", "display_on=0 blink=0"},
    {"wakeup every second", "1434", "", "scwp=1"},
    {"wakeup off", "1534", "scwp=1", "scwp=0"},
    {"words without a meaning", "0010 0720 0534 1634 0050 0060 1770", "", ""},

    {"jsb", "0515", "", "pc=153 stack=165 sp=1"},
    {"return", "0520", "stack=234 sp=1", "pc=234 rom_page=2 sp=0"},
    {"a branch without carry", "0517", "", "pc=153"},
    {"a branch with carry", "0517", "carry=1", "prev_carry=1"},
    {"the carry lives for one instruction", "0000 0517", "carry=1", "pc=153"},
    {"keys -> rom address", "0220", "key_buf=3f", "pc=13f"},
    {"select rom 5", "0540", "", "pc=565 rom_page=5"},
    {"delayed rom 5", "0564", "", "rom_page=5"},
    {"delayed rom 5 waits for a jump", "0564 0000 0515", "", "pc=553 stack=167 sp=1 rom_page=5"},
    {"a jump from the last word of a page", "0515", "pc=1ff", "pc=253 stack=200 sp=1 rom_page=2"},
    {"past the last page", "0000", "pc=fff rom_page=f", "pc=0 rom_page=0"},

    {"sleep", "0620", "", "sleeping=1"},
    {"no sleep before 5 -> p", "0620 0414", "p=1", "p=5"},

    {"cl -> a", "0074", "cl=5", "a=5"},
    {"a -> al", "0474", "a=5", "al=5 alarm_active=1"},
    {"a -> al, the second time", "0474", "a=5 alarm_active=1", "al=5 alarm_active=0"},
    {"al -> a", "1474", "al=5", "a=5"},
    {"al toggle", "1774", "alarm_active=1", "alarm_active=0"},
    {"al -> dsp", "1174", "al=123456 dsp=aaaaaaaaaaaa", "dsp=aaa34a56aaaa"},
    {"al -> dsp, armed", "1174", "al=1234 dsp=aaaaaaaaaaaa alarm_active=1", "dsp=aaa12a34eaaa"},
    {"al -> dsp, armed and no point", "1174", "al=1234 dsp=0 alarm_active=1", "dsp=12034b000"},
    {"a -> dsp", "1374", "a=5", "dsp=5"},
    {"sw -> a", "0574", "sw=5", "a=5"},
    {"a -> sw", "0674", "a=123456789", "sw=123456789 sw_base=8290f5"},
    {"sw -> dsp, minutes", "0774", "sw=123456 dsp=aaaaaaaaaaaa", "dsp=a12a34a56aaa"},
    {"sw -> dsp, hours", "0774", "sw=12345678 dsp=aaaaaaaaaaaa", "dsp=a12a34a56aaa"},
    {"sw dec", "1074", "", "sw_decrement=1"},
    {"sw inc", "1274", "sw_decrement=1", "sw_decrement=0"},
    {"sw start", "1574", "sw=100", "sw_started=1 sw_base=64"},
    {"sw stop", "1674", "sw_started=1", "sw_started=0 sw=0"},
};

// The fixture holds nothing; it makes every row a test of its own, so one failing row does not
// hide those after it.
class CricketInstruction : public testing::TestWithParam<instruction_example> {};
INSTANTIATE_TEST_SUITE_P(manual, CricketInstruction, testing::ValuesIn(examples));

TEST_P(CricketInstruction, changes_what_the_manual_says) {
    CricketMachine machine, expected;
    // No row states when the stopwatch was started, so both machines hold noon beforehand, which
    // is where the host's clock stands. Without this the row that starts it could leave a
    // difference that the table does not explain.
    machine.r().sw_start_us = expected.r().sw_start_us = CricketMachine::noon;
    // These values go into both machines first and the row's own on top. They differ from register
    // to register, so that a copy from the wrong one shows. With pc=164 a call stores 165, and a
    // call as the third word stores 167.
    expect_what_the_manual_says(GetParam(), std::ios::oct,
                                "a=123456789012 b=314159265358 c=027182818284 d=1 m=4 dsp=3 al=7 "
                                "s=5555 rom_page=1 pc=164 p=7",
                                machine, expected);
}

// The expected result is worked out from the mnemonic, so a wrong text fails here as well as a
// wrong calculation. Registers have twelve digits, hence the pointer's limit.
TEST(cricket_arithmetic, does_what_its_mnemonics_say) {
    CricketMachine m;
    expect_arithmetic(
        m, 12, [](cricket_state& r, int, auto random) { return with_pointer(r, 12, random); },
        [](int word) { return cricket_describe(word).text; });
}

TEST(cricket_stack, has_two_places) {
    CricketMachine m;
    // The calls at 0, 1 and 2 leave the return addresses 1, 2 and 3, but 3 overwrites 1.
    m.run({00001 + 4 * 1, 00001 + 4 * 2, 00001 + 4 * 3});  // each calls the next word
    EXPECT_EQ(m.r().pc, 3);
    // Address 2 still holds the third call. It must become a return, since the second return below
    // lands there.
    sim_write_rom(*m.sim, 0, 2, 00520);
    sim_write_rom(*m.sim, 0, 3, 00520);
    std::vector<int> seen;
    // One instruction at a time: the returns give 3, then 2, and then 3 again, because a return
    // leaves the address in its place.
    for (int n = 0; n < 3; ++n) {
        sim_advance(*m.sim, 1);
        seen.push_back(m.r().pc);
    }
    EXPECT_EQ(seen, (std::vector{3, 2, 3})) << "the third call took the place of the first";
}

}  // namespace
