// The debugger of a calculator's keystroke programs. Its commands are those of the other one.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "bridge/debugger.h"

struct qdq_app;

struct qdq_program_position {
    unsigned program = 0;  // 0 where there is only one
    unsigned step = 0;     // 0: the top of the program, and none for a command
    bool operator==(const qdq_program_position&) const = default;
};

bool qdq_program_debug_supported(const qdq_app*);
bool qdq_program_debug_action(qdq_app*, qdq_debug_command, qdq_program_position, bool on = false);

struct qdq_program_status {
    qdq_program_position at;
    uint64_t version = 0;  // another one when program memory has changed
    unsigned actions = 0;  // a bit for each command
    bool breakpoints_on = false;
    bool running = false;
    std::string reason;   // why it stands still
    std::string elapsed;  // by the program
};
// None where programs cannot be followed.
std::optional<qdq_program_status> qdq_program_debug_state(qdq_app*, bool has_position,
                                                          bool has_steps);

struct qdq_program_choice {
    unsigned program = 0;
    std::string name;
};
std::vector<qdq_program_choice> qdq_program_debug_catalog(qdq_app*);  // empty where there is one
struct qdq_program_row {
    unsigned step = 0;
    std::string text, codes;
};
// None while the program cannot be read, as from a calculator that stands still.
std::optional<std::vector<qdq_program_row>> qdq_program_debug_rows(qdq_app*, unsigned program);
char qdq_program_debug_mark(qdq_app*, qdq_program_position);  // of a breakpoint
