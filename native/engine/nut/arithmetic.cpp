// The Nut's arithmetic class: 32 operations, each over one of eight fields.
#include <utility>

#include "engine/nut/nut.h"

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

digit_result difference(const nut_reg& r, uint64_t x, uint64_t y, field f, bool borrow = false) {
    if (r.decimal && has_non_decimal_digit(x & f.mask, y & f.mask)) [[unlikely]]
        return subtract_odd_digits(x, y, f, borrow);
    return subtract(x, y, f, borrow, r.decimal);
}

digit_result sum(const nut_reg& r, uint64_t x, uint64_t y, field f, bool carry = false) {
    return add(x, y, f, carry, r.decimal);
}

void keep(nut_reg& r, uint64_t& to, field f, digit_result result) {
    put(to, f, result.value);
    r.carry = result.carry;
}

void exchange(uint64_t& x, uint64_t& y, field f) {
    const uint64_t changed = (x ^ y) & f.mask;
    x ^= changed;
    y ^= changed;
}

void shift_right(uint64_t& x, field f) { put(x, f, (x & f.mask) >> 4); }
void shift_left(uint64_t& x, field f) { put(x, f, (x & f.mask) << 4); }

using arith_op = void (*)(nut_reg&, field);

constexpr arith_op operations[32] = {
    [](nut_reg& r, field f) { put(r.a, f, 0); },                                   // A=0
    [](nut_reg& r, field f) { put(r.b, f, 0); },                                   // B=0
    [](nut_reg& r, field f) { put(r.c, f, 0); },                                   // C=0
    [](nut_reg& r, field f) { exchange(r.a, r.b, f); },                            // A<>B
    [](nut_reg& r, field f) { put(r.b, f, r.a); },                                 // B=A
    [](nut_reg& r, field f) { exchange(r.a, r.c, f); },                            // A<>C
    [](nut_reg& r, field f) { put(r.c, f, r.b); },                                 // C=B
    [](nut_reg& r, field f) { exchange(r.b, r.c, f); },                            // B<>C
    [](nut_reg& r, field f) { put(r.a, f, r.c); },                                 // A=C
    [](nut_reg& r, field f) { keep(r, r.a, f, sum(r, r.a, r.b, f)); },             // A=A+B
    [](nut_reg& r, field f) { keep(r, r.a, f, sum(r, r.a, r.c, f)); },             // A=A+C
    [](nut_reg& r, field f) { keep(r, r.a, f, sum(r, r.a, 0, f, true)); },         // A=A+1
    [](nut_reg& r, field f) { keep(r, r.a, f, difference(r, r.a, r.b, f)); },      // A=A-B
    [](nut_reg& r, field f) { keep(r, r.a, f, difference(r, r.a, 0, f, true)); },  // A=A-1
    [](nut_reg& r, field f) { keep(r, r.a, f, difference(r, r.a, r.c, f)); },      // A=A-C
    [](nut_reg& r, field f) { keep(r, r.c, f, sum(r, r.c, r.c, f)); },             // C=C+C
    [](nut_reg& r, field f) { keep(r, r.c, f, sum(r, r.a, r.c, f)); },             // C=A+C
    [](nut_reg& r, field f) { keep(r, r.c, f, sum(r, r.c, 0, f, true)); },         // C=C+1
    [](nut_reg& r, field f) { keep(r, r.c, f, difference(r, r.a, r.c, f)); },      // C=A-C
    [](nut_reg& r, field f) { keep(r, r.c, f, difference(r, r.c, 0, f, true)); },  // C=C-1
    // Complements borrow in the plain way even from digits above 9.
    [](nut_reg& r, field f) { keep(r, r.c, f, subtract(0, r.c, f, false, r.decimal)); },  // C=0-C
    [](nut_reg& r, field f) { keep(r, r.c, f, subtract(0, r.c, f, true, r.decimal)); },   // C=-C-1
    [](nut_reg& r, field f) { r.carry = r.b & f.mask; },                                  // ?B#0
    [](nut_reg& r, field f) { r.carry = r.c & f.mask; },                                  // ?C#0
    [](nut_reg& r, field f) { r.carry = difference(r, r.a, r.c, f).carry; },              // ?A<C
    [](nut_reg& r, field f) { r.carry = difference(r, r.a, r.b, f).carry; },              // ?A<B
    [](nut_reg& r, field f) { r.carry = r.a & f.mask; },                                  // ?A#0
    [](nut_reg& r, field f) { r.carry = (r.a ^ r.c) & f.mask; },                          // ?A#C
    [](nut_reg& r, field f) { shift_right(r.a, f); },                                     // RSHFA
    [](nut_reg& r, field f) { shift_right(r.b, f); },                                     // RSHFB
    [](nut_reg& r, field f) { shift_right(r.c, f); },                                     // RSHFC
    [](nut_reg& r, field f) { shift_left(r.a, f); },                                      // LSHFA
};

template <int number>
field field_of(const nut_reg& r) {
    if constexpr (number == 0) return field(r.pt(), r.pt());             // PT
    if constexpr (number == 1) return field(0, 2);                       // X
    if constexpr (number == 2) return field(0, r.pt());                  // WPT
    if constexpr (number == 3) return field(0, 13);                      // ALL
    if constexpr (number == 4) return field(r.p, r.q < r.p ? 13 : r.q);  // P-Q
    if constexpr (number == 5) return field(2, 2);                       // XS
    if constexpr (number == 6) return field(3, 12);                      // M
    return field(13, 13);                                                // MS
}

// Flattened: a field does not fit the registers of a call.
template <arith_op op, int number>
[[gnu::flatten]] void op_arith(sim_handle&, nut_reg& r, int) {
    op(r, field_of<number>(r));
}

template <size_t... n>
constexpr std::array<nut_op, 256> table_of(std::index_sequence<n...>) {
    return {op_arith<operations[n / 8], n % 8>...};
}

}  // namespace

const std::array<nut_op, 256> nut_arithmetic = table_of(std::make_index_sequence<256>());
