// Battery voltage and temperature, as readings of the converter from which the firmware's own
// conversions, in whole numbers, get them back.
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <tuple>

#include "engine/lowpower/board_parts.h"

namespace {

constexpr int full_scale = 1023;
constexpr int reference = 2095104;  // 2.048 V over the whole range, in the firmware's units

int temperature_error(int indicator, int supply, int celsius) {
    return std::abs((reference - 2048 * indicator) / supply * 128 / 338 + celsius - 512);
}

struct indicator_reading {
    int error = 1 << 30;
    int value = 0;
};
indicator_reading best_indicator(int supply, int celsius) {
    indicator_reading best;
    for (int n = 0; n <= full_scale; ++n)
        if (const int error = temperature_error(n, supply, celsius); error < best.error)
            best = {error, n};
    return best;
}

int voltage_error(int supply, int centivolts) {
    return std::abs(52429 / (supply / 4) - centivolts);
}

// The fixed voltage reference measured against the supply. Of the readings that give the voltage
// back equally well, the one that leaves the temperature its best reading.
int supply_reading(double volts, int celsius) {
    const double supply = std::clamp(volts, 2.1, 5.5);
    const int centivolts = static_cast<int>(std::lround(100 * supply));
    const double ideal = reference / (1000 * supply);
    const int middle = static_cast<int>(std::lround(ideal));
    const int first = std::max(middle - 8, 8), last = std::min(middle + 8, full_scale);
    int least = voltage_error(first, centivolts);
    for (int n = first; n <= last; ++n) least = std::min(least, voltage_error(n, centivolts));

    std::tuple<int, double, int> best{1 << 30, 0, 0};
    for (int n = first; n <= last; ++n)
        if (voltage_error(n, centivolts) == least)
            best = std::min(best, {best_indicator(n, celsius).error, std::abs(n - ideal), n});
    return std::get<2>(best);
}

}  // namespace

int lp_adc_reading(const lp_board& b, int channel) {
    constexpr int temperature_indicator = 30, fixed_reference = 31;
    if (channel != temperature_indicator && channel != fixed_reference) return 0;
    const int celsius = static_cast<int>(std::lround(b.celsius));
    const int supply = supply_reading(b.volts, celsius);
    return channel == fixed_reference ? supply : best_indicator(supply, celsius).value;
}
