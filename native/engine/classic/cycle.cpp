// How the Classic executes an instruction, and how it answers events.
#include <algorithm>

#include "engine/calcdef.h"
#include "engine/classic/classic.h"
#include "engine/classic/disassemble.h"
#include "engine/debug.h"
#include "engine/record.h"
#include "engine/run.h"

namespace {

constexpr int return_word = 00060, keys_to_rom_address = 00320, if_s0 = 00024;

// The key trace shows what a key does: it begins when microcode takes the key's address, and ends
// when microcode looks for the next one.
void trace(sim_handle& sim, int word) {
    // The flag changes before the state is printed, so the word that takes the key's address is
    // still shown and the one that tests s0 is not.
    if (sim_get_debug_flag(sim, debug_flag_key_trace)) {
        if (word == keys_to_rom_address) sim_set_debug_flag(sim, debug_flag_trace, true);
        if (word == if_s0) sim_set_debug_flag(sim, debug_flag_trace, false);
    }
    if (sim_get_debug_flag(sim, debug_flag_trace)) classic_print_state(sim);
}

// The bits are set again before every instruction, so microcode that clears s0 finds it set again
// as long as the key is held. New keys are latched first, so that they count for this instruction.
void sense_flags(classic_state& r) {
    if (r.keys_changed) [[unlikely]]
        classic_latch_keys(r);
    if (r.key_flag) r.s |= classic_status(0);
    if (r.ext_flag & flag_s3) r.s |= classic_status(3);
    if (r.ext_flag & flag_s11) r.s |= classic_status(11);
    if (r.is_hp65()) hp65_before_instruction(r);
}

// `watched`: a record, a hook or a trace wants to know of every instruction.
template <bool watched>
inline void instruction(sim_handle& sim, classic_state& r) {
    // With group 1, ROM 2 and pc 5 this is 2048 + 512 + 5 = 2565. It is kept because pc moves on
    // before the operation runs.
    r.prev_pc = static_cast<uint16_t>(r.rom_address());
    const int word = r.rom_words[r.prev_pc];
    if (watched) {
        if (sim.record) sim_record_fetch(sim, true, 0, r.prev_pc, word);
        if (sim.instruction_hook) sim.instruction_hook(sim);
        trace(sim, word);
    }
    // A carry lives for one instruction: what the last one made moves to prev_carry for a branch
    // to test, and this one starts without.
    r.prev_carry = r.carry;
    r.carry = false;
    sense_flags(r);

    // A delayed select counts when the instruction behind it is done, so that a branch there lands
    // in the other ROM.
    const bool rom_due = r.del_rom_flag, group_due = r.del_group_flag;
    // Copies are needed because the operation may itself be a select that overwrites these values.
    const uint8_t rom = r.del_rom, group = r.del_group;
    // Cleared before the operation, so that a select made by it stays pending for the instruction
    // after.
    r.del_rom_flag = r.del_group_flag = false;
    // pc has 8 bits: after 255 it returns to 0 in the same ROM and never carries into `rom`.
    ++r.pc;
    // The table has 1024 entries, so words in the ROM must stay below 1024.
    r.op_table[static_cast<size_t>(word)](sim, r, word);
    ++sim.cycle_count;
    // Say ROM 3 was selected by the word before and this word branches to 40: the next fetch is
    // from address 40 of ROM 3.
    if (group_due) r.group = group;
    if (rom_due) r.rom = rom;

    // Comes after the selects, so the record gets the address that is fetched next.
    if (watched && sim.record) sim_record_retire(sim, r.rom_address());
    classic_display_scan(sim, r);
}

bool classic_execute_instruction(sim_handle& sim) {
    classic_state& r = classic(sim);
    if (r.ext_flag & flag_off) return false;
    is_watched(sim) ? instruction<true>(sim, r) : instruction<false>(sim, r);
    return true;
}

// The off flag is tested once here, and `plain` leaves that test out; the other function handed to
// run_cycles tests it at each call.
void classic_run_cycles(sim_handle& sim, uint64_t cycles) {
    classic_state& r = classic(sim);
    if (r.ext_flag & flag_off) return;
    const auto plain = [&] {
        instruction<false>(sim, r);
        return true;
    };
    run_cycles(sim, cycles, plain, classic_execute_instruction);
}

// RAM, ROM and ext_flag are left alone, so the switches keep their positions. set_flag clears the
// RAM itself.
void reset(sim_handle& sim, classic_state& r) {
    sim.cycle_count = 0;
    r.pc = r.rom = r.group = 0;
    r.del_rom_flag = r.del_group_flag = false;
    r.del_rom = r.del_group = 0;
    r.a = r.b = r.c = r.d = r.e = r.f = r.m = 0;
    r.s = 0;
    r.p = 0;
    r.display_enable = false;
    classic_display_restart(r);
    r.held_keys.clear();
    r.keys_changed = r.key_flag = false;
    r.key_buf = classic_no_key;
    if (r.is_hp65()) hp65_reset(r);
}

void clear_memory(classic_state& r) { std::fill(r.ram.begin(), r.ram.end(), 0); }

void set_flag(sim_handle& sim, classic_state& r, uint32_t number, bool value) {
    // Flags 0, 1 and 2 are s3, s11 and off. A flag that already has the value ends here, which is
    // why the toggle below always gives the wanted one: setting flag 2 turns 1 into 1 ^ 4 = 5.
    if (number > 2 || (r.ext_flag >> number & 1) == value) return;
    r.ext_flag ^= static_cast<uint8_t>(1 << number);
    if (1 << number != flag_off) return;
    // Switching off only darkens the display; registers and RAM are reset when the machine is
    // switched on again.
    if (value) return classic_display_off(sim);
    sim_event(sim, event_reset);  // whoever measures time must know that the cycles begin again
    clear_memory(r);
}

// After a restore the display is drawn again from the restored state, or darkened if that state
// was off.
void classic_event_fn(sim_handle& sim, chip& cpu, chip_event_code code, uint32_t arg1,
                      uint32_t arg2) {
    classic_state& r = chip_data<classic_state>(cpu);
    switch (code) {
        case event_reset:
            return reset(sim, r);
        case event_clear_memory:
            return clear_memory(r);
        case event_restore_done:
            return r.ext_flag & flag_off ? classic_display_off(sim)
                                         : classic_display_refresh(sim, r);
        case event_key:
            return classic_key(r, arg1, arg2 != 0);
        case event_set_flag:
            return set_flag(sim, r, arg1, arg2 != 0);
        default:
            return;
    }
}

const chip_detail classic_chip_detail{"CTC/ARC", chip_type::classic_ctc, classic_registers(0),
                                      classic_event_fn};
const chip_detail hp65_chip_detail{"CTC/ARC", chip_type::classic_ctc,
                                   classic_registers(variant::classic_hp65), classic_event_fn};

// The chip comes first, because sim.processor points into the data block that it owns. The reset
// comes last, when variant, instruction table and RAM are in place. sim.definition must be set
// already, as it is dereferenced here.
void classic_new_processor(sim_handle& sim) {
    const bool hp65 = sim.arch_variant & variant::classic_hp65;
    chip& cpu =
        install_chip<classic_state>(sim, nullptr, hp65 ? hp65_chip_detail : classic_chip_detail);
    sim.processor = cpu.data.get();
    classic_state& r = classic(sim);
    r.variant = sim.arch_variant;
    r.op_table = classic_instructions(r.variant);
    const int many = variant::classic_data_addressing | variant::classic_hp65;
    // The same choice of 100 or 10 registers stands in ram_limit below; the two must agree. All of
    // them start as not present.
    r.ram.resize(r.variant & many ? 100 : 10);
    r.ram_present.resize(r.ram.size());
    sim.display_char_gen = calcdef_get_char_gen(*sim.definition, "anode_driver");
    sim.display_digits = max_display_digits;
    sim_event(sim, event_reset);
}

// Splits an address as rom_address joins it: 2565 gives pc 5, ROM 2 and group 1. Pending selects
// are dropped, or the next instruction would leave for another ROM.
void debug_set_pc(sim_handle& sim, int address) {
    classic_state& r = classic(sim);
    r.pc = static_cast<uint8_t>(address);
    // The HP-65 takes the delayed values with every branch.
    r.rom = r.del_rom = address >> 8 & 7;
    r.group = r.del_group = address >> 11 & 1;
    r.del_rom_flag = r.del_group_flag = false;
}

// Tells where a return or a jump to the key's address would lead if it ran now; other words give
// nullopt. Pending selects count, since they take effect once that word is done: with ROM 3
// pending in group 0 and ret_pc 20, a return leads to 768 + 20 = 788.
std::optional<int> debug_target(sim_handle& sim, int word) {
    const classic_state& r = classic(sim);
    const int base = (r.del_group_flag ? r.del_group : r.group) << 11 |
                     (r.del_rom_flag ? r.del_rom : r.rom) << 8;
    if (word == return_word) return base + r.ret_pc;
    if (word != keys_to_rom_address) return std::nullopt;
    // Keys that changed but are not latched yet must be worked out here, as the instruction would
    // latch them before its jump.
    const int key = r.keys_changed && !r.held_keys.empty() ? classic_matrix_address(r.held_keys)
                                                           : static_cast<int>(r.key_buf);
    // Without a key the buffer holds 256, which is no address within a ROM, so the target is the
    // ROM's first word.
    return key < classic_no_key ? base + key : base;
}

}  // namespace

