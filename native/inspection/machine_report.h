// The whole machine as text: its registers and what they mean, the code where it stands, its data
// memory.
#pragma once

#include <string>

struct qdq_app;

std::string qd_debug(qdq_app&);
std::string qd_debug_disassembly(qdq_app&);
std::string qd_memory_debug(qdq_app&);
