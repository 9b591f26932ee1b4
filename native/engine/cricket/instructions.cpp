// Jumps and the miscellaneous instructions, and the table of all words.
#include <utility>

#include "engine/cricket/cricket.h"
#include "engine/cricket/mnemonics.h"
#include "engine/record.h"

namespace {

using state = cricket_state;

constexpr int number(int word) { return word >> 6; }
constexpr uint16_t status(int word) { return static_cast<uint16_t>(1 << number(word)); }

// The page comes from rom_page, not from pc, so a select made earlier decides where the jump
// lands.
void jump(state& r, int offset) { r.pc = static_cast<uint16_t>(r.rom_page << 8 | offset); }

// The stack is a ring of two: a third nested call overwrites the oldest return address.
void jsb(sim_handle& sim, state& r, int word) {
    sim_record_flow(sim, note_call);
    r.stack[r.sp] = r.pc;
    r.sp ^= 1;
    jump(r, word >> 2);
}
void branch_if_no_carry(sim_handle&, state& r, int word) {
    // `cycle` has already cleared `carry` for this instruction, so the test of the one before is
    // found in prev_carry.
    if (!r.prev_carry) jump(r, word >> 2);
}
void op_return(sim_handle& sim, state& r, int) {
    sim_record_flow(sim, note_return);
    // sp points at the next free entry, so it flips back before the read.
    r.sp ^= 1;
    r.pc = r.stack[r.sp];
    // Without this, the caller's next jump would land in the page of the subroutine.
    r.rom_page = static_cast<uint8_t>(r.pc >> 8);
}
// Takes effect at once, at the same place in the other page: the word at 0x123 selecting 5 goes on
// at 0x524, as pc has already moved.
void select_rom(sim_handle&, state& r, int word) {
    r.rom_page = static_cast<uint8_t>(number(word));
    jump(r, r.pc & 0xFF);
}

void nothing(sim_handle&, state&, int) {}

void set_p(sim_handle&, state& r, int word) {
    const int p = cricket_p_set_map[number(word)];
    // A negative entry in the map means there is no such digit, and p stays.
    if (p >= 0) r.p = static_cast<uint8_t>(p);
}
void test_p(sim_handle&, state& r, int word) { r.carry = r.p == cricket_p_test_map[number(word)]; }
// Wraps from 0 to 11, the highest of the twelve digits.
void decrement_p(state& r) { r.p = r.p ? r.p - 1 : 11; }
// Moving p down lets a row of these write a number from left to right: with p at 5, loading 1 and
// then 2 fills digits 5 and 4.
void load_constant(sim_handle&, state& r, int word) {
    set_digit(r.a, r.p, static_cast<unsigned>(number(word)));
    decrement_p(r);
}

// By bits 9..6; an empty place does nothing.
using op_group = std::array<cricket_op, 16>;

// Entries 7 to 15 are left null, and make_table turns them into `nothing`.
constexpr op_group control = {
    [](sim_handle&, state& r, int) { r.s &= 0xFF00; },
    [](sim_handle&, state& r, int) { r.s &= 0x00FF; },
    [](sim_handle&, state& r, int) { jump(r, r.key_buf); },  // keys -> rom address
    [](sim_handle&, state& r, int) { r.p = r.p < 11 ? r.p + 1 : 0; },
    [](sim_handle&, state& r, int) { decrement_p(r); },
    op_return,
    [](sim_handle&, state& r, int) { r.sleeping = true; },
};

// The order is the encoding, so the nullptr entries have to keep their places.
constexpr op_group transfers = {
    [](sim_handle&, state& r, int) { r.a = r.b = r.c = r.d = 0; },
    [](sim_handle&, state& r, int) { std::swap(r.c, r.d); },
    [](sim_handle&, state& r, int) { r.c = r.m; },
    [](sim_handle&, state& r, int) { r.c = r.d; },
    [](sim_handle&, state& r, int) { r.m = r.c; },
    nullptr,
    nullptr,
    [](sim_handle&, state& r, int) { r.display_on = true; },
    [](sim_handle&, state& r, int) { r.display_on = r.blink = false; },
    [](sim_handle&, state& r, int) { r.blink = true; },
    [](sim_handle&, state& r, int) { set_digit(r.a, r.p, r.f); },
    [](sim_handle&, state& r, int) { r.f = static_cast<uint8_t>(digit_of(r.a, r.p)); },
    [](sim_handle&, state& r, int) { r.scwp = true; },
    [](sim_handle&, state& r, int) { r.scwp = false; },
    nullptr,
    [](sim_handle&, state& r, int) { r.a = r.dsp; },
};

// For groups whose 16 entries share one function, which reads bits 9..6 from the word itself.
constexpr op_group all(cricket_op op) {
    op_group group{};
    group.fill(op);
    return group;
}

// Indexed by bits 5..2 of the word.
constexpr op_group miscellaneous[16] = {
    {},
    all([](sim_handle&, state& r, int word) { r.s |= status(word); }),
    {},
    all(set_p),
    control,
    all([](sim_handle&, state& r, int word) { r.carry = r.s & status(word); }),
    all(load_constant),
    transfers,
    all(select_rom),
    all([](sim_handle&, state& r, int word) { r.s &= static_cast<uint16_t>(~status(word)); }),
    {},
    all(test_p),
    {},
    all([](sim_handle&, state& r, int word) { r.rom_page = static_cast<uint8_t>(number(word)); }),
    {},
    all(cricket_watch_op),
};

std::array<cricket_op, 1024> make_table() {
    std::array<cricket_op, 1024> table{};
    // The two lowest bits give the class, so each step fills four words: 0 miscellaneous, 1 jsb, 2
    // arithmetic, 3 branch.
    for (size_t word = 0; word < table.size(); word += 4) {
        // Word 0620 is 400: 400 >> 2 & 15 is 4, the control group, and 400 >> 6 is 6, its sleep.
        const cricket_op op = miscellaneous[word >> 2 & 15][word >> 6];
        table[word] = op ? op : nothing;
        table[word + 1] = jsb;
        table[word + 2] = cricket_arithmetic[word >> 2];
        table[word + 3] = branch_if_no_carry;
    }
    return table;
}

}  // namespace

const std::array<cricket_op, 1024>& cricket_instructions() {
    // Built at the first call and shared by all simulators after that.
    static const std::array<cricket_op, 1024> table = make_table();
    return table;
}
