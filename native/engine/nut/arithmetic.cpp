// The Nut's arithmetic class under its own mnemonics, and its fields. The Nut differs from its
// elders in its tests, which set the carry when they hold, and in subtracting odd digits.
#include "engine/arithmetic.h"

#include "engine/nut/nut.h"

using namespace arithmetic;

namespace {

// x - y - borrow as the processor does it in decimal mode when a digit is not decimal: a digit that
// stays above 9 gives 6 back and sets the carry, but borrows nothing from the next.
[[gnu::noinline]] digit_result subtract_odd_digits(uint64_t x, uint64_t y, field f, bool borrow) {
    uint64_t value = 0;
    bool carry = borrow;
    for (int n = 0; n < 14; ++n) {
        if (!(f.mask >> (4 * n) & 15)) continue;
        int t = digit_of(x, n) - digit_of(y, n) - borrow;
        borrow = t < 0;
        carry = t < 0 || t > 9;
        if (t < 0)
            t += 10;
        else if (t > 9)
            t -= 6;
        value |= (static_cast<uint64_t>(t) & 15) << (4 * n);
    }
    return {value, carry};
}

digit_result minus(const nut_reg& r, uint64_t x, uint64_t y, field f, bool borrow = false) {
    if (r.decimal && has_non_decimal_digit(x & f.mask, y & f.mask)) [[unlikely]]
        return subtract_odd_digits(x, y, f, borrow);
    return subtract(x, y, f, borrow, r.decimal);
}

constexpr operation<nut_reg> operations[32] = {
    zero_to_a,                                                                // A=0
    zero_to_b,                                                                // B=0
    zero_to_c,                                                                // C=0
    a_exchange_b,                                                             // A<>B
    a_to_b,                                                                   // B=A
    a_exchange_c,                                                             // A<>C
    b_to_c,                                                                   // C=B
    b_exchange_c,                                                             // B<>C
    c_to_a,                                                                   // A=C
    a_plus_b_to_a,                                                            // A=A+B
    a_plus_c_to_a,                                                            // A=A+C
    a_plus_1_to_a,                                                            // A=A+1
    [](nut_reg& r, field f) { keep(r, r.a, f, minus(r, r.a, r.b, f)); },      // A=A-B
    [](nut_reg& r, field f) { keep(r, r.a, f, minus(r, r.a, 0, f, true)); },  // A=A-1
    [](nut_reg& r, field f) { keep(r, r.a, f, minus(r, r.a, r.c, f)); },      // A=A-C
    c_plus_c_to_c,                                                            // C=C+C
    a_plus_c_to_c,                                                            // C=A+C
    c_plus_1_to_c,                                                            // C=C+1
    [](nut_reg& r, field f) { keep(r, r.c, f, minus(r, r.a, r.c, f)); },      // C=A-C
    [](nut_reg& r, field f) { keep(r, r.c, f, minus(r, r.c, 0, f, true)); },  // C=C-1
    zero_minus_c_to_c,                                                        // C=0-C
    zero_minus_c_minus_1_to_c,                                                // C=-C-1
    [](nut_reg& r, field f) { r.carry = r.b & f.mask; },                      // ?B#0
    [](nut_reg& r, field f) { r.carry = r.c & f.mask; },                      // ?C#0
    [](nut_reg& r, field f) { r.carry = minus(r, r.a, r.c, f).carry; },       // ?A<C
    [](nut_reg& r, field f) { r.carry = minus(r, r.a, r.b, f).carry; },       // ?A<B
    [](nut_reg& r, field f) { r.carry = r.a & f.mask; },                      // ?A#0
    [](nut_reg& r, field f) { r.carry = (r.a ^ r.c) & f.mask; },              // ?A#C
    shift_right_a,                                                            // RSHFA
    shift_right_b,                                                            // RSHFB
    shift_right_c,                                                            // RSHFC
    shift_left_a,                                                             // LSHFA
};

field field_of(sim_handle&, nut_reg& r, int number) {
    if (number == 0) return field(r.pt(), r.pt());             // PT
    if (number == 1) return field(0, 2);                       // X
    if (number == 2) return field(0, r.pt());                  // WPT
    if (number == 3) return field(0, 13);                      // ALL
    if (number == 4) return field(r.p, r.q < r.p ? 13 : r.q);  // P-Q
    if (number == 5) return field(2, 2);                       // XS
    if (number == 6) return field(3, 12);                      // M
    return field(13, 13);                                      // MS
}

}  // namespace

const std::array<nut_op, 256> nut_arithmetic = instructions<nut_reg, operations, field_of>();
