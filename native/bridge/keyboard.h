// How the computer's keyboard works the calculators.
#pragma once

#include <string>

struct qdq_app;

// One scheme for all calculators: letters press the keys labelled with them, or the functions that
// they stand for. A calculator that shows the host keys on its own gets them anew.
void qdq_set_keymap_scheme(qdq_app*, bool alphabetic);
bool qdq_keymap_alphabetic();

// What each key does, as a text for people.
std::string qdq_keyboard_help(const qdq_app*);
