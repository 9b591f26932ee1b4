// A microsecond clock that only goes forward.
#pragma once

#include <cstdint>

// Microseconds since the first call in this process.
uint64_t get_elapsed_time_us();
