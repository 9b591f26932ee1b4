// The computer's keyboard on the HP-75: letters press its keys, Shift and Ctrl are held as on a
// typewriter, and other characters are typed as such.
#pragma once

#include <optional>
#include <string>

struct qdq_app;

bool hp75_takes_host_key(qdq_app&, int host_key, bool down);
// The key of the HP-75 that does the same, for hints.
std::optional<int> hp75_key_for(const qdq_app&, int host_key);

// Pasted text.
bool hp75_can_type(const qdq_app&);
bool hp75_has_character(char32_t);
bool hp75_type(qdq_app&, char32_t);  // false: not now

std::string hp75_shown_text(const qdq_app&);  // what the LCD shows
