// Which keys of an HP-41 are assigned to programs and functions, and what lies beside that below
// program memory.
#pragma once

#include <optional>

#include "programs/hp41/changes.h"

// After programs were written into `all`, which is to become the program memory: a key is there for
// a name, and stays with it. Labels that were written may know of keys themselves, which come from
// another calculator. They take none from other names and functions, unless they insist.
void settle_keys(hp41_ram_image&, hp41_bytes& all, hp41_range written, bool insist);
// What a change has done to the keys of programs, but for those that somebody has assigned since.
void take_back_keys(hp41_ram_image&, const std::vector<changed_program>&);
// Closes the gaps between key assignments and buffers. Gives the first free register, or nothing
// when they are damaged.
std::optional<int> compact_buffers(hp41_ram_image&);
