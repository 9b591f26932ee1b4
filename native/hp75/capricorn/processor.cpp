// The instructions by opcode. While one works, the program counter holds the address of its last
// byte and is moved on afterwards, whatever the instruction made of it.
#include "hp75/capricorn/processor.h"

#include "hp75/bus.h"
#include "hp75/capricorn/arithmetic.h"

namespace capricorn {
namespace {

using machine = hp75_machine;
using instruction = void (*)(machine&, unsigned opcode);

// --- Operands

uint64_t get(const registers& c, unsigned first, int bytes) {
    // Eight bytes are copied whatever the length, and the mask drops the surplus. The lowest
    // register becomes the lowest byte, which relies on a little-endian host. From R77 the copy
    // ends at index 70, still inside the array's 72 bytes.
    uint64_t value;
    std::memcpy(&value, &c.r[first], sizeof value);
    return value & hp75_bytes_mask(bytes);
}

void put(registers& c, unsigned first, uint64_t value, int bytes) {
    const uint64_t mask = hp75_bytes_mask(bytes);
    uint64_t stored;
    std::memcpy(&stored, &c.r[first], sizeof stored);
    // Registers behind the operand get their old contents back, as the copy below writes eight
    // bytes. With a length of 1, a value of 0x1234 stores 0x34 and changes nothing else.
    stored = (stored & ~mask) | (value & mask);
    std::memcpy(&c.r[first], &stored, sizeof stored);
}

// Odd opcodes take as many bytes as DR has before its pair or bank ends.
int length(const registers& c, unsigned opcode) { return opcode & 1 ? c.len_dr + 1 : 1; }

// The program counter is moved before the fetch, so it ends on the literal's last byte, where the
// main loop expects it. The low byte comes first: 0x34, 0x12 give 0x1234.
uint64_t literal(machine& m, int bytes) {
    uint64_t value = 0;
    for (int n = 0; n < bytes; ++n) {
        const auto at = static_cast<uint16_t>(m.cpu.pc() + 1);
        m.cpu.set_pc(at);
        value |= static_cast<uint64_t>(hp75_fetch(m, at)) << 8 * n;
    }
    return value;
}

uint16_t word(machine& m) { return static_cast<uint16_t>(literal(m, 2)); }
uint16_t pointer(machine& m, uint16_t at) { return static_cast<uint16_t>(hp75_read(m, at, 2)); }

// The literal is read before AR, and the sum wraps at 16 bits. It also stays behind in R2 and R3,
// so an indexed operand overwrites that pair as a side effect.
uint16_t indexed(machine& m) {
    const auto sum = static_cast<uint16_t>(word(m) + m.cpu.pair(m.cpu.arp));
    m.cpu.set_pair(2, sum);
    return sum;
}

// The return stack grows upwards and SP points at the first free byte. Whatever takes a value off
// must therefore lower SP before it reads.
void push_word(machine& m, unsigned value) {
    hp75_write(m, m.cpu.sp(), value, 2);
    m.cpu.set_sp(m.cpu.sp() + 2u);
}

// --- Status

constexpr uint8_t result_flags = lsb | rdz | zero | ldz | msb;

// Rebuilds the whole status except for the decimal mode, so carry and overflow are cleared unless
// the caller passes them. The value must already be cut to its length, as the zero test looks at
// all 64 bits. For two bytes of 0x0120 the right digit is 0 and the left digit of 0x01 is 0, so
// rdz and ldz are set but zero is not.
void set_flags(registers& c, uint64_t value, int bytes, bool cy = false, bool overflow = false) {
    const auto top = static_cast<uint8_t>(value >> (8 * bytes - 8));
    unsigned flags = (c.flags & dcm) | (value & lsb) | (top & msb);
    if (!(value & 0x0F)) flags |= rdz;
    if (!(top & 0xF0)) flags |= ldz;
    if (!value) flags |= zero;
    if (cy) flags |= carry;
    if (overflow) flags |= ovf;
    c.flags = static_cast<uint8_t>(flags);
}

// Cuts the value first, so callers may pass one with bits beyond the operand, such as ~value or
// value + 1.
void set_dr(registers& c, uint64_t value, int bytes, bool cy = false, bool overflow = false) {
    value &= hp75_bytes_mask(bytes);
    put(c, c.drp, value, bytes);
    set_flags(c, value, bytes, cy, overflow);
}

// Bits above the operand do not disturb this, so it also takes results that have not been cut yet.
bool top_bit(uint64_t value, int bytes) { return value >> (8 * bytes - 1) & 1; }
bool decimal(const registers& c) { return c.flags & dcm; }

// --- Register pointers

void arp(machine& m, unsigned opcode) { m.cpu.arp = static_cast<uint8_t>(opcode); }
// The mask keeps the number within R0 to R77, which get and put need to stay inside the array.
void arp_r0(machine& m, unsigned) { m.cpu.arp = m.cpu.r[0] & 077; }
// DRP has to be changed through set_drp, as that also works out len_dr, from which odd opcodes
// take their length.
void drp(machine& m, unsigned opcode) { m.cpu.set_drp(opcode & 077); }
void drp_r0(machine& m, unsigned) { m.cpu.set_drp(m.cpu.r[0] & 077); }

// --- Shifts: a bit through the carry, or a digit through E

void shift_left(registers& c, int bytes) {
    const uint64_t value = get(c, c.drp, bytes);
    if (decimal(c)) {
        // E comes in at the right before it takes the digit that leaves at the left. Two bytes of
        // 0x1234 with E at 5 become 0x2345, and E becomes 1.
        const uint64_t shifted = value << 4 | c.e;
        c.e = static_cast<uint8_t>(value >> (8 * bytes - 4));
        return set_dr(c, shifted, bytes);
    }
    const uint64_t shifted = value << 1 | (c.flags & carry ? 1 : 0);
    const bool out = top_bit(value, bytes);
    // Overflow means that the sign has changed. 0x40 becomes 0x80 with no carry but an overflow;
    // 0xC0 becomes 0x80 with a carry and no overflow.
    set_dr(c, shifted, bytes, out, top_bit(shifted, bytes) != out);
}

// Goes from DR down to the first register of its pair or bank.
void shift_right(registers& c, unsigned opcode) {
    // An odd opcode rounds down to the start of the pair or bank. With DRP at R45 the operand is
    // R40 to R45, six bytes, while a left shift there would take R45 to R47.
    const unsigned first = opcode & 1 ? c.drp & (c.drp < 040 ? ~1u : ~7u) : c.drp;
    const int bytes = static_cast<int>(c.drp - first + 1);
    const uint64_t value = get(c, first, bytes);
    uint64_t shifted;
    bool out = false;
    if (decimal(c)) {
        // The digit in E enters at the left, then E takes the right one: 0x1234 with E at 5
        // becomes 0x5123, and E becomes 4.
        shifted = value >> 4 | static_cast<uint64_t>(c.e) << (8 * bytes - 4);
        c.e = value & 0x0F;
    } else {
        shifted = value >> 1 | (c.flags & carry ? uint64_t{1} << (8 * bytes - 1) : 0);
        out = value & 1;
    }
    // set_dr would not do here: it writes from DRP upwards, while this operand begins at the lower
    // register.
    put(c, first, shifted, bytes);
    set_flags(c, shifted, bytes, out);
}

// The logical shifts bring in a zero.
void clear_shifted_in(registers& c) {
    // Has to run before the shift, which takes its incoming digit from E in decimal mode and its
    // incoming bit from the carry in binary mode.
    if (decimal(c))
        c.e = 0;
    else
        c.flags &= static_cast<uint8_t>(~carry);
}

void el(machine& m, unsigned opcode) { shift_left(m.cpu, length(m.cpu, opcode)); }
void er(machine& m, unsigned opcode) { shift_right(m.cpu, opcode); }
void ll(machine& m, unsigned opcode) {
    clear_shifted_in(m.cpu);
    el(m, opcode);
}
void lr(machine& m, unsigned opcode) {
    clear_shifted_in(m.cpu);
    er(m, opcode);
}

// --- One register

void ic(machine& m, unsigned opcode) {
    registers& c = m.cpu;
    const int bytes = length(c, opcode);
    const uint64_t value = get(c, c.drp, bytes);
    if (decimal(c)) {
        const sum s = decimal_increment(value, bytes);
        return set_dr(c, s.value, bytes, s.carry);
    }
    const uint64_t next = value + 1;
    // Carry is set when the value wraps, 0xFF to 0x00, and overflow when it passes the largest
    // positive number, 0x7F to 0x80.
    set_dr(c, next, bytes, value == hp75_bytes_mask(bytes),
           !top_bit(value, bytes) && top_bit(next, bytes));
}

void dc(machine& m, unsigned opcode) {
    registers& c = m.cpu;
    const int bytes = length(c, opcode);
    const uint64_t value = get(c, c.drp, bytes);
    if (decimal(c)) {
        const sum s = decimal_decrement(value, bytes);
        return set_dr(c, s.value, bytes, s.carry);
    }
    const uint64_t next = value - 1;
    // As with a subtraction, a set carry means that nothing was borrowed: 0x00 becomes 0xFF with
    // the carry clear. Overflow marks the step from 0x80 to 0x7F.
    set_dr(c, next, bytes, value != 0, top_bit(value, bytes) && !top_bit(next, bytes));
}

void tc(machine& m, unsigned opcode) {
    registers& c = m.cpu;
    const int bytes = length(c, opcode);
    const uint64_t value = get(c, c.drp, bytes);
    if (decimal(c)) {
        const sum s = tens_complement(value, bytes);
        // The two forms differ in their carry: an even opcode sets it just for zero, an odd one
        // takes it from the complement.
        return set_dr(c, s.value, bytes, opcode & 1 ? s.carry : value == 0);
    }
    // Zero is the one value whose negation sets the carry. Overflow marks the most negative value,
    // which has no positive counterpart: 0x80 stays 0x80.
    set_dr(c, -value, bytes, value == 0, value == uint64_t{1} << (8 * bytes - 1));
}

void nc(machine& m, unsigned opcode) {
    registers& c = m.cpu;
    const int bytes = length(c, opcode);
    const uint64_t value = get(c, c.drp, bytes);
    set_dr(c, decimal(c) ? nines_complement(value, bytes) : ~value, bytes);
}

void ts(machine& m, unsigned opcode) {
    const int bytes = length(m.cpu, opcode);
    // The registers stay as they are, but carry and overflow are cleared along with the new result
    // flags.
    set_flags(m.cpu, get(m.cpu, m.cpu.drp, bytes), bytes);
}

void cl(machine& m, unsigned opcode) { set_dr(m.cpu, 0, length(m.cpu, opcode)); }

void or_(machine& m, unsigned opcode) {
    registers& c = m.cpu;
    const int bytes = length(c, opcode);
    // DR decides the length for both operands, so the one at AR may run on past the end of its own
    // pair or bank.
    set_dr(c, get(c, c.drp, bytes) | get(c, c.arp, bytes), bytes);
}

void xr(machine& m, unsigned opcode) {
    registers& c = m.cpu;
    const int bytes = length(c, opcode);
    set_dr(c, get(c, c.drp, bytes) ^ get(c, c.arp, bytes), bytes);
}

// --- Status and the return stack

void bin(machine& m, unsigned) { m.cpu.flags &= static_cast<uint8_t>(~dcm); }
void bcd(machine& m, unsigned) { m.cpu.flags |= dcm; }
// E stays one digit: counting down from 0 gives 15, and counting up from 15 gives 0. The status
// flags do not change.
void dce(machine& m, unsigned) { m.cpu.e = (m.cpu.e - 1) & 0x0F; }
void ice(machine& m, unsigned) { m.cpu.e = (m.cpu.e + 1) & 0x0F; }
void cle(machine& m, unsigned) { m.cpu.e = 0; }

// Three bytes hold ARP, DRP and the status, its carry, mode and overflow above the pointers.
constexpr uint8_t saved_inverted = rdz | zero | ldz;

// Pointers need six bits, which leaves two in each of their bytes. ARP at R12 is 0x0A, and with
// the carry set its byte becomes 0x4A. E is not saved.
void sad(machine& m, unsigned) {
    registers& c = m.cpu;
    const unsigned overflow = c.flags & ovf ? 0x80 : 0;
    const unsigned first = c.arp | overflow | (c.flags & carry ? 0x40 : 0);
    const unsigned second = c.drp | overflow | (c.flags & dcm ? 0x40 : 0);
    const unsigned third = (c.flags & result_flags) ^ saved_inverted;
    hp75_write(m, c.sp(), first | second << 8 | third << 16, 3);
    c.set_sp(c.sp() + 3u);
}

void pad(machine& m, unsigned) {
    registers& c = m.cpu;
    // SP is lowered first, as it stood behind the three bytes. The length at DR needs no place on
    // the stack because set_drp works it out again.
    c.set_sp(c.sp() - 3u);
    const uint64_t saved = hp75_read(m, c.sp(), 3);
    c.arp = saved & 077;
    c.set_drp(saved >> 8 & 077);
    unsigned flags = (saved >> 16 & 0xFF) ^ saved_inverted;
    // Saving puts the overflow into both pointer bytes; either of the two bits is enough to bring
    // it back.
    if (saved & 0x8080) flags |= ovf;
    if (saved & 0x0040) flags |= carry;
    if (saved & 0x4000) flags |= dcm;
    c.flags = static_cast<uint8_t>(flags);
}

// Where the program counter has to stand so that moving it on leads to the address.
void go_to(registers& c, unsigned address) { c.set_pc(address - 1u); }

void rtn(machine& m, unsigned) {
    m.cpu.set_sp(m.cpu.sp() - 2u);
    // The stack holds the address of the next instruction itself, so it goes through go_to to make
    // up for the main loop's step.
    go_to(m.cpu, pointer(m, m.cpu.sp()));
}

void jsb(machine& m, unsigned) {
    const uint16_t target = word(m);
    // Pushed after the literal has been read, when the program counter is on its second byte. A
    // call at 0x1000 thus pushes 0x1003.
    push_word(m, m.cpu.pc() + 1u);
    go_to(m.cpu, target);
}

void jsb_indexed(machine& m, unsigned) {
    const uint16_t target = word(m);
    push_word(m, m.cpu.pc() + 1u);
    // The sum is not made by indexed, so R2 and R3 keep their contents. AR is read after the push;
    // if it names the stack pointer, the raised value counts.
    go_to(m.cpu, target + m.cpu.pair(m.cpu.arp));
}

// --- Loads and stores

// The address of a memory operand, by bits 2 to 4 of the opcode.
uint16_t operand_address(machine& m, unsigned opcode) {
    // The values 0 and 2 do not arrive here, as the table sends register and literal operands to
    // functions of their own. That leaves 7 for the default. For example 0264 gives 5, the indexed
    // address.
    switch (opcode >> 2 & 7) {
        case 1:
            return m.cpu.pair(m.cpu.arp);
        case 3:
            return pointer(m, m.cpu.pair(m.cpu.arp));
        case 4:
            return word(m);
        case 5:
            return indexed(m);
        case 6:
            return pointer(m, word(m));
        default:
            return pointer(m, indexed(m));
    }
}

void ld_register(machine& m, unsigned opcode) {
    const int bytes = length(m.cpu, opcode);
    set_dr(m.cpu, get(m.cpu, m.cpu.arp, bytes), bytes);
}

void ld_literal(machine& m, unsigned opcode) {
    const int bytes = length(m.cpu, opcode);
    set_dr(m.cpu, literal(m, bytes), bytes);
}

void ld(machine& m, unsigned opcode) {
    const int bytes = length(m.cpu, opcode);
    set_dr(m.cpu, hp75_read(m, operand_address(m, opcode), bytes), bytes);
}

void st_register(machine& m, unsigned opcode) {
    const int bytes = length(m.cpu, opcode);
    const uint64_t value = get(m.cpu, m.cpu.drp, bytes);
    put(m.cpu, m.cpu.arp, value, bytes);
    set_flags(m.cpu, value, bytes);
}

void st(machine& m, unsigned opcode) {
    const int bytes = length(m.cpu, opcode);
    const uint16_t address = operand_address(m, opcode);
    // Read after the address is known: an indexed address has by then replaced R2 and R3, so a
    // store from that pair writes the sum.
    const uint64_t value = get(m.cpu, m.cpu.drp, bytes);
    hp75_write(m, address, value, bytes);
    set_flags(m.cpu, value, bytes);
}

// A literal cannot be stored to: the processor does not get past this.
void invalid(machine& m, unsigned) { go_to(m.cpu, m.cpu.pc()); }

// --- Two operands

uint64_t second_operand(machine& m, unsigned opcode, int bytes) {
    // The opcode's bits 3 and 4 choose the operand: 0302 takes a register, 0312 a literal, 0322
    // memory at a literal address and 0332 memory at AR.
    switch (opcode >> 3 & 3) {
        case 0:
            return get(m.cpu, m.cpu.arp, bytes);
        case 1:
            return literal(m, bytes);
        case 2:
            return hp75_read(m, word(m), bytes);
        default:
            return hp75_read(m, m.cpu.pair(m.cpu.arp), bytes);
    }
}

void ad(machine& m, unsigned opcode) {
    registers& c = m.cpu;
    const int bytes = length(c, opcode);
    // The order matters when DR is the program counter's pair, R4 and R5, because reading a
    // literal moves it before the first operand is taken.
    const uint64_t b = second_operand(m, opcode, bytes), a = get(c, c.drp, bytes);
    if (decimal(c)) {
        const sum s = decimal_add(a, b, bytes);
        return set_dr(c, s.value, bytes, s.carry);
    }
    const uint64_t total = (a + b) & hp75_bytes_mask(bytes);
    // A cut sum below an operand has wrapped. Overflow needs operands of equal sign and a result
    // of the other: 0x70 + 0x20 = 0x90 overflows without a carry, 0xF0 + 0x20 = 0x10 carries
    // without an overflow.
    set_dr(c, total, bytes, total < a, top_bit(~(a ^ b) & (a ^ total), bytes));
}

// Comparing and subtracting set the same flags; comparing just leaves DR alone. The carry is set
// when nothing was borrowed: 0x10 - 0x20 gives 0xF0 with the carry clear.
template <bool keep_result>
void subtract(machine& m, unsigned opcode) {
    registers& c = m.cpu;
    const int bytes = length(c, opcode);
    const uint64_t b = second_operand(m, opcode, bytes), a = get(c, c.drp, bytes);
    const uint64_t binary = (a - b) & hp75_bytes_mask(bytes);
    const sum s = decimal(c) ? decimal_subtract(a, b, bytes) : sum{binary, a >= b};
    const bool overflow = !decimal(c) && top_bit((a ^ b) & (a ^ binary), bytes);
    if (keep_result) put(c, c.drp, s.value, bytes);
    set_flags(c, s.value, bytes, s.carry, overflow);
}
constexpr instruction cm = subtract<false>, sb = subtract<true>;

// The table gives this odd opcodes alone, so the length is that up to the end of DR's pair or
// bank.
void an(machine& m, unsigned opcode) {
    const int bytes = length(m.cpu, opcode);
    const uint64_t b = second_operand(m, opcode, bytes);
    set_dr(m.cpu, get(m.cpu, m.cpu.drp, bytes) & b, bytes);
}

void nop1(machine&, unsigned) {}
// The two bytes are read just to bring the program counter past them.
void nop3(machine& m, unsigned) { word(m); }

// --- Stacks in memory, at AR

constexpr unsigned pushes = 4, downwards = 2, through_pointer = 010;

// Moves AR and has `transfer` use the address that the instruction means.
template <class Transfer>
void on_stack(machine& m, unsigned opcode, int bytes, Transfer transfer) {
    registers& c = m.cpu;
    // Through a pointer, the stack holds addresses of two bytes, so AR moves by 2 whatever the
    // length of the operand.
    const unsigned step = opcode & through_pointer ? 2 : static_cast<unsigned>(bytes);
    // Downwards AR moves before the transfer, upwards after it, so that the two undo each other.
    // Pushing two bytes upwards at 0x9000 leaves AR at 0x9002; popping downwards returns it to
    // 0x9000 and reads there.
    if (opcode & downwards) c.set_pair(c.arp, c.pair(c.arp) - step);
    const uint16_t at = c.pair(c.arp);
    transfer(opcode & through_pointer ? pointer(m, at) : at);
    // AR is read anew, so if the transfer has loaded that pair, the step is added to what was
    // loaded.
    if (!(opcode & downwards)) c.set_pair(c.arp, c.pair(c.arp) + step);
}

void po(machine& m, unsigned opcode) {
    const int bytes = length(m.cpu, opcode);
    on_stack(m, opcode, bytes, [&](uint16_t at) { set_dr(m.cpu, hp75_read(m, at, bytes), bytes); });
}

void pu(machine& m, unsigned opcode) {
    const int bytes = length(m.cpu, opcode);
    on_stack(m, opcode, bytes, [&](uint16_t at) {
        // Fetched inside the transfer, after a downward step: if DR and AR are the same pair, the
        // lowered address is what gets stored.
        const uint64_t value = get(m.cpu, m.cpu.drp, bytes);
        hp75_write(m, at, value, bytes);
        set_flags(m.cpu, value, bytes);
    });
}

// --- Jumps

bool has(const registers& c, unsigned flags) { return c.flags & flags; }

// Odd opcodes jump when the even one before them does not.
bool condition(const registers& c, unsigned opcode) {
    // The first pair breaks the rule above: 0360 jumps unconditionally and 0361 when there is no
    // overflow, which is why jump leaves 0361 uninverted.
    switch (opcode >> 1 & 7) {
        case 0:
            return (opcode & 1) == 0 || !has(c, ovf);
        case 1:
            return has(c, lsb);
        case 2:
            // This is "less than" for signed numbers. Comparing 0x80 with 0x01 gives 0x7F with an
            // overflow, so msb and ovf differ, and -128 is indeed below 1.
            return has(c, msb) != has(c, ovf);
        case 3:
            return !has(c, zero);
        case 4:
            return c.e != 0;
        case 5:
            return !has(c, carry);
        case 6:
            return has(c, ldz);
        default:
            return has(c, rdz);
    }
}

void jump(machine& m, unsigned opcode) {
    // The distance is read even if the jump is not taken, so that the program counter gets past
    // it. It counts from the next instruction: at 0x1000, a byte of 0xFE is -2 and leads back to
    // 0x1000.
    const auto distance = static_cast<int8_t>(literal(m, 1));
    const bool inverted = (opcode & 1) && opcode != 0361;
    if (condition(m.cpu, opcode) != inverted)
        m.cpu.set_pc(static_cast<unsigned>(m.cpu.pc() + distance));
}

// --- The table

struct opcodes {
    unsigned first, last;
    instruction does;
};

// Later rows overwrite earlier ones, so those for 0001 and 0101 must come after the ranges that
// contain them. Together the rows have to cover all 256 opcodes, as one left out would be called
// through a null pointer.
constexpr opcodes map[] = {
    {0000, 0077, arp},         {0001, 0001, arp_r0},      {0100, 0177, drp},
    {0101, 0101, drp_r0},      {0200, 0201, el},          {0202, 0203, er},
    {0204, 0205, ll},          {0206, 0207, lr},          {0210, 0211, ic},
    {0212, 0213, dc},          {0214, 0215, tc},          {0216, 0217, nc},
    {0220, 0221, ts},          {0222, 0223, cl},          {0224, 0225, or_},
    {0226, 0227, xr},          {0230, 0230, bin},         {0231, 0231, bcd},
    {0232, 0232, sad},         {0233, 0233, dce},         {0234, 0234, ice},
    {0235, 0235, cle},         {0236, 0236, rtn},         {0237, 0237, pad},
    {0240, 0241, ld_register}, {0242, 0243, st_register}, {0244, 0245, ld},
    {0246, 0247, st},          {0250, 0251, ld_literal},  {0252, 0253, invalid},
    {0254, 0255, ld},          {0256, 0257, st},          {0260, 0261, ld},
    {0262, 0263, st},          {0264, 0265, ld},          {0266, 0267, st},
    {0270, 0271, ld},          {0272, 0273, st},          {0274, 0275, ld},
    {0276, 0277, st},          {0300, 0301, cm},          {0302, 0303, ad},
    {0304, 0305, sb},          {0306, 0306, jsb_indexed}, {0307, 0307, an},
    {0310, 0311, cm},          {0312, 0313, ad},          {0314, 0315, sb},
    {0316, 0316, jsb},         {0317, 0317, an},          {0320, 0321, cm},
    {0322, 0323, ad},          {0324, 0325, sb},          {0326, 0326, nop3},
    {0327, 0327, an},          {0330, 0331, cm},          {0332, 0333, ad},
    {0334, 0335, sb},          {0336, 0336, nop1},        {0337, 0337, an},
    {0340, 0343, po},          {0344, 0347, pu},          {0350, 0353, po},
    {0354, 0357, pu},          {0360, 0377, jump},
};

constexpr std::array<instruction, 256> instructions = [] {
    std::array<instruction, 256> table{};
    for (const opcodes& row : map)
        for (unsigned n = row.first; n <= row.last; ++n) table[n] = row.does;
    return table;
}();

}  // namespace
}  // namespace capricorn

int capricorn_execute(hp75_machine& m, int count) {
    // The count must not be negative, since the loop below ends at exactly zero.
    const uint64_t before = m.instructions;
    while (count--) {
        const uint8_t opcode = hp75_fetch(m, m.cpu.pc());
        capricorn::instructions[opcode](m, opcode);
        m.cpu.set_pc(m.cpu.pc() + 1u);
        ++m.instructions;
        // Tested after the program counter has moved on, so the next call resumes behind the
        // instruction that stopped this one.
        if (m.light_sleep || m.deep_sleep || m.hpil.awaited) break;
    }
    return static_cast<int>(m.instructions - before);
}

// Meant for the time between two instructions, when the program counter is already at the next
// one; RTN then leads back to it. It is set directly, without go_to, as no step of the main loop
// follows. The status is not saved here.
void capricorn_interrupt(hp75_machine& m, uint16_t vector) {
    capricorn::push_word(m, m.cpu.pc());
    m.cpu.set_pc(capricorn::pointer(m, vector));
}
