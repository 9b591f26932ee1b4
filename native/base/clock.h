// The host's clocks in microseconds.
#pragma once

#include <cstdint>

// Since the first call in this process; it only goes forward.
uint64_t get_elapsed_time_us();

// Since 1970-01-01 in universal time, as the host's wall clock has it.
int64_t get_wall_clock_us();

// What the local time is ahead of universal time at that moment.
int64_t get_time_zone_us(int64_t wall_clock_us);
