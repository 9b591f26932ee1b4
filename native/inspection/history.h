// What the processor did: its last instructions, its calls and returns, and where its time went.
#pragma once

#include <string>
#include <vector>

#include "engine/sim.h"

enum class qd_debug_ring { instructions, transfers };

// The newest first. Recording begins when the debugger is opened.
std::vector<std::string> qd_debug_history(sim_handle&, qd_debug_ring);

// Where the processor returns to: level 0 from this subroutine, the others from those around it.
int qd_debug_return_address(sim_handle&, int level);
std::vector<std::string> qd_debug_returns(sim_handle&);

std::string qd_debug_profile(sim_handle&);
