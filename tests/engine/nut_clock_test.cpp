// The time module's clock chip, driven as its firmware drives it.
#include "engine/nut/phineas.h"
#include "engine/record.h"
#include "nut_state.h"

namespace {

// With 67 cycles to a tick and 6700 to a second, the clock counts hundredths of a second.
constexpr int tick = 67;  // cycles
constexpr int cycles_per_second = 6700;

// As the host's time would.
void advance_cycles(sim_handle& sim, uint64_t cycles) {
    // Whole seconds and the remainder are converted apart to avoid overflow: 100'000'000'000'000
    // ticks are 6.7e15 cycles, and a million times that exceeds 64 bits, while 1e12 seconds become
    // 1e18 microseconds and fit.
    const auto seconds = static_cast<int64_t>(cycles / cycles_per_second);
    const auto more = static_cast<int64_t>(cycles % cycles_per_second * 1'000'000);
    chip& clock = *sim_find_clock(sim);
    // Rounding up keeps the time from falling short of the cycles asked for: one cycle lasts
    // 149.25 microseconds and is passed as 150.
    clock.detail->clock->advance(
        clock, seconds * 1'000'000 + (more + cycles_per_second - 1) / cycles_per_second);
}

struct ClockMachine : NutMachine {
    ClockMachine() : NutMachine("coconut") {
        clock = phineas_install(*sim, nullptr, chip_type::nut_phineas, 0, 0);
        write(3, 0x0);  // the power-on bit is cleared before anything works
    }

    // WRITE n and READ n with the chip selected.
    void write(int n, uint64_t c) {
        // select() overwrites C, so the data must go in after it. The register number starts at
        // bit 6: n = 3 gives the word 0x0E8.
        select();
        r().c = c;
        run({0x028 | n << 6});
    }
    uint64_t read(int n) {
        select();
        run({0x038 | n << 6});
        return r().c;
    }
    void select() {
        r().pc = 0;
        r().ram_addr = 0x300;  // where no RAM answers
        r().c = 0xFB;
        run({0x3F0});  // PFAD=C
    }
    uint64_t value(const char* name, int element = 0) {
        return *sim_register(*clock, name, element);
    }
    void advance_ticks(uint64_t count) { advance_cycles(*sim, count * tick); }

