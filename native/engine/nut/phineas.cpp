// The clock chip: two clocks that count hundredths of a second, an alarm and a scratch register for
// each, and an interval timer. It calls the processor when one of them wants attention.
#include "engine/nut/phineas.h"

#include "base/log.h"
#include "engine/nut/nut.h"
#include "engine/record.h"

namespace {

constexpr int phineas_pf = 0xFB;
// At 6700 cycles a second, 67 cycles are a hundredth of a second.
constexpr int tick_cycles = 67;
// Fourteen decimal digits come round to the same value after this many ticks.
constexpr uint64_t clock_range = 100'000'000'000'000;
constexpr field whole(0, 13);

// Flags of the processor.
constexpr int selected_service_flag = 12;
constexpr int service_flag = 13;

// Status bits. Timer B's stand beside those of timer A.
constexpr int alarm_occurred(int timer) { return 2 * timer; }
constexpr int clock_overflowed(int timer) { return 2 * timer + 1; }
constexpr int interval_ended = 4;
constexpr int power_on = 5;
constexpr int clock_runs(int timer) { return 6 + timer; }
constexpr int alarm_enabled(int timer) { return 8 + timer; }
constexpr int interval_runs = 10;
constexpr int test_mode(int timer) { return 11 + timer; }
constexpr int wants_service = 0x1F;  // any of bits 0 to 4

struct phineas_state {
    uint8_t timer_sel = 0;  // 0: A, 1: B
    bool hold = false;
    uint16_t status = 1 << power_on;
    std::array<uint64_t, 2> clock{};
    std::array<uint64_t, 2> alarm{};
    std::array<uint64_t, 2> scratch{};
    uint32_t interval_timer = 0;     // five digits
    uint32_t it_terminal_count = 0;  // five digits
    uint16_t accuracy_factor = 0;
    bool selected = false;
    // Must stay between 1 and tick_cycles: phineas_cycle decrements before it tests for zero, so a
    // 0 here would become -1 and miss the tick.
    int update_counter = tick_cycles;  // cycles until the next tick
    bool real_time = false;

