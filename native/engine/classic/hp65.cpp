// What the HP-65 does in its own way: a delayed select waits for the next branch, the program
// memory can lead a branch to the step that it holds, and eight flags tell of keys and memory.
#include "engine/classic/classic.h"

namespace {

using state = classic_state;

enum : uint8_t { memory_done = 1 << 5, wants_address = 1 << 7 };

// Runs after a jump, when pc already holds the destination: a pending request stores its low six
// bits, so 0215 leaves 015 in hp65_buffer. Clearing wants_address makes one request capture one
// jump.
void take_address(state& r) {
    if (!(r.hp65_flags & wants_address)) return;
    r.hp65_flags &= static_cast<uint8_t>(~wants_address);
    r.hp65_buffer = r.pc & 077;
}

void jsb(sim_handle& sim, state& r, int word) {
    classic_jsb(sim, r, word);
    take_address(r);
    r.rom = r.del_rom;
}

// With carry the early return keeps hp65_offset, del_rom and del_group waiting for a later branch.
// When taken, the cast wraps the sum within 256 words: word 0403 with offset 5 goes to 0105.
void branch_if_no_carry(sim_handle&, state& r, int word) {
    if (r.prev_carry) return;
    r.pc = static_cast<uint8_t>((word >> 2) + r.hp65_offset);
    r.hp65_offset = 0;
    r.rom = r.del_rom;
    r.group = r.del_group;
}

void keys_to_rom_address(sim_handle& sim, state& r, int word) {
    classic_keys_to_rom_address(sim, r, word);
    take_address(r);
}

// del_rom has to follow rom, because a later jsb or taken branch copies it back and would return
// to the earlier choice.
void select_rom(sim_handle&, state& r, int word) {
    r.rom = r.del_rom = static_cast<uint8_t>(word >> 7);
    r.group = r.del_group;
}
void delayed_rom(sim_handle&, state& r, int word) { r.del_rom = static_cast<uint8_t>(word >> 7); }
void delayed_group(sim_handle&, state& r, int word) { r.del_group = word >> 7 & 1; }

void set_s0(sim_handle&, state& r, int) {
    r.s |= classic_status(0);
    r.group = r.del_group;
}
void c_exchange_m(sim_handle&, state& r, int) {
    std::swap(r.c, r.m);
    r.group = r.del_group;
}

void c_to_data_address(sim_handle&, state& r, int) {
    r.ram_addr = static_cast<uint32_t>(digit_of(r.c, 12) * 10 + digit_of(r.c, 11));
}

void set_flag(sim_handle&, state& r, int word) {
    r.hp65_flags |= static_cast<uint8_t>(1 << (word >> 7));
}
// s11 is set for a set flag but not cleared for a clear one, so a 1 from before stays.
void test_and_clear_flag(sim_handle&, state& r, int word) {
    const auto flag = static_cast<uint8_t>(1 << (word >> 7));
    if (r.hp65_flags & flag) r.s |= classic_status(11);
    r.hp65_flags &= static_cast<uint8_t>(~flag);
}

}  // namespace

void hp65_before_instruction(classic_state& r) {
    if (!(r.ext_flag & flag_s3)) r.s &= static_cast<uint16_t>(~classic_status(3));
    // The count runs down once a call: hp65_busy = 7 raises memory_done on the seventh, and 0
    // means that nothing is pending.
    if (r.hp65_busy && --r.hp65_busy == 0) r.hp65_flags |= memory_done;
}

void hp65_enter_instructions(std::array<classic_op, 1024>& table) {
    for (size_t word = 0; word < table.size(); word += 4) {
        table[word + 1] = jsb;
        table[word + 3] = branch_if_no_carry;
    }
    for (size_t n = 0; n < 8; ++n) {
        table[00020 + 00200 * n] = select_rom;
        table[00164 + 00200 * n] = delayed_rom;
        table[00140 + 00200 * n] = test_and_clear_flag;
        // Flag 0 has no set instruction: 00040 keeps the handler that the table had.
        if (n) table[00040 + 00200 * n] = set_flag;
    }
    table[00004] = set_s0;
    table[00250] = c_exchange_m;
    table[00320] = keys_to_rom_address;
    table[01064] = table[01264] = delayed_group;
    table[01160] = c_to_data_address;
    hp65_enter_memory_instructions(table);
}
