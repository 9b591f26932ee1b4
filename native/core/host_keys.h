// The keys of the computer's keyboard, as windows number them: what is printed on them, and which
// functions of a calculator they stand for.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// A character (letters in lower case) or one of these.
namespace host_key {
enum : int {
    backspace = 8,
    tab = 9,
    enter = 13,
    escape = 27,
    space = 32,
    del = 127,
    f1 = 0x1001,
    f11 = 0x100B,
    page_down = 0x1100,
    shift_tab,
    left,
    right,
    up,
    down,
    home,
    end,
    page_up,
    insert,
    ctrl_backspace,
    ctrl_delete,
    shift_f1 = 0x1201,
    shift_f11 = 0x120B,
    shift = 0x1300,
    control,
    caps_lock,
};
}

// All of them, those with a place of their own on the keyboard first.
const std::vector<int>& host_keys();

// What is printed on the key, for example "Page Down"; at most 15 characters. Empty when there is
// no such key.
std::string qd_keymap_host_cap(int host_key);

// Names of calculator keys that the host key stands for, the best first.
const std::vector<std::string_view>& meanings_of(int host_key);
