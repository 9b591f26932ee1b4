// Flags 0 to 3, as the HP-67 and HP-97 have them.
#pragma once

#include <string_view>

#include "translation/flow.h"

enum class flag_use { none, set, clear, test };

struct flag_command {
    flag_use use = flag_use::none;
    int flag = 0;
};
flag_command topcat_flag(std::string_view name);

// On every path the program sets or clears the flag before it tests it.
bool topcat_sets_flag(const program_flow& flow, int flag, bool set_at_start);
