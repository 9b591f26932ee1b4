// The HP-75's clock beside the calendar, and beside the computer's.
#include "hp75/clock.h"

#include "base/clock.h"
#include "core/settings.h"
#include "hp75_machine.h"

namespace {

// Checks the clock by the seconds that hp75_clock_behind returns for a date, first between two
// dates and then against a computer's time that the tests make up. They hand that time over
// through settings().wall_clock, in microseconds, and move it by hand. TearDown puts the real
// function back, so that no later test reads the made-up time.
struct Hp75Clock : Hp75Machine {
    void TearDown() override { settings().wall_clock = get_wall_clock_us; }
};

constexpr int hour = 3600, day = 24 * hour;

TEST_F(Hp75Clock, KnowsHowLongMonthsAre) {
    const struct {
        hp75_date from;
        int days;
        hp75_date to;
    } cases[]{
        {{2027, 2, 28}, 1, {2027, 3, 1}},         {{2028, 2, 28}, 2, {2028, 3, 1}},
        {{2027, 12, 31}, 1, {2028, 1, 1}},        {{2028, 12, 31}, 1, {2029, 1, 1}},
        {{2026, 4, 30, 6}, 92, {2026, 7, 31, 6}},
    };
    // The difference of the two calls cancels whatever the clock itself shows. From April 30 to
    // July 31 it is 31 + 30 + 31 = 92 days.
    for (const auto& [from, days, to] : cases)
        EXPECT_EQ(hp75_clock_behind(machine(), to) - hp75_clock_behind(machine(), from), days * day)
            << to.year << '-' << to.month;
}

TEST_F(Hp75Clock, IsSetRightInEitherDirection) {
    static int64_t now;
    // The lambda captures nothing and can read now only because that is static.
    settings().wall_clock = [] { return now; };
    for (const int behind : {2 * hour, -2 * hour, 1000 * day, -1000 * day}) {
        now = int64_t{1'800'000'000} * 1'000'000;
        hp75_set_right(machine());
        now += int64_t{behind} * 1'000'000;
        // Without this check a clock that ignores the step would pass as well.
        EXPECT_NE(hp75_clock_behind(machine(), hp75_local_time()), 0);
        hp75_set_right(machine());
        EXPECT_EQ(hp75_clock_behind(machine(), hp75_local_time()), 0) << behind;
    }
}

// After two years its count is full, while it runs or while the program is closed.
TEST_F(Hp75Clock, IsRightWhenItsCountBeginsAgain) {
    static int64_t now;
    settings().wall_clock = [] { return now; };
    machine().follows_host_clock = true;
    for (const bool runs : {true, false}) {
        now = int64_t{1'800'000'000} * 1'000'000;
        // At 16384 counts a second, 2^40 counts last 67108864 seconds, about 777 days. The count
        // starts 60 seconds before that, so the hour below passes over its end.
        machine().clock.timer = (uint64_t{1} << 40) - 16384 * 60;
        hp75_set_right(machine());
        now += int64_t{hour} * 1'000'000;
        if (runs) hp75_advance_time(machine(), hour);
        // With the program closed only the computer's time moves on, and this mark makes the clock
        // be set again during run(1).
        machine().clock.wrong |= !runs;
        run(1);
        EXPECT_EQ(hp75_clock_behind(machine(), hp75_local_time()), 0) << runs;
    }
}

}  // namespace
