/*
 * Drives a small calculator with ticks of 10 ms and compares the cycles it ran with the time that
 * passed. The fixture opens the calculator and lets it run for a moment before each test; the
 * tests then change its speed, pause it, or give it a clock chip that follows a false host clock.
 * The settings are shared by the whole process, so whatever a test changes there has to be put
 * back.
 */
#include "core/clock.h"

#include <gtest/gtest.h>

#include <cmath>

#include "core/calculator.h"
#include "core/settings.h"
#include "engine/digits.h"
#include "engine/nut/phineas.h"
#include "mini_calculator.h"

namespace {
constexpr double cycles_per_second = 220000.0 / 56;

class Time : public testing::Test {
protected:
    void SetUp() override {
        std::string error;
        app = qd_open(mini.path(), error);
        ASSERT_TRUE(app) << error;
        run(0.1);
    }
    void TearDown() override { settings().host_clock = true; }
    // The small limit absorbs rounding: taking 0.01 from 1 a hundred times can leave a tiny rest,
    // and one more tick would add about 39 cycles where the tests allow 2.
    void run(double seconds) {
        for (; seconds > 1e-9; seconds -= 0.01) qd_tick(*app, 0.01);
    }
    MiniCalculator mini;
    std::unique_ptr<qdq_app> app;
};

TEST_F(Time, PassesAtTheChosenSpeed) {
    for (const auto& speed : speeds) {
        ASSERT_TRUE(qd_set_speed(*app, speed.factor));
        const uint64_t start = app->clock.cycles;
        run(1);
        const double ran = static_cast<double>(app->clock.cycles - start);
        // What sleeps is not hurried.
        EXPECT_NEAR(ran, cycles_per_second * (speed.factor ? speed.factor : 1), 2) << speed.label;
    }
    // A refused speed leaves the old one in force, which is 0 here because the list of speeds ends
    // with that factor. NaN needs a case of its own, as each comparison with it is false.
    for (const double refused : {-1.0, 0.05, 16.5, std::nan("")}) {
        EXPECT_FALSE(qd_set_speed(*app, refused));
        EXPECT_EQ(app->clock.speed, 0);
    }
}

// With a program that never ends.
TEST_F(Time, IsAsShortAsPossible) {
    for (int address = 0; address < 16; ++address)
        app->machine.sim->ops->write_rom(*app->machine.sim, 0, address, 0x3FB);  // GONC -1
    // The key wakes the calculator, for one that sleeps keeps its normal pace even at speed 0. The
    // bound below is 16 * 0.2 * 3928.6, about 12571 cycles.
    qd_key(*app, 1, '7');
    ASSERT_TRUE(qd_set_speed(*app, 0));
    const uint64_t start = app->machine.sim->cycle_count;
    run(0.2);
    EXPECT_GT(static_cast<double>(app->machine.sim->cycle_count - start),
              16 * 0.2 * cycles_per_second);
}

TEST_F(Time, StandsStillInAPause) {
    // qd_pause works as a switch: the first call stops the clock, lets go of the held key and
    // returns true; the second returns false and cycles are counted again.
    qd_key(*app, 1, '7');
    EXPECT_TRUE(qd_pause(*app)) << "it was running";
    EXPECT_TRUE(app->machine.keys_down.empty());
    const uint64_t start = app->clock.cycles;
    run(1.5);
    EXPECT_EQ(app->clock.cycles, start);
    EXPECT_TRUE(qd_idle(*app));
    EXPECT_FALSE(qd_pause(*app));
    run(0.1);
    EXPECT_GT(app->clock.cycles, start);
}

// The HP-41's clock chip, in a machine that will do.
TEST_F(Time, OfTheClockChipIsTheHosts) {
    chip* clock = phineas_install(*app->machine.sim, nullptr, chip_type::nut_phineas, 0, 0);
    ASSERT_TRUE(clock);
    ASSERT_TRUE(sim_write_register(*clock, sim_find_register(*clock, "status"), 0,
                                   1 << 6));  // clock A runs
    const auto hundredths = [&] {
        return static_cast<int>(bcd_to_binary(*sim_register(*clock, "clock", 0), 14));
    };
    // Static, so that the lambda below can read it without a capture. It counts microseconds:
    // 90'000'000 more are 90 seconds, or 9000 hundredths on the chip.
    static int64_t now;
    now = 1'000'000;
    settings().wall_clock = [] { return now; };

    run(0.5);
    EXPECT_EQ(hundredths(), 0) << "the host's clock stands still";
    now += 90'000'000;
    run(0.01);
    EXPECT_NEAR(hundredths(), 9000, 1) << "the computer slept";
    for (int n = 0; n < 1000; ++n) {
        now += 10'000;
        run(0.01);
    }
    EXPECT_NEAR(hundredths(), 10000, 1);
    // An hour back must not be taken off the chip's time. The tick in between lets it notice the
    // jump, after which the next second counts as usual: 10000 + 100.
    now -= 3'600'000'000;
    run(0.01);
    now += 1'000'000;
    run(0.01);
    EXPECT_NEAR(hundredths(), 10100, 1) << "set back";

    settings().host_clock = false;
    // Now 4 * 3928.6 cycles pass in a second, and at 67 for each hundredth the chip gains about
    // 235 in place of 100.
    qd_set_speed(*app, 4);
    const int before = hundredths();
    run(1);
    // It counts the processor's cycles, which are fewer here than in an HP-41.
    EXPECT_NEAR(hundredths() - before, 4 * cycles_per_second / 67, 2);
    settings().wall_clock = get_wall_clock_us;
}
}  // namespace
