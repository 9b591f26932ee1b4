// The watch's clock and its alarm.
#include <algorithm>
#include <cmath>

#include "engine/cricket/cricket.h"
#include "engine/record.h"

namespace {

using state = cricket_state;

constexpr int64_t second = 1'000'000;
constexpr int64_t seconds_a_day = 86400;
constexpr int64_t days_to_1970 = 25567;  // from 1900-01-01
constexpr uint64_t time_of_day = 0xFF'FFFF;

// C++ division rounds towards zero, so a negative remainder takes one more off: -1 / 86400 is 0
// and becomes -1, the day before. `by` has to be positive.
constexpr int64_t floor_divide(int64_t value, int64_t by) { return value / by - (value % by < 0); }

// A frozen clock takes 3200 instructions for a second.
constexpr int64_t frozen_us(uint64_t cycles) { return static_cast<int64_t>(cycles * 625 / 2); }

// What a register says in the layout of CL.
int64_t seconds_in(uint64_t reg) {
    // Reads decimal digits from the highest down. The % 10 keeps a digit above 9 from spilling
    // over: 10 counts as 0.
    const auto digits = [&](int first, int last) {
        int64_t value = 0;
        for (int n = last; n >= first; --n) value = value * 10 + digit_of(reg, n) % 10;
        return value;
    };
    return (digits(6, 11) - days_to_1970) * seconds_a_day + digits(4, 5) * 3600 +
           digits(2, 3) * 60 + digits(0, 1);
}

// The offset is chosen so that cricket_now gives time_us at this moment and runs on with the host.
void run_by_host(state& r, int64_t time_us) {
    r.frozen_time = false;
    r.clock_offset_us = time_us - r.host.wall();
}

// CL is written first, because both the minutes shown and the alarm test read it.
void new_second(sim_handle& sim, state& r, int64_t t) {
    constexpr int shows_time = 3;
    r.last_second = t;
    if (r.frozen_time) r.frozen_start_us = t * second;
    const int64_t hour = cricket_write_clock(r, t);
    if (hour != r.last_hour || r.scwp) r.wakeup_pending = true;
    r.last_hour = hour;
    if (digit_of(r.c, 11) == shows_time) cricket_show_minutes(r, r.cl);
    // The XOR leaves bits where CL and AL differ, and the mask drops the days, so the alarm goes
    // by time of day alone.
    if (!r.alarm_active || (r.cl ^ r.al) & time_of_day) return;
    // Disarmed before it sounds, so it rings once for each time it is set.
    r.alarm_active = false;
    sim_debug_event(sim, 4);
    cricket_beep(sim, r);
}

}  // namespace

int64_t cricket_now(const sim_handle& sim, const cricket_state& r) {
    const int64_t time = r.frozen_time
                             ? r.frozen_base_us + frozen_us(sim.cycle_count - r.frozen_start_cycle)
                             : r.host.wall() + r.clock_offset_us;
    return std::clamp(time, -cricket_latest_us, cricket_latest_us);
}

int64_t cricket_second(int64_t time_us) { return floor_divide(time_us, second); }

// For t = 3661 the day is 25567 and in_day 3661, so CL reads 025567 in its upper digits and 010101
// below, and the result is 25567 * 24 + 1 = 613609. Days before 1900 are written as day 0, with
// their time of day kept.
int64_t cricket_write_clock(cricket_state& r, int64_t t) {
    const int64_t day = std::max<int64_t>(floor_divide(t, seconds_a_day) + days_to_1970, 0);
    const auto in_day = static_cast<uint64_t>(t - floor_divide(t, seconds_a_day) * seconds_a_day);
    r.cl = binary_to_bcd(static_cast<uint64_t>(day), 6) << 24 |
           binary_to_bcd(in_day / 3600, 2) << 16 | binary_to_bcd(in_day / 60 % 60, 2) << 8 |
           binary_to_bcd(in_day % 60, 2);
    return day * 24 + static_cast<int64_t>(in_day / 3600);
}

// Taking the current second as already seen keeps the next tick from treating it as new, with its
// wakeup and alarm.
void cricket_start_clock(sim_handle& sim, cricket_state& r) {
    r.clock_ticking = true;
    r.last_second = cricket_second(cricket_now(sim, r));
    r.last_hour = cricket_write_clock(r, r.last_second);
}

void cricket_set_clock(sim_handle& sim, cricket_state& r, bool keep_fraction) {
    const int64_t now = cricket_now(sim, r);
    int64_t time = seconds_in(r.a) * second;
    // Adds the part of a second already gone: at 12.3 s, 0.3 s is carried over.
    if (keep_fraction) time += now - cricket_second(now) * second;
    if (r.frozen_time)
        cricket_freeze_clock(sim, r, time);
    else
        run_by_host(r, time);
    r.sw_start_us += time - now;  // a running stopwatch does not jump
    cricket_start_clock(sim, r);
}

void cricket_clock_tick(sim_handle& sim, cricket_state& r) {
    if (!r.clock_ticking) return;
    const int64_t t = cricket_second(cricket_now(sim, r));
    if (t != r.last_second) new_second(sim, r, t);
}

// From here cricket_now adds 312.5 us for each cycle counted after this one.
void cricket_freeze_clock(sim_handle& sim, cricket_state& r, int64_t time_us) {
    r.frozen_time = true;
    r.frozen_base_us = r.frozen_start_us = time_us;
    r.frozen_start_cycle = sim.cycle_count;
}

void cricket_set_frozen_clock(sim_handle& sim, double seconds) {
    // The processor is checked before cricket() casts it, and the number before llround, which has
    // no defined result for NaN or infinity.
    if (sim.arch != arch_cricket || !std::isfinite(seconds) ||
        seconds > static_cast<double>(cricket_latest_us / second))
        return;
    cricket_state& r = cricket(sim);
    if (seconds < 0)
        run_by_host(r, cricket_now(sim, r));
    else
        cricket_freeze_clock(sim, r, std::llround(seconds * static_cast<double>(second)));
    // The -1 in last_hour makes the next tick a new hour as well, which asks for a wakeup.
    r.last_second = r.last_hour = -1;
}
