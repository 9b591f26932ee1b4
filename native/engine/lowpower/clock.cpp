// The board's clock chip: it follows the host's clock at a distance, and wakes the core by its
// interrupt line.
#include "engine/lowpower/clock.h"

#include <chrono>
#include <cmath>
#include <ctime>

#include "engine/lowpower/board_parts.h"

namespace {

// Emulates a clock chip whose time is not counted but computed, as the host's time plus an offset.
// SPI bytes reach lp_clock_byte, which reads or writes registers at an address that moves on by
// itself; written date and time take effect when lp_select_clock ends the transaction. After each
// run of the core, lp_clock_step compares the time with that of the run before and raises the
// flags for what has passed. Any change to flags or enables goes through lp_update_interrupt,
// which sets the line to the core.
enum : unsigned {
    control_1 = 0,
    control_2 = 1,
    control_3 = 2,
    seconds = 3,
    minutes,
    hours,
    days,
    weekdays,
    months,
    years,
    second_alarm,
    minute_alarm,
    hour_alarm,
    clkout = 15,
    timestamp = 0x13,  // seconds, minutes, hours, days, months, years
};

// Control 1.
constexpr uint8_t second_interrupt = 0x01, minute_interrupt = 0x02, mode_12h = 0x04, tsf1 = 0x10;
// Control 2.
constexpr uint8_t alarm_enable = 0x02, alarm_flag = 0x10, tsf2 = 0x20, msf = 0x80;

constexpr int64_t day_seconds = 86400;

uint8_t bcd(int value) { return static_cast<uint8_t>(value / 10 << 4 | value % 10); }
int from_bcd(int value) { return (value >> 4) * 10 + (value & 15); }
// The double remainder keeps years before 2000 positive: 1999 gives -1, then 99.
uint8_t year_bcd(int year) { return bcd(((year - 2000) % 100 + 100) % 100); }

// Without a callback the time is 0, which lp_clock_step takes as not having run yet.
double host_time(const lp_board& b) { return b.on.wall_clock ? b.on.wall_clock() : 0; }
lp_civil now(const lp_board& b) { return lp_civil_of(lp_rtc_time(b.rtc, host_time(b))); }

bool shows_12_hours(const lp_rtc& rtc) { return rtc.registers[control_1] & mode_12h; }

uint8_t hours_register(const lp_rtc& rtc, int hour) {
    constexpr uint8_t pm = 0x20;
    if (!shows_12_hours(rtc)) return bcd(hour);
    // In 12-hour mode, hour 0 becomes 0x12, hour 12 becomes 0x32 and hour 15 becomes 0x23.
    return static_cast<uint8_t>(bcd(hour % 12 ? hour % 12 : 12) | (hour >= 12 ? pm : 0));
}

int hour_of(const lp_rtc& rtc, uint8_t value) {
    if (!shows_12_hours(rtc)) return from_bcd(value & 0x3F);
    // The remainder turns 12 into 0 before the afternoon's 12 is added: 0x12 gives 0, and 0x32
    // gives 12.
    return from_bcd(value & 0x1F) % 12 + (value & 0x20 ? 12 : 0);
}

uint8_t read_register(const lp_board& b, unsigned address) {
    const uint8_t stored = b.rtc.registers[address];
    switch (address) {
        case seconds:
            // Bit 7, the flag for a stopped oscillator, is the one part of this register that does
            // not come from the running time.
            return static_cast<uint8_t>(bcd(now(b).second) | (stored & 0x80));
        case minutes:
            return bcd(now(b).minute);
        case hours:
            return hours_register(b.rtc, now(b).hour);
        case days:
            return bcd(now(b).day);
        case months:
            return bcd(now(b).month);
        case years:
            return year_bcd(now(b).year);
        case clkout:
            return stored & 0xE7;
    }
    return stored;
}

// Date and time wait in their registers until the transaction ends.
void write_register(lp_board& b, unsigned address, uint8_t value) {
    uint8_t& stored = b.rtc.registers[address];
    switch (address) {
        case seconds:
            stored = value & 0x7F;
            return;
        case weekdays:
            stored = value & 7;
            return;
        case minutes:
        case hours:
        case days:
        case months:
        case years:
            stored = value;
            return;
        case control_1:
            stored = value & 0x7F;
            break;
        case control_2:
            stored = value & 0xBF;
            break;
        case control_3:
            // Bits 2 and 3 keep their stored value, so the firmware cannot change them by writing.
            stored = static_cast<uint8_t>((value & 0xF3) | (stored & 0x0C));
            break;
        default:
            stored = value;
    }
    // The chip's clock output feeds the core's timer input, so a new frequency must be passed on
    // at once.
    if (address == clkout) b.pic.t1cki_hz = lp_clock_output_hz(b.rtc);
    lp_update_interrupt(b);
}

// All that a transaction has written counts at once: field by field, the 31st would not survive a
// month that is still February.
void finish_writing(lp_board& b) {
    // The position is 1 before the command, 2 after it, and grows with each byte. Seven bytes from
    // register 3 on leave position 9 and address 10: 7 were written, and the first was 10 - 7 = 3.
    const unsigned written = b.clk_pos - 2u;  // after the command
    const unsigned first = (b.clk_address - written) & 31;
    // The distance is taken modulo 32, so a run that passes register 31 and goes on at 0 is
    // covered too.
    const auto was_written = [&](unsigned address) { return ((address - first) & 31) < written; };
    const auto& registers = b.rtc.registers;
    const double host = host_time(b);
    // Starts from the time now, so fields that were not written keep their running value.
    lp_civil time = lp_civil_of(lp_rtc_time(b.rtc, host));
    bool changed = false;
    const auto take = [&](unsigned address, int& field, int value) {
        if (!was_written(address)) return;
        field = value;
        changed = true;
    };
    take(seconds, time.second, from_bcd(registers[seconds]));
    take(minutes, time.minute, from_bcd(registers[minutes] & 0x7F));
    take(hours, time.hour, hour_of(b.rtc, registers[hours]));
    take(days, time.day, from_bcd(registers[days] & 0x7F));
    take(months, time.month, from_bcd(registers[months] & 0x7F));
    take(years, time.year, 2000 + from_bcd(registers[years]));
    // A bad month or day discards the whole new time. A day 31 in a shorter month passes, and
    // lp_seconds_of carries it into the next month.
    const bool valid = time.month >= 1 && time.month <= 12 && time.day >= 1 && time.day <= 31;
    if (changed && valid) lp_rtc_set_time(b.rtc, host, static_cast<double>(lp_seconds_of(time)));
    // Holds when the transaction began at register 0 and went at least as far as the years. The
    // callback comes after the new offset is set, so it may replace it, as lp_calc does with the
    // host's local time.
    if (first == 0 && written > years && b.on.clock_set) b.on.clock_set();
}

void record_timestamp(lp_board& b) {
    const lp_civil time = now(b);
    const uint8_t fields[] = {bcd(time.second), bcd(time.minute), bcd(time.hour),
                              bcd(time.day),    bcd(time.month),  year_bcd(time.year)};
    for (unsigned n = 0; n < 6; ++n) b.rtc.registers[timestamp + n] = fields[n];
}

void raise(lp_board& b, uint8_t flag) {
    b.rtc.registers[control_2] |= flag;
    lp_update_interrupt(b);
}

// The alarm's time today or yesterday lies after `before` and not after `time`.
bool alarm_passed(const lp_rtc& rtc, double before, double time) {
    constexpr uint8_t disabled = 0x80;  // any value will do
    const lp_civil civil = lp_civil_of(time);
    const auto field = [&](unsigned address, int current) {
        const uint8_t value = rtc.registers[address];
        // A field with bit 7 set matches any value, so the current one is put in: with only minute
        // 30 and second 0 enabled, the alarm falls at half past the current hour.
        return value & disabled ? current : from_bcd(value);
    };
    const int hour = field(hour_alarm, civil.hour), minute = field(minute_alarm, civil.minute),
              second = field(second_alarm, civil.second);
    // Such a time does not exist in a day, so the alarm stays silent.
    if (hour > 23 || minute > 59 || second > 59) return false;
    const auto today = static_cast<double>(
        lp_seconds_of({civil.year, civil.month, civil.day, hour, minute, second}));
    const auto passed = [&](double alarm) { return alarm > before && alarm <= time; };
    // Yesterday counts when a step crosses midnight. For an alarm at 23:59:59 and a step from
    // 23:59:58 to 00:00:01, today's alarm is still ahead, but yesterday's lies within the step.
    return passed(today) || passed(today - day_seconds);
}

}  // namespace

