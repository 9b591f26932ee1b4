// Whole-word arithmetic against the adder of the chips, one digit at a time.
#include "engine/digits.h"

#include <gtest/gtest.h>

#include <random>

namespace {
// Compares the whole-word add and subtract with a slow model that takes one digit after another
// and hands the carry on. Random operands, every field of a 14-digit word, both radices and both
// incoming carries go through the two, and value and carry must agree. A last test converts
// between decimal digits and binary.
struct slow_result {
    uint64_t value = 0;
    int carry = 0;
};

slow_result digit_by_digit(bool sub, uint64_t x, uint64_t y, int first, int last, int carry,
                           bool decimal) {
    slow_result r{0, carry};
    for (int n = first; n <= last; ++n) {
        const int a = static_cast<int>(x >> 4 * n & 15), b = static_cast<int>(y >> 4 * n & 15);
        int s = 0;
        // Subtracting adds the complement to 15, and a sum up to 15 means a borrow. For 3 - 5, 3 +
        // 10 + 1 = 14 borrows, and 10 more gives 24, whose low digit is 8.
        if (sub) {
            s = a + (b ^ 15) + (1 - r.carry);
            r.carry = s <= 15;
            if (r.carry && decimal) s += 10;
        } else {
            s = a + b + r.carry;
            r.carry = decimal ? s > 9 : s > 15;
            // Six skips the codes above 9: 7 + 5 = 12 becomes 18, which leaves 2 and a carry.
            if (decimal && r.carry) s += 6;
        }
        r.value |= static_cast<uint64_t>(s & 15) << 4 * n;
    }
    return r;
}

uint64_t random_digits(std::mt19937_64& random, unsigned radix) {
    uint64_t digits = 0;
    for (int n = 0; n < 14; ++n) digits |= random() % radix << 4 * n;
    return digits;
}
}  // namespace

TEST(Digits, AddAndSubtractLikeTheChipsAdder) {
    std::mt19937_64 random(41);
    // With last one below first the field is empty: the value is 0 and the carry passes through.
    for (int first = 0; first < 14; ++first)
        for (int last = first - 1; last < 14; ++last)
            for (int n = 0; n < 600; ++n) {
                const bool sub = n & 1, decimal = n & 2, carry = n & 4;
                // Decimal digits, any digits, and rows of nines and zeros with long carries.
                const unsigned radix = n % 3 ? 10 : 16;
                uint64_t x = random_digits(random, radix), y = random_digits(random, radix);
                // Nines plus 1, or 0 minus 1, send a carry through the whole field.
                if (n % 5 == 0) x = sub ? 0 : 0x0099'9999'9999'9999;
                if (n % 5 < 2) y = random() % 2;
                const auto slow = digit_by_digit(sub, x, y, first, last, carry, decimal);
                const auto fast = (sub ? subtract : add)(x, y, field(first, last), carry, decimal);
                ASSERT_EQ(fast.value, slow.value)
                    << std::hex << x << (sub ? " - " : " + ") << y << " over " << first << ".."
                    << last << " carry " << carry << " decimal " << decimal;
                ASSERT_EQ(fast.carry, slow.carry != 0);
            }
}

TEST(Digits, ConvertBetweenDecimalAndBinary) {
    EXPECT_EQ(bcd_to_binary(0x123, 3), 123u);
    EXPECT_EQ(bcd_to_binary(0x9123, 3), 123u);
    EXPECT_EQ(bcd_to_binary(0x1A, 2), 20u);  // a digit above 9 counts at face value
    EXPECT_EQ(binary_to_bcd(99'999'999'999'999, 14), 0x0099'9999'9999'9999u);
    // Digits that do not fit are dropped from the top.
    EXPECT_EQ(binary_to_bcd(1234, 2), 0x34u);
}
