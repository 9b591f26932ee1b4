// The Nut's word cycle: fetch, the second words of instructions, peripheral control; and how the
// processor answers events.
#include <algorithm>
#include <cstdio>
#include <utility>

#include "engine/debug.h"
#include "engine/nut/disassemble.h"
#include "engine/nut/nut.h"
#include "engine/object_line.h"
#include "engine/record.h"

namespace {

// Where the firmware waits or makes music, the machine must keep to the real one's speed.
void watch_realtime(sim_handle& sim, const nut_reg& r) {
    // An address counts only where an instruction starts; a second word at the same place is data.
    if (r.inst_state != inst_normal) return;
    const int bank = r.active_bank[r.pc >> 12];
    if (r.pc == sim.realtime.pse_address && bank == sim.realtime.pse_bank)
        sim.realtime.pse_hit_cycle = sim.cycle_count;
    // Each pass through the address moves the end of the window to 2400 cycles from now.
    if (r.pc == sim.realtime.realtime_address && bank == 0)
        sim.realtime.realtime_until_cycle = sim.cycle_count + 2400;
}

// The second word gives the high byte of the target and the first word the low one: 0x365 followed
// by 0x03C calls 0x0FD9 if carry was clear. Bit 0 is the carry value to match, and bit 1 makes it
// a jump instead of a call.
void long_branch(sim_handle& sim, nut_reg& r, int word) {
    ++r.pc;
    r.inst_state = inst_normal;
    // begin_word has already moved the carry into prev_carry and cleared it, so the condition must
    // be read there. pc is past both words by now, which is all that an untaken branch needs.
    if (r.prev_carry != (word & 1)) return;
    const auto target = static_cast<uint16_t>((word >> 2) << 8 | r.first_word >> 2);
    if (!(word & 2)) {
        nut_push(sim, r, r.pc);
        // A call to a word of zero comes straight back. The flag tells the next cycle to treat
        // that zero as a return, and attention takes plain_cycles out of its loop, because only
        // attended_cycle looks at the flag.
        if (r.rom_word(target) == 0) r.xq_nop_return = r.attention = true;
    }
    r.pc = target;
}

void constant_to_c(nut_reg& r, int word) {
    put(r.c, field(0, 2), static_cast<uint64_t>(word));
    r.inst_state = inst_normal;
}

// While a peripheral has control, each word goes to its handler until one with bit 0 set gives
// control back. Only words that end in 0x03 write the answer to the carry: 0x043 does so and
// returns control, 0x03A does neither. With no handler the answer is false.
void peripheral_control(sim_handle& sim, nut_reg& r, int word) {
    ++r.pc;
    const auto peripheral = r.selpf_fcn[r.selpf];
    const bool answer = peripheral && peripheral(sim, word);
    if ((word & 0x3F) == 3) r.carry = answer;
    if (word & 1) r.inst_state = inst_normal;
}

// Two words make an instruction, or the word is not one: the state says what it means.
void second_word(sim_handle& sim, nut_reg& r, int word) {
    switch (r.inst_state) {
        case inst_long_branch:
            return long_branch(sim, r, word);
        case inst_ldi:
            ++r.pc;
            return constant_to_c(r, word);
        case inst_cxisa:
            // This word was fetched through cxisa_addr and not from the program, so pc must stay,
            // unlike for inst_ldi.
            return constant_to_c(r, word);
        case inst_peripheral:
            return peripheral_control(sim, r, word);
        default:
            std::printf("nut: bad inst_state %d!\n", r.inst_state);
            r.inst_state = inst_normal;
    }
}

void refresh_display(sim_handle& sim, nut_reg& r) {
    // The default goes in before the call so that the display's function can replace it. The count
    // is tested below zero after the decrement, so N - 1 gives a period of N cycles.
    r.refresh_count = nut_refresh_cycles - 1;  // unless the display has its own idea
    if (r.refresh) r.refresh(sim, r);
}

// The part of a cycle that the chips see, also while the processor sleeps.
template <bool others = true>
inline void clock_chips(sim_handle& sim, nut_reg& r) {
    if (--r.refresh_count < 0) [[unlikely]]
        refresh_display(sim, r);
    if constexpr (others)
        for (chip* c : sim.cycle_chips) c->detail->cycle_fn(sim, *c);
}

// Leaves the word's own address in prev_pc, which execute, the bank switch and the once-only
// reports rely on. The upper four address bits choose the page, and words are cut to ten bits, so
// the result can index op_fcn.
inline int fetch(nut_reg& r, unsigned address) {
    r.prev_pc = static_cast<uint16_t>(address);
    return r.fetch[address >> 12][address & 0xFFF] & 0x3FF;
}

// A carry lasts for one word: the word that follows finds it in prev_carry, and unless it sets the
// carry anew, the carry is clear afterwards.
inline void begin_word(nut_reg& r) {
    r.prev_carry = r.carry;
    r.carry = false;
}

inline void execute(sim_handle& sim, nut_reg& r, int word) {
    begin_word(r);
    // pc moves on before the instruction runs, so that a jump can overwrite it. The cast wraps
    // 0xFFFF to 0.
    r.pc = static_cast<uint16_t>(r.prev_pc + 1);
    r.op_fcn[static_cast<size_t>(word)](sim, r, word);
}

int fetch_second_word(nut_reg& r) {
    return fetch(r, r.inst_state == inst_cxisa ? r.cxisa_addr : r.pc);
}

// A cycle that may be a special one, or that somebody watches. True while awake.
bool attended_cycle(sim_handle& sim, nut_reg& r) {
    if (r.kb_state == kb_wait) nut_debounce_cycle(r);
    clock_chips(sim, r);
    // The chips have had their clock by now, but cycle_count stands still during sleep.
    if (!r.awake) {
        if (sim.record) sim_record_sleep_cycle(sim);
        return false;
    }
    watch_realtime(sim, r);
    // A pause uses up time without fetching: chips and cycle_count go on while pc stays.
    if (r.ce_pause_cycles) {
        --r.ce_pause_cycles;
        ++sim.cycle_count;
        return true;
    }
    if (r.fo_cycle) nut_tone_cycle(sim, r);

    const bool starts = r.inst_state == inst_normal;
    const int word = starts ? fetch(r, r.pc) : fetch_second_word(r);
    if (sim.record) sim_record_fetch(sim, starts, r.active_bank[r.prev_pc >> 12], r.prev_pc, word);
    if (starts && sim.instruction_hook) sim.instruction_hook(sim);
    if (sim_get_debug_flag(sim, debug_flag_trace)) nut_print_state(sim);

    if (!starts) {
        begin_word(r);
        second_word(sim, r, word);
    } else if (std::exchange(r.xq_nop_return, false) && word == 0) {
        begin_word(r);
        r.pc = static_cast<uint16_t>(nut_pop(sim, r));
    } else {
        execute(sim, r, word);
    }
    ++sim.cycle_count;
    // An instruction of several words is retired once, after its last word.
    if (sim.record && r.inst_state == inst_normal) sim_record_retire(sim, r.pc);
    // Worked out afresh after each executed word, so the fast loop resumes as soon as the last
    // special condition has gone.
    r.attention =
        !r.awake || r.xq_nop_return || r.ce_pause_cycles || r.fo_cycle || r.kb_state == kb_wait;
    return true;
}

bool nut_execute_cycle(sim_handle& sim) { return attended_cycle(sim, nut(sim)); }

// The same without the special cases: this loop is where a calculator spends its time. A stop from
// within asks for attention.
template <bool clocked>
void plain_cycles(sim_handle& sim, nut_reg& r, uint64_t& cycles) {
    // As unsigned numbers, negative addresses such as -1 become larger than any 16-bit pc and
    // never match.
    const auto pause_loop = static_cast<unsigned>(sim.realtime.pse_address);
    const auto realtime = static_cast<unsigned>(sim.realtime.realtime_address);
    // cycles is the caller's own counter, so what is left when attention ends the loop is still
    // there to be run.
    for (; cycles && !r.attention; --cycles) {
        clock_chips<clocked>(sim, r);
        if (r.inst_state == inst_normal) {
            const unsigned pc = r.pc;
            if (pc == pause_loop || pc == realtime) [[unlikely]]
                watch_realtime(sim, r);
            execute(sim, r, fetch(r, pc));
        } else {
            begin_word(r);
            second_word(sim, r, fetch_second_word(r));
        }
        ++sim.cycle_count;
    }
}

// Asleep, and nobody but the display counts the time: on to its next refresh.
void skip_sleep(sim_handle& sim, nut_reg& r, uint64_t& cycles) {
    // With 200 cycles to go and a refresh count of 50, this leaves 150 and a count of 0, and the
    // attended cycle that follows does the refresh. Debouncing and cycle chips need every single
    // cycle, so they rule out the jump.
    if (r.awake || r.kb_state == kb_wait || !sim.cycle_chips.empty()) return;
    const auto skipped = std::min(cycles, static_cast<uint64_t>(r.refresh_count));
    r.refresh_count -= static_cast<int>(skipped);
    cycles -= skipped;
}

void nut_run_cycles(sim_handle& sim, uint64_t cycles) {
    nut_reg& r = nut(sim);
    r.attention = true;  // somebody may have written registers
    const auto run = sim.cycle_chips.empty() ? plain_cycles<false> : plain_cycles<true>;
    const bool traced = sim_get_debug_flag(sim, debug_flag_trace);
    while (cycles && sim.running) {
        // Tracing prints the state from attended_cycle only, so it bypasses the fast loop.
        if (!traced) run(sim, r, cycles);
        skip_sleep(sim, r, cycles);
        // One attended cycle handles whatever asked for attention and then decides whether
        // plain_cycles may go on.
        if (cycles && sim.running) attended_cycle(sim, r), --cycles;
    }
}

bool nut_execute_instruction(sim_handle& sim) {
    // A peripheral may keep control for ever.
    for (int cycles = 0; cycles < 4096; ++cycles)
        if (!nut_execute_cycle(sim) || nut(sim).inst_state == inst_normal) break;
    // Pause cycles belong to the instruction that asked for them, so they are used up before
    // returning.
    while (nut(sim).ce_pause_cycles && nut_execute_cycle(sim)) {
    }
    return true;
}

// Puts the processor back to address 0, awake and between instructions. The contents of ram stay;
// event_clear_memory is what wipes them.
void reset(sim_handle& sim, nut_reg& r) {
    nut_stop_tone(r);
    sim.cycle_count = 0;
    r.a = r.b = r.c = r.m = r.n = 0;
    r.s = 0;
    r.p = r.q = 0;
    r.q_sel = false;
    r.carry = true;
    r.pc = 0;
    r.inst_state = inst_normal;
    r.xq_nop_return = false;
    r.ce_pause_cycles = 0;
    r.awake = true;
    nut_reset_banks(r, false);
    nut_reset_keyboard(r);
}

void nut_event_fn(sim_handle& sim, chip&, chip_event_code code, uint32_t arg1, uint32_t arg2) {
    nut_reg& r = nut(sim);
    switch (code) {
        case event_reset:
            return reset(sim, r);
        case event_clear_memory:
            return r.ram.fill(0);
        case event_stop:
            r.attention = true;
            return nut_stop_tone(r);
        case event_sleep:
            return nut_keyboard_at_sleep(r);
        case event_restore_done:
            for (int page = 0; page < nut_page_count; ++page) nut_regroup_page(r, page);
            return nut_restore_keyboard(sim, r);
        case event_key:
            return arg2 ? nut_press_key(sim, r, arg1) : nut_release_key(sim, r, arg1);
        case event_set_flag:
            // Other flag numbers are ignored without a message.
            if (arg1 <= 13) r.set_ext_flag(arg1, arg2 != 0);
            return;
        case event_display_power:
            r.display_on = arg1 != 0;
            return;
        default:
            return;
    }
}

const chip_detail nut_cpu_chip_detail{"Nut", chip_type::nut_cpu, nut_cpu_reg_detail, nut_event_fn};

void nut_new_processor(sim_handle& sim) {
    chip& cpu = install_chip<nut_reg>(sim, nullptr, nut_cpu_chip_detail);
    sim.processor = cpu.data.get();
    nut_reg& r = nut(sim);
    r.coconut_keyboard = sim.platform == platform_coconut;
    r.op_fcn = nut_instructions();
    sim_event(sim, event_reset);
}

void nut_free_processor(sim_handle& sim) {
    if (sim.processor) nut_stop_tone(nut(sim));
}

void debug_set_pc(sim_handle& sim, int address) {
    nut(sim).pc = static_cast<uint16_t>(address);
    // Otherwise a zero word at the new address would act as the return of an earlier call.
    nut(sim).xq_nop_return = false;
}

// Predicts where a word about to run will go, without running it or popping the stack. It tests
// carry and not prev_carry, because begin_word has not moved it yet. No value means that execution
// goes on with the next word or that the word is not one of those listed.
std::optional<int> debug_target(sim_handle& sim, int word) {
    const nut_reg& r = nut(sim);
    const int top = r.stack[0];
    const auto when = [](bool taken, int target) {
        return taken ? std::optional(target) : std::nullopt;
    };
    switch (word) {
        case 0x000:
            return when(r.xq_nop_return, top);
        case 0x3E0:  // RTN
            return top;
        case 0x1E0:  // GOTO C
            return r.c_addr();
        case 0x230:  // GOTO KEYS
            // The key code replaces the low byte of the following address: with pc at 0x12FF and
            // key code 0x18 the target is 0x1318.
            return ((r.pc + 1) & 0xFF00) | r.key_buf;
        case 0x360:  // RTN C
            return when(r.carry, top);
        case 0x3A0:  // RTN NC
            return when(!r.carry, top);
        default:
            return std::nullopt;
    }
}

}  // namespace

