// The numbers of the arithmetic class, and its fields.
#include "engine/arithmetic.h"

#include "engine/woodstock/woodstock.h"

using namespace arithmetic;

namespace {

// The word behind a test is where to go when it holds.
template <operation<woodstock_state> condition>
void test(woodstock_state& r, field f) {
    condition(r, f);
    r.inst_state = act_branch_address;
}

constexpr operation<woodstock_state> operations[32] = {
    zero_to_a,
    zero_to_b,
    a_exchange_b,
    a_to_b,
    a_exchange_c,
    c_to_a,
    b_to_c,
    b_exchange_c,
    zero_to_c,
    a_plus_b_to_a,
    a_plus_c_to_a,
    c_plus_c_to_c,
    a_plus_c_to_c,
    a_plus_1_to_a,
    shift_left_a,
    c_plus_1_to_c,
    a_minus_b_to_a,
    a_minus_c_to_c,
    a_minus_1_to_a,
    c_minus_1_to_c,
    zero_minus_c_to_c,
    zero_minus_c_minus_1_to_c,
    test<if_b_is_0>,
    test<if_c_is_0>,
    test<if_a_is_at_least_c>,
    test<if_a_is_at_least_b>,
    test<if_a_is_not_0>,
    test<if_c_is_not_0>,
    a_minus_c_to_a,
    shift_right_a,
    shift_right_b,
    shift_right_c,
};

// The pointer can stand beyond the last digit: then it selects none, or all up to it.
field at_pointer(sim_handle& sim, woodstock_state& r, int first) {
    if (r.p <= 13) [[likely]]
        return field(first, r.p);
    woodstock_complain(sim, r, "Warning! p >= WSIZE at %05o\n", r.prev_pc);
    return first == 0 ? field(0, 13) : field(1, 0);
}

field field_of(sim_handle& sim, woodstock_state& r, int number) {
    if (number == 0) return at_pointer(sim, r, r.p);  // p
    if (number == 1) return at_pointer(sim, r, 0);    // wp
    if (number == 2) return field(2, 2);              // xs
    if (number == 3) return field(0, 2);              // x
    if (number == 4) return field(13, 13);            // s
    if (number == 5) return field(3, 12);             // m
    if (number == 6) return field(0, 13);             // w
    return field(3, 13);                              // ms
}

}  // namespace

const std::array<woodstock_op, 256> woodstock_arithmetic =
    instructions<woodstock_state, operations, field_of>();
