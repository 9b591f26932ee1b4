/*
 * Keeps the HP-75's clock running and in step with the host. The time shown is the sum of a 40-bit
 * counter and an offset in the machine's memory, less a constant, so it can be corrected in either
 * part. Dates are turned into ticks by the HP-75's own calendar, and the two times are compared
 * modulo 48 bits. Setting the clock right prefers to advance the counter and falls back on the
 * offset.
 */
#include "hp75/clock.h"

#include <algorithm>
#include <cmath>
#include <ctime>

#include "base/clock.h"
#include "core/settings.h"
#include "hp75/memory.h"

namespace {

constexpr uint64_t per_second = 16384;
constexpr uint64_t count_mask = (uint64_t{1} << 40) - 1, time_mask = (uint64_t{1} << 48) - 1;
constexpr uint64_t system_offset = 0xAC78'6FE0'0000;
constexpr uint16_t offset_address = 0x8394;
// Corrections carry into the seventh byte, but the time shown is made from the lower six.
constexpr int offset_bytes = 7, used_offset_bytes = 6;

uint64_t read_offset(const hp75_machine& m, int bytes) {
    uint64_t value = 0;
    for (int n = 0; n < bytes; ++n)
        value |= uint64_t{*hp75_peek(m, static_cast<uint16_t>(offset_address + n))} << 8 * n;
    return value;
}

// A negative difference arrives as its two's complement, and the unsigned sum wraps to the right
// result.
void add_to_offset(hp75_machine& m, uint64_t difference) {
    const uint64_t value = read_offset(m, offset_bytes) + difference;
    for (int n = 0; n < offset_bytes; ++n)
        hp75_poke(m, static_cast<uint16_t>(offset_address + n),
                  static_cast<uint8_t>(value >> 8 * n));
}

uint64_t shown_time(const hp75_machine& m) {
    return (m.clock.timer + read_offset(m, used_offset_bytes) - system_offset) & time_mask;
}

// The HP-75 counts days as its operating system does: every fourth year is a leap year, and so is
// 2000, but 2001 begins as if it were not.
uint64_t time_of(const hp75_date& date) {
    const int year = date.year % 100;
    // Year 0 adds no leap day to the years after it: 31 December 2000 is day 366, and so is 1
    // January 2001.
    int days = 365 * year + (year - 1) / 4 + date.day;
    for (int month = 1; month < date.month; ++month)
        days += month == 2                                              ? (date.year % 4 ? 28 : 29)
                : month == 4 || month == 6 || month == 9 || month == 11 ? 30
                                                                        : 31;
    // In 64 bits, as a century has over three thousand million seconds.
    const int64_t minutes = (int64_t{days} * 24 + date.hour) * 60 + date.minute;
    return static_cast<uint64_t>(minutes * 60 + date.second) * per_second;
}

}  // namespace

void hp75_advance_time(hp75_machine& m, double seconds) {
    // Written this way round, the test also turns away a NaN.
    if (!(seconds > 0)) return;
    // What is short of a tick is kept for the next call: 0.0001 s is 1.6384 ticks, of which 1 is
    // counted and 0.6384 stays.
    m.clock.fraction += seconds * per_second;
    const double whole = std::floor(m.clock.fraction);
    m.clock.fraction -= whole;
    const uint64_t count = m.clock.timer + static_cast<uint64_t>(std::fmod(whole, 0x1p40));
    m.clock.timer = count & count_mask;
    if (count > count_mask) m.clock.wrong = true;  // it begins again, two years ago
}

void hp75_set_clock(hp75_machine& m, const hp75_date& date) {
    const uint64_t offset = read_offset(m, used_offset_bytes);
    // Solves shown_time for the timer, but keeps 40 bits, so the result agrees with the date
    // modulo 2^26 seconds.
    m.clock.timer = (time_of(date) + system_offset - offset) & count_mask;
}

double hp75_clock_behind(const hp75_machine& m, const hp75_date& date) {
    const uint64_t behind = (time_of(date) - shown_time(m)) & time_mask;
    const auto difference = static_cast<int64_t>(behind << 16) >> 16;  // 48 bits with a sign
    return static_cast<double>(difference) / per_second;
}

hp75_date hp75_local_time() {
    const int64_t now = settings().wall_clock();
    // The zone is added beforehand so that gmtime_r yields local fields.
    const std::time_t seconds = (now + get_time_zone_us(now)) / 1'000'000;
    std::tm t{};
    gmtime_r(&seconds, &t);
    return {t.tm_year + 1900, t.tm_mon + 1, t.tm_mday, t.tm_hour, t.tm_min, t.tm_sec};
}

void hp75_set_right(hp75_machine& m) {
    constexpr double longest = 0x1p25;  // half of what the count holds: more, and it began again
    const double behind = hp75_clock_behind(m, hp75_local_time());
    const double left = static_cast<double>(count_mask - m.clock.timer) / per_second;
    // Advancing must stay below the counter's end, or it would wrap and be marked wrong. If the
    // clock is ahead or too far behind, the offset takes the difference and the counter stays.
    if (behind > 0 && behind < std::min(longest, left))
        hp75_advance_time(m, behind);
    else
        add_to_offset(m, static_cast<uint64_t>(static_cast<int64_t>(behind * per_second)));
    m.clock.wrong = false;
}