    chip* clock;
};

// Values of n for write() that act as commands, with 0 as data. timer_a and timer_b choose which
// timer the later transfers reach.
enum { stop = 12, run_clock = 13, timer_b = 14, timer_a = 15, alarm_off = 10, alarm_on = 11 };

TEST(nut_clock, keeps_what_is_written) {
    ClockMachine m;
    const std::pair<int, uint64_t> values[] = {
        {0, 0x12345678901234}, {2, 0x98765432109876}, {4, 0xFEDCBA98765432}};
    for (const int timer : {timer_a, timer_b}) {
        m.write(timer, 0);
        // Adding 14 or 15 makes the values of the two rounds differ, so the second cannot pass on
        // what the first left behind.
        for (const auto& [n, value] : values) m.write(n, value + static_cast<unsigned>(timer));
        for (const auto& [n, value] : values)
            EXPECT_EQ(m.read(n), value + static_cast<unsigned>(timer)) << n;
    }
    m.write(timer_b, 0);
    // With timer B selected, register 3 returns 13 of the 21 ones written, those in bits 4 to 16.
    m.write(3, 0x1FFFFF);
    EXPECT_EQ(m.read(3), 0x1FFF0u);
    EXPECT_EQ(m.read(9), 0u);
    m.write(timer_a, 0);
    // All 14 digits are nines, so the first tick wraps the clock to zero and raises bit 1 of the
    // status.
    m.write(0, 0x99999999999999);
    m.write(run_clock, 0);
    sim_advance(*m.sim, 2 * tick);
    EXPECT_LE(m.read(0), 2u);
    EXPECT_EQ(m.read(3) & 0x4F, 0x42u) << "timer A runs and has overflowed";
    // 0xD has a zero in bit 1, which clears that flag. Its ones in bits 0, 2 and 3 raise nothing,
    // and bit 6 stays although a zero was written to it.
    m.write(3, 0xD);
    EXPECT_EQ(m.read(3) & 0x4F, 0x40u);
}

// Many cycles at once must end where as many single ones do.
TEST(nut_clock, catches_up_exactly) {
    // The cases cross a wrap to zero, a decimal carry (95 to 100 in five ticks), an alarm equal to
    // the starting time, digits above nine, and a span of 9 cycles that is shorter than the 10
    // left in the update counter.
    const struct {
        uint64_t clock, alarm, interval;
        uint64_t cycles;
    } cases[] = {
        {0x99999999999990, 0x00000000000003, 0x7, tick * 30 + 5},
        {0x00000000000095, 0x00000000000100, 0x10, tick * 5},
        {0x00000000000095, 0x00000000000095, 0x1, tick * 40 + 66},
        {0x00000000000095, 0x00000000000200, 0x0, tick * 3 + 1},
        {0x00000000000A9B, 0x00000000001000, 0xFFFFF, tick * 60},
        {0x99999999999999, 0xF0000000000000, 0x99999, tick * 2},
        {0x00000000000001, 0x00000000000002, 0x2, 9},
    };
    for (const auto& c : cases) {
        std::string results[2];
        for (const bool at_once : {false, true}) {
            ClockMachine m;
            // Timer A comes last so that it is the one selected when the comparison starts.
            for (const int timer : {timer_b, timer_a}) {
                m.write(timer, 0);
                m.write(0, c.clock);
                m.write(2, c.alarm);
                m.write(alarm_on, 0);
                m.write(run_clock, 0);
            }
            m.write(5, c.interval);
            set_registers(*m.clock, "update_counter=A");
            // Asleep, the processor shows in its registers whether the chip woke it, and these are
            // compared too.
            m.r().awake = false;
            // The slow way calls the chip's own cycle function, so no instruction runs in either
            // branch and the two results stay comparable.
            if (at_once)
                advance_cycles(*m.sim, c.cycles);
            else
                for (uint64_t n = 0; n < c.cycles; ++n) m.clock->detail->cycle_fn(*m.sim, *m.clock);
            results[at_once] = all_registers(*m.clock) + all_registers(m.cpu());
        }
        EXPECT_EQ(results[0], results[1]) << std::hex << c.clock;
    }
}

TEST(nut_clock, a_long_absence_is_no_work) {
    ClockMachine m;
    m.write(2, 0x50000000000000);
    m.write(alarm_on, 0);
    m.write(run_clock, 0);
    m.write(5, 0x100);
    // Hexadecimal 43 is 67, a full tick, so whole ticks end on a tick boundary.
    set_registers(*m.clock, "update_counter=43");
    m.advance_ticks(60'000'000'000'000);
    EXPECT_EQ(m.value("clock"), 0x60000000000000u);
    EXPECT_EQ(m.value("status") & 0x1F, 0x11u);
    // 100'000'000'000'000 ticks are one full round of 14 decimal digits: the time reads the same,
    // and bit 1 of the status records the overflow.
    m.advance_ticks(100'000'000'000'000);
    EXPECT_EQ(m.value("clock"), 0x60000000000000u);
    EXPECT_EQ(m.value("status") & 0x1F, 0x13u);
}

TEST(nut_clock, wakes_the_processor_for_an_alarm) {
    ClockMachine m;
    m.write(2, 0x3);
    m.write(alarm_on, 0);
    m.write(run_clock, 0);
    // With 0 in C, PFAD=C deselects the chip, which the first flag test below relies on.
    m.r().c = 0;
    m.r().pc = 0x200;
    m.run({0x3F0, 0x060, 0x000});  // PFAD=C, POWOFF
    EXPECT_FALSE(m.r().awake);
    sim_advance(*m.sim, 4 * tick);
    EXPECT_TRUE(m.r().awake);
    m.r().pc = 0x100;
    m.run({0x36C});  // ?FI= 12: only while the chip is selected
    EXPECT_FALSE(m.r().carry);
    m.run({0x2EC});  // ?FI= 13
    EXPECT_TRUE(m.r().carry);
    m.select();
    m.run({0x36C});
    EXPECT_TRUE(m.r().carry);
    m.write(3, 0);
    EXPECT_EQ(m.r().ext_flag, 0);
}

TEST(nut_clock, keeps_silent_until_its_power_on_bit_is_cleared) {
    ClockMachine m;
    sim_reset(*m.sim);
    EXPECT_EQ(m.value("status"), 0x20u);
    // The interval still runs and leaves its mark in the status, but no flag reaches the processor
    // while bit 5 is set.
    m.write(5, 0x1);
    sim_advance(*m.sim, 2 * tick);
    EXPECT_EQ(m.value("status"), 0x430u);
    EXPECT_EQ(m.r().ext_flag, 0);
}

TEST(nut_clock, follows_the_application_in_real_time) {
    ClockMachine m;
    m.write(run_clock, 0);
    sim_find_clock(*m.sim)->detail->clock->follow_host(*sim_find_clock(*m.sim), true);
    const uint64_t before = m.value("clock");
    sim_advance(*m.sim, 10 * tick);
    EXPECT_EQ(m.value("clock"), before);
    // Sixty seconds are 6000 ticks, which the decimal clock shows as 0x6000.
    advance_cycles(*m.sim, cycles_per_second * 60);
    EXPECT_EQ(m.value("clock"), before + 0x6000) << "a minute";
}

TEST(nut_clock, a_stopwatch_wants_the_real_speed) {
    ClockMachine m;
    // Moves the cycle count past any real-time span still pending, so that the answers below
    // depend on the interval alone.
    m.sim->realtime.realtime_until_cycle = 0;
    sim_advance(*m.sim, 1);
    m.write(5, 0x2);
    EXPECT_FALSE(sim_in_realtime(*m.sim));
    m.write(5, 0x1);
    EXPECT_TRUE(sim_in_realtime(*m.sim));
    m.write(7, 0);
    EXPECT_FALSE(sim_in_realtime(*m.sim));
}

TEST(nut_clock, stops_the_debugger_for_alarms_and_intervals) {
    ClockMachine m;
    sim_record_open(*m.sim).device_mask = 1;
    m.write(5, 0x1);
    // Two ticks would complete the interval twice, but the first completion stops the run, hence a
    // single hit.
    sim_advance(*m.sim, 2 * tick);
    EXPECT_FALSE(m.sim->running);
    EXPECT_EQ(m.sim->record->device_hits, 1u);
}

TEST(nut_clock, leaves_as_it_came) {
    NutMachine m("coconut");
    const std::string before = machine_state(m);
    chip* clock = phineas_install(*m.sim, nullptr, chip_type::nut_phineas, 0, 0);
    EXPECT_FALSE(phineas_install(*m.sim, nullptr, chip_type::nut_phineas, 0, 0)) << "there is one";
    // The chip is removed with a flag raised, and the machine must still end in its former state.
    m.r().set_ext_flag(13, true);
    sim_remove_chip(*m.sim, *clock);
    EXPECT_EQ(machine_state(m), before);
}

}  // namespace
