// Every instruction as a manual tells it: the words, the registers before, and what differs after.
// All other registers must be as they were, but for the program counter and the carry.
#include "arithmetic_by_text.h"
#include "classic_machine.h"
#include "engine/classic/mnemonics.h"

namespace {

struct example {
    const char* name;
    std::vector<int> words;  // at address 100 of ROM 1
    const char* before;
    const char* after;
};
void PrintTo(const example& e, std::ostream* out) { *out << e.name; }

const example examples[] = {
    {"nop", {00000}, "carry=1", ""},
    {"1 -> s3", {00304}, "s=0", "s=8"},
    {"1 -> s12, which is none", {01404}, "s=0", ""},
    {"0 -> s11", {01344}, "s=fff", "s=7ff"},
    {"if s5 = 0, set", {00524}, "s=20", "carry=1"},
    {"if s5 = 0, clear", {00524}, "s=fdf", ""},
    {"if s15 = 0, which is none", {01724}, "s=fff", ""},
    {"clear status", {00064}, "s=fff", "s=0"},

    {"3 -> p", {00314}, "", "p=3"},
    {"15 -> p", {01714}, "", "p=f"},
    {"if p # 4, equal", {00454}, "p=4", "carry=1"},
    {"if p # 4, other", {00454}, "p=5", ""},
    {"p - 1 -> p, wrapping", {00034}, "p=0", "p=f"},
    {"p + 1 -> p, wrapping", {00074}, "p=f", "p=0"},
    {"load constant 5", {00530}, "p=2 c=111", "c=511 p=1"},
    {"load constant 9 at the last digit", {01130}, "p=0 c=0", "c=9 p=f"},
    {"load constant 5 beyond the digits", {00530}, "p=e c=0", "p=d"},
    {"load constant 10, an illegal word", {01230}, "p=2 c=0", ""},

    {"display toggle", {00050}, "display_enable=0", "display_enable=1"},
    {"display off", {01050}, "display_enable=1", "display_enable=0"},
    {"c exchange m", {00250}, "c=5 m=6", "c=6 m=5"},
    {"m -> c", {01250}, "c=5 m=6", "c=6"},
    {"c -> stack", {00450}, "c=5 d=6 e=7 f=8", "d=5 e=6 f=7"},
    {"stack -> a", {00650}, "d=6 e=7 f=8", "a=6 d=7 e=8"},
    {"down rotate", {01450}, "c=5 d=6 e=7 f=8", "c=6 d=7 e=8 f=5"},
    {"clear registers", {01650}, "p=3 s=5", "a=0 b=0 c=0 d=0 e=0 f=0 m=0"},

    {"jsb", {00515}, "", "pc=53 ret_pc=65"},
    {"return", {00060}, "ret_pc=12", "pc=12"},
    {"a branch without carry", {00517}, "", "pc=53"},
    {"a branch with carry", {00517}, "carry=1", ""},
    {"the carry lives for one instruction", {00000, 00517}, "carry=1", "pc=53"},
    {"keys -> rom address", {00320}, "key_buf=a7", "pc=a7"},
    {"keys -> rom address without a key", {00320}, "key_buf=100", "pc=0"},
    {"select rom 3", {00620}, "", "rom=3"},
    {"delayed rom 3", {00764}, "", "del_rom=3 del_rom_flag=1"},
    {"delayed rom 3, a branch", {00764, 00517}, "", "rom=3 pc=53 del_rom=3"},
    {"delayed rom 3, no branch", {00764, 00000}, "", "rom=3 del_rom=3"},
    {"delayed rom 3, return", {00764, 00060}, "ret_pc=12", "rom=3 pc=12 del_rom=3"},
    {"delayed group 1, jsb", {01264, 00515}, "", "group=1 del_group=1 pc=53 ret_pc=66"},
    {"delayed group 0", {01064}, "del_group=1", "del_group=0 del_group_flag=1"},

    {"c -> data address", {01160}, "c=17000000000001", "ram_addr=7"},
    {"c -> data, data -> c", {01360, 01250, 01370}, "c=5 m=6 ram_addr=9", ""},
    {"data -> c, of no register", {01370}, "c=5 ram_addr=a", "c=0"},

    {"0 - c - 1 -> c[w]", {00356}, "c=0", "c=99999999999999 carry=1"},
    {"if a >= c[p] beyond the digits", {00102}, "p=f a=1 c=2", ""},
    {"if c[p] >= 1 beyond the digits", {00142}, "p=f c=99999999999999", "carry=1"},
    {"if b[p] = 0 beyond the digits", {00002}, "p=e b=99999999999999", ""},
    {"c + 1 -> c[p] beyond the digits", {00742}, "p=e c=5", "carry=1"},
    {"0 -> c[wp] beyond the digits", {00322}, "p=e c=12345678901234", "c=0"},
};

class ClassicInstruction : public testing::TestWithParam<example> {};
INSTANTIATE_TEST_SUITE_P(manual, ClassicInstruction, testing::ValuesIn(examples));

TEST_P(ClassicInstruction, changes_what_the_manual_says) {
    const example& e = GetParam();
    ClassicMachine machine, expected;
    for (ClassicMachine* one : {&machine, &expected}) {
        set_registers(one->cpu(), "a=12345678901234 b=31415926535897 c=27182818284590 d=1 e=2 f=3");
        set_registers(one->cpu(), "m=4 s=555 rom=1 pc=64 carry=0 p=7");
        set_registers(one->cpu(), e.before);
    }
    machine.run(e.words);
    expected.r().pc = static_cast<uint8_t>(100 + e.words.size());
    expected.r().carry = false;
    set_registers(expected.cpu(), e.after);
    EXPECT_EQ(all_registers(machine.cpu()), all_registers(expected.cpu()));
}

TEST(classic_arithmetic, does_what_its_mnemonics_say) {
    ClassicMachine m;
    uint64_t seed = 1;
    const auto random = [&](uint64_t below) {
        seed = seed * 6364136223846793005 + 1442695040888963407;
        return (seed >> 33) % below;
    };
    for (int round = 0; round < 40; ++round)
        for (int word = 2; word < 0x400; word += 4) {
            classic_state& r = m.r();
            const uint64_t radix = round % 4 ? 10 : 16;
            for (uint64_t* reg : {&r.a, &r.b, &r.c})
                for (int n = 0; n < 14; ++n)
                    set_digit(*reg, n, static_cast<unsigned>(random(random(3) ? radix : 1)));
            r.p = static_cast<uint8_t>(random(14));
            const int p = r.p;
            arithmetic_by_text expected{{{"p", {p, p}},
                                         {"m", {3, 12}},
                                         {"x", {0, 2}},
                                         {"w", {0, 13}},
                                         {"wp", {0, p}},
                                         {"ms", {3, 13}},
                                         {"xs", {2, 2}},
                                         {"s", {13, 13}}},
                                        {{"a", r.a}, {"b", r.b}, {"c", r.c}}};
            const std::string text = classic_describe(word, 0, false).text;
            expected.execute(text);
            m.run({word});
            ASSERT_EQ(r.a, expected.reg["a"]) << text;
            ASSERT_EQ(r.b, expected.reg["b"]) << text;
            ASSERT_EQ(r.c, expected.reg["c"]) << text;
            ASSERT_EQ(r.carry, expected.carry) << text;
        }
}

}  // namespace