lp_civil lp_civil_of(double time) {
    using namespace std::chrono;
    // Rounds down also before 1970: -0.5 becomes -1, which is 23:59:59 on the last day of 1969.
    const sys_seconds whole{std::chrono::seconds{static_cast<int64_t>(std::floor(time))}};
    const auto midnight = floor<std::chrono::days>(whole);
    const year_month_day date{midnight};
    const hh_mm_ss clock{whole - midnight};
    return {static_cast<int>(date.year()),
            static_cast<int>(static_cast<unsigned>(date.month())),
            static_cast<int>(static_cast<unsigned>(date.day())),
            static_cast<int>(clock.hours().count()),
            static_cast<int>(clock.minutes().count()),
            static_cast<int>(clock.seconds().count())};
}

int64_t lp_seconds_of(const lp_civil& time) {
    using namespace std::chrono;
    const sys_days first{year{time.year} / time.month / 1};
    // Counts from the first of the month, so a day past its end runs on: 31 April gives 1 May. The
    // month itself must be from 1 to 12.
    const int64_t day = first.time_since_epoch().count() + time.day - 1;
    return day * day_seconds + time.hour * 3600 + time.minute * 60 + time.second;
}

double lp_rtc_time(const lp_rtc& rtc, double host_time) { return host_time + rtc.offset; }

