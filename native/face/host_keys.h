// Names of host keys as skins write them.
#pragma once

#include <string_view>

// The key's character code, 4096 + n for a function key; 0 for a name that nobody knows.
int get_scancode_from_name(std::string_view name);
