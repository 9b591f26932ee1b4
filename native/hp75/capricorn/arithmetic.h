// The Capricorn's sums. An operand is a number of one to eight bytes, the first register lowest. In
// decimal mode a byte has two digits; those above nine, which only stray programs produce, follow
// the processor's own ways.
#pragma once

#include <cstdint>

namespace capricorn {

struct sum {
    uint64_t value;
    bool carry;  // of a difference: nothing was borrowed
};

sum decimal_add(uint64_t a, uint64_t b, int bytes);
sum decimal_subtract(uint64_t a, uint64_t b, int bytes);
sum decimal_increment(uint64_t a, int bytes);
sum decimal_decrement(uint64_t a, int bytes);
sum tens_complement(uint64_t a, int bytes);
uint64_t nines_complement(uint64_t a, int bytes);

}  // namespace capricorn
