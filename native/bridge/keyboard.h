// How the computer's keyboard works the calculators.
#pragma once

#include <string>

struct qdq_app;

// One scheme for all calculators: letters press the keys labelled with them, or the functions that
// they stand for. A calculator that shows the host keys on its own gets them anew.
void qdq_set_keymap_scheme(qdq_app*, bool alphabetic);

// Keys of the computer that type no character; the others are their characters, letters in lower
// case.
enum qdq_host_key : int {
    qdq_key_backspace = 8,
    qdq_key_tab = 9,
    qdq_key_enter = 13,
    qdq_key_escape = 27,
    qdq_key_space = 32,
    qdq_key_delete = 127,
    qdq_key_f1 = 0x1001,  // the others follow
    qdq_key_page_down = 0x1100,
    qdq_key_shift_tab,
    // The HP-75 takes these, too.
    qdq_key_left,
    qdq_key_right,
    qdq_key_up,
    qdq_key_down,
    qdq_key_home,
    qdq_key_end,
    qdq_key_page_up,
    qdq_key_insert,
    qdq_key_ctrl_backspace,
    qdq_key_ctrl_delete,
    qdq_key_shift_f1 = 0x1201,
    qdq_key_shift = 0x1300,
    qdq_key_control,
    qdq_key_caps_lock,
};

// What each key does, as a text for people.
std::string qdq_keyboard_help(const qdq_app*);
