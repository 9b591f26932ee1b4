// Values as the calculator shows them.
#pragma once

#include "programs/registers/source.h"

register_format display_mode(const register_source&);

// `high` has the bits from 64 on of a wide integer.
std::string value_text(const register_source&, const register_format&, uint64_t value,
                       uint64_t high = 0);
