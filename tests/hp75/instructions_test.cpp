// Capricorn instructions one by one: what they make of a register, the status and E.
#include <gtest/gtest.h>

#include <random>

#include "toy.h"

namespace {

using namespace capricorn;
using bytes = std::vector<uint8_t>;

// DR is R40 unless the instruction says otherwise, AR is R50.
struct one_register {
    const char* name;
    unsigned opcode;
    uint8_t flags, e;  // before
    bytes value;
    bytes result;
    // The whole status is compared, so a flag that an instruction leaves alone, such as dcm, has
    // to be listed here too.
    unsigned flags_after;
    uint8_t e_after = 0;
    unsigned drp = 040;
};

// Values have their lowest byte first: 81 40 00 is 004081, and with the digit B moved in from the
// right it becomes 04081B, or 1B 08 04. With dcm the digits are counted singly, also when they are
// no decimal ones. FF plus 1 makes F + 1 = 16 in the low digit, which leaves 6 and a carry, and
// the same again in the high digit, so the result is 66.
const one_register one_register_cases[] = {
    {"ELB drops its top bit", 0200, 0, 0, {0x81}, {0x02}, carry | ovf | ldz},
    {"ELB takes the carry in", 0200, carry, 0, {0x81}, {0x03}, carry | ovf | ldz | lsb},
    {"ELM takes a digit from E",
     0201,
     dcm,
     0xB,
     {0x81, 0x40, 0},
     {0x1B, 0x08, 0x04},
     dcm | lsb | ldz},
    {"ERB takes the carry in", 0202, carry, 0, {0x02}, {0x81}, lsb | msb},
    {"ERM of R40 is alone", 0203, 0, 0, {0x81, 0x40}, {0x40, 0x40}, carry | rdz},
    {"ERM of R47 goes down",
     0203,
     0,
     0,
     {0, 1, 0, 0, 0, 0, 0, 3},
     {0x80, 0, 0, 0, 0, 0, 0x80, 1},
     ldz | rdz,
     0,
     047},
    {"LLB loses E", 0204, dcm, 0xB, {0x81}, {0x10}, dcm | rdz, 8},
    {"LRB has no use for the carry", 0206, carry, 0, {0x02}, {0x01}, lsb | ldz},
    {"ICM runs through all bytes", 0211, 0, 0, bytes(8, 0xFF), bytes(8, 0),
     carry | rdz | zero | ldz},
    {"ICM overflows", 0211, 0, 0, {0xFF, 0x7F}, {0, 0x80}, ovf | msb | rdz, 0, 036},
    {"ICB, 99", 0210, dcm, 0, {0x99}, {0x00}, dcm | carry | rdz | zero | ldz},
    {"ICB, FF", 0210, dcm, 0, {0xFF}, {0x66}, dcm | carry},
    {"ICB, 7F", 0210, dcm, 0, {0x7F}, {0x86}, dcm | msb},
    {"ICB, 9A", 0210, dcm, 0, {0x9A}, {0x01}, dcm | carry | lsb | ldz},
    {"DCB, 00", 0212, dcm, 0, {0x00}, {0x99}, dcm | msb | lsb},
    {"DCB, 80", 0212, dcm, 0, {0x80}, {0x79}, dcm | carry | lsb},
    {"DCB overflows", 0212, 0, 0, {0x80}, {0x7F}, carry | ovf | lsb},
    {"TCB, 00", 0214, dcm, 0, {0x00}, {0x00}, dcm | carry | rdz | zero | ldz},
    {"TCB, 80", 0214, dcm, 0, {0x80}, {0x20}, dcm | rdz},
    {"TCB, FF", 0214, dcm, 0, {0xFF}, {0x9B}, dcm | msb | lsb},
    {"TCM, FF FF", 0215, dcm, 0, {0xFF, 0xFF}, {0x9B, 0x9B}, dcm | carry | msb | lsb, 0, 036},
    {"TCM of the lowest number", 0215, 0, 0, {0, 0x80}, {0, 0x80}, ovf | msb | rdz, 0, 036},
    {"NCB, A9", 0216, dcm, 0, {0xA9}, {0xF0}, dcm | msb | rdz},
    {"TSM", 0221, carry | ovf, 0, {0, 0x10}, {0, 0x10}, rdz, 0, 036},
    {"CLM keeps the mode", 0223, dcm | carry, 0, {1, 2}, {0, 0}, dcm | rdz | zero | ldz, 0, 036},
};

TEST(Capricorn, WorksOnOneRegister) {
    for (const auto& c : one_register_cases) {
        // The first instruction selects the register and the second is the one tested, hence the
        // two steps below.
        const auto m = toy({0100 | c.drp, c.opcode});
        const unsigned first = c.drp & ~7u;
        // The values begin at the first register of the group even when DRP is in its middle. With
        // 047 they fill R40 to R47, so the test sees the shift run down from R47. The cases with
        // 036 have just the two bytes R36 and R37 and start there.
        const unsigned start = c.drp == 036 ? 036 : first;
        std::ranges::copy(c.value, m->cpu.r.begin() + start);
        m->cpu.flags = c.flags;
        m->cpu.e = c.e;
        capricorn_execute(*m, 2);
        // Only as many bytes are compared as the result lists. A case that must leave the next
        // register alone lists that one too, as the ERM of R40 does.
        EXPECT_EQ(bytes(m->cpu.r.begin() + start, m->cpu.r.begin() + start + c.result.size()),
                  c.result)
            << c.name;
        EXPECT_EQ(m->cpu.flags, c.flags_after) << c.name;
        EXPECT_EQ(m->cpu.e, c.e_after) << c.name;
    }
}

// The bytes of both operands one after the other, as the processor itself goes through them.
struct by_bytes {
    bytes result;
    bool carry;
};
// Subtracting is adding the complement with a carry at the start, so a carry at the end means that
// nothing was borrowed. For 5 - 3 the sum is 5 + FC + 1 = 102, which gives 02 and a carry.
by_bytes add(const bytes& a, const bytes& b, bool subtract) {
    by_bytes out{{}, subtract};
    for (size_t n = 0; n < a.size(); ++n) {
        const int sum = a[n] + (subtract ? 0xFF - b[n] : b[n]) + out.carry;
        out.result.push_back(static_cast<uint8_t>(sum));
        out.carry = sum > 0xFF;
    }
    return out;
}
// The same with digits and their complement to nine. For 42 - 17 the low digit is 2 + 2 + 1 = 5
// without a carry, and the high one is 4 + 8 + 0 = 12, which gives 2 and a carry: 25, with nothing
// borrowed.
by_bytes add_decimal(const bytes& a, const bytes& b, bool subtract) {
    by_bytes out{{}, subtract};
    const auto digit = [&](int x, int y) {
        const int sum = x + (subtract ? 9 - y : y) + out.carry;
        out.carry = sum > 9;
        return sum % 10;
    };
    for (size_t n = 0; n < a.size(); ++n) {
        // The low digit needs a statement of its own, because its carry goes into the high one.
        const int low = digit(a[n] % 16, b[n] % 16);
        out.result.push_back(static_cast<uint8_t>(low | digit(a[n] / 16, b[n] / 16) << 4));
    }
    return out;
}

TEST(Capricorn, AddsAndSubtractsNumbersOfAnyLength) {
    // The fixed seed gives the same numbers in every run, so a failure can be repeated.
    std::mt19937 random(75);
    for (int n = 0; n < 4000; ++n) {
        // The two lowest bits of n choose the mode and the operation, so each of the four pairs
        // comes 1000 times.
        const bool decimal = n % 2, subtract = n / 2 % 2;
        // An operand reaches from DRP to the end of its group: from R43 it has 8 - 3 = 5 bytes.
        const unsigned drp = 040 + random() % 8, length = 8 - drp % 8;
        bytes a, b;
        for (unsigned k = 0; k < length; ++k) {
            const auto byte = [&] {
                const unsigned any = random();
                // In decimal mode both digits must lie between 0 and 9, as add_decimal expects.
                return static_cast<uint8_t>(decimal ? any % 10 * 16 + any / 16 % 10 : any);
            };
            a.push_back(byte());
            // About one byte in four is the same in both operands. Random bytes alone would seldom
            // be equal, and a subtraction passes its carry through equal bytes.
            b.push_back(random() % 4 ? byte() : a.back());
        }
        // The program selects DR and AR, then adds or subtracts, then compares. The first three
        // instructions run at once and the comparison on its own after the checks.
        const auto m = toy({0100 | drp, 050, subtract ? 0305u : 0303u, 0301});
        std::ranges::copy(a, m->cpu.r.begin() + drp);
        std::ranges::copy(b, m->cpu.r.begin() + 050);
        m->cpu.flags = decimal ? dcm : 0;
        capricorn_execute(*m, 3);
        const auto expected = decimal ? add_decimal(a, b, subtract) : add(a, b, subtract);
        EXPECT_EQ(bytes(m->cpu.r.begin() + drp, m->cpu.r.begin() + 050), expected.result);
        EXPECT_EQ((m->cpu.flags & carry) != 0, expected.carry);
        const uint8_t r = expected.result.back() >> 7, x = a.back() >> 7, y = b.back() >> 7;
        // A difference overflows when the signs of the operands differ and the result does not
        // have the sign of the first, as in 80 - 01 = 7F. A sum does so when both signs are equal
        // and the result has another. In decimal mode the flag must stay clear.
        const bool overflow = !decimal && (subtract ? x != y && r != x : x == y && r != x);
        EXPECT_EQ((m->cpu.flags & ovf) != 0, overflow);
        // Comparing sets the same status as subtracting, and changes nothing.
        capricorn_execute(*m, 1);
        EXPECT_EQ(bytes(m->cpu.r.begin() + drp, m->cpu.r.begin() + 050), expected.result);
    }
}

// Each loads, through its own way of addressing, what lies at 8100: 11 22 33 ... And each finds its
// way to the next instruction.
TEST(Capricorn, FindsOperands) {
    struct {
        const char* name;
        std::initializer_list<unsigned> code;
        // Where a 0 follows the loaded byte, it shows that the next register has not been touched.
        bytes result;
        // Addressing with X leaves the sum in R2: 8100 + 3 = 8103. The other ways must leave it at
        // 0.
        uint16_t r2 = 0;
    } cases[] = {
        {"LDB DR,AR", {0240}, {0x00}},
        {"LDM DR,=", {0251, 1, 2, 3, 4, 5, 6, 7, 8}, {1, 2, 3, 4, 5, 6, 7, 8}},
        {"LDBD DR,AR", {0244}, {0x11, 0}},
        {"LDMD DR,AR", {0245}, {0x11, 0x22, 0x33, 0x44, 0x55, 0x66, 0x77, 0x88}},
        {"LDBI DR,AR", {0254}, {0x33}},
        {"LDBD DR,=", {0260, 0x02, 0x81}, {0x33}},
        {"LDBD DR,X", {0264, 0x03, 0x00}, {0x44}, 0x8103},
        {"LDBI DR,=", {0270, 0x10, 0x81}, {0x33}},
        {"LDBI DR,X", {0274, 0x10, 0x00}, {0x33}, 0x8110},
        {"POBD DR,+AR", {0340}, {0x11}},
        {"POBD DR,-AR", {0342}, {0x99}},
    };
    for (const auto& c : cases) {
        const auto m = toy({0140, 050});
        uint16_t at = toy_start + 2;
        // When this loop ends, at lies just behind the instruction. The check of the program
        // counter below thus finds a wrong length.
        for (const unsigned byte : c.code) m->memory.rom[at++] = static_cast<uint8_t>(byte);
        for (unsigned n = 0; n < 8; ++n)
            m->memory.ram[0x100 + n] = static_cast<uint8_t>(0x11 * (n + 1));
        // This byte at 80FF is for the case that counts its pointer down before it loads.
        m->memory.ram[0xFF] = 0x99;
        // Here at 8110 lies a pointer to 8102, its low byte first. The cases that go through a
        // pointer must therefore load 33.
        m->memory.ram[0x110] = 0x02;
        m->memory.ram[0x111] = 0x81;
        m->cpu.set_pair(050, 0x8100);
        // This case takes the pointer's address from AR, so AR has to point to 8110 instead of to
        // the data.
        if (c.code.begin()[0] == 0254) m->cpu.set_pair(050, 0x8110);
        capricorn_execute(*m, 3);
        EXPECT_EQ(bytes(m->cpu.r.begin() + 040, m->cpu.r.begin() + 040 + c.result.size()), c.result)
            << c.name;
        EXPECT_EQ(m->cpu.pair(2), c.r2) << c.name;
        EXPECT_EQ(m->cpu.pc(), at) << c.name;
    }
}

// The code begins at 0100. A jump counts from the byte behind its own two, so FE, which is -2,
// leads from 0102 back to 0100, and 10 leads to 0112. A call adds two to the stack pointer, and
// the return takes them away and goes on at 0103. The GTO arrives one byte behind the number it
// loads.
TEST(Capricorn, GoesWhereItIsSent) {
    struct {
        const char* name;
        std::initializer_list<unsigned> code;
        // JNG and JPS go by the sign that the result would have without the overflow. With both
        // msb and ovf set it counts as positive, so JPS jumps and JNG does not.
        uint8_t flags;
        int instructions;
        uint16_t pc, sp;
    } cases[] = {
        {"GTO", {0104, 0251, 0x34, 0x12}, 0, 2, 0x1235, toy_stack},
        {"JSB", {0316, 0x00, 0x20}, 0, 1, 0x2000, toy_stack + 2},
        {"JSB and RTN", {0316, 0x04, 0x01, 0, 0236}, 0, 2, 0x0103, toy_stack},
        {"JSB X with the stack's pointer", {0006, 0306, 0, 0x20}, 0, 2, 0xB002, toy_stack + 2},
        {"JMP back", {0360, 0xFE}, 0, 1, 0x0100, toy_stack},
        {"JNG with an overflow", {0364, 0x10}, msb | ovf, 1, 0x0102, toy_stack},
        {"JPS with an overflow", {0365, 0x10}, msb | ovf, 1, 0x0112, toy_stack},
        {"JNO", {0361, 0x10}, 0, 1, 0x0112, toy_stack},
        {"JZR", {0367, 0x10}, zero, 1, 0x0112, toy_stack},
        {"JEZ", {0371, 0x10}, 0, 1, 0x0112, toy_stack},
        {"JCY", {0373, 0x10}, 0, 1, 0x0102, toy_stack},
        {"JRN", {0377, 0x10}, rdz, 1, 0x0102, toy_stack},
        {"NOP1 and NOP3", {0336, 0326, 1, 2}, 0, 2, 0x0104, toy_stack},
        {"a store to a literal", {0252, 0}, 0, 3, 0x0100, toy_stack},
    };
    for (const auto& c : cases) {
        const auto m = toy(c.code);
        m->cpu.flags = c.flags;
        capricorn_execute(*m, c.instructions);
        EXPECT_EQ(m->cpu.pc(), c.pc) << c.name;
        EXPECT_EQ(m->cpu.sp(), c.sp) << c.name;
    }
}

TEST(Capricorn, KeepsItsStatusOnTheStack) {
    // All 256 values are tried, so each flag has to survive in every combination with the others.
    for (unsigned flags = 0; flags < 256; ++flags) {
        // The status is saved, then ARP and DRP get other values, and the last instruction has to
        // bring all of it back.
        const auto m = toy({0232, 0010, 0120, 0237});
        m->cpu.arp = 050;
        m->cpu.set_drp(043);
        m->cpu.flags = static_cast<uint8_t>(flags);
        capricorn_execute(*m, 3);
        // With every flag turned over, one that is not restored cannot be right by chance.
        m->cpu.flags = static_cast<uint8_t>(~flags);
        capricorn_execute(*m, 1);
        EXPECT_EQ(m->cpu.flags, flags);
        EXPECT_EQ(m->cpu.arp, 050);
        EXPECT_EQ(m->cpu.drp, 043);
        // The length must come back together with DRP. It is one less than the five bytes from R43
        // to R47.
        EXPECT_EQ(m->cpu.len_dr, 4);
    }
    const auto m = toy({0232});
    capricorn_execute(*m, 1);
    // The stack grows upwards, so this is the third byte from where its pointer stood at the
    // start.
    EXPECT_EQ(hp75_peek(*m, toy_stack + 2), 0x46);
}

}  // namespace
