// Where the HP-10C, 11C, 12C, 15C and 16C keep their stack, data and program.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "display/stack_line.h"

// Places that never move.
struct voyager_places {
    qd_y_kind kind;
    int y;  // Z and T follow
    int last_x;
    int display;  // its copy of X, which has what is being entered
    int index;    // I; -1: none
};
const voyager_places* voyager_places_of(const sim_handle&);  // none for other calculators

struct voyager_matrix {
    int first = 0, end = 0;  // registers that it has
    int rows = 0, columns = 0;
};

// Data and program share the rest, and the program takes registers from the last one on. Whoever
// writes into data must know where that is: while the calculator's pointers make no sense, there is
// neither.
struct voyager_memory {
    bool sound = false;
    int special = 0;  // of an HP-15C, for SOLVE, integration and complex numbers; data follows
    int data = 0, data_end = 0;
    int free = 0;  // from here on programs may lie
    int program = 0, program_end = 0;
    std::vector<int> registers;                // of R0, R1 and so on; the HP-16C's are packed
    std::array<voyager_matrix, 5> matrices{};  // A to E of the HP-15C
};
voyager_memory voyager_memory_of(sim_handle&, const voyager_places&);
