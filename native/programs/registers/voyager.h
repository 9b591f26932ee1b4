// The HP-10C, 11C, 12C, 15C and 16C, whose registers share their memory with the program.
#pragma once

#include "programs/registers/source.h"

register_format voyager_format(const register_source&);

// What lies in the register: a number, or the name of an HP-15C's matrix.
struct voyager_matrix {
    int first = 0;  // register of its elements
    int rows = 0, columns = 0;
    bool decomposed = false;  // into L and U
    bool sound = false;       // the elements lie where they must
};
std::optional<voyager_matrix> matrix_named(const register_source&, uint64_t value);
voyager_matrix matrix_at(const register_source&, int matrix);  // 0 to 4: A to E
