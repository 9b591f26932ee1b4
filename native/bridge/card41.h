// Cards of the HP-41 as files.
#pragma once

#include <string>

struct qdq_app;

// A program's card dump, or a magnetic card with data for its reader. The message says what came of
// it.
bool qdq_card41_read(qdq_app*, const std::string& path, std::string& message);
int qdq_card41_programs(const qdq_app*);                   // in its memory
bool qdq_card41_write(qdq_app*, const std::string& path);  // the first of them

// The running program waits for a blank card, and writes data on it.
bool qdq_card41_wants_track(const qdq_app*);
bool qdq_card41_write_track(qdq_app*, const std::string& path, std::string& message);