// One instruction is one word cycle here, so both execute entries are the same function and every
// point is a boundary for the debugger.
const processor_ops classic_processor{
    .new_processor = classic_new_processor,
    .parse_object_line = classic_parse_object_line,
    .parse_listing_line = classic_parse_listing_line,
    .execute_cycle = classic_execute_instruction,
    .execute_instruction = classic_execute_instruction,
    .get_max_rom_bank = [](sim_handle&) { return 1; },
    .get_max_rom_addr = [](sim_handle&) { return classic_rom_size; },
    .get_page_info = classic_get_page_info,
    .read_rom = classic_read_rom,
    .write_rom = classic_write_rom,
    .get_max_ram_addr = [](sim_handle& sim) { return static_cast<int>(classic(sim).ram.size()); },
    .create_ram = classic_create_ram,
    .ram_installed = classic_ram_installed,
    .read_ram = classic_read_ram,
    .write_ram = classic_write_ram,
    .debug_set_pc = debug_set_pc,
    .debug_target = debug_target,
    .debug_boundary = [](sim_handle&) { return true; },
    .debug_pc = [](sim_handle& sim) { return std::optional<int>(classic(sim).rom_address()); },
    .disassemble = classic_disassemble,
    .print_state = classic_print_state,
    .run_cycles = classic_run_cycles,
    .ram_limit =
        [](int arch_variant) {
            // Only the variant is given here, without a machine whose RAM could be measured, so
            // the rule of classic_new_processor is repeated.
            const bool ram_chips =
                arch_variant & (variant::classic_data_addressing | variant::classic_hp65);
            return memory_limit{ram_chips ? 100 : 10};
        },
    .return_stack = 1,
    .dialects = 2,
};
