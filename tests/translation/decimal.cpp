/*
 * Does decimal arithmetic by working in 128-bit integers and handing the outcome to made, which
 * rounds it to ten digits and gives it the one form a stored number may have. A nonzero value is
 * mantissa * 10^(exponent - 9) with 10^9 <= |mantissa| < 10^10, and zero has both fields 0, so the
 * defaulted == can compare field by field.
 */
#include "decimal.h"

#include <cmath>
#include <cstdio>
#include <cstdlib>

namespace {

constexpr int64_t lowest = 1'000'000'000, beyond = 10 * lowest;

__int128 power(int exponent) {
    __int128 result = 1;
    while (exponent-- > 0) result *= 10;
    return result;
}

}  // namespace

decimal decimal::made(__int128 digits, int exponent) {
    const bool negative = digits < 0;
    if (negative) digits = -digits;
    decimal result;
    if (digits == 0) return result;
    int last = 0;
    for (; digits >= beyond; exponent++) {
        last = static_cast<int>(digits % 10);
        digits /= 10;
    }
    // The last digit cut decides, so halves go away from zero. 99999999995 is cut to 9999999999
    // with last 5, rises to 10^10 and becomes 10^9 with the exponent one higher.
    if (last >= 5 && ++digits == beyond) {
        digits /= 10;
        exponent++;
    }
    for (; digits < lowest; exponent--) digits *= 10;
    exponent += 9;
    // Underflow gives 0, overflow sticks at 9.999999999e99 with its sign.
    if (exponent < -99) return result;
    if (exponent > 99) {
        digits = beyond - 1;
        exponent = 99;
    }
    result.mantissa = static_cast<int64_t>(negative ? -digits : digits);
    result.exponent = exponent;
    return result;
}

decimal decimal::of(long double value) {
    if (std::isnan(value)) return {};
    if (std::isinf(value)) return made(value < 0 ? -(beyond - 1) : beyond - 1, 90);
    char text[64];
    std::snprintf(text, sizeof text, "%.9Le", value);
    int64_t digits = 0;
    const char* c = text + (*text == '-');
    for (; *c != 'e'; c++)
        if (*c != '.') digits = digits * 10 + *c - '0';
    return made(*text == '-' ? -digits : digits, std::atoi(c + 1) - 9);
}

long double decimal::value() const { return std::strtold(text().c_str(), nullptr); }

std::string decimal::text() const {
    return std::to_string(mantissa) + "e" + std::to_string(exponent - 9);
}

decimal operator+(decimal a, decimal b) {
    if (a.zero()) return b;
    if (b.zero()) return a;
    if (a.exponent < b.exponent) std::swap(a, b);
    const int distance = a.exponent - b.exponent;
    // Up to 20 places the scaled mantissa stays below 10^30, well within 128 bits; further apart,
    // b cannot reach the ten digits.
    if (distance > 20) return a;
    return decimal::made(a.mantissa * power(distance) + b.mantissa, b.exponent - 9);
}

decimal operator*(decimal a, decimal b) {
    return decimal::made(static_cast<__int128>(a.mantissa) * b.mantissa,
                         a.exponent + b.exponent - 18);
}

decimal operator/(decimal a, decimal b) {
    // The 18 extra places leave a nonzero quotient at least 18 digits, enough for made to round.
    return decimal::made(a.mantissa * power(18) / b.mantissa, a.exponent - b.exponent - 18);
}

std::strong_ordering operator<=>(decimal a, decimal b) {
    const int64_t difference = (a - b).mantissa;
    return difference <=> 0;
}

decimal decimal::whole() const {
    if (exponent < 0) return {};
    if (exponent >= 9) return *this;
    const int64_t unit = static_cast<int64_t>(power(9 - exponent));
    return made(mantissa / unit * unit, exponent - 9);
}

decimal decimal::rounded(int places) const {
    const int dropped = 9 - exponent - places;
    if (dropped <= 0) return *this;
    // With ten digits dropped, 0.006 at two places still rounds up to 0.01; with more, the value
    // is below half a unit.
    if (dropped > 10) return {};
    const __int128 unit = power(dropped);
    const __int128 size = mantissa < 0 ? -mantissa : mantissa;
    const __int128 kept = (size + unit / 2) / unit * unit;
    return made(mantissa < 0 ? -kept : kept, exponent - 9);
}

decimal decimal::significant(int digits) const { return rounded(digits - 1 - exponent); }

bool nearly_equal(decimal a, decimal b) {
    if (a == b) return true;
    const long double x = a.value(), y = b.value();
    return std::fabs(x - y) <= 2e-9L * std::max(std::fabs(x), std::fabs(y));
}
