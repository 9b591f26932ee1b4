// The four operations and the square root against exact arithmetic on whole numbers.
#include <gtest/gtest.h>

#include <random>

#include "calculator.h"
#include "engine/digits.h"

namespace {

using whole = __int128;

// Stands for digits * 10^(exponent - 9), with the sign apart.
struct number {
    bool negative = false;
    int64_t digits = 0;  // ten of them, the first not 0; or 0
    int exponent = 0;    // of the first digit

    uint64_t packed() const {
        if (!digits) return 0;
        // A negative exponent is written as its complement to 1000: -3 becomes 997.
        const auto exponent_digits = static_cast<uint64_t>((exponent + 1000) % 1000);
        // Sign, ten digits and three exponent digits, four bits each: -2.5 is 9 2500000000 000.
        return (negative ? uint64_t{9} << 52 : 0) |
               binary_to_bcd(static_cast<uint64_t>(digits), 10) << 12 |
               binary_to_bcd(exponent_digits, 3);
    }
};

// value x 10^scale to ten digits, a half away from zero.
number rounded(whole value, int scale) {
    number n{value < 0};
    if (n.negative) value = -value;
    if (value == 0) return {};
    constexpr whole limit = 10'000'000'000;
    int next = 0;
    for (; value >= limit; ++scale) {
        // Only the digit dropped last decides the rounding: 12,345,678,905 drops a 5 and gives
        // 1,234,567,891.
        next = static_cast<int>(value % 10);
        value /= 10;
    }
    for (; value < limit / 10; --scale) value *= 10;
    // Rounding up 9,999,999,999 gives an eleventh digit, which is cut off again with the scale one
    // higher.
    if (next >= 5 && ++value == limit) {
        value /= 10;
        ++scale;
    }
    n.digits = static_cast<int64_t>(value);
    n.exponent = scale + 9;
    // Too large a value becomes the largest number with its sign; too small a one becomes 0.
    if (n.exponent > 99) return {n.negative, 9'999'999'999, 99};
    if (n.exponent < -99) return {};
    return n;
}

whole value(const number& n) { return n.negative ? -n.digits : n.digits; }

// The exponent must not be negative, or the recursion has no end.
whole power(int exponent) { return exponent == 0 ? 1 : 10 * power(exponent - 1); }

number sum(const number& y, const number& x) {
    if (!y.digits || !x.digits) return y.digits ? y : x;
    const number& high = y.exponent > x.exponent ? y : x;
    const number& low = y.exponent > x.exponent ? x : y;
    const int distance = high.exponent - low.exponent;
    // Past 20 places the lower number cannot change the ten digits. The limit also keeps the
    // shifted number below 10^30, well within 128 bits.
    if (distance > 20) return high;
    return rounded(value(high) * power(distance) + value(low), low.exponent - 9);
}

number product(const number& y, const number& x) {
    return rounded(value(y) * value(x), y.exponent + x.exponent - 18);
}

number quotient(const number& y, const number& x) {
    // The dividend gets 20 more places, so at least 20 digits come out and the remainder cut off
    // here does not matter to rounded(). x must not be 0.
    return rounded(value(y) * power(20) / value(x), y.exponent - x.exponent - 20);
}

// Many of them short, close together or full of nines, where rounding has its corners.
class numbers {
public:
    number next() {
        number n{below(2) == 0, 0, 0};
        // Kind 0 has one to three digits, 1 mostly nines and 2 mostly zeros, both with some fives,
        // and 3 has ten random digits.
        const int kind = below(4);
        const int length = kind == 0 ? 1 + below(3) : 10;
        for (int i = 0; i < 10; ++i) {
            int digit = i < length ? below(10) : 0;
            if (kind == 1 && i > 0) digit = below(8) ? 9 : 5;
            if (kind == 2 && i > 0) digit = below(8) ? 0 : 5;
            if (i == 0 && digit == 0) digit = 1;
            n.digits = n.digits * 10 + digit;
        }
        n.exponent = below(3) ? below(14) - 7 : below(199) - 99;
        return below(50) ? n : number{};
    }

private:
    // The fixed seed gives the same numbers in every run.
    std::mt19937 random{20};
    int below(int limit) { return static_cast<int>(random() % static_cast<unsigned>(limit)); }
};

}  // namespace

TEST(arithmetic, rounds_correctly) {
    numbers source;
    calculator c;
    for (int i = 0; i < 1000; ++i) {
        const number y = source.next();
        const number x = source.next();
        const number minus_x{!x.negative, x.digits, x.exponent};
        const auto check = [&](const char* key, const number& expected) {
            c.set_operands(y.packed(), x.packed());
            c.press(key);
            ASSERT_EQ(c.x(), expected.packed())
                << std::hex << y.packed() << " " << key << " " << x.packed();
        };
        check("+", sum(y, x));
        check("-", sum(y, minus_x));
        check("*", product(y, x));
        if (x.digits) check("/", quotient(y, x));
        // ASSERT_EQ returns from the lambda alone, so the loop has to stop itself.
        if (HasFatalFailure()) return;
    }
}

// r is the root of v when v lies between the squares of r - 1/2 and r + 1/2.
TEST(arithmetic, rounds_square_roots_correctly) {
    numbers source;
    calculator c;
    for (int i = 0; i < 300; ++i) {
        number v = source.next();
        v.negative = false;
        c.set_operands(0, v.packed());
        c.press("sqrt");
        const uint64_t result = c.x();
        if (!v.digits) {
            EXPECT_EQ(result, 0u);
            continue;
        }
        const auto root = static_cast<whole>(bcd_to_binary(result >> 12, 10));
        const bool odd = v.exponent % 2 != 0;
        // The root's ten digits squared come near v.digits * 10^9 for an even exponent. An odd one
        // leaves a factor of ten over, hence 10^10.
        const whole square = v.digits * power(odd ? 10 : 9);
        // Both sides are doubled before squaring, so that r - 1/2 and r + 1/2 stay whole numbers.
        EXPECT_LE((2 * root - 1) * (2 * root - 1), 4 * square) << std::hex << v.packed();
        EXPECT_GT((2 * root + 1) * (2 * root + 1), 4 * square) << std::hex << v.packed();
        // An odd exponent is lowered first: -3 gives -4 / 2 = -2, where -3 / 2 would give -1.
        const int exponent = (v.exponent - (odd ? 1 : 0)) / 2;
        EXPECT_EQ(bcd_to_binary(result, 3), static_cast<uint64_t>((exponent + 1000) % 1000))
            << std::hex << v.packed();
    }
}
