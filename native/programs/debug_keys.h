// The program debugger and the calculator's own SST and R/S: its commands press them, and while it
// holds a program, the user's presses are its commands.
#pragma once

#include "engine/stepping.h"

struct qdq_app;

bool qd_program_debug_execute(qdq_app&, program_command, program_position target = {});
// For the sockets of the core: a key that a person presses, and every tick.
bool qd_program_debug_key(qdq_app&, int key);
void qd_program_debug_continue(qdq_app&, double seconds);
