// The debugger of a calculator's keystroke programs: steps as the user keyed them.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/stepping.h"
#include "inspection/debugger.h"

struct qdq_app;

// Only models whose firmware can be followed have it.
bool qd_program_debug_supported(const qdq_app&);

struct qd_program_status {
    program_position at;
    uint64_t version = 0;  // another one when program memory has changed
    unsigned actions = 0;  // a bit for each command from `run` to `all_breakpoints`
    bool breakpoints_on = false;
    bool running = false;
    std::string reason;   // why it stands still
    std::string elapsed;  // by the program that runs, or ran last
};
// `has_steps`: there is a program to run.
qd_program_status qd_program_status_now(qdq_app&, bool has_position, bool has_steps);
bool qd_program_debug_action(qdq_app&, qd_debug_command, program_position, bool on = false);

struct qd_program_choice {
    uint32_t program;  // as in program_position
    std::string name;
};
std::vector<qd_program_choice> qd_program_debug_catalog(qdq_app&);  // empty where there is one

struct qd_program_row {
    uint32_t step;
    std::string text, codes;
};
// None while the program cannot be read, as from a calculator that stands still.
std::optional<std::vector<qd_program_row>> qd_program_debug_rows(qdq_app&, uint32_t program);
char qd_program_debug_mark(qdq_app&, program_position);  // '*', '-' when disabled, ' '
