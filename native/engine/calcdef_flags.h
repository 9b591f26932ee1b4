// The flag inputs that keys and switches of a definition name.
#pragma once

#include <string_view>

#include "engine/calcdef_record.h"

// With an empty chip name, the architecture's first flag of that name.
const flag_row* find_flag(int arch, std::string_view chip, std::string_view name);
