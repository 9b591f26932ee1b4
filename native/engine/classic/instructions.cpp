// Branches and the miscellaneous instructions, and the table of all words.
#include <cstdarg>
#include <cstdio>

#include "base/log.h"
#include "base/text.h"
#include "engine/classic/classic.h"
#include "engine/debug.h"
#include "engine/record.h"

// One message for each ROM address: reported is indexed by prev_pc, so a second complaint from the
// same word stays silent even when its text differs. The address is printed as the part above the
// low byte and the low byte, both octal: 0x312 gives 03022.
void classic_complain(classic_state& r, const char* format, ...) {
    if (r.reported[r.prev_pc]) return;
    r.reported[r.prev_pc] = true;
    std::va_list arguments;
    va_start(arguments, format);
    const std::string what = format_list(format, arguments);
    va_end(arguments);
    report_once(stdout, what + format_text(" at %02o%03o\n", static_cast<unsigned>(r.prev_pc >> 8),
                                           static_cast<unsigned>(r.prev_pc & 0xFF)));
}

// There is a single return address, so a jsb inside a subroutine overwrites the caller's.
void classic_jsb(sim_handle& sim, classic_state& r, int word) {
    sim_record_flow(sim, note_call);
    r.ret_pc = r.pc;
    r.pc = static_cast<uint8_t>(word >> 2);
}

// Without a key it still jumps, to the low eight bits of key_buf.
void classic_keys_to_rom_address(sim_handle&, classic_state& r, int) {
    if (r.key_buf >= classic_no_key) classic_complain(r, "keys->rom address with no key pressed");
    r.pc = static_cast<uint8_t>(r.key_buf);
}

