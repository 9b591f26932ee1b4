// Every instruction as a manual tells it: the words, the registers before, and what differs after.
// All other registers must be as they were, but for the program counter and the carry.
#include <map>

#include "woodstock_machine.h"

namespace {

struct example {
    const char* name;
    const char* words;  // octal, at address 0400
    const char* before;
    const char* after;
};
void PrintTo(const example& e, std::ostream* out) { *out << e.name << ": " << e.words; }

constexpr example examples[] = {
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

class WoodstockInstruction : public testing::TestWithParam<example> {};
INSTANTIATE_TEST_SUITE_P(manual, WoodstockInstruction, testing::ValuesIn(examples));

TEST_P(WoodstockInstruction, changes_what_the_manual_says) {
    const example& e = GetParam();
    WoodstockMachine machine("spice"), expected("spice");
    for (WoodstockMachine* m : {&machine, &expected}) {
        set_registers(m->act(), "pc=100 a=1 b=2 c=3 y=4 z=5 t=6 decimal=0");
        set_registers(m->act(), e.before);
    }
    int address = 0x100;
    std::istringstream text(e.words);
    for (int word; text >> std::oct >> word;) machine.put(address++, {word});
    const int words = address - 0x100;

    woodstock_state& after = expected.r();
    after.pc = static_cast<uint16_t>(address);
    after.prev_carry = words == 1 && after.carry;
    after.carry = false;
    set_registers(expected.act(), e.after);

    sim_advance(*machine.sim, static_cast<uint64_t>(words));
    EXPECT_EQ(all_registers(machine.act()), all_registers(expected.act()));
}

// The arithmetic class once more, digit by digit as the hardware does it, over random registers.
enum verb { take, swap, sum, difference, is_zero, not_zero, not_less, shift_l, shift_r };
struct operation {
    char to;
    verb what;
    char x, y;  // '0': nothing
    bool one_more = false;
};
constexpr operation operations[32] = {
    {'a', take, '0', '0'},
    {'b', take, '0', '0'},
    {'a', swap, 'b', '0'},
    {'b', take, 'a', '0'},
    {'a', swap, 'c', '0'},
    {'a', take, 'c', '0'},
    {'c', take, 'b', '0'},
    {'b', swap, 'c', '0'},
    {'c', take, '0', '0'},
    {'a', sum, 'a', 'b'},
    {'a', sum, 'a', 'c'},
    {'c', sum, 'c', 'c'},
    {'c', sum, 'a', 'c'},
    {'a', sum, 'a', '0', true},
    {'a', shift_l, 'a', '0'},
    {'c', sum, 'c', '0', true},
    {'a', difference, 'a', 'b'},
    {'c', difference, 'a', 'c'},
    {'a', difference, 'a', '0', true},
    {'c', difference, 'c', '0', true},
    {'c', difference, '0', 'c'},
    {'c', difference, '0', 'c', true},
    {'0', is_zero, 'b', '0'},
    {'0', is_zero, 'c', '0'},
    {'0', not_less, 'a', 'c'},
    {'0', not_less, 'a', 'b'},
    {'0', not_zero, 'a', '0'},
    {'0', not_zero, 'c', '0'},
    {'a', difference, 'a', 'c'},
    {'a', shift_r, 'a', '0'},
    {'b', shift_r, 'b', '0'},
    {'c', shift_r, 'c', '0'},
};

struct serial_processor {
    std::map<char, std::array<int, 14>> regs;
    bool decimal = false;
    int carry = 0;

    void load(char name, uint64_t value) {
        for (int& digit : regs[name]) {
            digit = static_cast<int>(value & 15);
            value >>= 4;
        }
    }
    uint64_t value(char name) {
        uint64_t all = 0;
        for (int n = 13; n >= 0; --n) all = all << 4 | static_cast<uint64_t>(regs[name].at(n));
        return all;
    }
    int add(int x, int y) {
        int s = x + y + carry;
        carry = s > (decimal ? 9 : 15);
        if (decimal && carry) s += 6;
        return s & 15;
    }
    int subtract(int x, int y) {
        int s = x + (y ^ 15) + 1 - carry;
        carry = s <= 15;
        if (decimal && carry) s += 10;
        return s & 15;
    }
    void execute(const operation& o, int first, int last) {
        const auto x = regs[o.x], y = regs[o.y], old = regs[o.to];
        auto& to = regs[o.to];
        bool any = false;
        carry = o.one_more;
        for (int i = first; i <= last; ++i) {
            const auto n = static_cast<size_t>(i);
            any |= x[n] != 0;
            switch (o.what) {
                case take:
                    to[n] = x[n];
                    break;
                case swap:
                    to[n] = x[n];
                    regs[o.x][n] = old[n];
                    break;
                case sum:
                    to[n] = add(x[n], y[n]);
                    break;
                case difference:
                    to[n] = subtract(x[n], y[n]);
                    break;
                case not_less:
                    subtract(x[n], y[n]);
                    break;
                case shift_l:
                    to[n] = i > first ? x[n - 1] : 0;
                    break;
                case shift_r:
                    to[n] = i < last ? x[n + 1] : 0;
                    break;
                default:
                    break;
            }
        }
        if (o.what == is_zero) carry = any;
        if (o.what == not_zero) carry = !any;
    }
};

TEST(woodstock_arithmetic, agrees_with_a_serial_adder) {
    WoodstockMachine machine("spice");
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
    woodstock_state& r = machine.r();
    for (int round = 0; round < 64; ++round)
        for (int word = 2; word < 0x400; word += 4) {
            const uint64_t radix = round % 2 ? 10 : 16;
            r.a = random_register(radix);
            r.b = random_register(radix);
            r.c = random_register(radix);
            r.p = static_cast<uint8_t>(random(14));
            r.decimal = round % 4 < 3;
            r.carry = random(2);
            r.pc = 0x100;
            r.inst_state = act_instruction;
            serial_processor x;
            x.decimal = r.decimal;
            x.load('a', r.a), x.load('b', r.b), x.load('c', r.c), x.load('0', 0);
            const int fields[8][2] = {{r.p, r.p}, {0, r.p}, {2, 2},  {0, 2},
                                      {13, 13},   {3, 12},  {0, 13}, {3, 13}};
            const auto [first, last] = fields[word >> 2 & 7];
            machine.run({word});
            x.execute(operations[word >> 5], first, last);
            ASSERT_TRUE(r.a == x.value('a') && r.b == x.value('b') && r.c == x.value('c') &&
                        r.carry == x.carry)
                << std::oct << "word " << word << std::hex << " decimal " << r.decimal << " a "
                << r.a << " for " << x.value('a') << " c " << r.c << " for " << x.value('c')
                << " carry " << r.carry;
        }
}

}  // namespace
