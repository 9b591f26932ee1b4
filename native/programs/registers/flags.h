// What the calculators' flags are for.
#pragma once

#include <string>
#include <string_view>

struct qdq_app;

// Flags are named by their numbers, as the report has them. Empty: nothing is known of the flag.
std::string qd_flag_describe(const qdq_app&, std::string_view flag);
// What to ask before it is changed; empty where nothing depends on it but programs.
std::string qd_flag_question(const qdq_app&, std::string_view flag, bool set);
// A change in memory would not be noticed.
bool qd_flag_needs_keys(const qdq_app&, std::string_view flag);
