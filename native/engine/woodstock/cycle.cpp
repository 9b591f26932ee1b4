// The processor's word cycle: fetch, what the word means, keys, display and flags; and how the
// processor answers events.
#include <algorithm>
#include <cstdarg>
#include <cstdio>

#include "base/log.h"
#include "base/text.h"
#include "engine/calcdef.h"
#include "engine/debug.h"
#include "engine/lowpower/lowpower.h"
#include "engine/record.h"
#include "engine/run.h"
#include "engine/woodstock/disassemble.h"
#include "engine/woodstock/printer.h"
#include "engine/woodstock/woodstock.h"

// One complaint for each address: the mark is kept by prev_pc, so a later one from the same
// address is dropped even if its text or bank differs.
void woodstock_complain(sim_handle& sim, woodstock_state& r, const char* format, ...) {
    if (r.reported[r.prev_pc]) return;
    r.reported[r.prev_pc] = true;
    va_list args;
    va_start(args, format);
    report_once(stdout, format_list(format, args));
    va_end(args);
    if (sim.on_trace) woodstock_print_state(sim);
}

namespace {

using state = woodstock_state;

// The address has 12 bits, so 07777 is followed by 0.
void advance(state& r) { r.pc = (r.pc + 1) & 07777; }

// The address stays within its 1024 words.
void branch_address(state& r, int word, bool test_failed) {
    // The step comes first, so the 1024 words are those of the word after this one: an address
    // word 0005 at 01777 leads to 02005. A set carry means that the test failed, and the program
    // then runs on behind the address.
    r.inst_state = act_instruction;
    advance(r);
    if (!test_failed) r.pc = static_cast<uint16_t>((r.pc & 06000) | word);
}

// The checksum of a ROM page, one word a cycle, up to the end of the page.
void self_test(sim_handle& sim, state& r, int word) {
    // Each cycle feeds in the ten bits of a word, lowest first. The word that toggles the bank is
    // summed like the others, and the next one then comes from the other bank. When pc reaches a
    // page boundary, a wrong sum sets S5, and the test ends as a subroutine does, with a return.
    constexpr int bank_toggle = 01060;
    constexpr int good = 0x78;
    advance(r);
    for (int bit = 0; bit < 10; ++bit) r.crc = r.crc >> 1 ^ ((word >> bit ^ r.crc) & 1 ? 0x331 : 0);
    if (word == bank_toggle) r.bank = !r.bank;
    if (r.pc % woodstock_page_size != 0) return;
    if (r.crc != good) r.s |= status(5);
    r.inst_state = act_instruction;
    woodstock_return(sim, r);
}

// Models without a keyboard encoder: the lines that the pressed key connects give its code.
void read_key_lines(state& r) {
    constexpr uint8_t codes[16] = {0, 4, 3, 7, 2, 6, 3, 7, 1, 5, 3, 7, 3, 7, 3, 7};
    const bool s0 = r.s & status(0);
    r.key_buf = codes[r.key_lines_1 & 15] | (s0 ? codes[r.key_lines_2 & 15] : 0);
    r.key_flag = r.key_lines_1 || (s0 && r.key_lines_2);
}

// Inputs only set status bits here. A program that clears one finds it set again after the same
// cycle for as long as the input lasts. S5 works the other way round: it is set when no form of
// flag 1 is present. Pulses are dropped at the end, so each is seen by one merge.
void merge_flags(state& r) {
    constexpr uint32_t with_s0 = flag_bit(flag_1_with_s0) | flag_bit(flag_2_with_s0);
    constexpr uint32_t any_flag_1 =
        flag_bit(flag_1) | flag_bit(flag_1_with_s0) | flag_bit(flag_1_pulse);
    constexpr uint32_t any_flag_2 =
        flag_bit(flag_2) | flag_bit(flag_2_with_s0) | flag_bit(flag_2_pulse);
    const uint32_t inputs = r.s & status(0) ? r.ext_flag : r.ext_flag & ~with_s0;
    if (inputs & any_flag_2) r.s |= status(3);
    if (r.senses_flag_1 && !(inputs & any_flag_1)) r.s |= status(5);
    if (r.senses_keys && r.key_flag) r.s |= status(15);
    r.ext_flag &= ~(flag_bit(flag_1_pulse) | flag_bit(flag_2_pulse));
}

// With key tracing on, the word that tests for a key switches the trace on if the key buffer holds
// something and off if it is empty. Self-test cycles are left out of the trace.
void trace_instruction(sim_handle& sim, const state& r, int word) {
    constexpr int pick_key_test = 01320;
    if (r.inst_state == act_instruction && word == pick_key_test &&
        sim_get_debug_flag(sim, debug_flag_key_trace))
        sim_set_debug_flag(sim, debug_flag_trace, !pick_key_buffer_empty(sim));
    if (r.inst_state != act_self_test && sim_get_debug_flag(sim, debug_flag_trace))
        woodstock_print_state(sim);
}

// `watched`: a record, a hook or a trace wants to know of every instruction.
template <bool watched>
inline bool word_cycle(sim_handle& sim, state& r) {
    // Without power nothing runs and no cycle is counted; false tells the caller to stop.
    if (r.ext_flag & flag_bit(flag_power_off)) [[unlikely]]
        return false;
    for (chip* c : sim.cycle_chips) c->detail->cycle_fn(sim, *c);
    // The newest entry comes first: each cycle starts with no change of P and keeps those of the
    // two cycles before.
    r.p_change = {0, r.p_change[0], r.p_change[1]};

    const int address = r.pc;
    // Running into a page without a second bank drops the bank flag for good, so a later return to
    // a banked page does not find the old choice.
    if (!(r.pages_with_bank >> address / woodstock_page_size & 1)) r.bank = false;
    r.prev_pc = r.pc;
    const int bank = woodstock_rom_bank(r, address);
    const int word = r.rom_words[static_cast<size_t>(bank * woodstock_rom_size + address)];
    // Noted before the word is carried out, as that may change inst_state.
    const bool starts = r.inst_state == act_instruction;
    if (address == sim.realtime.pse_address && starts && bank == sim.realtime.pse_bank) [[unlikely]]
        sim.realtime.pse_hit_cycle = sim.cycle_count;
    if (watched) {
        if (sim.record) sim_record_fetch(sim, starts, bank, address, word);
        if (starts && sim.instruction_hook) sim.instruction_hook(sim);
        trace_instruction(sim, r, word);
    }

    // A carry lives for one more word: it moves to prev_carry, where the next word can ask for it,
    // and starts out clear again.
    r.prev_carry = r.carry;
    r.carry = false;
    // The pending select is taken and cleared before the instruction runs. A select that this
    // instruction makes therefore waits for the next one.
    const bool rom_selected = r.del_rom_flag;
    const int selected_rom = r.del_rom << 8;
    r.del_rom_flag = false;
    if (starts) {
        // The step comes before the handler, so a handler that jumps overwrites an address that
        // already points to the next word.
        advance(r);
        r.op_table[static_cast<size_t>(word)](sim, r, word);
    } else if (r.inst_state == act_branch_address) {
        branch_address(r, word, r.prev_carry);
    } else {
        self_test(sim, r, word);
    }
    // Only the low eight bits of the new address survive. With del_rom 3, a jump to 01125 ends at
    // 01400 | 0125, which is 01525.
    if (rom_selected) r.pc = static_cast<uint16_t>(selected_rom | (r.pc & 255));

    ++sim.cycle_count;
    // The record closes an instruction only after its last word: a test is complete once its
    // address word has been read.
    if (watched && sim.record && r.inst_state == act_instruction) sim_record_retire(sim, r.pc);
    // The key lines are read before merge_flags, which turns key_flag into S15.
    if (r.keys_as_flags) read_key_lines(r);
    r.display_scan(sim, r);
    merge_flags(r);
    return true;
}

bool woodstock_execute_cycle(sim_handle& sim) {
    state& r = woodstock(sim);
    return is_watched(sim) ? word_cycle<true>(sim, r) : word_cycle<false>(sim, r);
}

// The plain form leaves out the question whether somebody watches; woodstock_execute_cycle asks it
// anew each cycle.
void woodstock_run_cycles(sim_handle& sim, uint64_t cycles) {
    state& r = woodstock(sim);
    const auto plain = [&] { return word_cycle<false>(sim, r); };
    run_cycles(sim, cycles, plain, woodstock_execute_cycle);
}

// Runs at least one cycle, two for a test with its address, and for a self-test as many as lead to
// the end of the page. Loss of power ends it early with false.
bool woodstock_execute_instruction(sim_handle& sim) {
    bool awake = true;
    do awake = woodstock_execute_cycle(sim);
    while (awake && woodstock(sim).inst_state != act_instruction);
    return awake;
}

void clear_ram(state& r) { std::fill_n(r.ram.begin(), r.ram_count, 0); }

void switch_power(sim_handle& sim, state& r, bool off) {
    // The flag is toggled below, so a call that changes nothing has to stop here; it would
    // otherwise switch the power the wrong way.
    if (off == ((r.ext_flag & flag_bit(flag_power_off)) != 0)) return;
    r.ext_flag ^= flag_bit(flag_power_off);
    if (off) return woodstock_display_dark(sim, r);
    // Switching on resets the chips that are present, which also makes the card reader eject its
    // card.
    for (chip* one : {r.act_chip, r.crc_chip, r.pick_chip})
        if (one) sim_event(sim, *one, event_reset);
}

// The key lines follow the named flags in two runs of numbers; the distance from the start of a
// run is the bit within key_lines_1 or key_lines_2.
void set_flag(sim_handle& sim, state& r, uint32_t flag, bool value) {
    const auto put = [&](auto& bits, uint32_t bit) {
        const uint32_t mask = 1u << bit;
        bits = static_cast<std::decay_t<decltype(bits)>>(value ? bits | mask : bits & ~mask);
    };
    switch (flag) {
        case flag_1:
        case flag_1_with_s0:
        case flag_2:
        case flag_2_with_s0:
            return put(r.ext_flag, flag);
        case flag_power_off:
            return switch_power(sim, r, value);
    }
    if (flag >= first_key_line && flag < first_key_line_with_s0)
        put(r.key_lines_1, flag - first_key_line);
    else if (flag >= first_key_line_with_s0 && flag < flag_power_off)
        put(r.key_lines_2, flag - first_key_line_with_s0);
    else
        warning("ACT unknown ext flag %u\n", flag);
}

// A pulse of flag 1 waits in ext_flag for the next merge_flags. One of flag 2 is given as the same
// answer that an instruction's test gives.
void pulse_flag(state& r, uint32_t flag) {
    if (flag == flag_1)
        r.ext_flag |= flag_bit(flag_1_pulse);
    else if (flag == flag_2)
        r.answer_yes();
    else
        warning("ACT unknown ext flag %u\n", flag);
}

void woodstock_event_fn(sim_handle& sim, chip&, chip_event_code code, uint32_t arg1,
                        uint32_t arg2) {
    state& r = woodstock(sim);
    switch (code) {
        case event_reset:
            return woodstock_reset(sim, r);
        case event_clear_memory:
            return clear_ram(r);
        case event_restore_done:
            // The scan function and its range follow from platform, variant and display_14_digit,
            // so they are worked out again from the restored registers.
            woodstock_display_setup(sim, r);
            return r.ext_flag & flag_bit(flag_power_off) ? woodstock_display_dark(sim, r)
                                                         : woodstock_display_refresh(sim, r);
        case event_key:
            // Letting go of a key drops the flag alone; the code stays in key_buf for a program
            // that reads it late.
            r.key_flag = arg2;
            if (arg2) r.key_buf = arg1 & 0xFF;
            return;
        case event_set_flag:
            return set_flag(sim, r, arg1, arg2);
        case event_clear_flag:
            return pulse_flag(r, arg1);
        default:
            return;
    }
}

// The details are static, so the reference stays valid after the call. The HP-10 variant wins if
// both bits are set.
const chip_detail& detail_for(int variant) {
    static const auto detail = [](int v) {
        return chip_detail{"ACT", chip_type::woodstock_act, woodstock_registers(v),
                           woodstock_event_fn};
    };
    static const chip_detail plain = detail(0), four_banks = detail(variant::four_rom_banks),
                             hp10 = detail(variant::printing_hp10);
    if (variant & variant::printing_hp10) return hp10;
    return variant & variant::four_rom_banks ? four_banks : plain;
}

void woodstock_new_processor(sim_handle& sim) {
    chip& act = install_chip<state>(sim, nullptr, detail_for(sim.arch_variant));
    sim.processor = act.data.get();
    state& r = woodstock(sim);
    r.act_chip = &act;
    // The variant has to be in place before the reset at the end, which asks for it and sets up
    // the display by it.
    r.variant = sim.arch_variant;
    const bool spice = sim.platform == platform_spice;
    const bool hp10 = r.has(variant::printing_hp10);
    r.senses_flag_1 = !spice && !hp10;
    r.senses_keys = !hp10;
    // Bit n stands for page n. 0b1110 leaves page 0 with a single bank, and the mask 0b0010 leaves
    // page 1 as the only one with a choice.
    r.pages_with_bank = spice ? 0b1111 : 0b1110;
    if (r.has(variant::woodstock_bank_in_page_1)) r.pages_with_bank &= 0b0010;
    r.keys_as_flags = calcdef_get_key_scanner_as_flags(*sim.definition);
    // Bit 4 lies outside the four lines that give a code: while S0 is on it raises key_flag but
    // adds nothing to key_buf.
    if (r.keys_as_flags) r.key_lines_2 = 1 << 4;
    r.op_table = woodstock_instructions(r.variant);
    sim_event(sim, event_reset);
}

void debug_set_pc(sim_handle& sim, int address) {
    woodstock(sim).pc = address & 07777;
    // A select still pending would send the next instruction's successor to another ROM.
    woodstock(sim).del_rom_flag = false;
}

// Tells where a return or a computed jump would go, without running it; other words give none. The
// upper address bits come from pc + 1, as in word_cycle, so a jump at 01377 stays within 01400 to
// 01777. A pending select replaces them at the end. Without a key, key_buf is -1 and counts as 0.
std::optional<int> debug_target(sim_handle& sim, int word) {
    const state& r = woodstock(sim);
    const int rom = (r.pc + 1) & 07400;
    int target = 0;
    switch (word) {
        case 01020:  // return
            target = r.stack[static_cast<size_t>(r.sp ^ 1)];
            break;
        case 00020:  // keys -> rom address
            target = rom | std::max(r.key_buf, 0);
            break;
        case 00220:  // a -> rom address
            target = rom | (r.a >> 4 & 255);
            break;
        default:
            return std::nullopt;
    }
    return r.del_rom_flag ? r.del_rom << 8 | (target & 255) : target;
}

}  // namespace

