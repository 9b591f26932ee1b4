// How the Cricket executes an instruction, sleeps and wakes, and how it answers events.
#include "base/clock.h"
#include "engine/cricket/cricket.h"
#include "engine/cricket/disassemble.h"
#include "engine/record.h"
#include "engine/run.h"

namespace {

// Bits 5..2 of these words pick a group in instructions.cpp and bits 9..6 the entry in it: 0620 is
// 6 << 6 | 4 << 2, entry 6 of `control`, which sets `sleeping`.
constexpr int sleep_word = 0620, return_word = 0520, keys_to_rom_address = 0220;
constexpr int five_to_p = 0414;
constexpr uint8_t clock_key = 63;  // what the firmware finds when the clock woke it

void wake(sim_handle& sim, cricket_state& r) {
    sim_debug_event(sim, 8);
    r.sleeping = false;
}

// Reading the host's clocks takes longer than an instruction, so they are read every 5 ms only.
void keep_time(sim_handle& sim, cricket_state& r) {
    constexpr uint8_t cycles_between = 16;
    constexpr int shows_stopwatch = 2;
    // The counter is refilled before it is decremented, so it never wraps below 0 and one cycle in
    // 16 looks at the host.
    const bool look = r.cycles_to_look == 0;
    if (look) {
        r.cycles_to_look = cycles_between;
        cricket_time_display(r);
    }
    --r.cycles_to_look;
    // A frozen clock is worked out from the cycle count without asking the host, so it is ticked
    // in every cycle and its seconds change at the same instruction on any machine.
    if (look || r.frozen_time) {
        cricket_clock_tick(sim, r);
        if (r.sw_started) cricket_refresh_stopwatch(sim, r);
    }
    if (r.sw_started && digit_of(r.c, 11) == shows_stopwatch) cricket_show_stopwatch(r);
}

// The firmware has a place where the processor passes a "sleep" by.
int next_word(const cricket_state& r) {
    // A sleep followed by five_to_p is replaced by word 0, which does nothing, so pc simply moves
    // on to five_to_p. The address after the last word wraps to 0.
    const int word = r.rom_words[r.pc];
    if (word != sleep_word) [[likely]]
        return word;
    return r.rom_words[(r.pc + 1u) % cricket_rom_size] == five_to_p ? 0 : word;
}

// `watched`: a record or a hook wants to know of every instruction.
template <bool watched>
inline void cycle(sim_handle& sim, cricket_state& r, const std::array<cricket_op, 1024>& ops) {
    // Time comes first, so a second that begins now can end the sleep in this same cycle.
    keep_time(sim, r);
    // A wakeup asked for while the processor is awake is left pending here, and then ends the next
    // sleep at once.
    if (r.sleeping && r.wakeup_pending) {
        r.wakeup_pending = false;
        wake(sim, r);
        r.key_buf = clock_key;
    }
    if (r.sleeping) {
        cricket_display_scan(sim, r);
        if (watched) sim_record_sleep_cycle(sim);
        // Sleeping cycles count too. Without them a frozen clock would stand still during sleep
        // and could never wake the processor.
        ++sim.cycle_count;
        return;
    }
    if (watched) {
        // The hook and the record see pc still at the instruction about to run.
        if (sim.instruction_hook) sim.instruction_hook(sim);
        if (sim.record) sim_record_fetch(sim, true, 0, r.pc, r.rom_words[r.pc]);
    }
    const int word = next_word(r);
    // The carry lives for one instruction only: the next one finds it in prev_carry, and the one
    // after that finds it gone unless it was made again.
    r.prev_carry = r.carry;
    r.carry = false;
    // pc moves on before the instruction runs, so jsb can push it as the return address.
    r.pc = (r.pc + 1) % cricket_rom_size;
    // Stepping over a page's end takes the jumps along: from 255 to 256, rom_page becomes 1. This
    // comes before the instruction, so a select in the last word of a page still wins.
    if (r.pc % cricket_page_size == 0) r.rom_page = static_cast<uint8_t>(r.pc / cricket_page_size);
    ops[static_cast<size_t>(word)](sim, r, word);
    cricket_display_scan(sim, r);
    ++sim.cycle_count;
    if (watched && sim.record) sim_record_retire(sim, r.pc);
}

bool cricket_execute_instruction(sim_handle& sim) {
    cricket_state& r = cricket(sim);
    const auto& ops = cricket_instructions();
    is_watched(sim) ? cycle<true>(sim, r, ops) : cycle<false>(sim, r, ops);
    return true;
}

void cricket_run_cycles(sim_handle& sim, uint64_t cycles) {
    cricket_state& r = cricket(sim);
    // The state and the table are looked up once for the whole run, not for every instruction.
    const auto& ops = cricket_instructions();
    const auto plain = [&] {
        cycle<false>(sim, r, ops);
        return true;
    };
    run_cycles(sim, cycles, plain, cricket_execute_instruction);
}

// CL, the clock's offset, the display's times and the ROM are left as they are.
void clear(cricket_state& r) {
    r.a = r.b = r.c = r.d = r.m = r.dsp = r.sw = r.al = 0;
    r.s = 0;
    r.p = r.f = 0;
    r.pc = 0;
    r.rom_page = r.sp = 0;
    r.stack = {};
    r.carry = r.prev_carry = false;
    r.key_buf = 0;
    r.display_on = r.blink = r.stopwatch_keeps_display = false;
    r.sleeping = r.scwp = r.wakeup_pending = false;
    r.sw_started = r.sw_decrement = r.alarm_active = false;
    r.sw_base = 0;
}

// The firmware starts while the clock stands still, and sets it to its own first day; then the
// watch has the right time again.
void reset(sim_handle& sim, cricket_state& r) {
    // The limit lets a reset end even with a ROM that never goes to sleep.
    constexpr int longest_start = 200'000;
    const bool frozen = r.frozen_time;
    // Both are kept because the firmware may set the clock while it starts. The offset brings back
    // a clock driven by the host, `now` a frozen one, which thus does not count the instructions
    // of the start.
    const int64_t offset = r.clock_offset_us, now = cricket_now(sim, r);
    clear(r);
    cricket_light_display(r, cricket_display_us);
    r.clock_ticking = false;
    // The first reset comes from cricket_new_processor, when there may be no ROM to run. The one
    // from `ready` then does the start.
    if (r.rom_present[0])
        for (int n = 0; n < longest_start && !r.sleeping; ++n) cricket_execute_instruction(sim);
    r.clock_offset_us = offset;
    if (frozen) cricket_freeze_clock(sim, r, now);
    // Last, as it writes CL from the time just put back.
    cricket_start_clock(sim, r);
}

void save(sim_handle& sim, cricket_state& r) {
    // Brings `sw` up to date, because restore takes the stopwatch's base from it.
    if (r.sw_started) cricket_refresh_stopwatch(sim, r);
    r.sw_saved_at_us = cricket_now(sim, r);
    if (r.frozen_time) r.frozen_start_us = r.sw_saved_at_us;
}

// The stopwatch went on between saving and restoring, but for a frozen clock.
void restore(sim_handle& sim, cricket_state& r) {
    // Before anything asks for the time, since the frozen time hangs on a cycle count that has to
    // be taken anew.
    if (r.frozen_time) cricket_freeze_clock(sim, r, r.frozen_start_us);
    r.sw_base = cricket_stopwatch_value(r.sw);
    // Starting at the moment of saving counts the time in between: saved at 10 s and restored a
    // minute later, a stopwatch counting up stands at 70 s. Frozen, or with no moment noted, it
    // goes on from now.
    r.sw_start_us = r.frozen_time || !r.sw_saved_at_us ? cricket_now(sim, r) : r.sw_saved_at_us;
    cricket_light_display(r, cricket_display_us);
    r.last_second = -1;
    r.clock_ticking = true;
    // Makes the next cycle read the host's clocks at once.
    r.cycles_to_look = 0;
    cricket_display_draw(sim, r);
}

void press(sim_handle& sim, cricket_state& r, uint8_t code) {
    constexpr uint64_t short_display_us = 3'000'000;
    r.key_down = true;
    // Any other key takes this permission away again.
    r.stopwatch_keeps_display = code == '<' || code == '>';
    cricket_light_display(r, code == '3' ? short_display_us : cricket_display_us);
    if (r.patent_rom) r.s |= 1;
    r.key_buf = code;
    if (r.sleeping) wake(sim, r);
}

// The code stays in key_buf, so the firmware can still fetch it after a short press.
void release(cricket_state& r) {
    r.key_down = false;
    if (r.patent_rom) r.s &= 0xFFFE;
}

void cricket_event_fn(sim_handle& sim, chip& cpu, chip_event_code code, uint32_t arg1,
                      uint32_t arg2) {
    cricket_state& r = chip_data<cricket_state>(cpu);
    switch (code) {
        case event_reset:
            return reset(sim, r);
        case event_save_start:
            return save(sim, r);
        case event_restore_done:
            return restore(sim, r);
        case event_key:
            // A release is the same for every key, so arg1 is not looked at. A pressed code above
            // 255 does not fit key_buf and is ignored.
            if (!arg2) return release(r);
            if (arg1 <= 255) press(sim, r, static_cast<uint8_t>(arg1));
            return;
        default:
            return;
    }
}

const chip_detail cricket_chip_detail{"Cricket CPU (HP-01)", chip_type::cricket_act,
                                      cricket_registers, cricket_event_fn};

void cricket_new_processor(sim_handle& sim) {
    chip& cpu = install_chip<cricket_state>(sim, nullptr, cricket_chip_detail);
    // cricket() reads this pointer, so it is set before the first use below.
    sim.processor = cpu.data.get();
    cricket_state& r = cricket(sim);
    // The clocks have to be in place before the reset event, which reads them.
    r.host = {get_wall_clock_us, get_elapsed_time_us};
    // Moves the host's universal time to local time.
    r.clock_offset_us = get_time_zone_us(r.host.wall());
    r.patent_rom = sim.arch_variant & variant::cricket_rom;
    sim.display_digits = 9;
    sim_event(sim, event_reset);
}

// rom_page goes along, so the next jump stays in the page of the new address.
void debug_set_pc(sim_handle& sim, int address) {
    cricket(sim).pc = static_cast<uint16_t>(address);
    cricket(sim).rom_page = static_cast<uint8_t>(address / cricket_page_size);
}

// Foretells where a word at pc will go when no fixed target is written in it. The return looks at
// the same stack entry as op_return, without moving sp.
std::optional<int> debug_target(sim_handle& sim, int word) {
    const cricket_state& r = cricket(sim);
    const int next = (r.pc + 1) % cricket_rom_size;
    if (word == return_word) return r.stack[r.sp ^ 1u];
    if (word != keys_to_rom_address) return std::nullopt;
    // Follows the page rule of `cycle`: at 0x1FF with key 0x0C, `next` is 0x200 and the target
    // 0x20C, whatever rom_page holds.
    return (next % cricket_page_size ? r.rom_page << 8 : next) | r.key_buf;
}

}  // namespace

// An instruction takes one cycle, so both execute entries are the same function and every cycle is
// a boundary for the debugger.
const processor_ops cricket_processor{
    .new_processor = cricket_new_processor,
    .execute_cycle = cricket_execute_instruction,
    .execute_instruction = cricket_execute_instruction,
    .get_max_rom_bank = [](sim_handle&) { return 1; },
    .get_max_rom_addr = [](sim_handle&) { return cricket_rom_size; },
    .get_page_info = cricket_get_page_info,
    .read_rom = cricket_read_rom,
    .write_rom = cricket_write_rom,
    .get_max_ram_addr = [](sim_handle&) { return 0; },
    .debug_set_pc = debug_set_pc,
    .debug_target = debug_target,
    .debug_boundary = [](sim_handle&) { return true; },
    .disassemble = cricket_disassemble,
    .run_cycles = cricket_run_cycles,
    .ready =
        [](sim_handle& sim, std::string&) {
            sim_event(sim, event_reset);  // now that there is a ROM
            return true;
        },
    .dialects = 2,
};
