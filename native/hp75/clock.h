// The HP-75's clock: a count of 1/16384 s. The operating system adds an offset of its own to it,
// which is the time that the user sees.
#pragma once

#include "hp75/machine.h"

struct hp75_date {
    int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0;
};

void hp75_advance_time(hp75_machine&, double seconds);
void hp75_set_clock(hp75_machine&, const hp75_date&);
// Has it show the host's local time. Its own count only goes forward, so that no appointment is
// missed.
void hp75_set_right(hp75_machine&);
hp75_date hp75_local_time();
// Seconds that the HP-75's clock is behind the date; negative when it is ahead.
double hp75_clock_behind(const hp75_machine&, const hp75_date&);
