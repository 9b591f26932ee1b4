// Flags. The HP-67 and HP-97 have 0 to 3, others some more.
#pragma once

#include <string_view>

#include "translation/flow.h"

enum class flag_use { none, set, clear, test };

struct flag_command {
    flag_use use = flag_use::none;
    int flag = 0;
};
flag_command topcat_flag(std::string_view name);

// The calculator itself sets it, or does something else while it is set.
bool belongs_to_system(std::string_view model, int flag);

// On every path the program sets or clears the flag before it tests it.
bool topcat_sets_flag(const program_flow& flow, int flag, bool set_at_start);
