// The PIC's timers, PWM outputs, serial ports and converter, as time passes for them.
#include "engine/lowpower/pic16.h"

namespace {

void raise(lp_pic& p, uint8_t pir1_flag) { p.mem[sfr::pir1] |= pir1_flag; }

void timer0(lp_pic& p, unsigned cycles) {
    constexpr uint8_t external_clock = 0x20, no_prescaler = 0x08;
    const uint8_t option = p.mem[sfr::option_reg];
    if (option & external_clock) return;
    unsigned ticks = cycles;
    if (!(option & no_prescaler)) {
        // The lowest setting counts 1:256. The data sheet has 1:2 there: should a program's Timer0
        // run 128 times too slow, doubt this first.
        const int shift = option & 7 ? (option & 7) + 1 : 8;
        // Cycles short of a full tick stay in t0_presc for the next call: with a shift of 2, a
        // remainder of 3 and 2 new cycles give one tick and leave 1.
        p.t0_presc += cycles;
        ticks = p.t0_presc >> shift;
        p.t0_presc &= (1u << shift) - 1;
    }
    const unsigned count = p.mem[sfr::tmr0] + ticks;
    p.mem[sfr::tmr0] = static_cast<uint8_t>(count);
    // The sum is taken in a wider type so that the wrap shows: 0xFE and 3 ticks leave 0x01 and set
    // the flag.
    if (count > 0xFF) p.mem[sfr::intcon] |= pic_bit::tmr0if;
}

// Takes one clock of whichever source is chosen, and returns true only when the full 16 bits wrap
// to zero.
bool timer1_counts(lp_pic& p) {
    const unsigned ratio = 1u << (p.mem[sfr::t1con] >> 4 & 3);
    if (++p.t1_presc < ratio) return false;
    p.t1_presc = 0;
    // The high byte steps only when the low byte has just wrapped to 0; if it wraps too, both
    // tests fail and the overflow is raised.
    if (++p.mem[sfr::tmr1l] || ++p.mem[sfr::tmr1h]) return false;
    raise(p, pic_bit::tmr1if);
    return true;
}

void timer1(lp_pic& p, unsigned cycles) {
    const unsigned source = p.mem[sfr::t1con] >> 6;
    if (source == 0)
        for (; cycles; --cycles) timer1_counts(p);
    // Of the other sources only number 2, the external pin, counts; with 1 or 3 the timer stands
    // still.
    if (source != 2) return;
    // Adds the pin's frequency for each cycle and takes one tick per pic_hz gathered. The
    // remainder is kept as a whole number, so no rounding error builds up.
    p.t1cki_phase += uint64_t{cycles} * p.t1cki_hz;
    while (p.t1cki_phase >= pic_hz) pic_timer1_tick(p);
}

struct pwm_module {
    unsigned ccpr, ccpcon;
};
constexpr pwm_module pwm_modules[] = {{sfr::ccpr1l, sfr::ccp1con}, {sfr::ccpr2l, sfr::ccp2con}};

// CCPR holds the upper eight bits and CCPCON bits 4 and 5 the lowest two: 0x12 with 01 gives 0x49.
uint16_t duty(const lp_pic& p, const pwm_module& m) {
    return static_cast<uint16_t>(p.mem[m.ccpr] << 2 | (p.mem[m.ccpcon] >> 4 & 3));
}

void start_pwm_period(lp_pic& p) {
    for (size_t n = 0; n < 2; ++n) {
        // The duty is latched here, so a new value written in mid-period does not move the falling
        // edge until the next period.
        p.duty[n] = duty(p, pwm_modules[n]);
        if (p.duty[n] && pic_pwm_runs(p, pwm_modules[n].ccpcon)) p.pwm[n] = 1;
    }
}

void timer2_counts(lp_pic& p) {
    uint8_t& timer = p.mem[sfr::tmr2];
    const auto before = p.pwm;
    // The timer runs from 0 to PR2 inclusive, so a period is PR2 + 1 counts; a PR2 of 99 makes
    // 100.
    if (timer < p.mem[sfr::pr2]) {
        ++timer;
    } else {
        timer = 0;
        // The postscaler raises the flag on every first to sixteenth period, while the PWM starts
        // anew on each.
        const unsigned periods = (p.mem[sfr::t2con] >> 3 & 15) + 1;
        if (++p.t2_postsc >= periods) {
            p.t2_postsc = 0;
            raise(p, pic_bit::tmr2if);
        }
        start_pwm_period(p);
    }
    // The ten bits of the duty are compared with the eight of the timer: pulses come out longer
    // than the data sheet's. The board only looks at where they begin.
    for (size_t n = 0; n < 2; ++n)
        if (p.duty[n] == timer) p.pwm[n] = 0;
    if (p.pwm != before && p.hooks.pins) p.hooks.pins();
}

void timer2(lp_pic& p, unsigned cycles) {
    const unsigned ratio = pic_timer2_prescale(p);
    for (; cycles; --cycles)
        if (++p.t2_presc >= ratio) {
            p.t2_presc = 0;
            timer2_counts(p);
        }
}

void finish_spi(lp_pic& p) {
    p.ssp_busy = false;
    // With no device attached the firmware receives 0xFF.
    p.mem[sfr::ssp1buf] = p.hooks.spi ? p.hooks.spi(p.ssp_tx) : 0xFF;
    p.mem[sfr::ssp1stat] |= pic_bit::sspbf;
    raise(p, pic_bit::ssp1if);
}

void finish_conversion(lp_pic& p) {
    p.adc_busy = false;
    const int reading = p.hooks.adc ? p.hooks.adc(p.adc_channel) : 0;
    p.mem[sfr::adresl] = static_cast<uint8_t>(reading);
    // The ten bits are right-aligned: a reading of 0x2A5 leaves 0xA5 in ADRESL and 2 in ADRESH.
    p.mem[sfr::adresh] = reading >> 8 & 3;
    p.mem[sfr::adcon0] &= static_cast<uint8_t>(~pic_bit::adgo);
    raise(p, pic_bit::adif);
}

void send_pending(lp_pic& p) {
    p.tx_pending = false;
    p.tx_done = p.cycle + p.tx_frame;
    if (p.hooks.sent) p.hooks.sent(p.tx_byte);
}

}  // namespace

