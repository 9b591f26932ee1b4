// The Nut's instructions: one handler a 10-bit word. The arithmetic class has a file of its own,
// and so have memory, bus and keyboard.
#include <cstdio>

#include "base/log.h"
#include "base/text.h"
#include "engine/calcdef.h"
#include "engine/instruction.h"
#include "engine/nut/mnemonics.h"
#include "engine/nut/nut.h"
#include "engine/record.h"

// Each address is reported once, so a loop over a bad word doesn't flood the output. Nothing else
// changes, and the word acts as a NOP.
void bad_op(sim_handle&, nut_reg& r, int word) {
    if (r.reported[r.prev_pc]) return;
    r.reported[r.prev_pc] = true;
    report_once(stdout, format_text("illegal opcode %03x at %04x\n", word, r.prev_pc));
}

namespace {

// The stack has four levels, newest first. A fifth address pushes the oldest one out without
// notice.
void push(nut_reg& r, int address) {
    r.stack = {static_cast<uint16_t>(address), r.stack[0], r.stack[1], r.stack[2]};
}

// Zero moves in at the bottom, so a return with no address left goes to 0.
int pop(nut_reg& r) {
    const int top = r.stack[0];
    r.stack = {r.stack[1], r.stack[2], r.stack[3], 0};
    return top;
}

// Bits 9 to 6 are a code that the table turns into the operand. Codes without one give a negative
// number, which must not reach operand_bit as a shift count.
constexpr int operand(int word) { return nut_operands[word >> 6]; }
constexpr uint16_t operand_bit(int word) { return static_cast<uint16_t>(1 << operand(word)); }

void op_nop(nut_reg&) {}

// Status bits.
void op_clr_s(nut_reg& r, int word) { r.s &= static_cast<uint16_t>(~operand_bit(word)); }
void op_set_s(nut_reg& r, int word) { r.s |= operand_bit(word); }
void op_test_s(nut_reg& r, int word) { r.carry = r.s & operand_bit(word); }
// Clears S0 to S7 and keeps S8 to S13.
void op_clear_all_s(nut_reg& r) { r.s &= 0x3F00; }
void op_test_ext_flag(nut_reg& r, int word) { r.carry = r.ext_flag & operand_bit(word); }

// Pointers.
void op_set_pt(nut_reg& r, int word) { r.pt() = static_cast<uint8_t>(operand(word)); }
void op_test_pt(nut_reg& r, int word) { r.carry = r.pt() == operand(word); }
// The pointer runs over the 14 digits of a register, so 0 wraps to 13 here and 13 to 0 in
// op_inc_pt.
void op_dec_pt(nut_reg& r) { r.pt() = r.pt() == 0 ? 13 : r.pt() - 1; }
void op_inc_pt(nut_reg& r) { r.pt() = r.pt() == 13 ? 0 : r.pt() + 1; }
void op_sel_p(nut_reg& r) { r.q_sel = false; }
void op_sel_q(nut_reg& r) { r.q_sel = true; }
void op_test_pq(nut_reg& r) { r.carry = r.p == r.q; }

// The digit is bits 9 to 6 of the word itself, without the operand table. The pointer steps down
// afterwards, so consecutive loads write a number from left to right: from pointer 5, a 4 and a 1
// land in digits 5 and 4.
void op_lc(nut_reg& r, int word) {
    set_digit(r.c, r.pt(), static_cast<unsigned>(word >> 6));
    op_dec_pt(r);
}

// G stands beside the two digits of C at the pointer. With the pointer on the last digit the pair
// is C0 and C13, and C0 is the low one.
uint8_t c_at_pt(const nut_reg& r) {
    if (r.pt() == 13) return static_cast<uint8_t>(digit_of(r.c, 13) << 4 | digit_of(r.c, 0));
    // With the pointer at 3, the shift by 12 leaves digit 3 in the low half and digit 4 in the
    // high half.
    return static_cast<uint8_t>(r.c >> (4 * r.pt()));
}
void op_c_to_g(nut_reg& r) { r.g = c_at_pt(r); }
void op_g_to_c(nut_reg& r) {
    // With the pointer at 13, the low half goes to C0 and the high half to C13, matching c_at_pt.
    const int low = r.pt() == 13 ? 0 : r.pt();
    set_digit(r.c, low, r.g);
    set_digit(r.c, r.pt() == 13 ? 13 : low + 1, r.g >> 4);
}
void op_c_exch_g(nut_reg& r) {
    // Must be read before G overwrites the two digits.
    const uint8_t from_c = c_at_pt(r);
    op_g_to_c(r);
    r.g = from_c;
}

// Whole registers.
void op_c_to_m(nut_reg& r) { r.m = r.c; }
void op_m_to_c(nut_reg& r) { r.c = r.m; }
void op_c_exch_m(nut_reg& r) { std::swap(r.c, r.m); }
void op_c_to_n(nut_reg& r) { r.n = r.c; }
void op_n_to_c(nut_reg& r) { r.c = r.n; }
void op_c_exch_n(nut_reg& r) { std::swap(r.c, r.n); }
void op_clear_abc(nut_reg& r) { r.a = r.b = r.c = 0; }
void op_or(nut_reg& r) { r.c |= r.a; }
void op_and(nut_reg& r) { r.c &= r.a; }
// Rotates right by whole digits within 56 bits. For operand 3, digit 3 comes to digit 0 and digits
// 0 to 2 go to 11 to 13; the mask drops what the left shift carries beyond the top digit.
void op_rcr(nut_reg& r, int word) {
    const int bits = 4 * operand(word);
    r.c = (r.c >> bits | r.c << (56 - bits)) & all_digits;
}

// C1 C0 and S7..S0.
void op_c_to_s(nut_reg& r) { r.s = static_cast<uint16_t>((r.s & 0x3F00) | (r.c & 0xFF)); }
void op_s_to_c(nut_reg& r) { put(r.c, field(0, 1), r.s); }
void op_c_exch_s(nut_reg& r) {
    // S is saved first, because op_c_to_s replaces its low byte.
    const uint16_t old = r.s;
    op_c_to_s(r);
    put(r.c, field(0, 1), old);
}

// FO, whose changes sound.
void op_sb_to_f(sim_handle& sim, nut_reg& r, int) { set_fo(sim, r, r.s & 0xFF); }
void op_f_to_sb(nut_reg& r) { r.s = static_cast<uint16_t>((r.s & 0x3F00) | r.fo); }
void op_f_exch_sb(sim_handle& sim, nut_reg& r, int) {
    const int old = r.s & 0xFF;
    // Reads FO, so it has to run before set_fo changes it.
    op_f_to_sb(r);
    set_fo(sim, r, old);
}

void op_set_hex(nut_reg& r) { r.decimal = false; }
void op_set_dec(nut_reg& r) { r.decimal = true; }
void op_lld(nut_reg& r) { r.carry = false; }  // the battery is never low

// Jumps, calls and returns.
void jump_near(nut_reg& r, int word) {
    // The narrow cast takes bits 9 to 2 and makes bit 9 the sign; the last shift drops bit 2,
    // which tells JC from JNC. The range is -64 to 63: for 0x3FB, the cast gives -2 and the
    // distance is -1. It counts from the jump's own address.
    const int distance = static_cast<int8_t>(word >> 2) >> 1;  // bits 9..3
    r.pc = static_cast<uint16_t>(r.prev_pc + distance);
}
void op_jnc(nut_reg& r, int word) {
    if (!r.prev_carry) jump_near(r, word);
}
void op_jc(nut_reg& r, int word) {
    if (r.prev_carry) jump_near(r, word);
}
// Only remembers the first word; the branch is decided when the second one arrives.
void op_long_branch(nut_reg& r, int word) {
    r.first_word = static_cast<uint16_t>(word);
    r.inst_state = inst_long_branch;
    r.carry = r.prev_carry;  // the second word tests it
}
void op_goto_c(nut_reg& r) { r.pc = static_cast<uint16_t>(r.c_addr()); }
// Replaces the low byte of the address with the key code: with PC 1234 and key 18, both
// hexadecimal, execution goes on at 1218.
void op_keys_to_rom_addr(nut_reg& r) { r.pc = (r.pc & 0xFF00) | r.key_buf; }
// Digits 3 and 4 begin at bit 12, hence the shift.
void op_keys_to_c(nut_reg& r) { put(r.c, field(3, 4), uint64_t{r.key_buf} << 12); }

void op_return(sim_handle& sim, nut_reg& r, int) { r.pc = static_cast<uint16_t>(nut_pop(sim, r)); }
void op_return_if_carry(sim_handle& sim, nut_reg& r, int word) {
    if (r.prev_carry) op_return(sim, r, word);
}
void op_return_if_no_carry(sim_handle& sim, nut_reg& r, int word) {
    if (!r.prev_carry) op_return(sim, r, word);
}
// Drops an address without jumping. It is recorded as an edit of the stack, not as a return, and
// therefore calls pop directly instead of nut_pop.
void op_pop(sim_handle& sim, nut_reg& r, int) {
    pop(r);
    sim_record_flow(sim, note_stack_edited);
}
void op_push_c(sim_handle& sim, nut_reg& r, int) {
    push(r, r.c_addr());
    sim_record_flow(sim, note_stack_edited);
}
void op_pop_c(sim_handle& sim, nut_reg& r, int) {
    // The address fills digits 6 to 3: 1234 hexadecimal appears in C as 1234000 at the low end,
    // with the other digits untouched.
    put(r.c, field(3, 6), static_cast<uint64_t>(pop(r)) << 12);
    sim_record_flow(sim, note_stack_edited);
}

// Constants from ROM arrive with the next cycle.
void op_ldi(nut_reg& r) { r.inst_state = inst_ldi; }
void op_rom_to_c(nut_reg& r) {
    r.cxisa_addr = static_cast<uint16_t>(r.c_addr());
    r.inst_state = inst_cxisa;
}

// Selections, which all chips hear of.
void op_c_to_dadd(sim_handle& sim, nut_reg& r, int) {
    // The selection is stored before the event goes out, so that a listening chip finds the new
    // address. The two selections below keep the same order.
    r.ram_addr = r.c & 0x3FF;
    sim_event(sim, event_data_select);
}
void op_c_to_pfad(sim_handle& sim, nut_reg& r, int) {
    r.pf_addr = r.c & 0xFF;
    sim_event(sim, event_bus_select);
}
void op_selpf(sim_handle& sim, nut_reg& r, int word) {
    r.selpf = static_cast<uint8_t>(word >> 6);
    r.inst_state = inst_peripheral;
    sim_event(sim, event_control_select, r.selpf);
}

// Sleep until a key or a chip wakes the processor at address 0. The next word belongs to the
// instruction; only a zero lets it happen.
void op_powoff(sim_handle& sim, nut_reg& r, int) {
    // The second word is skipped whether or not it is zero; any other value only cancels the
    // sleep.
    if (r.rom_word(r.pc++) != 0) return;
    nut_reset_banks(r, true);
    nut_stop_tone(r);
    r.awake = false;
    r.attention = true;
    r.pc = 0;
    // Sent last, when the processor is already marked asleep with PC at 0, so handlers see the
    // final state and can still wake it.
    sim_event(sim, event_sleep);
}

// Later Voyagers have a faster processor, and these two words to wait in the old time.
void op_ce_pause(sim_handle& sim, nut_reg& r, int word) {
    if (!(sim.arch_variant & variant::nut_pause)) return bad_op(sim, r, word);
    // Word 0x018 waits one second. The other takes the low three digits of C in steps of 0.75 ms:
    // 3E8 hexadecimal is 1000 steps, or 0.75 s.
    const double seconds = word == 0x018 ? 1.0 : static_cast<double>(r.c & 0xFFF) * 0.00075;
    const double frequency = calcdef_get_clock_frequency(*sim.definition);
    // One instruction cycle is 56 clock periods, so one second at 224 kHz would be 4000 cycles.
    r.ce_pause_cycles = static_cast<uint32_t>(frequency * seconds / 56);
    r.attention = true;
    put(r.c, field(0, 2), 0);
}

// Handlers that don't need the simulator or the word are wrapped by run<> to fit nut_op.
struct instruction {
    int word;
    nut_op op;
};

constexpr instruction instructions[] = {
    {0x000, run<op_nop>},
    {0x040, op_write_mldl},
    {0x100, op_enbank},
    {0x140, op_enbank},
    {0x180, op_enbank},
    {0x1C0, op_enbank},
    {0x3C4, run<op_clear_all_s>},
    {0x3C8, op_reset_kb},
    {0x3CC, op_test_kb},
    {0x3D4, run<op_dec_pt>},
    {0x3DC, run<op_inc_pt>},

    {0x018, op_ce_pause},
    {0x058, run<op_c_to_g>},
    {0x098, run<op_g_to_c>},
    {0x0D8, run<op_c_exch_g>},
    {0x118, op_ce_pause},
    {0x158, run<op_c_to_m>},
    {0x198, run<op_m_to_c>},
    {0x1D8, run<op_c_exch_m>},
    {0x258, op_sb_to_f},
    {0x298, run<op_f_to_sb>},
    {0x2D8, op_f_exch_sb},
    {0x358, run<op_c_to_s>},
    {0x398, run<op_s_to_c>},
    {0x3D8, run<op_c_exch_s>},

    {0x020, op_pop},
    {0x060, op_powoff},
    {0x0A0, run<op_sel_p>},
    {0x0E0, run<op_sel_q>},
    {0x120, run<op_test_pq>},
    {0x160, run<op_lld>},
    {0x1A0, run<op_clear_abc>},
    {0x1E0, run<op_goto_c>},
    {0x220, run<op_keys_to_c>},
    {0x260, run<op_set_hex>},
    {0x2A0, run<op_set_dec>},
    {0x360, op_return_if_carry},
    {0x3A0, op_return_if_no_carry},
    {0x3E0, op_return},

    {0x070, run<op_c_to_n>},
    {0x0B0, run<op_n_to_c>},
    {0x0F0, run<op_c_exch_n>},
    {0x130, run<op_ldi>},
    {0x170, op_push_c},
    {0x1B0, op_pop_c},
    {0x230, run<op_keys_to_rom_addr>},
    {0x270, op_c_to_dadd},
    {0x2F0, op_c_to_data},
    {0x330, run<op_rom_to_c>},
    {0x370, run<op_or>},
    {0x3B0, run<op_and>},
    {0x3F0, op_c_to_pfad},
};

// Groups of words that differ in their operand, bits 9..6.
constexpr instruction operand_groups[] = {
    {0x004, run<op_clr_s>},   {0x008, run<op_set_s>},  {0x00C, run<op_test_s>},
    {0x014, run<op_test_pt>}, {0x01C, run<op_set_pt>}, {0x02C, run<op_test_ext_flag>},
    {0x03C, run<op_rcr>},
};
// These use bits 9 to 6 as a plain number from 0 to 15, so all sixteen words of each group exist.
constexpr instruction digit_groups[] = {
    {0x010, run<op_lc>}, {0x024, op_selpf}, {0x028, op_write_reg_n}, {0x038, op_read_reg_n}};

std::array<nut_op, 1024> make_instructions() {
    std::array<nut_op, 1024> table;
    // Words that no table enters stay illegal, for instance 0x030 and 0x1F0, until a HEPAX puts
    // its own handlers into the processor's copy.
    table.fill(bad_op);
    const auto enter = [&](int word, nut_op op) { table[static_cast<size_t>(word)] = op; };
    for (int n = 0; n < 16; ++n) {
        for (const auto& [word, op] : digit_groups) enter(word | n << 6, op);
        // A code without an operand gets none of the operand groups; its digit groups have been
        // entered already.
        if (operand(n << 6) < 0) continue;
        for (const auto& [word, op] : operand_groups) enter(word | n << 6, op);
    }
    // Entered after the groups, so a single word would win over a group that covers it.
    for (const auto& [word, op] : instructions) enter(word, op);
    // The two low bits choose the class: 01 is a long branch and 10 arithmetic, with 256 words
    // each. In class 11, bit 2 chooses between JNC and JC, which leaves 128 distances for either.
    for (int n = 0; n < 256; ++n) {
        enter(n << 2 | 1, run<op_long_branch>);
        enter(n << 2 | 2, nut_arithmetic[static_cast<size_t>(n)]);
    }
    for (int n = 0; n < 128; ++n) {
        enter(n << 3 | 3, run<op_jnc>);
        enter(n << 3 | 7, run<op_jc>);
    }
    return table;
}

}  // namespace

// The note follows the push, while nut_pop makes its note before the pop. Both times the address
// is on the stack when the flow is recorded.
void nut_push(sim_handle& sim, nut_reg& r, int address) {
    push(r, address);
    sim_record_flow(sim, note_call);
}

int nut_pop(sim_handle& sim, nut_reg& r) {
    sim_record_flow(sim, note_return);
    return pop(r);
}

// Built at the first call and shared from then on. It is constant, so modules restore their words
// from it when they leave.
const std::array<nut_op, 1024>& nut_instructions() {
    static const std::array<nut_op, 1024> table = make_instructions();
    return table;
}
