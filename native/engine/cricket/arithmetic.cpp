// The numbers of the arithmetic class, and its fields.
#include "engine/arithmetic.h"

#include "engine/cricket/cricket.h"

using namespace arithmetic;

namespace {

// An operation's place here is its number within the instruction word, so the order is part of the
// encoding and must not change.
constexpr operation<cricket_state> operations[32] = {
    if_c_is_0,
    zero_to_c,
    c_plus_1_to_c,
    c_minus_1_to_c,
    if_c_is_not_0,
    c_plus_c_to_c,
    zero_minus_c_to_c,
    zero_minus_c_minus_1_to_c,
    a_exchange_c,
    c_to_a,
    a_plus_c_to_a,
    a_minus_c_to_a,
    if_a_is_at_least_c,
    if_a_is_not_0,
    a_plus_c_to_c,
    a_minus_c_to_c,
    if_a_is_at_least_b,
    zero_to_a,
    a_plus_1_to_a,
    a_minus_1_to_a,
    a_to_b,
    a_exchange_b,
    a_plus_b_to_a,
    a_minus_b_to_a,
    zero_to_b,
    if_b_is_0,
    b_to_c,
    b_exchange_c,
    shift_right_a,
    shift_left_a,
    shift_right_b,
    shift_right_c,
};

// The fields p and wp follow r.p as it stands when they are asked for: with p at 4, number 4 gives
// digits 0 to 4. Number 7 falls through to s.
field field_of(sim_handle&, cricket_state& r, int number) {
    if (number == 0) return field(r.p, r.p);  // p
    if (number == 1) return field(3, 10);     // m
    if (number == 2) return field(0, 2);      // x
    if (number == 3) return field(0, 11);     // w
    if (number == 4) return field(0, r.p);    // wp
    if (number == 5) return field(3, 11);     // ms
    if (number == 6) return field(2, 2);      // xs
    return field(11, 11);                     // s
}

}  // namespace

// 32 operations times 8 fields fill the 256 places, which make_table looks up by word >> 2.
const std::array<cricket_op, 256> cricket_arithmetic =
    instructions<cricket_state, operations, field_of>();
