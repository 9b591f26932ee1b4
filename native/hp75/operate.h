// Working the HP-75 as its user would, for what the program does in his place: the machine runs on
// by itself meanwhile, without its clock.
#pragma once

#include <string>
#include <string_view>

struct qdq_app;

// Runs the machine until it waits for a key, also if the user has stopped it. False when it is
// still at work after a while.
bool hp75_run_until_waiting(qdq_app&);

// Each returns why it did not work, in words for the user, or nothing.
std::string hp75_turn_off(qdq_app&);
std::string hp75_enter(qdq_app&, std::string_view line);  // with RETURN
void hp75_turn_on(qdq_app&);
