// Keys a listing into the calculator, as a person would, and checks every step on its display. All
// of it happens in a copy of the machine: until the program is there and verified, the calculator
// keeps what it had.
#pragma once

#include <string>

#include "listing/program.h"

struct qdq_app;

struct qd_load_options {
    bool replace = true;    // clear program memory, or the HP-95C's slots
    char slot = 0;          // of the HP-95C, that the user chose
    bool add_slot = false;  // clear it even when the listing does not name it
};

// The report's code; 0: loaded and verified.
int qd_program_load(qdq_app&, const qd_program&, const qd_load_options&, translation_report&);
