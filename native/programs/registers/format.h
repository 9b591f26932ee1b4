// Values as the calculator shows them.
#pragma once

#include "programs/registers/source.h"

constexpr uint64_t hp41_alpha_data = 0x10;  // in the highest byte of a register with a text

register_format display_mode(const register_source&);

// `high` has the bits from 64 on of a wide integer.
std::string value_text(const register_source&, const register_format&, uint64_t value,
                       uint64_t high = 0);
