// Every instruction as a manual tells it, and the arithmetic class digit by digit.
#include "arithmetic_by_text.h"
#include "instruction_examples.h"
#include "nut_machine.h"

namespace {

// Each row gives a name, the words in hexadecimal, the registers set before and the changes
// expected. A carry set beforehand, as for NOP, shows that it does not outlast the instruction. G
// takes two digits of C, the one at the pointer as its low half: p=1 with 1234 gives 23. At p=d
// the pair wraps round, and digit 0 becomes the low half, giving 78. Short jumps count from their
// own address: 0x1FB >> 3 is 63, so 100 becomes 13f. In decimal mode, c - 1 is 11, above nine, and
// ends as 5 with a carry.
constexpr instruction_example examples[] = {
    {"NOP", "000", "carry=1", ""},
    {"CLRF 3", "004", "s=3fff", "s=3ff7"},
    {"CLRF 0", "384", "s=3fff", "s=3ffe"},
    {"SETF 13", "2c8", "s=0", "s=2000"},
    {"?FSET 9", "24c", "s=200", "carry=1"},
    {"?FSET 9, clear", "24c", "s=3dff", ""},
    {"ST=0", "3c4", "s=3fff", "s=3f00"},
    {"?FI 12", "36c", "ext_flag=1000", "carry=1"},

    {"LC 9", "250", "p=5 c=0", "c=900000 p=4"},
    {"LC 7, wrapping", "1d0", "p=0 c=18", "c=17 p=d"},
    {"LC 1 at Q", "050", "p=5 q_sel=1 q=2 c=0", "c=100 q=1"},
    {"PT=13", "2dc", "p=3", "p=d"},
    {"?PT=12", "354", "p=c q=3", "carry=1"},
    {"-PT", "3d4", "p=0 q=4", "p=d"},
    {"+PT", "3dc", "q_sel=1 p=7 q=d", "q=0"},
    {"SLCT P", "0a0", "q_sel=1", "q_sel=0"},
    {"SLCT Q", "0e0", "", "q_sel=1"},
    {"?P=Q", "120", "p=4 q=4", "carry=1"},

    {"G=C", "058", "p=1 c=1234", "g=23"},
    {"G=C, at the last digit", "058", "p=d c=70000000000008", "g=78"},
    {"C=G", "098", "p=c c=0 g=12", "c=12000000000000"},
    {"C=G, at the last digit", "098", "p=d c=99 g=12", "c=10000000000092"},
    {"C<>G", "0d8", "p=0 c=1234 g=56", "c=1256 g=34"},
    {"M=C", "158", "c=77", "m=77"},
    {"C=M", "198", "", "c=5"},
    {"C<>M", "1d8", "c=77", "c=5 m=77"},
    {"N=C", "070", "c=77", "n=77"},
    {"C=N", "0b0", "", "c=6"},
    {"C<>N", "0f0", "c=77", "c=6 n=77"},
    {"ABC=0", "1a0", "", "a=0 b=0 c=0"},
    {"C=CORA", "370", "a=f0 c=3c", "c=fc"},
    {"C=CANDA", "3b0", "a=f0 c=3c", "c=30"},
    {"RCR 1", "33c", "c=12", "c=20000000000001"},
    {"RCR 13", "2fc", "c=30000000000012", "c=123"},
    {"RCR 0", "3bc", "", ""},

    {"F=SB", "258", "s=2aaa", "fo=aa"},
    {"SB=F", "298", "s=2aaa fo=55", "s=2a55"},
    {"F<>SB", "2d8", "s=2a01 fo=55", "s=2a55 fo=1"},
    {"ST=C", "358", "c=1fe s=3f00", "s=3ffe"},
    {"C=ST", "398", "c=1ff s=3f45", "c=145"},
    {"C<>ST", "3d8", "c=123 s=3f45", "c=145 s=3f23"},
    {"SETHEX", "260", "decimal=1", "decimal=0"},
    {"SETDEC", "2a0", "", "decimal=1"},
    {"?LLD", "160", "carry=1", ""},

    {"GOTOC", "1e0", "c=91234567", "pc=1234"},
    {"C=KEY", "220", "key_buf=a7 c=11111111", "c=111a7111"},
    {"GOTOKEY", "230", "key_buf=42", "pc=142"},
    {"RTN", "3e0", "stack=abc", "pc=abc stack=0"},
    {"RTNC, taken", "360", "stack=abc carry=1", "pc=abc stack=0"},
    {"RTNC, not taken", "360", "stack=abc", ""},
    {"RTNNC, taken", "3a0", "stack=abc", "pc=abc stack=0"},
    {"RTNNC, not taken", "3a0", "stack=abc carry=1", ""},
    {"CLRRTN", "020", "stack=abc", "stack=0"},
    {"STK=C", "170", "c=95678999", "stack=5678"},
    {"C=STK", "1b0", "stack=abcd c=91234999", "stack=0 c=9abcd999"},
    {"LDI 2AB", "130 2ab", "c=111111 carry=1", "c=1112ab"},
    {"CXISA", "330 3ff", "c=101000", "c=1013ff pc=101 cxisa_addr=101"},

    {"JNC -64", "203", "", "pc=c0"},
    {"JNC +63", "1fb", "", "pc=13f"},
    {"JNC, not taken", "1fb", "carry=1", ""},
    {"JC +63", "1ff", "carry=1", "pc=13f"},
    {"JC, not taken", "1ff", "", ""},
    {"NCGO 0234", "0d1 00a", "", "pc=234 first_word=d1"},
    {"NCGO, not taken", "0d1 00a", "carry=1", "first_word=d1 prev_carry=1"},
    {"CGO 0234", "0d1 00b", "carry=1", "pc=234 first_word=d1 prev_carry=1"},
    {"NCXQ to nothing", "0d1 048", "", "pc=1234 first_word=d1 stack=102 xq_nop_return=1"},
    {"NCXQ to code", "001 004", "", "pc=100 first_word=1 stack=102"},

    {"C=A+C X", "206", "decimal=1 a=1999 c=2001", "c=2000 carry=1"},
    {"C=A+C X, hexadecimal", "206", "a=1999 c=2001", "c=299a"},
    {"A=A-1 S&X", "1a6", "decimal=1 a=5000", "a=5999 carry=1"},
    {"A=A-B PT, odd digits", "182", "decimal=1 a=c b=1", "a=5 carry=1"},
    {"?A<C, odd digits", "302", "decimal=1 a=c c=1", "carry=1"},
    {"A=0 P-Q", "012", "p=2 q=4 a=1111111", "a=1100011"},
    {"A=0 P-Q, Q below P", "012", "p=a q=4 a=11111111111111", "a=1111111111"},
    {"A=0 WPT at Q", "00a", "q_sel=1 q=1 p=9 a=1111", "a=1100"},
    {"RSHFA M", "39a", "a=91234567890123", "a=90123456789123"},
    {"LSHFA M", "3fa", "a=91234567890123", "a=92345678900123"},
    {"an illegal word", "034", "carry=1", ""},
    {"RCR without a count", "1fc", "carry=1", ""},
};

class NutInstruction : public testing::TestWithParam<instruction_example> {};
// Turns each row into a test of its own, so a failing row does not hide those after it.
INSTANTIATE_TEST_SUITE_P(manual, NutInstruction, testing::ValuesIn(examples));

TEST_P(NutInstruction, changes_what_the_manual_says) {
    // One machine executes the words; the other is given the expected registers for comparison.
    NutMachine machine("voyager"), expected("voyager");
    // The starting state for all rows, with a row's own settings on top. M, N and the other
    // registers hold different values, so a transfer from the wrong one shows; C=M expects the 5
    // set here. With pc at 100, a long call leaves 102 on the stack.
    expect_what_the_manual_says(GetParam(), std::ios::hex,
                                "a=1a2b3c4d5e6f70 b=31415926535897 c=27182818284590 m=5 n=6 g=99 "
                                "s=2aaa pc=100 carry=0",
                                machine, expected);
}

// The arithmetic class by bits 9..5 of the word, in the words of the older processors: the carry of
// "?B#0" is that of "if b = 0", which sets it when it fails.
const char* const operations[32] = {
    "0 -> a",        "0 -> b",         "0 -> c",       "a exchange b",  "a -> b",
    "a exchange c",  "b -> c",         "b exchange c", "c -> a",        "a + b -> a",
    "a + c -> a",    "a + 1 -> a",     "a - b -> a",   "a - 1 -> a",    "a - c -> a",
    "c + c -> c",    "a + c -> c",     "c + 1 -> c",   "a - c -> c",    "c - 1 -> c",
    "0 - c -> c",    "0 - c - 1 -> c", "if b = 0",     "if c = 0",      "if a >= c",
    "if a >= b",     "if a = 0",       "if a = c",     "shift right a", "shift right b",
    "shift right c", "shift left a",
};
// Indexed by bits 4 to 2 of the word. Together with the operations they name the whole class:
// 0x206 >> 5 is 16, "a + c -> c", and 0x206 >> 2 & 7 is 1, "[x]", which is C=A+C X.
const char* const fields[8] = {"[pt]", "[x]", "[wpt]", "[all]", "[p-q]", "[xs]", "[m]", "[ms]"};

// Compares the processor with a second calculation that works from the text of each operation, so
// the two do not share their arithmetic.
TEST(nut_arithmetic, does_what_its_mnemonics_say) {
    NutMachine m("voyager");
    // The 14 is the number of digits in a register. The first function prepares the processor for
    // a round and describes that same state to the text version; the second turns a word into its
    // text.
    expect_arithmetic(
        m, 14,
        [](nut_reg& r, int round, auto random) {
            // Three rounds in four are decimal, and the fourth is hexadecimal.
            r.decimal = round % 4 < 3;
            r.q_sel = random(2);
            // pt is the pointer in use, P or Q as q_sel says. The fields that end at the pointer
            // must follow it, while "p-q" uses both pointers whichever is selected.
            const int p = random(14), q = random(14), pt = r.q_sel ? q : p;
            // The processor must get the very numbers that the field limits below are made from;
            // otherwise the two sides would work on different digits.
            r.p = static_cast<uint8_t>(p);
            r.q = static_cast<uint8_t>(q);
            // Each field is given by its first and last digit, both included. With Q below P,
            // "p-q" runs from P to the top: p=10 and q=4 cover digits 10 to 13, as in the example
            // "Q below P" above. The fields "xs" and "ms" are one digit wide, and "m" lies between
            // them.
            return arithmetic_by_text{.fields = {{"pt", {pt, pt}},
                                                 {"x", {0, 2}},
                                                 {"wpt", {0, pt}},
                                                 {"all", {0, 13}},
                                                 {"p-q", {p, q < p ? 13 : q}},
                                                 {"xs", {2, 2}},
                                                 {"m", {3, 12}},
                                                 {"ms", {13, 13}}},
                                      .decimal = r.decimal,
                                      .high_digits_carry = true};
        },
        [](int word) { return operations[word >> 5] + std::string(fields[word >> 2 & 7]); });
}

}  // namespace
