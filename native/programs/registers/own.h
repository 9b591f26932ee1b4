// The calculator that comes with the program; see its microcode in rpn.asm.
#pragma once

#include "programs/registers/source.h"

bool is_own_calculator(const register_source&);
register_format own_format(const register_source&);