void nut_wake(sim_handle& sim, nut_reg& r) {
    // Set before the event goes out, so that its receivers find the processor awake.
    r.awake = true;
    sim_event(sim, event_wake);
}

// One bit for each bank slot; four slots would give 0xF.
constexpr unsigned nut_banks = (1u << nut_bank_slots) - 1;

const processor_ops nut_processor{
    .new_processor = nut_new_processor,
    .free_processor = nut_free_processor,
    .parse_object_line = [](std::string_view line) { return parse_address_and_word(line, 16, 3); },
    .execute_cycle = nut_execute_cycle,
    .execute_instruction = nut_execute_instruction,
    .set_bank_group = nut_set_bank_group,
    .get_max_rom_bank = [](sim_handle&) { return nut_bank_slots; },
    .get_max_rom_addr = [](sim_handle&) { return nut_page_count * nut_page_size; },
    .create_page = nut_create_page,
    .destroy_page = nut_destroy_page,
    .get_page_info = nut_get_page_info,
    .read_rom = nut_read_rom,
    .write_rom = nut_write_rom,
    .set_rom_write_enable = nut_set_rom_write_enable,
    .get_max_ram_addr = [](sim_handle&) { return nut_ram_size; },
    .create_ram = nut_create_ram,
    .read_ram = nut_read_ram,
    .write_ram = nut_write_ram,
    .debug_set_pc = debug_set_pc,
    .debug_target = debug_target,
    .debug_boundary =
        [](sim_handle& sim) {
            // A pause belongs to its instruction.
            return nut(sim).inst_state == inst_normal && !nut(sim).ce_pause_cycles;
        },
    .disassemble = nut_disassemble,
    .print_state = nut_print_state,
    .effective_rom_bank =
        [](sim_handle& sim, int address) {
            // Only address bits 12 to 15 count, so any address gives a page from 0 to 15.
            return int{nut(sim).active_bank[static_cast<size_t>(address >> 12 & 15)]};
        },
    .run_cycles = nut_run_cycles,
    .rom_limit =
        [](int) {
            return memory_limit{nut_page_count * nut_page_size, nut_banks};
        },
    .ram_limit =
        [](int) {
            return memory_limit{nut_ram_size, nut_banks};
        },
    .wakes_afresh = [](sim_handle& sim) { return !nut(sim).awake; },
    .return_stack = 4,
    .dialects = dialect_count,
    .key_rollover = true,
};
