// The HP-41's beeper hangs on the FO register: the time between two changes is the period of a
// tone, which ends when the changes do.
#include "engine/beeper.h"
#include "engine/calcdef.h"
#include "engine/nut/nut.h"

namespace {
constexpr uint64_t longest_half_wave = 20;  // cycles
}

void set_fo(sim_handle& sim, nut_reg& r, int value) {
    if (value == r.fo) return;
    if (r.fo_cycle) {
        const uint64_t period = sim.cycle_count - r.fo_cycle;
        if (period != r.fo_period) {
            r.fo_period = period;
            if (r.fo_sound >= 0) stop_sound(r.fo_sound);
            // 56 bit times a cycle, and a change is half a wave.
            const double frequency =
                calcdef_get_clock_frequency(*sim.definition) / (static_cast<double>(period) * 112);
            r.fo_sound = sim.silent ? -1 : synth_sound(static_cast<float>(frequency), 0.1f, 0);
        }
    }
    r.fo = static_cast<uint8_t>(value);
    r.fo_cycle = sim.cycle_count;
    r.attention = true;
    if (sim.realtime.realtime_on_fo) sim.realtime.realtime_until_cycle = sim.cycle_count + 400;
}

void nut_tone_cycle(sim_handle& sim, nut_reg& r) {
    if (sim.cycle_count - r.fo_cycle > longest_half_wave) nut_stop_tone(r);
}

void nut_stop_tone(nut_reg& r) {
    if (r.fo_sound >= 0) stop_sound(r.fo_sound);
    r.fo_sound = -1;
    r.fo_cycle = r.fo_period = 0;
}