// Uses up one pin clock of phase, so the caller must first see that at least pic_hz has gathered;
// otherwise the unsigned phase would wrap.
bool pic_timer1_tick(lp_pic& p) {
    p.t1cki_phase -= pic_hz;
    return timer1_counts(p);
}

// The two low bits of T2CON give 1, 4, 16 or 64.
unsigned pic_timer2_prescale(const lp_pic& p) { return 1u << 2 * (p.mem[sfr::t2con] & 3); }

// Sets the levels at once from the registers as they stand, not from the latched duty, and leaves
// it to the caller to tell the board.
void pic_update_pwm(lp_pic& p) {
    for (size_t n = 0; n < 2; ++n)
        p.pwm[n] =
            pic_pwm_runs(p, pwm_modules[n].ccpcon) && p.mem[sfr::tmr2] < duty(p, pwm_modules[n]);
}

// Anyone who looks at these two flags in p.mem directly must call this first.
void pic_update_tx_flags(lp_pic& p) {
    const auto set = [&](unsigned address, uint8_t flag, bool on) {
        uint8_t& reg = p.mem[address];
        reg = static_cast<uint8_t>(on ? reg | flag : reg & ~flag);
    };
    set(sfr::pir1, pic_bit::txif, !p.tx_pending);  // the next byte can come
    set(sfr::txsta, pic_bit::trmt, !p.tx_pending && p.cycle >= p.tx_done);
}

void pic_update_tx_frame(lp_pic& p) {
    const bool brg16 = p.mem[sfr::baudcon] & 0x08, brgh = p.mem[sfr::txsta] & 0x04;
    const uint32_t n = p.mem[sfr::spbrgl] | (brg16 ? p.mem[sfr::spbrgh] << 8 : 0);
    // A frame is ten bits: start, eight of data, stop. With n = 25, BRGH set and BRG16 clear it
    // lasts 26 * 4 * 10 = 1040 cycles.
    p.tx_frame = (n + 1) * (brg16 ? 1 : brgh ? 4 : 16) * 10;
}

namespace {
// Apart, so that the usual instruction does not pay for it.
[[gnu::noinline]] void run_busy_peripherals(lp_pic& p, unsigned cycles) {
    if (p.mem[sfr::t2con] & pic_bit::tmr2on) timer2(p, cycles);
    if (p.mem[sfr::t1con] & pic_bit::tmr1on) timer1(p, cycles);
    if (p.ssp_busy && p.cycle >= p.ssp_done) finish_spi(p);
    if (p.adc_busy && p.cycle >= p.adc_done) finish_conversion(p);
    if (p.tx_pending && p.cycle >= p.tx_done) send_pending(p);
}
}  // namespace

void pic_elapse(lp_pic& p, int cycles) {
    // The clock goes first, since the deadlines below are compared with the time after the
    // instruction.
    p.cycle += static_cast<unsigned>(cycles);
    timer0(p, static_cast<unsigned>(cycles));
    const int timers =
        (p.mem[sfr::t2con] & pic_bit::tmr2on) | (p.mem[sfr::t1con] & pic_bit::tmr1on);
    if (timers | p.ssp_busy | p.adc_busy | p.tx_pending)
        run_busy_peripherals(p, static_cast<unsigned>(cycles));
}
