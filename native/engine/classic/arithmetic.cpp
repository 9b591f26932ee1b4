// The numbers of the arithmetic class, and its fields.
#include "engine/arithmetic.h"

#include "engine/classic/classic.h"

using namespace arithmetic;

namespace {

constexpr operation<classic_state> operations[32] = {
    if_b_is_0,
    zero_to_b,
    if_a_is_at_least_c,
    if_c_is_not_0,
    b_to_c,
    zero_minus_c_to_c,
    zero_to_c,
    zero_minus_c_minus_1_to_c,
    shift_left_a,
    a_to_b,
    a_minus_c_to_c,
    c_minus_1_to_c,
    c_to_a,
    if_c_is_0,
    a_plus_c_to_c,
    c_plus_1_to_c,
    if_a_is_at_least_b,
    b_exchange_c,
    shift_right_c,
    if_a_is_not_0,
    shift_right_b,
    c_plus_c_to_c,
    shift_right_a,
    zero_to_a,
    a_minus_b_to_a,
    a_exchange_b,
    a_minus_c_to_a,
    a_minus_1_to_a,
    a_plus_b_to_a,
    a_exchange_c,
    a_plus_c_to_a,
    a_plus_1_to_a,
};

// The pointer can stand beyond the last digit: then it selects none, or all up to it.
field at_pointer(classic_state& r, int first) {
    if (r.p <= 13) [[likely]]
        return field(first, r.p);
    classic_complain(r, "Warning! p >= WSIZE");
    return first == 0 ? field(0, 13) : field(1, 0);
}

field field_of(sim_handle&, classic_state& r, int number) {
    if (number == 0) return at_pointer(r, r.p);  // p
    if (number == 1) return field(3, 12);        // m
    if (number == 2) return field(0, 2);         // x
    if (number == 3) return field(0, 13);        // w
    if (number == 4) return at_pointer(r, 0);    // wp
    if (number == 5) return field(3, 13);        // ms
    if (number == 6) return field(2, 2);         // xs
    return field(13, 13);                        // s
}

}  // namespace

const std::array<classic_op, 256> classic_arithmetic =
    instructions<classic_state, operations, field_of>();
