// The stopwatch, up to 24 hours or down to zero and on.
#include "engine/beeper.h"
#include "engine/cricket/cricket.h"

namespace {

// Its digits from the right, in hundredths of a second.
struct place {
    int64_t weight;
    int radix;
};
constexpr place places[8] = {{1, 10},    {10, 10},   {100, 10},    {1000, 6},
                             {6000, 10}, {60000, 6}, {360000, 10}, {3600000, 10}};
constexpr int64_t hour = 360000;
constexpr int64_t us_a_hundredth = 10000;
constexpr uint64_t eight_digits = 0xFFFF'FFFF;

// With sw_base 500 and 200 hundredths gone, 300 remain. At zero the direction flips and the count
// restarts from now, so the next refresh counts upwards and does not beep again.
int64_t count_down(const sim_handle& sim, cricket_state& r, int64_t elapsed, int64_t now) {
    if (r.sw_base > elapsed) return (r.sw_base - elapsed) % (100 * hour);
    r.sw_decrement = false;
    r.sw_base = 0;
    r.sw_start_us = now;
    cricket_beep(sim, r);
    return 0;
}

}  // namespace

// Digits are not held to their radix: 0x7000 gives 7000, seventy seconds, which a refresh would
// write as 0x11000, one minute and ten.
int64_t cricket_stopwatch_value(uint64_t digits) {
    int64_t value = 0;
    for (int n = 0; n < 8; ++n) value += digit_of(digits, n) * places[n].weight;
    return value;
}

void cricket_refresh_stopwatch(sim_handle& sim, cricket_state& r) {
    const int64_t now = cricket_now(sim, r);
    // If now lies before the start, no time counts as gone.
    const int64_t elapsed = std::max<int64_t>((now - r.sw_start_us) / us_a_hundredth, 0);
    const int64_t value =
        r.sw_decrement ? count_down(sim, r, elapsed, now) : (r.sw_base + elapsed) % (24 * hour);
    uint64_t digits = 0;
    for (int n = 0; n < 8; ++n)
        digits |= static_cast<uint64_t>(value / places[n].weight % places[n].radix) << (4 * n);
    r.sw = (r.sw & ~eight_digits) | digits;
}

void cricket_beep(const sim_handle& sim, cricket_state& r) {
    // The count stays at its top instead of wrapping to 0, and it rises even when silent.
    if (r.beep_count != UINT32_MAX) ++r.beep_count;
    if (!sim.silent) synth_sound(4000, 0.4f, 2.5f);
}
