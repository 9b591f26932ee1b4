#include "base/clock.h"

#include <chrono>

uint64_t get_elapsed_time_us() {
    using clock = std::chrono::steady_clock;
    static const clock::time_point start = clock::now();
    return static_cast<uint64_t>(
        std::chrono::duration_cast<std::chrono::microseconds>(clock::now() - start).count());
}
