// The arithmetic class: 32 operations, always decimal, each over one of eight fields. An operation
// leaves the carry clear unless it says otherwise; a test sets it when it fails.
#include <utility>

#include "engine/cricket/cricket.h"

namespace {

using state = cricket_state;

void keep(state& r, uint64_t& to, field f, digit_result result) {
    put(to, f, result.value);
    r.carry = result.carry;
}
void add(state& r, uint64_t& to, uint64_t x, uint64_t y, field f, bool carry = false) {
    keep(r, to, f, ::add(x, y, f, carry, true));
}
void subtract(state& r, uint64_t& to, uint64_t x, uint64_t y, field f, bool borrow = false) {
    keep(r, to, f, ::subtract(x, y, f, borrow, true));
}

void exchange(uint64_t& x, uint64_t& y, field f) {
    const uint64_t changed = (x ^ y) & f.mask;
    x ^= changed;
    y ^= changed;
}

void shift_right(uint64_t& x, field f) { put(x, f, (x & f.mask) >> 4); }
void shift_left(uint64_t& x, field f) { put(x, f, (x & f.mask) << 4); }

void test(state& r, bool holds) { r.carry = !holds; }
bool is_less(uint64_t x, uint64_t y, field f) { return ::subtract(x, y, f, false, true).carry; }

using arith_op = void (*)(state&, field);

constexpr arith_op operations[32] = {
    [](state& r, field f) { test(r, !(r.c & f.mask)); },           // if c = 0
    [](state& r, field f) { put(r.c, f, 0); },                     // 0 -> c
    [](state& r, field f) { add(r, r.c, r.c, 0, f, true); },       // c + 1 -> c
    [](state& r, field f) { subtract(r, r.c, r.c, 0, f, true); },  // c - 1 -> c
    [](state& r, field f) { test(r, r.c & f.mask); },              // if c # 0
    [](state& r, field f) { add(r, r.c, r.c, r.c, f); },           // c + c -> c
    [](state& r, field f) { subtract(r, r.c, 0, r.c, f); },        // 0 - c -> c
    [](state& r, field f) { subtract(r, r.c, 0, r.c, f, true); },  // 0 - c - 1 -> c
    [](state& r, field f) { exchange(r.a, r.c, f); },              // a exchange c
    [](state& r, field f) { put(r.a, f, r.c); },                   // c -> a
    [](state& r, field f) { add(r, r.a, r.a, r.c, f); },           // a + c -> a
    [](state& r, field f) { subtract(r, r.a, r.a, r.c, f); },      // a - c -> a
    [](state& r, field f) { test(r, !is_less(r.a, r.c, f)); },     // if a >= c
    [](state& r, field f) { test(r, r.a & f.mask); },              // if a # 0
    [](state& r, field f) { add(r, r.c, r.a, r.c, f); },           // a + c -> c
    [](state& r, field f) { subtract(r, r.c, r.a, r.c, f); },      // a - c -> c
    [](state& r, field f) { test(r, !is_less(r.a, r.b, f)); },     // if a >= b
    [](state& r, field f) { put(r.a, f, 0); },                     // 0 -> a
    [](state& r, field f) { add(r, r.a, r.a, 0, f, true); },       // a + 1 -> a
    [](state& r, field f) { subtract(r, r.a, r.a, 0, f, true); },  // a - 1 -> a
    [](state& r, field f) { put(r.b, f, r.a); },                   // a -> b
    [](state& r, field f) { exchange(r.a, r.b, f); },              // a exchange b
    [](state& r, field f) { add(r, r.a, r.a, r.b, f); },           // a + b -> a
    [](state& r, field f) { subtract(r, r.a, r.a, r.b, f); },      // a - b -> a
    [](state& r, field f) { put(r.b, f, 0); },                     // 0 -> b
    [](state& r, field f) { test(r, !(r.b & f.mask)); },           // if b = 0
    [](state& r, field f) { put(r.c, f, r.b); },                   // b -> c
    [](state& r, field f) { exchange(r.b, r.c, f); },              // b exchange c
    [](state& r, field f) { shift_right(r.a, f); },                // shift right a
    [](state& r, field f) { shift_left(r.a, f); },                 // shift left a
    [](state& r, field f) { shift_right(r.b, f); },                // shift right b
    [](state& r, field f) { shift_right(r.c, f); },                // shift right c
};

template <int number>
field field_of(const state& r) {
    if constexpr (number == 0) return field(r.p, r.p);  // p
    if constexpr (number == 1) return field(3, 10);     // m
    if constexpr (number == 2) return field(0, 2);      // x
    if constexpr (number == 3) return field(0, 11);     // w
    if constexpr (number == 4) return field(0, r.p);    // wp
    if constexpr (number == 5) return field(3, 11);     // ms
    if constexpr (number == 6) return field(2, 2);      // xs
    return field(11, 11);                               // s
}

template <arith_op op, int number>
void op_arith(sim_handle&, state& r, int) {
    op(r, field_of<number>(r));
}

template <size_t... n>
constexpr std::array<cricket_op, 256> table_of(std::index_sequence<n...>) {
    return {op_arith<operations[n / 8], n % 8>...};
}

}  // namespace

const std::array<cricket_op, 256> cricket_arithmetic = table_of(std::make_index_sequence<256>());
