// The PIC's run loop, with interrupts, sleep and reset.
#include "engine/lowpower/pic16.h"

#include <algorithm>

namespace {

void enter_interrupt(lp_pic& p) {
    constexpr uint16_t vector = 4;
    pic_push(p);
    // Cleared so that the handler is not interrupted itself; RETFIE sets it again.
    p.mem[sfr::intcon] &= static_cast<uint8_t>(~pic_bit::gie);
    for (unsigned n = 0; n < pic_shadowed.size(); ++n)
        p.mem[sfr::status_shad + n] = p.mem[pic_shadowed[n]];
    p.pc = vector;
}

void wake(lp_pic& p) {
    p.mem[sfr::status] |= pic_bit::pd;
    p.sleeping = false;
}

// The cycles left when an overflow of Timer1, the only thing that goes on, ends the sleep.
int64_t sleep(lp_pic& p, int64_t budget) {
    // On, by its clock input, not synchronised to the clock that stands still.
    const bool timer1_counts = (p.mem[sfr::t1con] & 0xC5) == 0x85 && p.t1cki_hz;
    while (timer1_counts && budget > 0) {
        const uint64_t missing = pic_hz - p.t1cki_phase;
        // Rounded up to the cycle in which the tick falls: at 32768 Hz and phase 0, 4,000,000 /
        // 32768 is 122.07, so 123 cycles.
        const auto to_tick = static_cast<int64_t>((missing + p.t1cki_hz - 1) / p.t1cki_hz);
        const int64_t step = std::min(to_tick, budget);
        p.cycle += static_cast<uint64_t>(step);
        p.t1cki_phase += static_cast<uint64_t>(step) * p.t1cki_hz;
        budget -= step;
        // GIE is not asked: an enabled source ends the sleep even when no handler may run, and the
        // program then goes on after SLEEP.
        if (p.t1cki_phase >= pic_hz && pic_timer1_tick(p) && pic_interrupt_pending(p)) {
            wake(p);
            return budget;
        }
    }
    // Without a counting timer the whole budget is slept through, but the cycle count still moves
    // on, as other times are measured against it.
    p.cycle += static_cast<uint64_t>(budget);
    return 0;
}

}  // namespace

bool pic_interrupt_pending(lp_pic& p) {
    const uint8_t intcon = p.mem[sfr::intcon];
    // Bits 3 to 5 enable the flags in bits 0 to 2, and the shift lays one over the other: 0x09 is
    // pending, 0x01 alone is not.
    if (intcon & intcon >> 3 & 7) return true;
    if (!(intcon & pic_bit::peie)) return false;
    if (p.mem[sfr::pie1] & pic_bit::txif) pic_update_tx_flags(p);
    return p.mem[sfr::pir1] & p.mem[sfr::pie1] || p.mem[sfr::pir2] & p.mem[sfr::pie2];
}

void lp_pic_run(lp_pic& p, int64_t cycles) {
    // A run of 10 cycles that meets a two-cycle instruction with 1 left ends at -1, so the next
    // run of 10 starts with 9.
    int64_t budget = cycles + p.balance;
    while (budget > 0) {
        if (p.sleeping) {
            budget = sleep(p, budget);
            continue;
        }
        if (p.mem[sfr::intcon] & pic_bit::gie && pic_interrupt_pending(p)) {
            enter_interrupt(p);
            p.instruction_cycles = 2;
        } else {
            if (p.hooks.instruction) p.hooks.instruction(p.pc, p.mem[sfr::intcon]);
            const int word = (*p.program)[p.pc];
            // Moved on before the instruction executes: calls push this as the return address, and
            // relative jumps and skips start from it.
            p.pc = (p.pc + 1) & 0x7FFF;
            p.instruction_cycles = 1;
            pic_execute(p, word);
        }
        budget -= p.instruction_cycles;
        pic_elapse(p, p.instruction_cycles);
    }
    p.balance = budget;
}

void lp_pic_reset(lp_pic& p) {
    constexpr struct {
        unsigned first, last;
    } cleared[] = {{0x00, 0x1F},   {0x8C, 0x9F},   {0x10C, 0x11F}, {0x18C, 0x19F},
                   {0x20D, 0x217}, {0x291, 0x29A}, {0x394, 0x396}, {0xFE4, 0xFEF}};
    // What is outside the core, and a run that is under way, go on.
    lp_pic_state fresh;
    fresh.mem = p.mem;
    fresh.pins = p.pins;
    fresh.t1cki_hz = p.t1cki_hz;
    fresh.t1cki_phase = p.t1cki_phase;
    fresh.balance = p.balance;
    for (const auto& range : cleared)
        std::fill(fresh.mem.begin() + range.first, fresh.mem.begin() + range.last + 1, 0);
    // The registers set from here on lie in the cleared ranges, so this has to follow the
    // clearing.
    fresh.mem[sfr::status] = pic_bit::to | pic_bit::pd;
    for (unsigned port = 0; port < fresh.pins.size(); ++port) fresh.mem[sfr::trisa + port] = 0xFF;
    fresh.mem[sfr::option_reg] = 0xFF;
    fresh.mem[sfr::pir1] = pic_bit::txif;
    fresh.mem[sfr::txsta] = pic_bit::trmt;
    // Assigns the state part alone; program and hooks stay as they are.
    static_cast<lp_pic_state&>(p) = fresh;
    pic_update_tx_frame(p);
    if (p.hooks.restarted) p.hooks.restarted();
}

void lp_pic_init(lp_pic& p) {
    // A reset keeps RAM, so it is emptied here first.
    static_cast<lp_pic_state&>(p) = {};
    lp_pic_reset(p);
}

void lp_pic_set_pins(lp_pic& p, unsigned port, uint8_t value, uint8_t mask) {
    constexpr unsigned port_b = 1;
    constexpr uint8_t int_on_rising = 0x40;
    if (port >= p.pins.size()) return;
    const uint8_t before = p.pins[port];
    const auto now = static_cast<uint8_t>((before & ~mask) | (value & mask));
    p.pins[port] = now;
    if (port != port_b || now == before) return;

    // Going from 0x3E to 0x3C is a falling edge on bit 1, which is flagged only if IOCBN has that
    // bit set.
    const auto rising = static_cast<uint8_t>(now & ~before);
    const auto falling = static_cast<uint8_t>(before & ~now);
    const auto edges =
        static_cast<uint8_t>((rising & p.mem[sfr::iocbp]) | (falling & p.mem[sfr::iocbn]));
    p.mem[sfr::iocbf] |= edges;
    if (edges) p.mem[sfr::intcon] |= pic_bit::iocif;
    if ((p.mem[sfr::option_reg] & int_on_rising ? rising : falling) & 1)
        p.mem[sfr::intcon] |= pic_bit::intf;
    if (p.sleeping && pic_interrupt_pending(p)) wake(p);
}
