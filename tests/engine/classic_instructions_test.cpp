// Every instruction as a manual tells it, and the arithmetic class digit by digit.
#include "arithmetic_by_text.h"
#include "classic_machine.h"
#include "engine/classic/mnemonics.h"
#include "instruction_examples.h"

namespace {

// Runs the octal words of each row from a fixed start and compares the registers with those the
// row expects. A row gives its name, the words, the registers set beforehand and those that differ
// afterwards, with register values in hex: s=20 sets status 5, so its test leaves carry=1. Rows
// with p at e or f pin down what happens beyond the fourteen digits, where a field of one digit is
// empty but c[wp] covers the whole register. The arithmetic class has no rows to speak of and is
// checked against its own mnemonics instead.
constexpr instruction_example examples[] = {
    {"nop", "0000", "carry=1", ""},
    {"1 -> s3", "0304", "s=0", "s=8"},
    {"1 -> s12, which is none", "1404", "s=0", ""},
    {"0 -> s11", "1344", "s=fff", "s=7ff"},
    {"if s5 = 0, set", "0524", "s=20", "carry=1"},
    {"if s5 = 0, clear", "0524", "s=fdf", ""},
    {"if s15 = 0, which is none", "1724", "s=fff", ""},
    {"clear status", "0064", "s=fff", "s=0"},

    {"3 -> p", "0314", "", "p=3"},
    {"15 -> p", "1714", "", "p=f"},
    {"if p # 4, equal", "0454", "p=4", "carry=1"},
    {"if p # 4, other", "0454", "p=5", ""},
    {"p - 1 -> p, wrapping", "0034", "p=0", "p=f"},
    {"p + 1 -> p, wrapping", "0074", "p=f", "p=0"},
    {"load constant 5", "0530", "p=2 c=111", "c=511 p=1"},
    {"load constant 9 at the last digit", "1130", "p=0 c=0", "c=9 p=f"},
    {"load constant 5 beyond the digits", "0530", "p=e c=0", "p=d"},
    {"load constant 10, an illegal word", "1230", "p=2 c=0", ""},

    {"display toggle", "0050", "display_enable=0", "display_enable=1"},
    {"display off", "1050", "display_enable=1", "display_enable=0"},
    {"c exchange m", "0250", "c=5 m=6", "c=6 m=5"},
    {"m -> c", "1250", "c=5 m=6", "c=6"},
    {"c -> stack", "0450", "c=5 d=6 e=7 f=8", "d=5 e=6 f=7"},
    {"stack -> a", "0650", "d=6 e=7 f=8", "a=6 d=7 e=8"},
    {"down rotate", "1450", "c=5 d=6 e=7 f=8", "c=6 d=7 e=8 f=5"},
    {"clear registers", "1650", "p=3 s=5", "a=0 b=0 c=0 d=0 e=0 f=0 m=0"},

    {"jsb", "0515", "", "pc=53 ret_pc=65"},
    {"return", "0060", "ret_pc=12", "pc=12"},
    {"a branch without carry", "0517", "", "pc=53"},
    {"a branch with carry", "0517", "carry=1", ""},
    {"the carry lives for one instruction", "0000 0517", "carry=1", "pc=53"},
    {"keys -> rom address", "0320", "key_buf=a7", "pc=a7"},
    {"keys -> rom address without a key", "0320", "key_buf=100", "pc=0"},
    {"select rom 3", "0620", "", "rom=3"},
    {"delayed rom 3", "0764", "", "del_rom=3 del_rom_flag=1"},
    {"delayed rom 3, a branch", "0764 0517", "", "rom=3 pc=53 del_rom=3"},
    {"delayed rom 3, no branch", "0764 0000", "", "rom=3 del_rom=3"},
    {"delayed rom 3, return", "0764 0060", "ret_pc=12", "rom=3 pc=12 del_rom=3"},
    {"delayed group 1, jsb", "1264 0515", "", "group=1 del_group=1 pc=53 ret_pc=66"},
    {"delayed group 0", "1064", "del_group=1", "del_group=0 del_group_flag=1"},

    {"c -> data address", "1160", "c=17000000000001", "ram_addr=7"},
    {"c -> data, data -> c", "1360 1250 1370", "c=5 m=6 ram_addr=9", ""},
    {"data -> c, of no register", "1370", "c=5 ram_addr=a", "c=0"},

    {"0 - c - 1 -> c[w]", "0356", "c=0", "c=99999999999999 carry=1"},
    {"if a >= c[p] beyond the digits", "0102", "p=f a=1 c=2", ""},
    {"if c[p] >= 1 beyond the digits", "0142", "p=f c=99999999999999", "carry=1"},
    {"if b[p] = 0 beyond the digits", "0002", "p=e b=99999999999999", ""},
    {"c + 1 -> c[p] beyond the digits", "0742", "p=e c=5", "carry=1"},
    {"0 -> c[wp] beyond the digits", "0322", "p=e c=12345678901234", "c=0"},
};

class ClassicInstruction : public testing::TestWithParam<instruction_example> {};
// Makes a separate test of each row, so one failing row does not keep the others from running.
INSTANTIATE_TEST_SUITE_P(manual, ClassicInstruction, testing::ValuesIn(examples));

TEST_P(ClassicInstruction, changes_what_the_manual_says) {
    ClassicMachine machine, expected;
    // The registers start with different values, so that a transfer from the wrong one shows. With
    // pc=64 a jsb as the first word saves 65, and one behind a delayed select saves 66.
    expect_what_the_manual_says(GetParam(), std::ios::oct,
                                "a=12345678901234 b=31415926535897 c=27182818284590 d=1 e=2 f=3 "
                                "m=4 s=555 rom=1 pc=64 carry=0 p=7",
                                machine, expected);
}

TEST(classic_arithmetic, does_what_its_mnemonics_say) {
    ClassicMachine m;
    // The first function prepares the registers with a pointer for 14 digits, the second supplies
    // the mnemonic. Text and processor are thus held against each other, and a change to either
    // alone can fail here.
    expect_arithmetic(
        m, 14, [](classic_state& r, int, auto random) { return with_pointer(r, 14, random); },
        [](int word) { return classic_describe(word, 0, false).text; });
}

}  // namespace
