// Every instruction as a manual tells it, and the arithmetic class digit by digit.
#include "arithmetic_by_text.h"
#include "engine/woodstock/mnemonics.h"
#include "instruction_examples.h"
#include "woodstock_machine.h"

namespace {

// Each row has a name, the words in octal, the registers set before and those expected after;
// register values are hexadecimal. For "jsb 0123" the word 0515 >> 2 is octal 123, or 53, so pc
// goes from 100 to 153 and 101 is kept on the stack. The address behind a test replaces ten bits
// instead of eight, so the same 0123 read at 103 leads to 53. In decimal, f + f is 30: ten is
// taken off once, 20 leaves the digit 4 and a carry, hence 014.
constexpr instruction_example examples[] = {
    {"nop", "0000", "carry=1", ""},
    {"hi i'm woodstock", "1760", "", ""},
    {"an illegal word", "1510", "", ""},

    {"1 -> s 3", "0304", "s=1", "s=9"},
    {"0 -> s 15", "1714", "s=ffff", "s=7fff"},
    {"if s 3 = 1", "0324", "s=8", "inst_state=1"},
    {"if s 3 = 1, clear", "0324", "s=fff7", "inst_state=1 carry=1"},
    {"if 0 = s 3", "0334", "s=fff7", "inst_state=1"},
    {"if 0 = s 3, set", "0334", "s=8", "inst_state=1 carry=1"},
    {"clear status keeps 1, 2, 5 and 15", "0110", "s=ffff", "s=8026"},

    {"load constant 7, wrapping", "0730", "p=0 c=18", "c=17 p=d"},
    {"load constant 9", "1130", "p=5 c=0", "c=900000 p=4"},
    {"load constant beyond the last digit", "1130", "p=e", "p=d"},
    {"p <- 4", "0174", "p=9", "p=4"},
    {"p <- 14", "0074", "p=9", "p=e"},
    {"p <- 5", "1674", "", "p=5"},
    {"p - 1 -> p", "0620", "p=0", "p=d p_change=ffffffff"},
    {"p + 1 -> p", "0720", "p=d", "p=0 p_change=1"},
    {"if p = 12", "0244", "p=c", "inst_state=1"},
    {"if p = 12, elsewhere", "0244", "p=b", "inst_state=1 carry=1"},
    {"if p = 0", "1344", "p=1", "inst_state=1 carry=1"},
    {"if p # 0", "1354", "p=1", "inst_state=1"},
    {"if p # 7", "1654", "p=7", "inst_state=1 carry=1"},

    {"clear regs", "0010", "m1=1 m2=2 f=3", "a=0 b=0 c=0 y=0 z=0 t=0"},
    {"m1 exchange c", "0410", "m1=77", "c=77 m1=3"},
    {"m1 -> c", "0510", "m1=77", "c=77"},
    {"m2 exchange c", "0610", "m2=77", "c=77 m2=3"},
    {"m2 -> c", "0710", "m2=77", "c=77"},
    {"stack -> a", "1010", "", "a=4 y=5 z=6"},
    {"down rotate", "1110", "", "c=4 y=5 z=6 t=3"},
    {"y -> a", "1210", "", "a=4"},
    {"c -> stack", "1310", "", "y=3 z=4 t=5"},
    {"rotate left a", "0520", "a=12345678901234", "a=23456789012341"},
    {"f -> a[x]", "1610", "f=9 a=123", "a=129"},
    {"f exchange a[x]", "1710", "f=9 a=123", "a=129 f=3"},
    {"decimal", "1410", "decimal=0", "decimal=1"},
    {"binary", "0420", "decimal=1", "decimal=0"},

    {"jsb 0123", "0515", "", "pc=153 stack=101 sp=1"},
    {"jsb from the second level", "0515", "sp=1", "pc=153 stack[1]=101 sp=0"},
    {"return", "1020", "sp=1 stack=123", "pc=123 sp=0"},
    {"return from the second level", "1020", "sp=0 stack[1]=123", "pc=123 sp=1"},
    {"if n/c go to", "0517", "", "pc=153"},
    {"if n/c go to, with carry", "0517", "carry=1", ""},
    {"select rom 05", "0540", "", "pc=501"},
    {"delayed rom 05", "0564", "", "del_rom=5 del_rom_flag=1"},
    {"delayed rom 05, go to 040", "0564 0203", "", "pc=520 del_rom=5"},
    {"delayed rom 05, jsb 040", "0564 0201", "", "pc=520 del_rom=5 stack=102 sp=1"},
    {"delayed rom 05, nop", "0564 0000", "", "pc=502 del_rom=5"},
    {"a test, then go to 0123", "1104 0000 0024 0123", "s=1", "s=201 pc=53"},
    {"a test that fails", "0124 0123", "", "prev_carry=1"},
    {"keys -> rom address", "0020", "key_buf=a7", "pc=1a7"},
    {"keys -> rom address without a key", "0020", "", "pc=100"},
    {"keys -> a", "0120", "key_buf=a7 a=5555", "a=5a75"},
    {"keys -> a without a key", "0120", "a=5555", "a=5005"},
    {"a -> rom address", "0220", "a=9a79", "pc=1a7"},

    {"bank toggle", "1060", "", "bank=1"},
    {"display toggle", "0210", "", "display_enable=1"},
    {"display off", "0310", "display_enable=1", "display_enable=0"},
    {"reset twf", "0320", "", "display_14_digit=1"},
    {"c -> data address", "1160", "c=927", "ram_addr=27"},
    {"c -> register 3 selects within sixteen", "0350", "ram_addr=27", "ram_addr=23"},
    {"register -> c 3 beyond the memory", "0370", "ram_addr=f7", "ram_addr=f3 c=0"},

    {"0 -> a[p]", "0002", "p=2 a=1111", "a=1011"},
    {"0 -> b[wp]", "0046", "p=2 b=1111", "b=1000"},
    {"0 -> a[p] beyond the last digit", "0002", "p=e a=1111", ""},
    {"0 -> a[wp] beyond the last digit", "0006", "p=e a=11111111111111", "a=0"},
    {"a + c -> c[x]", "0616", "decimal=1 a=1999 c=2001", "c=2000 carry=1"},
    {"a + c -> c[x] in binary", "0616", "a=1999 c=2001", "c=299a"},
    {"a + c -> a[x] of digits that are none", "0516", "decimal=1 a=00f c=00f", "a=014"},
    {"a - 1 -> a[w] of nothing", "1132", "decimal=1 a=0", "a=99999999999999 carry=1"},
    {"0 - c - 1 -> c[s]", "1262", "decimal=1 c=20000000000005", "c=70000000000005 carry=1"},
    {"if a >= b[w] of equals", "1472", "decimal=1 a=5 b=5", "inst_state=1"},
    {"if a >= c[w], less", "1432", "decimal=1 a=4 c=5", "inst_state=1 carry=1"},
    {"shift left a[m]", "0726", "a=91234567890123", "a=92345678900123"},
    {"shift right c[ms]", "1776", "c=91234567890123", "c=9123456789123"},
};

// The rows are shared plain data, so a new instruction needs a row and no code.
class WoodstockInstruction : public testing::TestWithParam<instruction_example> {};
INSTANTIATE_TEST_SUITE_P(manual, WoodstockInstruction, testing::ValuesIn(examples));

// Two machines are used: one runs the words and the other holds the state that the row describes,
// so that a register changed by mistake shows up as well as a wrong result.
TEST_P(WoodstockInstruction, changes_what_the_manual_says) {
    WoodstockMachine machine("spice"), expected("spice");
    // These are the values a row starts from where it names no others. The registers a, b, c, y, z
    // and t all differ, so a move from the wrong one is noticed: after "down rotate" c, y, z, t
    // must read 4, 5, 6, 3.
    expect_what_the_manual_says(GetParam(), std::ios::oct,
                                "pc=100 a=1 b=2 c=3 y=4 z=5 t=6 decimal=0", machine, expected);
}

// The mnemonic of a word is carried out as text, and the result is compared with what the
// processor made of the same registers. An error in either the listing or the arithmetic makes the
// two differ.
TEST(woodstock_arithmetic, does_what_its_mnemonics_say) {
    WoodstockMachine m("spice");
    // The 14 is the number of digits in a register, here and for the pointer.
    expect_arithmetic(
        m, 14,
        [](woodstock_state& r, int round, auto random) {
            // Rounds 0, 1 and 2 of every four are decimal and round 3 is binary, so both ways of
            // carrying are covered.
            r.decimal = round % 4 < 3;
            r.inst_state = act_instruction;  // a test would take the next word as an address
            // The expectation is an object of its own, filled from the registers before the word
            // runs.
            arithmetic_by_text expected = with_pointer(r, 14, random);
            // The base has to be handed over as well, or the binary rounds could be worked out in
            // the wrong one.
            expected.decimal = r.decimal;
            return expected;
        },
        [](int word) { return woodstock_word_mnemonic(word, 0, false); });
}

}  // namespace
