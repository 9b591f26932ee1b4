// What leaves the board through its PWM outputs: infrared light for the printer, and the buzzer.
#include "engine/lowpower/board_parts.h"

namespace {

// A frame is three bursts as a start, then twelve bits of two halves each: a burst in the first
// half is a 1, in the second a 0. Four bits correct errors, eight are the byte.
constexpr unsigned frame_slots = 30, start_slots = 3, frame_bits = 12;
constexpr unsigned carrier_periods = 14;  // of a half-bit

unsigned timer2_period(const lp_pic& p) { return (p.mem[sfr::pr2] + 1u) * pic_timer2_prescale(p); }

bool slot(uint32_t slots, unsigned n) { return slots >> n & 1; }

void end_line(lp_board& b) {
    auto& ir = b.infrared;
    if (ir.ir_length && b.on.infrared_line)
        b.on.infrared_line({reinterpret_cast<const char*>(ir.ir_line.data()), ir.ir_length});
    ir.ir_length = 0;
}

void decode_frame(lp_board& b) {
    constexpr uint32_t start = (1u << start_slots) - 1;
    auto& ir = b.infrared;
    ir.ir_active = false;
    if ((ir.ir_slots & start) != start) return;
    unsigned bits = 0;
    for (unsigned n = 0; n < frame_bits; ++n) {
        const unsigned first_half = start_slots + 2 * n;
        if (slot(ir.ir_slots, first_half) == slot(ir.ir_slots, first_half + 1)) return;
        bits = bits << 1 | slot(ir.ir_slots, first_half);
    }
    const auto byte = static_cast<uint8_t>(bits);
    if (b.on.infrared) b.on.infrared(byte, slot(ir.ir_slots, 25), slot(ir.ir_slots, 24));
    if (byte == '\n')
        end_line(b);
    else if (ir.ir_length < ir.ir_line.size())
        ir.ir_line[ir.ir_length++] = byte;
}

void burst_begins(lp_board& b) {
    auto& ir = b.infrared;
    const uint64_t now = b.pic.cycle;
    const uint64_t half_bit = timer2_period(b.pic) * carrier_periods;
    const uint64_t time = now - ir.ir_start;
    if (ir.ir_active && 2 * time < 55 * half_bit) {
        const uint64_t n = (time + half_bit / 2) / half_bit;
        if (n < frame_slots) ir.ir_slots |= 1u << n;
        return;
    }
    if (ir.ir_active) decode_frame(b);
    ir.ir_active = true;
    ir.ir_start = now;
    ir.ir_slots = 1;
}

}  // namespace

void lp_infrared_level(lp_board& b) {
    constexpr uint64_t within_burst = 243;  // two periods of the carrier
    auto& ir = b.infrared;
    const bool level =
        pic_pwm_runs(b.pic, sfr::ccp2con) ? b.pic.pwm[1] != 0 : b.pic.mem[sfr::latc] >> 1 & 1;
    if (level && !ir.ir_level && b.pic.cycle - ir.ir_edge > within_burst) burst_begins(b);
    if (level) ir.ir_edge = b.pic.cycle;
    ir.ir_level = level;
}

void lp_infrared_after_run(lp_board& b) {
    const uint64_t half_bit = timer2_period(b.pic) * carrier_periods;
    if (b.infrared.ir_active && b.pic.cycle - b.infrared.ir_edge > 4 * half_bit) decode_frame(b);
}

void lp_buzzer_after_run(lp_board& b) {
    const auto& mem = b.pic.mem;
    const bool on =
        pic_pwm_runs(b.pic, sfr::ccp1con) && (mem[sfr::ccpr1l] || mem[sfr::ccp1con] & 0x30);
    if (on == b.infrared.ir_buzzer) return;
    b.infrared.ir_buzzer = on;
    if (b.on.sound) b.on.sound(on, static_cast<double>(pic_hz) / timer2_period(b.pic));
}

void lp_board_quiet(lp_board& b) {
    if (b.infrared.ir_buzzer && b.on.sound) b.on.sound(false, 0);
    b.infrared.ir_buzzer = false;
}
