// The processor's instructions: one handler a 10-bit word. The arithmetic class has a file of its
// own, and so have the data registers.
#include <algorithm>

#include "engine/instruction.h"
#include "engine/record.h"
#include "engine/woodstock/mnemonics.h"
#include "engine/woodstock/woodstock.h"

namespace {

using state = woodstock_state;

// The operand is bits 9..6 of the word, so it ranges over 0..15 and can index the sixteen-entry
// pointer tables unchecked.
constexpr int operand(int word) { return word >> 6; }
constexpr uint16_t operand_status(int word) { return status(operand(word)); }

void bad_op(sim_handle& sim, state& r, int word) {
    woodstock_complain(sim, r, "illegal opcode %04o at %05o\n", static_cast<unsigned>(word),
                       r.prev_pc);
}

void op_nop(state&) {}

// Jumps. They stay in their ROM of 256 words; a delayed select acts after them.
void go_to(state& r, int address) { r.pc = static_cast<uint16_t>((r.pc & 07400) | address); }

// The stack has two places and sp flips between them. A third nested call therefore overwrites the
// oldest return address. The address is stored before the flip, and woodstock_return flips before
// it reads, so the two must stay mirror images.
void op_jsb(sim_handle& sim, state& r, int word) {
    sim_record_flow(sim, note_call);
    r.stack[static_cast<size_t>(r.sp)] = r.pc;
    r.sp ^= 1;
    // The upper eight bits of the word are the target within the 256 words: from pc 02345 a call
    // to 0123 lands at 02123.
    go_to(r, word >> 2);
}
void op_goto_if_no_carry(state& r, int word) {
    if (!r.prev_carry) go_to(r, word >> 2);
}
void op_return(sim_handle& sim, state& r, int) { woodstock_return(sim, r); }
// Only the ROM number changes and the place within it stays: with pc at 02345, "select rom 1"
// continues at 0745.
void op_select_rom(state& r, int word) {
    r.pc = static_cast<uint16_t>(operand(word) << 8 | (r.pc & 255));
}
void op_delayed_rom(state& r, int word) {
    r.del_rom = static_cast<uint8_t>(operand(word));
    r.del_rom_flag = true;
}
// The address is digits 2 and 1 of A, the same place where op_keys_to_a puts a key code, so a
// program can alter the code before it jumps by it.
void op_a_to_rom_address(state& r) { go_to(r, static_cast<int>(r.a >> 4) & 255); }
void op_rom_checksum(state& r) {
    // The sum starts at the first word of the current 1024-word page, for example at 02000 when pc
    // is 02345.
    r.pc &= 06000;
    r.crc = 0x3FF;
    r.inst_state = act_self_test;
}

// Tests. The next word is where to go when the test holds, which a clear carry says.
void test(state& r, bool holds) {
    // The sense is inverted to match op_goto_if_no_carry: a clear carry means go.
    r.carry = !holds;
    r.inst_state = act_branch_address;
}

// Status bits. Chips hear of s0, which selects among their inputs.
void set_status(sim_handle& sim, state& r, uint16_t s) {
    // The comparison needs the old status, so it is made before the assignment. The event follows
    // the assignment, so that a chip that looks at the status sees the new one.
    const bool changed = (r.s ^ s) & status(0);
    r.s = s;
    if (changed) sim_event(sim, event_bus_select, 0, s & status(0));
}
void op_set_s(sim_handle& sim, state& r, int word) {
    set_status(sim, r, r.s | operand_status(word));
}
void op_clear_s(sim_handle& sim, state& r, int word) {
    set_status(sim, r, r.s & static_cast<uint16_t>(~operand_status(word)));
}
void op_clear_status(sim_handle& sim, state& r, int) {
    // Bits 1, 2 and 15 outlive the clearing, and s5 does too except on the HP-10. Going through
    // set_status makes sure that a cleared s0 is announced.
    uint16_t kept = status(1) | status(2) | status(15);
    if (!r.has(variant::printing_hp10)) kept |= status(5);
    set_status(sim, r, r.s & kept);
}
void op_if_s_set(state& r, int word) { test(r, r.s & operand_status(word)); }
void op_if_s_clear(state& r, int word) { test(r, !(r.s & operand_status(word))); }

// The pointer.
void step_down(state& r) { r.p = r.p == 0 ? 13 : r.p - 1; }

// Operands 0 and 15 give 14, which is no digit of a register. The HP-10 may use it without
// complaint. In either case p takes the value, op_load_constant then writes nothing, and the next
// step down leads to 13.
void op_set_p(sim_handle& sim, state& r, int word) {
    r.p = static_cast<uint8_t>(woodstock_set_p[operand(word)]);
    if (r.p > 13 && !r.has(variant::printing_hp10))
        woodstock_complain(sim, r, "invalid set p, operand encoding is %02o\n",
                           static_cast<unsigned>(operand(word)));
}
void op_decrement_p(state& r) {
    step_down(r);
    // Slot 0 belongs to the instruction being executed. The test in is_p looks at slots 1 and 2,
    // those of the two instructions before it.
    r.p_change[0] = -1;
}
void op_increment_p(state& r) {
    // The wrap from 13 to 0 is the normal one. A pointer set to 14 goes on to 15 and only then to
    // 0.
    r.p = r.p == 13 ? 0 : (r.p + 1) & 15;
    r.p_change[0] = 1;
}

// Straight after two increments the comparison with 0 sees the pointer before it has settled. What
// it then answers is known only for the places where ROMs of HP do it.
bool is_p_0_after_two_increments(sim_handle& sim, state& r) {
    // The answer is taken before the pointer may be corrected below. At 05217 a pointer of 1
    // counts as 0 and also becomes 0, while at the other two addresses it keeps its value.
    const bool at_most_1 = r.p <= 1;
    switch (r.prev_pc) {
        case 05217:
            if (r.p == 1) r.p = 0;
            return at_most_1;
        case 06102:
        case 06132:
            return at_most_1;
    }
    woodstock_complain(sim, r,
                       "addr %04o: unexpected test P equal 0 after double increment, P=%d\n",
                       r.prev_pc, r.p);
    // At an unlisted address the plain comparison is the fallback, after the complaint.
    return r.p == 0;
}
bool is_p(sim_handle& sim, state& r, int word) {
    // The operand is an encoding and not the pointer's value: operand 0 tests for 4, and operand
    // 11 tests for 0.
    const int value = woodstock_tested_p[operand(word)];
    if (value == 0 && r.p_change[1] == 1 && r.p_change[2] == 1)
        return is_p_0_after_two_increments(sim, r);
    return r.p == value;
}
void op_if_p(sim_handle& sim, state& r, int word) { test(r, is_p(sim, r, word)); }
void op_if_not_p(sim_handle& sim, state& r, int word) { test(r, !is_p(sim, r, word)); }

// Because the pointer steps down after each digit, a run of constants fills C from left to right:
// with p at 12, the constants 3, 1, 4 go to digits 12, 11 and 10 and leave p at 9. After digit 0
// the pointer wraps to 13. The step is taken even when no digit could be written.
void op_load_constant(sim_handle& sim, state& r, int word) {
    if (r.p <= 13)
        set_digit(r.c, r.p, static_cast<unsigned>(operand(word)));
    else
        woodstock_complain(sim, r, "load constant w/ p >= WSIZE at %05o\n", r.prev_pc);
    step_down(r);
}

// Whole registers.
void op_clear_regs(state& r) { r.a = r.b = r.c = r.y = r.z = r.t = 0; }
void op_m1_exchange_c(state& r) { std::swap(r.m1, r.c); }
void op_m1_to_c(state& r) { r.c = r.m1; }
void op_m2_exchange_c(state& r) { std::swap(r.m2, r.c); }
void op_m2_to_c(state& r) { r.c = r.m2; }
// Popping the stack leaves T as it was, so its value is then in both Z and T. The registers must
// be moved in this order, or one value would overwrite the others.
void op_stack_to_a(state& r) {
    r.a = r.y;
    r.y = r.z;
    r.z = r.t;
}
void op_down_rotate(state& r) {
    const uint64_t c = r.c;
    r.c = r.y;
    r.y = r.z;
    r.z = r.t;
    r.t = c;
}
void op_y_to_a(state& r) { r.a = r.y; }
// The push starts from the far end so that no value is overwritten before it has moved on. The old
// T is lost.
void op_c_to_stack(state& r) {
    r.t = r.z;
    r.z = r.y;
    r.y = r.c;
}
// A register is 14 digits of 4 bits, 56 in all. Shifting right by 52 brings digit 13 down to digit
// 0, and the mask removes the copy that left at the top.
void op_rotate_left_a(state& r) { r.a = (r.a << 4 | r.a >> 52) & all_digits; }
void op_f_to_a(state& r) { set_digit(r.a, 0, r.f); }
void op_f_exchange_a(state& r) {
    // The digit is saved first, since op_f_to_a overwrites it.
    const int digit = digit_of(r.a, 0);
    op_f_to_a(r);
    r.f = static_cast<uint8_t>(digit);
}
void op_decimal(state& r) { r.decimal = true; }
void op_binary(state& r) { r.decimal = false; }

// Keys.
void op_keys_to_rom_address(sim_handle& sim, state& r, int) {
    if (r.key_buf < 0)
        woodstock_complain(sim, r, "keys->rom address with no key pressed, pc = %05o\n", r.prev_pc);
    // Without a key the jump goes to the first word of the current ROM, because the -1 for "no
    // key" must not reach the address bits.
    go_to(r, r.key_buf < 0 ? 0 : r.key_buf);
}
void op_keys_to_a(sim_handle& sim, state& r, int) {
    if (r.key_buf < 0)
        woodstock_complain(sim, r, "keys->a with no key pressed, pc = %05o\n", r.prev_pc);
    put(r.a, field(1, 2), r.key_buf < 0 ? 0 : static_cast<uint64_t>(r.key_buf) << 4);
}

// Display.
void op_display_toggle(state& r) { r.display_enable = !r.display_enable; }
void op_display_off(state& r) { r.display_enable = false; }
void op_reset_twf(sim_handle& sim, state& r, int) {
    r.display_14_digit = true;
    woodstock_display_setup(sim, r);
}

// ROM banks.
void op_bank_toggle(state& r) { r.bank = !r.bank; }
// Banks 2 and 3 exclude each other: turning one on turns the other off, while turning one off
// leaves the other alone.
void op_bank_2_on(state& r) {
    r.bank2 = true;
    r.bank3 = false;
}
void op_bank_2_off(state& r) { r.bank2 = false; }
void op_bank_3_on(state& r) {
    r.bank3 = true;
    r.bank2 = false;
}
void op_bank_3_off(state& r) { r.bank3 = false; }

struct instruction {
    int word;
    woodstock_op op;
};

// Words with a fixed meaning. Handlers that need only the state are wrapped by run, so that every
// entry has the signature of woodstock_op.
constexpr instruction instructions[] = {
    {00000, run<op_nop>},

    {00010, run<op_clear_regs>},
    {00110, op_clear_status},
    {00210, run<op_display_toggle>},
    {00310, run<op_display_off>},
    {00410, run<op_m1_exchange_c>},
    {00510, run<op_m1_to_c>},
    {00610, run<op_m2_exchange_c>},
    {00710, run<op_m2_to_c>},
    {01010, run<op_stack_to_a>},
    {01110, run<op_down_rotate>},
    {01210, run<op_y_to_a>},
    {01310, run<op_c_to_stack>},
    {01410, run<op_decimal>},
    {01610, run<op_f_to_a>},
    {01710, run<op_f_exchange_a>},

    {00020, op_keys_to_rom_address},
    {00120, op_keys_to_a},
    {00220, run<op_a_to_rom_address>},
    {00320, op_reset_twf},
    {00420, run<op_binary>},
    {00520, run<op_rotate_left_a>},
    {00620, run<op_decrement_p>},
    {00720, run<op_increment_p>},
    {01020, op_return},

    {01060, run<op_bank_toggle>},
    {01160, op_c_to_data_address},
    {01260, op_clear_data_registers},
    {01360, op_c_to_data},
    {01460, run<op_rom_checksum>},
    {01760, run<op_nop>},  // hi i'm woodstock

    {00070, op_data_to_c},
};

// Groups of words that differ in their operand, bits 9..6.
constexpr instruction operand_groups[] = {
    {0004, op_set_s},
    {0014, op_clear_s},
    {0024, run<op_if_s_set>},
    {0030, op_load_constant},
    {0034, run<op_if_s_clear>},
    {0040, run<op_select_rom>},
    {0044, op_if_p},
    {0050, op_c_to_register},
    {0054, op_if_not_p},
    {0064, run<op_delayed_rom>},
    {0070, op_register_to_c},
    {0074, op_set_p},
};

constexpr instruction four_bank_instructions[] = {
    {01510, run<op_bank_2_on>},
    {01560, run<op_bank_2_off>},
    {00200, run<op_bank_3_on>},
    {00600, run<op_bank_3_off>},
};

}  // namespace

