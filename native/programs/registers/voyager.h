// The HP-10C, 11C, 12C, 15C and 16C, whose registers share their memory with the program.
#pragma once

#include "programs/registers/source.h"

// The display tells how it shows numbers only while it shows one.
struct KnownFormat {
    mutable std::optional<qd_y_format> last;
};
register_format voyager_format(const register_source&);

// Where a register of an HP-15C holds the name of a matrix in place of a number.
struct named_matrix {
    int rows = 0, columns = 0;
    bool decomposed = false;  // into L and U
};
std::optional<named_matrix> matrix_named(const register_source&, uint64_t value);
