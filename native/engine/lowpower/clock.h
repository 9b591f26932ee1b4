// The calendar of the board's clock chip.
#pragma once

#include "engine/lowpower/board.h"

struct lp_civil {
    int year, month, day, hour, minute, second;
};
lp_civil lp_civil_of(double time);       // rounded down to whole seconds
int64_t lp_seconds_of(const lp_civil&);  // since 1970; a day past the month's end runs over
double lp_rtc_time(const lp_rtc&, double host_time);
void lp_rtc_set_time(lp_rtc&, double host_time, double clock_time);
// The clock shows the host's local time.
void lp_rtc_sync(lp_rtc&, double host_time);
