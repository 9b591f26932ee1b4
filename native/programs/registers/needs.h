// What a program that was translated for the calculator needs besides its steps.
#pragma once

#include "listing/program.h"

struct qdq_app;

// Where program and data share their memory: the program, which is loaded, leaves room for every
// register that it uses.
bool qd_program_check_registers(const qdq_app&, const qd_program&, translation_report&);

// Flags that the translation keeps in registers, as they are when the program starts.
bool set_initial_flags(qdq_app&, const qd_program&, translation_report&);
