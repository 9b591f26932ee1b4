// Every instruction as a manual tells it: the words, the registers before, and what differs after.
// All other registers must be as they were, but for the program counter and the carry.
#include "nut_machine.h"

namespace {

struct example {
    const char* name;
    const char* words;  // at address 100
    const char* before;
    const char* after;
};
void PrintTo(const example& e, std::ostream* out) { *out << e.name << ": " << e.words; }

constexpr example examples[] = {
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

class NutInstruction : public testing::TestWithParam<example> {};
INSTANTIATE_TEST_SUITE_P(manual, NutInstruction, testing::ValuesIn(examples));

TEST_P(NutInstruction, changes_what_the_manual_says) {
    const example& e = GetParam();
    NutMachine machine("voyager"), expected("voyager");
    for (NutMachine* one : {&machine, &expected}) {
        set_registers(one->cpu(), "a=1a2b3c4d5e6f70 b=31415926535897 c=27182818284590 m=5 n=6");
        set_registers(one->cpu(), "g=99 s=2aaa pc=100 carry=0");
        set_registers(one->cpu(), e.before);
    }
    std::vector<int> words;
    std::istringstream text(e.words);
    for (int word; text >> std::hex >> word;) words.push_back(word);
    for (size_t n = 0; n < words.size(); ++n)
        sim_write_rom(*machine.sim, 0, static_cast<int>(0x100 + n), words[n]);

    nut_reg& after = expected.r();
    after.pc = static_cast<uint16_t>(0x100 + words.size());
    after.prev_carry = words.size() == 1 && after.carry;
    after.carry = false;
    set_registers(expected.cpu(), e.after);

    sim_advance(*machine.sim, words.size());
    EXPECT_EQ(all_registers(machine.cpu()), all_registers(expected.cpu()));
}

// The arithmetic class once more, digit by digit as the hardware does it, over random registers.
struct digits {
    int at[14];
    explicit digits(uint64_t reg) {
        for (int n = 0; n < 14; ++n) at[n] = static_cast<int>(reg >> (4 * n)) & 15;
    }
    uint64_t value() const {
        uint64_t reg = 0;
        for (int n = 0; n < 14; ++n) reg |= static_cast<uint64_t>(at[n]) << (4 * n);
        return reg;
    }
};

struct serial_adder {
    int first, last;
    bool decimal;
    int carry = 0;

    void add(digits& to, const digits& x, const digits& y) {
        for (int n = first; n <= last; ++n) {
            int s = x.at[n] + y.at[n] + carry;
            carry = s > (decimal ? 9 : 15);
            if (decimal && carry) s += 6;
            to.at[n] = s & 15;
        }
    }
    void complement(digits& to, const digits& y) {
        for (int n = first; n <= last; ++n) {
            int s = (y.at[n] ^ 15) + 1 - carry;
            carry = s <= 15;
            if (carry && decimal) s += 10;
            to.at[n] = s & 15;
        }
    }
    void subtract(digits& to, const digits& x, const digits& y) {
        int borrow = carry;
        for (int n = first; n <= last; ++n) {
            int t = x.at[n] - y.at[n] - borrow;
            borrow = t < 0;
            carry = borrow;
            if (decimal && t > 9) {
                t -= 6;
                carry = 1;
            } else if (t < 0) {
                t += decimal ? 10 : 16;
            }
            to.at[n] = t & 15;
        }
    }
};

void reference(nut_reg& r, int word) {
    const int pt = r.q_sel ? r.q : r.p;
    const int ranges[8][2] = {{pt, pt}, {0, 2},  {0, pt}, {0, 13}, {r.p, r.q < r.p ? 13 : r.q},
                              {2, 2},   {3, 12}, {13, 13}};
    const int* range = ranges[word >> 2 & 7];
    const int first = range[0], last = range[1];
    digits a(r.a), b(r.b), c(r.c), old_a(r.a), old_b(r.b), old_c(r.c), zero(0), ignored(0);
    serial_adder alu{first, last, r.decimal};
    const auto copy = [&](digits& to, const digits& from) {
        for (int n = first; n <= last; ++n) to.at[n] = from.at[n];
    };
    const auto differ = [&](const digits& x, const digits& y) {
        for (int n = first; n <= last; ++n) alu.carry |= x.at[n] != y.at[n];
    };
    const auto shift_right = [&](digits& x) {
        for (int n = first; n < last; ++n) x.at[n] = x.at[n + 1];
        x.at[last] = 0;
    };
    const auto one_more = [&] { alu.carry = 1; };
    switch (word >> 5) {
        case 0:
            copy(a, zero);
            break;
        case 1:
            copy(b, zero);
            break;
        case 2:
            copy(c, zero);
            break;
        case 3:
            copy(a, old_b), copy(b, old_a);
            break;
        case 4:
            copy(b, old_a);
            break;
        case 5:
            copy(a, old_c), copy(c, old_a);
            break;
        case 6:
            copy(c, old_b);
            break;
        case 7:
            copy(b, old_c), copy(c, old_b);
            break;
        case 8:
            copy(a, old_c);
            break;
        case 9:
            alu.add(a, old_a, old_b);
            break;
        case 10:
            alu.add(a, old_a, old_c);
            break;
        case 11:
            one_more(), alu.add(a, old_a, zero);
            break;
        case 12:
            alu.subtract(a, old_a, old_b);
            break;
        case 13:
            one_more(), alu.subtract(a, old_a, zero);
            break;
        case 14:
            alu.subtract(a, old_a, old_c);
            break;
        case 15:
            alu.add(c, old_c, old_c);
            break;
        case 16:
            alu.add(c, old_a, old_c);
            break;
        case 17:
            one_more(), alu.add(c, old_c, zero);
            break;
        case 18:
            alu.subtract(c, old_a, old_c);
            break;
        case 19:
            one_more(), alu.subtract(c, old_c, zero);
            break;
        case 20:
            alu.complement(c, old_c);
            break;
        case 21:
            one_more(), alu.complement(c, old_c);
            break;
        case 22:
            differ(b, zero);
            break;
        case 23:
            differ(c, zero);
            break;
        case 24:
            alu.subtract(ignored, old_a, old_c);
            break;
        case 25:
            alu.subtract(ignored, old_a, old_b);
            break;
        case 26:
            differ(a, zero);
            break;
        case 27:
            differ(a, c);
            break;
        case 28:
            shift_right(a);
            break;
        case 29:
            shift_right(b);
            break;
        case 30:
            shift_right(c);
            break;
        case 31:
            for (int n = last; n > first; --n) a.at[n] = a.at[n - 1];
            a.at[first] = 0;
            break;
    }
    r.a = a.value(), r.b = b.value(), r.c = c.value();
    r.carry = alu.carry;
}

TEST(nut_arithmetic, agrees_with_a_serial_adder) {
    NutMachine machine("voyager"), expected("voyager");
    uint64_t seed = 1;
    const auto random = [&](uint64_t below) {
        seed = seed * 6364136223846793005 + 1442695040888963407;
        return (seed >> 33) % below;
    };
    const auto random_register = [&](uint64_t radix) {
        uint64_t reg = 0;
        for (int n = 0; n < 14; ++n) reg = reg << 4 | random(random(3) ? radix : 1);
        return reg;
    };
    for (int round = 0; round < 64; ++round)
        for (int word = 2; word < 0x400; word += 4) {
            nut_reg& r = machine.r();
            nut_reg& x = expected.r();
            const uint64_t radix = round % 2 ? 10 : 16;
            x.a = r.a = random_register(radix);
            x.b = r.b = random_register(radix);
            x.c = r.c = random_register(radix);
            x.p = r.p = static_cast<uint8_t>(random(14));
            x.q = r.q = static_cast<uint8_t>(random(14));
            x.q_sel = r.q_sel = random(2);
            x.decimal = r.decimal = round % 4 < 3;
            x.carry = r.carry = random(2);
            r.pc = 0x100;
            machine.run({word});
            reference(x, word);
            ASSERT_TRUE(r.a == x.a && r.b == x.b && r.c == x.c && r.carry == x.carry)
                << std::hex << "word " << word << " decimal " << r.decimal << " a " << r.a
                << " for " << x.a << " c " << r.c << " for " << x.c << " carry " << r.carry;
        }
}

}  // namespace