// The memories M1 and M2, F and the switches keep what they have.
void woodstock_reset(sim_handle& sim, woodstock_state& r) {
    sim.cycle_count = 0;
    r.bank = r.bank2 = r.bank3 = false;
    r.pc = 0;
    r.del_rom_flag = false;
    r.del_rom = 0;
    r.inst_state = act_instruction;
    r.sp = 0;
    r.decimal = true;
    r.carry = r.prev_carry = false;
    r.a = r.b = r.c = r.y = r.z = r.t = 0;
    r.s = 0;
    r.p = 0;
    r.p_change = {};
    r.display_enable = r.display_14_digit = false;
    // Comes after display_14_digit is cleared, since the end of the scan depends on it.
    woodstock_display_setup(sim, r);
    r.key_flag = false;
    r.key_buf = -1;
    if (!r.has(variant::printing_hp10)) return;
    r.s = status(5);
    r.hp10 = {};
    clear_ram(r);
}

// The processor's chip is made by woodstock_new_processor, so this only hands out the first chip,
// or null if there is none yet.
chip* woodstock_act_install(sim_handle& sim, plugin_module*, chip_type, int, int) {
    return sim.chips.empty() ? nullptr : sim.chips.front().get();
}

// One bit for each bank: 0xF for four, 3 for two.
static unsigned woodstock_banks(int arch_variant) {
    return arch_variant & variant::four_rom_banks ? 0xF : 3;
}