void woodstock_return(sim_handle& sim, state& r) {
    r.sp ^= 1;
    sim_record_flow(sim, note_return);
    r.pc = r.stack[static_cast<size_t>(r.sp)];
}

// Later entries overwrite earlier ones, so the order is part of the result: illegal opcodes
// everywhere first, then the large classes, the operand groups, the single words and finally what
// the variant adds or replaces.
std::array<woodstock_op, 1024> woodstock_instructions(int variant) {
    std::array<woodstock_op, 1024> table;
    table.fill(bad_op);
    const auto enter = [&](int word, woodstock_op op) { table[static_cast<size_t>(word)] = op; };
    // The two lowest bits tell the class: 1 is a call, 2 arithmetic and 3 a conditional branch,
    // each with eight more bits. Words ending in 0 are filled in below.
    for (int n = 0; n < 256; ++n) {
        enter(n << 2 | 1, op_jsb);
        enter(n << 2 | 2, woodstock_arithmetic[static_cast<size_t>(n)]);
        enter(n << 2 | 3, run<op_goto_if_no_carry>);
    }
    for (const auto& [word, op] : operand_groups)
        for (int n = 0; n < 16; ++n) enter(word | n << 6, op);
    // This must follow the groups: 00070 is operand 0 of "register -> c", but means "data -> c"
    // and has to replace it.
    for (const auto& [word, op] : instructions) enter(word, op);
    if (variant & variant::four_rom_banks)
        for (const auto& [word, op] : four_bank_instructions) enter(word, op);
    if (variant & variant::printing_hp10) hp10_enter_instructions(table);
    return table;
}

// Takes a chip's handlers and ports out again. Only words that still hold one of the given
// handlers get back what the variant has there, so entries made by others survive.
void woodstock_unplug(woodstock_state& r, std::initializer_list<woodstock_op> instructions,
                      std::initializer_list<size_t> ports) {
    const auto own = woodstock_instructions(r.variant);
    for (size_t word = 0; word < own.size(); ++word)
        if (std::ranges::find(instructions, r.op_table[word]) != instructions.end())
            r.op_table[word] = own[word];
    // With the register no longer present, read_c and write_c complain about the address instead
    // of calling into a chip that is gone.
    for (const size_t port : ports) {
        r.port[port] = {};
        r.ram_present[port] = false;
    }
}
