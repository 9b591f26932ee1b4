// Every instruction as a manual tells it: the words, the registers before, and what differs after.
// All other registers must be as they were, but for the program counter and the carry.
#include "arithmetic_by_text.h"
#include "cricket_machine.h"
#include "engine/cricket/mnemonics.h"

namespace {

struct example {
    const char* name;
    std::vector<int> words;  // at address 100 of page 1
    const char* before;
    const char* after;
};
void PrintTo(const example& e, std::ostream* out) { *out << e.name; }

const example examples[] = {
    {"nop", {01700}, "carry=1", "prev_carry=1"},
    {"1 -> s 15", {01704}, "s=0", "s=8000"},
    {"0 -> s 15", {01744}, "s=ffff", "s=7fff"},
    {"if s 5 = 0, set", {00524}, "s=20", "carry=1"},
    {"if s 5 = 0, clear", {00524}, "s=ffdf", ""},
    {"clear s 0-7", {00020}, "s=ffff", "s=ff00"},
    {"clear s 8-15", {00120}, "s=ffff", "s=ff"},

    {"5 -> p", {00414}, "", "p=5"},
    {"1 -> p", {00714}, "", "p=1"},
    {"p is set by no such code", {00014, 00514, 01214, 01714}, "", ""},
    {"if p # 4 compares with 5", {00454}, "p=5", "carry=1"},
    {"if p # 4 differs from 4", {00454}, "p=4", ""},
    {"if p # 0 compares with 1", {00054}, "p=1", "carry=1"},
    {"if p # 7 never holds", {00754}, "p=1", ""},
    {"p + 1 -> p, wrapping", {00320}, "p=b", "p=0"},
    {"p - 1 -> p, wrapping", {00420}, "p=0", "p=b"},
    {"load constant 7, wrapping", {00730}, "p=0 a=25", "a=27 p=b"},
    {"load constant 15", {01730}, "p=b a=0", "a=f00000000000 p=a"},

    {"clear registers", {00034}, "m=5 dsp=6", "a=0 b=0 c=0 d=0"},
    {"c exchange d", {00134}, "c=5 d=6", "c=6 d=5"},
    {"m -> c", {00234}, "m=5", "c=5"},
    {"d -> c", {00334}, "d=5", "c=5"},
    {"c -> m", {00434}, "c=5", "m=5"},
    {"dsp -> a", {01734}, "dsp=5", "a=5"},
    {"f -> a[p]", {01234}, "f=5 p=2 a=1111", "a=1511"},
    {"a[p] -> f", {01334}, "p=2 a=1234", "f=2"},
    {"display on", {00734}, "", "display_on=1"},
    {"display blink", {01134}, "", "blink=1"},
    {"display off", {01034}, "display_on=1 blink=1", "display_on=0 blink=0"},
    {"wakeup every second", {01434}, "", "scwp=1"},
    {"wakeup off", {01534}, "scwp=1", "scwp=0"},
    {"words without a meaning", {00010, 00720, 00534, 01634, 00050, 00060, 01770}, "", ""},

    {"jsb", {00515}, "", "pc=153 stack=165 sp=1"},
    {"return", {00520}, "stack=234 sp=1", "pc=234 rom_page=2 sp=0"},
    {"a branch without carry", {00517}, "", "pc=153"},
    {"a branch with carry", {00517}, "carry=1", "prev_carry=1"},
    {"the carry lives for one instruction", {00000, 00517}, "carry=1", "pc=153"},
    {"keys -> rom address", {00220}, "key_buf=3f", "pc=13f"},
    {"select rom 5", {00540}, "", "pc=565 rom_page=5"},
    {"delayed rom 5", {00564}, "", "rom_page=5"},
    {"delayed rom 5 waits for a jump",
     {00564, 00000, 00515},
     "",
     "pc=553 stack=167 sp=1 rom_page=5"},
    {"a jump from the last word of a page", {00515}, "pc=1ff", "pc=253 stack=200 sp=1 rom_page=2"},
    {"past the last page", {00000}, "pc=fff rom_page=f", "pc=0 rom_page=0"},

    {"sleep", {00620}, "", "sleeping=1"},
    {"no sleep before 5 -> p", {00620, 00414}, "p=1", "p=5"},

    {"cl -> a", {00074}, "cl=5", "a=5"},
    {"a -> al", {00474}, "a=5", "al=5 alarm_active=1"},
    {"a -> al, the second time", {00474}, "a=5 alarm_active=1", "al=5 alarm_active=0"},
    {"al -> a", {01474}, "al=5", "a=5"},
    {"al toggle", {01774}, "alarm_active=1", "alarm_active=0"},
    {"al -> dsp", {01174}, "al=123456 dsp=aaaaaaaaaaaa", "dsp=aaa34a56aaaa"},
    {"al -> dsp, armed", {01174}, "al=1234 dsp=aaaaaaaaaaaa alarm_active=1", "dsp=aaa12a34eaaa"},
    {"al -> dsp, armed and no point", {01174}, "al=1234 dsp=0 alarm_active=1", "dsp=12034b000"},
    {"a -> dsp", {01374}, "a=5", "dsp=5"},
    {"sw -> a", {00574}, "sw=5", "a=5"},
    {"a -> sw", {00674}, "a=123456789", "sw=123456789 sw_base=8290f5"},
    {"sw -> dsp, minutes", {00774}, "sw=123456 dsp=aaaaaaaaaaaa", "dsp=a12a34a56aaa"},
    {"sw -> dsp, hours", {00774}, "sw=12345678 dsp=aaaaaaaaaaaa", "dsp=a12a34a56aaa"},
    {"sw dec", {01074}, "", "sw_decrement=1"},
    {"sw inc", {01274}, "sw_decrement=1", "sw_decrement=0"},
    {"sw start", {01574}, "sw=100", "sw_started=1 sw_base=64"},
    {"sw stop", {01674}, "sw_started=1", "sw_started=0 sw=0"},
};

class CricketInstruction : public testing::TestWithParam<example> {};
INSTANTIATE_TEST_SUITE_P(manual, CricketInstruction, testing::ValuesIn(examples));

TEST_P(CricketInstruction, changes_what_the_manual_says) {
    const example& e = GetParam();
    CricketMachine machine, expected;
    for (CricketMachine* one : {&machine, &expected}) {
        set_registers(one->cpu(),
                      "a=123456789012 b=314159265358 c=027182818284 d=1 m=4 dsp=3 al=7");
        set_registers(one->cpu(), "s=5555 rom_page=1 pc=164 p=7");
        one->r().sw_start_us = CricketMachine::noon;
        set_registers(one->cpu(), e.before);
    }
    expected.r().pc = static_cast<uint16_t>((expected.r().pc + e.words.size()) % 4096);
    expected.r().prev_carry = false;
    expected.r().carry = false;
    set_registers(expected.cpu(), e.after);
    machine.run(e.words);
    EXPECT_EQ(all_registers(machine.cpu()), all_registers(expected.cpu()));
}

TEST(cricket_arithmetic, does_what_its_mnemonics_say) {
    CricketMachine m;
    uint64_t seed = 1;
    const auto random = [&](uint64_t below) {
        seed = seed * 6364136223846793005 + 1442695040888963407;
        return (seed >> 33) % below;
    };
    for (int round = 0; round < 40; ++round)
        for (int word = 2; word < 0x400; word += 4) {
            cricket_state& r = m.r();
            const uint64_t radix = round % 4 ? 10 : 16;
            for (uint64_t* reg : {&r.a, &r.b, &r.c})
                for (int n = 0; n < 12; ++n)
                    set_digit(*reg, n, static_cast<unsigned>(random(random(3) ? radix : 1)));
            r.p = static_cast<uint8_t>(random(12));
            const int p = r.p;
            arithmetic_by_text expected{{{"p", {p, p}},
                                         {"m", {3, 10}},
                                         {"x", {0, 2}},
                                         {"w", {0, 11}},
                                         {"wp", {0, p}},
                                         {"ms", {3, 11}},
                                         {"xs", {2, 2}},
                                         {"s", {11, 11}}},
                                        {{"a", r.a}, {"b", r.b}, {"c", r.c}}};
            const std::string text = cricket_describe(word).text;
            expected.execute(text);
            m.run({word});
            ASSERT_EQ(r.a, expected.reg["a"]) << text;
            ASSERT_EQ(r.b, expected.reg["b"]) << text;
            ASSERT_EQ(r.c, expected.reg["c"]) << text;
            ASSERT_EQ(r.carry, expected.carry) << text;
        }
}

TEST(cricket_stack, has_two_places) {
    CricketMachine m;
    m.run({00001 + 4 * 1, 00001 + 4 * 2, 00001 + 4 * 3});  // each calls the next word
    EXPECT_EQ(m.r().pc, 3);
    sim_write_rom(*m.sim, 0, 2, 00520);
    sim_write_rom(*m.sim, 0, 3, 00520);
    std::vector<int> seen;
    for (int n = 0; n < 3; ++n) {
        sim_advance(*m.sim, 1);
        seen.push_back(m.r().pc);
    }
    EXPECT_EQ(seen, (std::vector{3, 2, 3})) << "the third call took the place of the first";
}

}  // namespace