    bool has(int bit) const { return status >> bit & 1; }
    void set(int bit, bool value = true) {
        status = static_cast<uint16_t>((status & ~(1 << bit)) | value << bit);
    }
};

// Derives both flags from the status, so it has to follow each change of bits 0 to 5. While
// power_on is set nothing counts as pending. Flag 13 follows the status at any time, flag 12 only
// while the chip is selected. The processor is woken here but never put to sleep.
void call_for_service(nut_reg& r, const phineas_state& t) {
    const bool pending = !t.has(power_on) && (t.status & wants_service);
    r.set_ext_flag(service_flag, pending);
    if (pending) r.awake = true;
    if (t.selected) r.set_ext_flag(selected_service_flag, pending);
}

// Moves one clock on by any number of ticks at once, and finds out from the new time alone whether
// the alarm was passed on the way.
void run_clock(sim_handle& sim, phineas_state& t, int timer, uint64_t ticks) {
    if (!t.has(clock_runs(timer))) return;
    const auto n = static_cast<size_t>(timer);
    // A number below ten is its own BCD form, which spares the usual single tick a conversion.
    const uint64_t passed = ticks < 10 ? ticks : binary_to_bcd(ticks, 14);
    // After a full turn the clock may show a time that gives no carry, and the alarm was certainly
    // met, so both tests below need this.
    const bool full_turn = ticks >= clock_range;
    const digit_result now = add(t.clock[n], passed, whole, false, true);
    t.clock[n] = now.value;
    if (now.carry || full_turn) t.set(clock_overflowed(timer));
    if (!t.has(alarm_enabled(timer))) return;
    // Adding zero in decimal brings the alarm's digits into the form that the clock has after its
    // own addition.
    const digit_result alarm = add(t.alarm[n], 0, whole, false, true);
    if (alarm.carry) return;  // non-decimal digits made a time that no clock shows
    // The difference wraps as the clock does, so an alarm just before an overflow is still found.
    // If 5 ticks take the clock from 98 to 103, an alarm at 100 lies 3 back and occurs; one at 98
    // lies 5 back and belongs to an earlier tick.
    const uint64_t since_alarm = subtract(now.value, alarm.value, whole, false, true).value;
    if (since_alarm >= passed && !full_turn) return;
    sim_debug_event(sim, 2);
    t.set(alarm_occurred(timer));
}

// Counts up to the terminal count and starts again at zero. However many intervals end within one
// call, interval_ended is set once.
void run_interval_timer(sim_handle& sim, phineas_state& t, uint64_t ticks) {
    if (!t.has(interval_runs)) return;
    const uint64_t end = bcd_to_binary(t.it_terminal_count, 5);
    uint64_t count = bcd_to_binary(t.interval_timer, 5);
    // A count already at or beyond the end finishes with the next tick; so does an end of zero.
    const uint64_t left = count < end ? end - count : 1;
    // Five decimal digits reach 99,999 at most, so a larger end comes from digits above nine, and
    // such an interval does not end.
    if (end > 100'000 || ticks < left) {
        count += ticks;
    } else {
        // With an end of 5, a count of 3 and 13 ticks, 2 ticks finish the interval and the other
        // 11 leave a count of 1. The test of end avoids a division by zero.
        count = end ? (ticks - left) % end : 0;
        sim_debug_event(sim, 1);
        t.set(interval_ended);
    }
    t.interval_timer = static_cast<uint32_t>(binary_to_bcd(count, 5));
}

// Service is called for last, when the clocks and the interval timer have all set their status
// bits.
void tick(sim_handle& sim, phineas_state& t, uint64_t ticks) {
    for (int timer : {0, 1}) run_clock(sim, t, timer, ticks);
    run_interval_timer(sim, t, ticks);
    call_for_service(nut(sim), t);
}

// In real time the counter is left alone here, because advance moves it instead; doing both would
// count time twice.
void phineas_cycle(sim_handle& sim, chip& c) {
    phineas_state& t = chip_data<phineas_state>(c);
    if (t.real_time || --t.update_counter) return;
    t.update_counter = tick_cycles;
    tick(sim, t, 1);
}

// Unless selected, the chip refuses the transfer. A register number without a case is still taken
// and leaves C as it was, which is clear.
bool phineas_rd_n(sim_handle&, nut_reg& r, int n) {
    phineas_state& t = chip_data<phineas_state>(*r.phineas_chip);
    if (!t.selected) return false;
    switch (n) {
        case 1:
            t.hold = true;
            [[fallthrough]];
        case 0:
            r.c = t.clock[t.timer_sel];
            break;
        case 2:
            r.c = t.alarm[t.timer_sel];
            break;
        case 3:
            // The factor sits one digit up in C, just as phineas_wr_n takes it.
            r.c = t.timer_sel ? uint64_t{t.accuracy_factor} << 4 : t.status;
            break;
        case 4:
            r.c = t.scratch[t.timer_sel];
            break;
        case 5:
            r.c = t.interval_timer;
            break;
        default:
            break;
    }
    return true;
}

// Bits 0 to 5 survive only where C has them set too; the higher bits stay whatever C holds. With a
// status of 0x51 and 0x10 in C, 0x50 remains: the alarm is dismissed, the ended interval still
// pends and clock A runs on. Clearing power_on this way lets service calls through.
void write_status(nut_reg& r, phineas_state& t) {
    t.status &= (r.c & 0x3F) | 0xFFC0;  // what wanted service can only be dismissed
    call_for_service(r, t);
    // Comes after call_for_service, which may just have raised flag 12 again for what still pends;
    // flag 13 keeps showing that.
    r.set_ext_flag(selected_service_flag, false);
}

bool phineas_wr_n(sim_handle&, nut_reg& r, int n) {
    phineas_state& t = chip_data<phineas_state>(*r.phineas_chip);
    if (!t.selected) return false;
    const int timer = t.timer_sel;
    switch (n) {
        case 1:
            t.hold = false;
            [[fallthrough]];
        case 0:
            t.clock[t.timer_sel] = r.c;
            break;
        case 2:
            t.alarm[t.timer_sel] = r.c;
            break;
        case 3:
            if (timer)
                t.accuracy_factor = r.c >> 4 & 0x1FFF;
            else
                write_status(r, t);
            break;
        case 4:
            t.scratch[t.timer_sel] = r.c;
            break;
        case 5:
            // Setting the end also restarts the count and sets it running; register 7 stops it
            // without losing the count.
            t.it_terminal_count = r.c & 0xFFFFF;
            t.interval_timer = 0;
            t.set(interval_runs);
            break;
        case 7:
            t.set(interval_runs, false);
            break;
        case 8:
        case 9:
            t.set(test_mode(timer), n == 9);
            break;
        case 10:
        case 11:
            t.set(alarm_enabled(timer), n == 11);
            break;
        case 12:
        case 13:
            t.set(clock_runs(timer), n == 13);
            break;
        case 14:
        case 15:
            // Here the even number selects timer B and the odd one timer A.
            t.timer_sel = n == 14;
            break;
        default:
            break;
    }
    return true;
}

// Flag 12 has to be dropped here on leaving, since call_for_service does not touch it once the
// chip is deselected.
void select(nut_reg& r, phineas_state& t, bool selected) {
    if (t.selected && !selected) r.set_ext_flag(selected_service_flag, false);
    t.selected = selected;
    call_for_service(r, t);
}

// The table entry must go together with the pointer, as phineas_rd_n and phineas_wr_n dereference
// phineas_chip without a test.
void unplug(sim_handle& sim, nut_reg& r) {
    r.peripheral[phineas_pf] = {};
    r.set_ext_flag(selected_service_flag, false);
    r.set_ext_flag(service_flag, false);
    r.phineas_chip = nullptr;
    sim.realtime.timer_runs = nullptr;
}

void phineas_event_fn(sim_handle& sim, chip& c, chip_event_code code, uint32_t, uint32_t) {
    phineas_state& t = chip_data<phineas_state>(c);
    nut_reg& r = nut(sim);
    switch (code) {
        case event_reset:
            // A reset keeps the clocks, alarms and running bits; it only holds back service until
            // the status is written.
            t.set(power_on);
            t.update_counter = tick_cycles;
            return;
        case event_wake:
        case event_restore_done:
            return call_for_service(r, t);
        case event_bus_select:
            return select(r, t, r.pf_addr == phineas_pf);
        case event_data_select:
            return select(r, t, false);
        case event_remove:
            return unplug(sim, r);
        default:
            return;
    }
}

// Any number is allowed, as states of other versions hold them; one that is no time is a whole
// tick.
void set_update_counter(void* data, int, uint64_t value) {
    static_cast<phineas_state*>(data)->update_counter =
        value >= 1 && value <= tick_cycles ? static_cast<int>(value) : tick_cycles;
}

constexpr reg_detail update_counter() {
    reg_detail row = reg<&phineas_state::update_counter>("update_counter", 32, 10);
    row.set = set_update_counter;
    return row;
}

constexpr reg_detail phineas_reg_detail[] = {
    reg<&phineas_state::selected>("selected", 1, 2),
    reg<&phineas_state::timer_sel>("timer_sel", 1, 2),
    reg<&phineas_state::hold>("hold", 1, 2),
    update_counter(),
    reg<&phineas_state::clock>("clock", 56, 16),
    reg<&phineas_state::alarm>("alarm", 56, 16),
    reg<&phineas_state::scratch>("scratch", 56, 16),
    reg<&phineas_state::status>("status", 16, 16),
    reg<&phineas_state::interval_timer>("interval_timer", 20, 16),
    reg<&phineas_state::it_terminal_count>("it_terminal_count", 20, 16),
    reg<&phineas_state::accuracy_factor>("accuracy_factor", 16, 16, 0x1FFF),
};

// The chip has a crystal of its own: so many cycles are a second of its time whatever the
// processor's clock is.
constexpr int64_t cycles_per_second = 6700, us_per_second = 1'000'000;

// How many steps of one length make up the same time as so many of the other; a host whose clock
// was set wrong may tell of many years.
constexpr int64_t converted(int64_t steps, int64_t from, int64_t to) {
    // Whole units and the remainder are converted apart, because microseconds times 6700 would
    // overflow 64 bits after some 43 years. The result is rounded down: 10,000 microseconds give
    // 67 cycles.
    return steps / from * to + steps % from * to / from;
}

// Returns the time of the whole cycles used, which can be less than was given: 1000 microseconds
// make 6 cycles, and 895 is returned.
int64_t advance(chip& clock, int64_t microseconds) {
    const int64_t cycles = converted(microseconds, us_per_second, cycles_per_second);
    phineas_state& t = chip_data<phineas_state>(clock);
    if (cycles < t.update_counter) {
        t.update_counter -= static_cast<int>(cycles);
    } else {
        // With 10 cycles to the next tick and 150 passed, the rest is 140: that makes 1 + 2 ticks
        // and leaves 61 cycles to the following one.
        const int64_t rest = cycles - t.update_counter;
        t.update_counter = tick_cycles - static_cast<int>(rest % tick_cycles);
        tick(*clock.sim, t, static_cast<uint64_t>(1 + rest / tick_cycles));
    }
    return converted(cycles, cycles_per_second, us_per_second);
}

constexpr chip_clock phineas_clock{
    [](chip& clock, bool host) { chip_data<phineas_state>(clock).real_time = host; }, advance};

const chip_detail phineas_chip_detail{"Phineas clock",  chip_type::nut_phineas, phineas_reg_detail,
                                      phineas_event_fn, phineas_cycle,          nullptr,
                                      &phineas_clock};

}  // namespace

chip* phineas_install(sim_handle& sim, plugin_module* module, chip_type, int, int) {
    if (sim.arch != arch_nut) {
        warning("Phineas only supports Nut architecture\n");
        return nullptr;
    }
    nut_reg& r = nut(sim);
    // A processor has room for one clock chip; a second is refused without a warning.
    if (r.phineas_chip) return nullptr;
    r.peripheral[phineas_pf] = {phineas_rd_n, phineas_wr_n, nullptr};
    r.phineas_chip = &install_chip<phineas_state>(sim, module, phineas_chip_detail);
    sim.realtime.timer_runs = [&sim] { return phineas_one_centisecond_interval(sim); };
    return r.phineas_chip;
}

bool phineas_one_centisecond_interval(const sim_handle& sim) {
    if (sim.arch != arch_nut) return false;
    const chip* clock = static_cast<const nut_reg*>(sim.processor)->phineas_chip;
    if (!clock) return false;
    const phineas_state& t = chip_data<phineas_state>(*const_cast<chip*>(clock));
    // The terminal count is BCD, but 1 is the same in both forms.
    return t.has(interval_runs) && t.it_terminal_count == 1;
}