void lp_rtc_set_time(lp_rtc& rtc, double host_time, double clock_time) {
    rtc.offset = clock_time - host_time;
}

void lp_rtc_sync(lp_rtc& rtc, double host_time) {
    const auto whole = static_cast<time_t>(std::floor(host_time));
    std::tm local{};
    localtime_r(&whole, &local);
    rtc.registers[seconds] &= 0x7F;
    rtc.registers[weekdays] = static_cast<uint8_t>(local.tm_wday);
    // The local time is converted as if it were UTC, so the offset becomes the zone's distance:
    // 3600 for one hour east. Both sides are whole seconds, and the clock keeps the host's
    // fraction.
    const int64_t shown = lp_seconds_of({local.tm_year + 1900, local.tm_mon + 1, local.tm_mday,
                                         local.tm_hour, local.tm_min, local.tm_sec});
    lp_rtc_set_time(rtc, static_cast<double>(whole), static_cast<double>(shown));
}

uint32_t lp_clock_output_hz(const lp_rtc& rtc) {
    constexpr uint32_t frequencies[] = {32768, 16384, 8192, 4096, 2048, 1024, 1, 0};
    return frequencies[rtc.registers[clkout] & 7];
}

void lp_select_clock(lp_board& b, bool selected) {
    // select_chips calls this at every change of the pins. Without this test, a change elsewhere
    // would set the position back to 1 in the middle of a transaction.
    if (selected == b.clk_selected) return;
    b.clk_selected = selected;
    if (selected)
        b.clk_pos = 1;
    else if (!b.clk_read && b.clk_pos > 2)
        finish_writing(b);
}

uint8_t lp_clock_byte(lp_board& b, uint8_t sent) {
    const bool command = b.clk_pos == 1;
    // Stops at the top instead of wrapping, or a very long transaction would come round to 1 and
    // have a data byte taken for a command.
    if (b.clk_pos < 0xFFFF) ++b.clk_pos;
    if (command) {
        // Bit 7 asks for reading and the low five bits give the first register: 0x83 reads from
        // register 3 on.
        b.clk_read = sent & 0x80;
        b.clk_address = sent & 0x1F;
        return 0;
    }
    const unsigned address = b.clk_address;
    b.clk_address = (address + 1) & 0x1F;
    if (b.clk_read) return read_register(b, address);
    write_register(b, address, sent);
    return 0;
}

// Low while a flag is set whose interrupt is enabled.
void lp_update_interrupt(lp_board& b) {
    const uint8_t r0 = b.rtc.registers[control_1], r1 = b.rtc.registers[control_2],
                  r2 = b.rtc.registers[control_3];
    const bool timestamp_flag = r0 & tsf1 || r1 & tsf2;
    // The line is worked out anew from all flags, so it goes high again only when no enabled flag
    // is left.
    const bool interrupt = r1 & msf || (r1 & alarm_flag && r1 & alarm_enable) ||
                           (timestamp_flag && r1 & 0x04) || (r1 & 0x08 && r1 & 0x01) ||
                           (r2 & 0x08 && r2 & 0x02) || (r2 & 0x04 && r2 & 0x01);
    lp_pic_set_pins(b.pic, 1, interrupt ? 0 : 1, 1);
}

void lp_clock_step(lp_board& b) {
    const double wall = host_time(b), last = b.last_wall;
    b.last_wall = wall;
    // Both times use the present offset, so setting the clock does not look like time passing.
    const double before = lp_rtc_time(b.rtc, last), time = lp_rtc_time(b.rtc, wall);
    // Skips the first run, and any step in which the host's clock stood still or went back.
    if (!(last > 0) || !(time > before)) return;
    const uint8_t ticks = b.rtc.registers[control_1] & (second_interrupt | minute_interrupt);
    const double unit = ticks & minute_interrupt ? 60 : 1;
    // One flag is raised however many boundaries the step crossed. For minutes, 59.9 to 60.1 goes
    // from 0 to 1 and counts. If both interrupts are enabled, the minute decides.
    if (ticks && std::floor(time / unit) != std::floor(before / unit)) raise(b, msf);
    if (b.rtc.registers[control_2] & alarm_enable && alarm_passed(b.rtc, before, time))
        raise(b, alarm_flag);
}

void lp_board_set_power(lp_board& b, bool on) {
    const uint8_t before = b.ts;
    b.ts = on ? 0 : 1;
    if (before != b.ts) {
        // Set only when power comes back, while the flag in control 1 marks changes in both
        // directions.
        if (on) b.rtc.registers[control_2] |= tsf2;
        // The first flag tells of the switch-over to the battery, and of the way back from it.
        if (before < 2) b.rtc.registers[control_1] |= tsf1;
        record_timestamp(b);
    }
    lp_update_interrupt(b);
}