namespace {

using state = classic_state;

// The condition is read from prev_carry, while test_status and test_p write carry.
void branch_if_no_carry(sim_handle&, state& r, int word) {
    if (!r.prev_carry) r.pc = static_cast<uint8_t>(word >> 2);
}

void illegal(sim_handle&, state& r, int word) {
    classic_complain(r, "illegal opcode %04o", static_cast<unsigned>(word));
}

void nothing(sim_handle&, state&, int) {}

// Words with a number in bits 9..6 or 9..7.
constexpr int sixteenth(int word) { return word >> 6; }
constexpr int eighth(int word) { return word >> 7; }

void set_status(sim_handle&, state& r, int word) { r.s |= classic_status(sixteenth(word)); }
void clear_status(sim_handle&, state& r, int word) {
    r.s &= static_cast<uint16_t>(~classic_status(sixteenth(word)));
}
// Carry stands for a set bit, so the branch, which is taken without carry, is the one for s = 0.
void test_status(sim_handle&, state& r, int word) {
    r.carry = r.s & classic_status(sixteenth(word));
}
void no_such_status(sim_handle&, state& r, int) { classic_complain(r, "stat >= SSIZE"); }

void set_p(sim_handle&, state& r, int word) { r.p = static_cast<uint8_t>(sixteenth(word)); }
void test_p(sim_handle&, state& r, int word) { r.carry = r.p == sixteenth(word); }
void decrement_p(sim_handle&, state& r, int) { r.p = (r.p - 1) & 15; }
void increment_p(sim_handle&, state& r, int) { r.p = (r.p + 1) & 15; }
// Loads in a row fill C downwards: from p = 12, a 3 and a 1 go to digits 12 and 11 and leave p at
// 10. With p at 14 or 15 nothing is written, but p still counts down.
void load_constant(sim_handle&, state& r, int word) {
    if (r.p <= 13) set_digit(r.c, r.p, static_cast<unsigned>(sixteenth(word)));
    r.p = (r.p - 1) & 15;
}

void select_rom(sim_handle&, state& r, int word) { r.rom = static_cast<uint8_t>(eighth(word)); }
void delayed_rom(sim_handle&, state& r, int word) {
    r.del_rom = static_cast<uint8_t>(eighth(word));
    r.del_rom_flag = true;
}
void delayed_group(sim_handle&, state& r, int word) {
    r.del_group = eighth(word) & 1;
    r.del_group_flag = true;
}
// Restores pc alone; rom and group stay as the subroutine left them.
void op_return(sim_handle& sim, state& r, int) {
    sim_record_flow(sim, note_return);
    r.pc = r.ret_pc;
}

void c_exchange_m(sim_handle&, state& r, int) { std::swap(r.c, r.m); }
void m_to_c(sim_handle&, state& r, int) { r.c = r.m; }
// Copies from the top down, or C would spill into every level; the old F is lost.
void c_to_stack(sim_handle&, state& r, int) {
    r.f = r.e;
    r.e = r.d;
    r.d = r.c;
}
void stack_to_a(sim_handle&, state& r, int) {
    r.a = r.d;
    r.d = r.e;
    r.e = r.f;
}
void down_rotate(sim_handle&, state& r, int) {
    const uint64_t c = r.c;
    r.c = r.d;
    r.d = r.e;
    r.e = r.f;
    r.f = c;
}
void clear_registers(sim_handle&, state& r, int) { r.a = r.b = r.c = r.d = r.e = r.f = r.m = 0; }

// Normally digit 12 alone is the address. With classic_data_addressing and a digit 0 other than
// zero, digit 11 joins as the low four bits: 2 and 5 give 37. An address out of range is stored
// all the same, which is why both data instructions check it again.
void c_to_data_address(sim_handle& sim, state& r, int) {
    if (sim_get_debug_flag(sim, debug_flag_trace))
        log_printf(sim, "c -> ram addr %014llx\n", static_cast<unsigned long long>(r.c));
    r.ram_addr = static_cast<uint32_t>(digit_of(r.c, 12));
    if (r.variant & variant::classic_data_addressing && digit_of(r.c, 0))
        r.ram_addr = r.ram_addr << 4 | static_cast<uint32_t>(digit_of(r.c, 11));
    if (r.ram_addr >= r.ram.size())
        classic_complain(r, "c -> ram addr: address %u out of range", r.ram_addr);
}
void c_to_data(sim_handle&, state& r, int) {
    if (r.ram_addr < r.ram.size())
        r.ram[r.ram_addr] = r.c;
    else
        classic_complain(r, "c -> data: address %u out of range", r.ram_addr);
}
void data_to_c(sim_handle&, state& r, int) {
    r.c = r.ram_addr < r.ram.size() ? r.ram[r.ram_addr] : 0;
    if (r.ram_addr >= r.ram.size())
        classic_complain(r, "data -> c: address %u out of range, loading 0", r.ram_addr);
}

// `count` words from the first one on, one every `step`.
struct op_row {
    // A step of 00200 raises the number in bits 9..7 by one: {00164, 8, 00200} covers 00164, 00364
    // and so on to 01764.
    int first, count, step;
    classic_op op;
};
constexpr op_row miscellaneous[] = {
    {00000, 1, 0, nothing},
    {00004, 12, 00100, set_status},
    {01404, 4, 00100, no_such_status},
    {00014, 16, 00100, set_p},
    {00020, 8, 00200, select_rom},
    {00024, 12, 00100, test_status},
    {01424, 4, 00100, no_such_status},
    {00030, 10, 00100, load_constant},
    {00034, 1, 0, decrement_p},
    {00044, 12, 00100, clear_status},
    {01444, 4, 00100, no_such_status},
    {00050, 1, 0, [](sim_handle&, state& r, int) { r.display_enable = !r.display_enable; }},
    {00054, 16, 00100, test_p},
    {00060, 1, 0, op_return},
    {00064, 1, 0, [](sim_handle&, state& r, int) { r.s = 0; }},
    {00074, 1, 0, increment_p},
    {00164, 8, 00200, delayed_rom},
    {00250, 1, 0, c_exchange_m},
    {00320, 1, 0, classic_keys_to_rom_address},
    {00350, 4, 00400, data_to_c},
    {00370, 4, 00400, data_to_c},
    {00450, 1, 0, c_to_stack},
    {00650, 1, 0, stack_to_a},
    {01000, 1, 0, nothing},  // rom address -> buffer
    {01050, 1, 0, [](sim_handle&, state& r, int) { r.display_enable = false; }},
    {01064, 2, 00200, delayed_group},
    {01160, 1, 0, c_to_data_address},
    {01250, 1, 0, m_to_c},
    {01360, 1, 0, c_to_data},
    {01450, 1, 0, down_rotate},
    {01650, 1, 0, clear_registers},
};

}  // namespace

// Fills the table in layers. The low two bits first give each word a handler, so no entry stays
// unset; the rows then replace the illegal ones they name.
std::array<classic_op, 1024> classic_instructions(int variant) {
    std::array<classic_op, 1024> table;
    for (size_t word = 0; word < table.size(); ++word) {
        const classic_op classes[] = {illegal, classic_jsb, classic_arithmetic[word >> 2],
                                      branch_if_no_carry};
        table[word] = classes[word & 3];
    }
    for (const op_row& row : miscellaneous)
        for (int n = 0; n < row.count; ++n)
            table[static_cast<size_t>(row.first + n * row.step)] = row.op;
    // Has to come last, or the rows above would put the general select_rom and its like back.
    if (variant & variant::classic_hp65) hp65_enter_instructions(table);
    return table;
}
