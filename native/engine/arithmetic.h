// The arithmetic class that all processors have under their own numbers: 32 operations on A, B and
// C, each over one of eight fields. The names follow the older processors' mnemonics, so that
// "a + b -> a" is a_plus_b_to_a.
#pragma once

#include <array>
#include <cstddef>
#include <utility>

#include "engine/digits.h"

struct sim_handle;

namespace arithmetic {

// The Classic and the Cricket know no other radix.
constexpr bool is_decimal(const auto& r) {
    if constexpr (requires { r.decimal; })
        return r.decimal;
    else
        return true;
}

void keep(auto& r, uint64_t& to, field f, digit_result result) {
    put(to, f, result.value);
    r.carry = result.carry;
}
void sum(auto& r, uint64_t& to, uint64_t x, uint64_t y, field f, bool carry = false) {
    keep(r, to, f, add(x, y, f, carry, is_decimal(r)));
}
void difference(auto& r, uint64_t& to, uint64_t x, uint64_t y, field f, bool borrow = false) {
    keep(r, to, f, subtract(x, y, f, borrow, is_decimal(r)));
}
bool is_less(const auto& r, uint64_t x, uint64_t y, field f) {
    return subtract(x, y, f, false, is_decimal(r)).carry;
}

inline void exchange(uint64_t& x, uint64_t& y, field f) {
    const uint64_t changed = (x ^ y) & f.mask;
    x ^= changed;
    y ^= changed;
}
inline void shift_right(uint64_t& x, field f) { put(x, f, (x & f.mask) >> 4); }
inline void shift_left(uint64_t& x, field f) { put(x, f, (x & f.mask) << 4); }

void zero_to_a(auto& r, field f) { put(r.a, f, 0); }
void zero_to_b(auto& r, field f) { put(r.b, f, 0); }
void zero_to_c(auto& r, field f) { put(r.c, f, 0); }
void a_to_b(auto& r, field f) { put(r.b, f, r.a); }
void b_to_c(auto& r, field f) { put(r.c, f, r.b); }
void c_to_a(auto& r, field f) { put(r.a, f, r.c); }
void a_exchange_b(auto& r, field f) { exchange(r.a, r.b, f); }
void a_exchange_c(auto& r, field f) { exchange(r.a, r.c, f); }
void b_exchange_c(auto& r, field f) { exchange(r.b, r.c, f); }

void shift_left_a(auto& r, field f) { shift_left(r.a, f); }
void shift_right_a(auto& r, field f) { shift_right(r.a, f); }
void shift_right_b(auto& r, field f) { shift_right(r.b, f); }
void shift_right_c(auto& r, field f) { shift_right(r.c, f); }

void a_plus_b_to_a(auto& r, field f) { sum(r, r.a, r.a, r.b, f); }
void a_plus_c_to_a(auto& r, field f) { sum(r, r.a, r.a, r.c, f); }
void a_plus_c_to_c(auto& r, field f) { sum(r, r.c, r.a, r.c, f); }
void c_plus_c_to_c(auto& r, field f) { sum(r, r.c, r.c, r.c, f); }
void a_plus_1_to_a(auto& r, field f) { sum(r, r.a, r.a, 0, f, true); }
void c_plus_1_to_c(auto& r, field f) { sum(r, r.c, r.c, 0, f, true); }

void a_minus_b_to_a(auto& r, field f) { difference(r, r.a, r.a, r.b, f); }
void a_minus_c_to_a(auto& r, field f) { difference(r, r.a, r.a, r.c, f); }
void a_minus_c_to_c(auto& r, field f) { difference(r, r.c, r.a, r.c, f); }
void a_minus_1_to_a(auto& r, field f) { difference(r, r.a, r.a, 0, f, true); }
void c_minus_1_to_c(auto& r, field f) { difference(r, r.c, r.c, 0, f, true); }
void zero_minus_c_to_c(auto& r, field f) { difference(r, r.c, 0, r.c, f); }
void zero_minus_c_minus_1_to_c(auto& r, field f) { difference(r, r.c, 0, r.c, f, true); }

// A test sets the carry when it fails: the branch behind it goes on no carry.
void if_b_is_0(auto& r, field f) { r.carry = r.b & f.mask; }
void if_c_is_0(auto& r, field f) { r.carry = r.c & f.mask; }
void if_a_is_not_0(auto& r, field f) { r.carry = !(r.a & f.mask); }
void if_c_is_not_0(auto& r, field f) { r.carry = !(r.c & f.mask); }
void if_a_is_at_least_b(auto& r, field f) { r.carry = is_less(r, r.a, r.b, f); }
void if_a_is_at_least_c(auto& r, field f) { r.carry = is_less(r, r.a, r.c, f); }

template <class state>
using operation = void (*)(state&, field);
template <class state>
using instruction = void (*)(sim_handle&, state&, int word);

// Flattened: a field does not fit the registers of a call.
template <class state, operation<state> execute, auto field_of, int number>
[[gnu::flatten]] void over_field(sim_handle& sim, state& r, int) {
    execute(r, field_of(sim, r, number));
}

// The class by bits 9..2 of the word: the number of the operation, and that of the field. Each pair
// is a function of its own, so that nothing is looked up when it runs.
template <class state, const operation<state> (&operations)[32],
          field (*field_of)(sim_handle&, state&, int number)>
constexpr std::array<instruction<state>, 256> instructions() {
    return []<size_t... n>(std::index_sequence<n...>) {
        return std::array<instruction<state>, 256>{
            over_field<state, operations[n / 8], field_of, n % 8>...};
    }
    (std::make_index_sequence<256>());
}

}  // namespace arithmetic
