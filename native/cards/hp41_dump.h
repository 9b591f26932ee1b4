// Cards of the HP-41 as files: programs as their bytes, and data tracks.
#pragma once

#include <string>

struct qdq_app;

// A program's bytes behind those in memory, or a data track through the reader. The message says
// what came of it.
bool qd_card41_read(qdq_app&, const std::string& path, std::string& message);
