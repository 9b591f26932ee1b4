/*
 * Reads the steady clock for spans and the system clock for dates, and takes the zone's offset
 * from the C library.
 */
#include "base/clock.h"

#include <chrono>
#include <ctime>

namespace {
template <class Duration>
auto microseconds(Duration duration) {
    return std::chrono::duration_cast<std::chrono::microseconds>(duration).count();
}
}  // namespace

uint64_t get_elapsed_time_us() {
    using clock = std::chrono::steady_clock;
    // Set once, by the first call, which therefore returns about 0.
    static const clock::time_point start = clock::now();
    return static_cast<uint64_t>(microseconds(clock::now() - start));
}

int64_t get_wall_clock_us() {
    return microseconds(std::chrono::system_clock::now().time_since_epoch());
}

int64_t get_time_zone_us(int64_t wall_clock_us) {
    const auto seconds = static_cast<std::time_t>(wall_clock_us / 1'000'000);
    std::tm local{};
    // The offset is in seconds: 3600 becomes 3'600'000'000. A failed conversion counts as
    // universal time.
    return localtime_r(&seconds, &local) ? int64_t{local.tm_gmtoff} * 1'000'000 : 0;
}