const processor_ops woodstock_processor{
    .new_processor = woodstock_new_processor,
    .parse_object_line = woodstock_parse_object_line,
    .parse_listing_line = woodstock_parse_listing_line,
    .execute_cycle = woodstock_execute_cycle,
    .execute_instruction = woodstock_execute_instruction,
    .get_max_rom_bank =
        [](sim_handle& sim) { return sim.arch_variant & variant::four_rom_banks ? 4 : 2; },
    .get_max_rom_addr = [](sim_handle&) { return woodstock_rom_size; },
    .get_page_info = woodstock_get_page_info,
    .read_rom = woodstock_read_rom,
    .write_rom = woodstock_write_rom,
    .get_max_ram_addr = [](sim_handle& sim) { return woodstock(sim).ram_count; },
    .create_ram = woodstock_create_ram,
    .read_ram = woodstock_read_ram,
    .write_ram = woodstock_write_ram,
    .debug_set_pc = debug_set_pc,
    .debug_target = debug_target,
    .debug_boundary = [](sim_handle& sim) { return woodstock(sim).inst_state == act_instruction; },
    .disassemble = woodstock_disassemble,
    .print_state = woodstock_print_state,
    .effective_rom_bank =
        [](sim_handle& sim, int address) {
            const bool known = address >= 0 && address < woodstock_rom_size;
            return known ? woodstock_rom_bank(woodstock(sim), address) : 0;
        },
    .run_cycles = woodstock_run_cycles,
    .rom_limit =
        [](int arch_variant) {
            return memory_limit{woodstock_rom_size, woodstock_banks(arch_variant),
                                woodstock_page_size};
        },
    .ram_limit =
        [](int arch_variant) {
            return memory_limit{woodstock_ram_size, woodstock_banks(arch_variant)};
        },
    .ready =
        [](sim_handle& sim, std::string& error) {
            // Without the low power board there is nothing to install, and error stays untouched.
            return !(sim.arch_variant & variant::low_power_board) || qd_lp_install(sim, error);
        },
    .dialects = 2,
};
