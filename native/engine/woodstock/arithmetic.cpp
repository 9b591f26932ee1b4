// The arithmetic class: 32 operations, each over one of eight fields. An operation leaves the carry
// clear unless it says otherwise; a test sets it when it fails.
#include <utility>

#include "engine/woodstock/woodstock.h"

namespace {

using state = woodstock_state;

void keep(state& r, uint64_t& to, field f, digit_result result) {
    put(to, f, result.value);
    r.carry = result.carry;
}

void add(state& r, uint64_t& to, uint64_t x, uint64_t y, field f, bool carry = false) {
    keep(r, to, f, ::add(x, y, f, carry, r.decimal));
}
void subtract(state& r, uint64_t& to, uint64_t x, uint64_t y, field f, bool borrow = false) {
    keep(r, to, f, ::subtract(x, y, f, borrow, r.decimal));
}

void exchange(uint64_t& x, uint64_t& y, field f) {
    const uint64_t changed = (x ^ y) & f.mask;
    x ^= changed;
    y ^= changed;
}

void shift_right(uint64_t& x, field f) { put(x, f, (x & f.mask) >> 4); }
void shift_left(uint64_t& x, field f) { put(x, f, (x & f.mask) << 4); }

void test(state& r, bool holds) {
    r.carry = !holds;
    r.inst_state = act_branch_address;
}
bool is_less(const state& r, uint64_t x, uint64_t y, field f) {
    return ::subtract(x, y, f, false, r.decimal).carry;
}

using arith_op = void (*)(state&, field);

constexpr arith_op operations[32] = {
    [](state& r, field f) { put(r.a, f, 0); },                     // 0 -> a
    [](state& r, field f) { put(r.b, f, 0); },                     // 0 -> b
    [](state& r, field f) { exchange(r.a, r.b, f); },              // a exchange b
    [](state& r, field f) { put(r.b, f, r.a); },                   // a -> b
    [](state& r, field f) { exchange(r.a, r.c, f); },              // a exchange c
    [](state& r, field f) { put(r.a, f, r.c); },                   // c -> a
    [](state& r, field f) { put(r.c, f, r.b); },                   // b -> c
    [](state& r, field f) { exchange(r.b, r.c, f); },              // b exchange c
    [](state& r, field f) { put(r.c, f, 0); },                     // 0 -> c
    [](state& r, field f) { add(r, r.a, r.a, r.b, f); },           // a + b -> a
    [](state& r, field f) { add(r, r.a, r.a, r.c, f); },           // a + c -> a
    [](state& r, field f) { add(r, r.c, r.c, r.c, f); },           // c + c -> c
    [](state& r, field f) { add(r, r.c, r.a, r.c, f); },           // a + c -> c
    [](state& r, field f) { add(r, r.a, r.a, 0, f, true); },       // a + 1 -> a
    [](state& r, field f) { shift_left(r.a, f); },                 // shift left a
    [](state& r, field f) { add(r, r.c, r.c, 0, f, true); },       // c + 1 -> c
    [](state& r, field f) { subtract(r, r.a, r.a, r.b, f); },      // a - b -> a
    [](state& r, field f) { subtract(r, r.c, r.a, r.c, f); },      // a - c -> c
    [](state& r, field f) { subtract(r, r.a, r.a, 0, f, true); },  // a - 1 -> a
    [](state& r, field f) { subtract(r, r.c, r.c, 0, f, true); },  // c - 1 -> c
    [](state& r, field f) { subtract(r, r.c, 0, r.c, f); },        // 0 - c -> c
    [](state& r, field f) { subtract(r, r.c, 0, r.c, f, true); },  // 0 - c - 1 -> c
    [](state& r, field f) { test(r, !(r.b & f.mask)); },           // if b = 0
    [](state& r, field f) { test(r, !(r.c & f.mask)); },           // if c = 0
    [](state& r, field f) { test(r, !is_less(r, r.a, r.c, f)); },  // if a >= c
    [](state& r, field f) { test(r, !is_less(r, r.a, r.b, f)); },  // if a >= b
    [](state& r, field f) { test(r, r.a & f.mask); },              // if a # 0
    [](state& r, field f) { test(r, r.c & f.mask); },              // if c # 0
    [](state& r, field f) { subtract(r, r.a, r.a, r.c, f); },      // a - c -> a
    [](state& r, field f) { shift_right(r.a, f); },                // shift right a
    [](state& r, field f) { shift_right(r.b, f); },                // shift right b
    [](state& r, field f) { shift_right(r.c, f); },                // shift right c
};

// The pointer can stand beyond the last digit: then it selects none, or all up to it.
field at_pointer(sim_handle& sim, state& r, int first) {
    if (r.p <= 13) [[likely]]
        return field(first, r.p);
    woodstock_complain(sim, r, "Warning! p >= WSIZE at %05o\n", r.prev_pc);
    return first == 0 ? field(0, 13) : field(1, 0);
}

template <int number>
field field_of(sim_handle& sim, state& r) {
    if constexpr (number == 0) return at_pointer(sim, r, r.p);  // p
    if constexpr (number == 1) return at_pointer(sim, r, 0);    // wp
    if constexpr (number == 2) return field(2, 2);              // xs
    if constexpr (number == 3) return field(0, 2);              // x
    if constexpr (number == 4) return field(13, 13);            // s
    if constexpr (number == 5) return field(3, 12);             // m
    if constexpr (number == 6) return field(0, 13);             // w
    return field(3, 13);                                        // ms
}

template <arith_op op, int number>
void op_arith(sim_handle& sim, state& r, int) {
    op(r, field_of<number>(sim, r));
}

template <size_t... n>
constexpr std::array<woodstock_op, 256> table_of(std::index_sequence<n...>) {
    return {op_arith<operations[n / 8], n % 8>...};
}

}  // namespace

const std::array<woodstock_op, 256> woodstock_arithmetic =
    table_of(std::make_index_sequence<256>());
