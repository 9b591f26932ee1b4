// The instructions that reach the watch: clock, alarm, stopwatch and display register.
#include "engine/cricket/cricket.h"

namespace {

using state = cricket_state;

void refresh(sim_handle& sim, state& r) {
    if (r.sw_started) cricket_refresh_stopwatch(sim, r);
}

void count_from(sim_handle& sim, state& r, uint64_t digits) {
    r.sw_base = cricket_stopwatch_value(digits);
    if (r.sw_started) r.sw_start_us = cricket_now(sim, r);
}

// A point in the place before the digits becomes a minus with a point; any other digit a minus.
void alarm_to_display(state& r) {
    constexpr unsigned point = 10, minus = 11, minus_with_point = 14;
    if (r.alarm_active) set_digit(r.dsp, 3, digit_of(r.dsp, 3) == point ? minus_with_point : minus);
    cricket_show_minutes(r, r.al);
}

using watch_op = void (*)(sim_handle&, state&);

constexpr watch_op operations[16] = {
    [](sim_handle&, state& r) { r.a = r.cl; },
    [](sim_handle& sim, state& r) { cricket_set_clock(sim, r, false); },  // a -> cl (rs)
    [](sim_handle& sim, state& r) { cricket_set_clock(sim, r, true); },
    [](sim_handle& sim, state& r) {  // cl -> dsp
        cricket_write_clock(r, cricket_second(cricket_now(sim, r)));
        cricket_show_minutes(r, r.cl);
    },
    [](sim_handle&, state& r) {  // a -> al
        r.al = r.a;
        r.alarm_active = !r.alarm_active;
    },
    [](sim_handle& sim, state& r) {  // sw -> a
        refresh(sim, r);
        r.a = r.sw;
    },
    [](sim_handle& sim, state& r) {  // a -> sw
        r.sw = r.a;
        count_from(sim, r, r.a);
    },
    [](sim_handle& sim, state& r) {  // sw -> dsp
        refresh(sim, r);
        cricket_show_stopwatch(r);
    },
    [](sim_handle&, state& r) { r.sw_decrement = true; },
    [](sim_handle&, state& r) { alarm_to_display(r); },
    [](sim_handle&, state& r) { r.sw_decrement = false; },
    [](sim_handle&, state& r) { r.dsp = r.a; },
    [](sim_handle&, state& r) { r.a = r.al; },
    [](sim_handle& sim, state& r) {  // sw start
        r.sw_started = true;
        count_from(sim, r, r.sw);
    },
    [](sim_handle& sim, state& r) {  // sw stop
        refresh(sim, r);
        r.sw_started = false;
    },
    [](sim_handle&, state& r) { r.alarm_active = !r.alarm_active; },
};

}  // namespace

void cricket_watch_op(sim_handle& sim, cricket_state& r, int word) {
    operations[word >> 6](sim, r);
}
