// Rows of 4-bit digits in one 64-bit word, digit 0 in the low four bits. A field is a mask, and one
// addition does all its digits at once; only non-decimal digits in decimal mode are taken singly.
#pragma once

#include <cstdint>

constexpr uint64_t all_digits = 0x00FF'FFFF'FFFF'FFFF;  // the 14 digits of a register

// The digits first..last of a register; empty when first is above last. A carry runs through an
// empty field, which stands beyond the register.
struct field {
    uint64_t mask = 0;
    uint64_t low = uint64_t{1} << 56;   // 1 in the field's first digit
    uint64_t over = uint64_t{1} << 56;  // 1 in the digit after its last: a carry or borrow appears

    constexpr field(int first, int last) {
        if (first > last) return;
        low = uint64_t{1} << (4 * first);
        over = uint64_t{1} << (4 * (last + 1));
        mask = over - low;
    }
};

struct digit_result {
    uint64_t value;  // the field's digits in their places, zero elsewhere
    bool carry;
};

constexpr int digit_of(uint64_t reg, int n) { return static_cast<int>(reg >> (4 * n)) & 15; }
constexpr void set_digit(uint64_t& reg, int n, unsigned digit) {
    reg = (reg & ~(uint64_t{15} << (4 * n))) | (uint64_t{digit & 15u} << (4 * n));
}
constexpr void put(uint64_t& reg, field f, uint64_t value) {
    reg = (reg & ~f.mask) | (value & f.mask);
}

constexpr bool has_non_decimal_digit(uint64_t x, uint64_t y = 0) {
    return (((x & (x << 1 | x << 2)) | (y & (y << 1 | y << 2))) & 0x8888'8888'8888'8888) != 0;
}

// One digit in decimal mode with carry (or borrow) in and out, as the adder of the chips forms it.
constexpr int digit_add_sub(bool sub, int x, int y, bool& carry) {
    const int s = sub ? x + (y ^ 15) + !carry : x + y + carry;
    carry = sub ? s <= 15 : s > 9;
    return (carry ? s + (sub ? 10 : 6) : s) & 15;
}

constexpr digit_result add_sub_by_digit(bool sub, uint64_t x, uint64_t y, uint64_t mask,
                                        bool carry) {
    uint64_t value = 0;
    for (int n = 0; n < 14; ++n) {
        if (!(mask >> (4 * n) & 15)) continue;
        const int digit = digit_add_sub(sub, digit_of(x, n), digit_of(y, n), carry);
        value |= static_cast<uint64_t>(digit) << (4 * n);
    }
    return {value, carry};
}

// x + y + carry over the field.
constexpr digit_result add(uint64_t x, uint64_t y, field f, bool carry, bool decimal) {
    x &= f.mask;
    y &= f.mask;
    const uint64_t in = carry ? f.low : 0;
    if (!decimal) {
        const uint64_t sum = x + y + in;
        return {sum & f.mask, (sum & f.over) != 0};
    }
    if (has_non_decimal_digit(x, y)) return add_sub_by_digit(false, x, y, f.mask, carry);
    // With 6 in every digit a decimal carry is a binary one; digits without a carry give it back.
    const uint64_t raised = x + (0x0066'6666'6666'6666 & f.mask);
    const uint64_t sum = raised + y + in;
    const uint64_t carried = (sum ^ raised ^ y) >> 4;
    const uint64_t kept = ~carried & 0x0011'1111'1111'1111 & f.mask;
    return {(sum - kept * 6) & f.mask, (sum & f.over) != 0};
}

// x - y - borrow over the field.
constexpr digit_result subtract(uint64_t x, uint64_t y, field f, bool borrow, bool decimal) {
    x &= f.mask;
    y &= f.mask;
    const uint64_t difference = x - y - (borrow ? f.low : 0);
    const bool out = (difference & f.over) != 0;
    if (!decimal) return {difference & f.mask, out};
    if (has_non_decimal_digit(x, y)) return add_sub_by_digit(true, x, y, f.mask, borrow);
    const uint64_t borrowed = (difference ^ x ^ y) >> 4 & 0x0011'1111'1111'1111 & f.mask;
    return {(difference - borrowed * 6) & f.mask, out};
}

constexpr uint64_t bcd_to_binary(uint64_t digits, int count) {
    uint64_t value = 0;
    while (count-- > 0) value = value * 10 + static_cast<uint64_t>(digit_of(digits, count));
    return value;
}

constexpr uint64_t binary_to_bcd(uint64_t value, int count) {
    uint64_t digits = 0;
    for (int n = 0; n < count; ++n, value /= 10) digits |= value % 10 << (4 * n);
    return digits;
}
