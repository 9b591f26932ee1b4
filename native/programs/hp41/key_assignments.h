// Which keys of an HP-41 are assigned to programs and functions, and what lies beside that below
// program memory.
#pragma once

#include <optional>

#include "programs/hp41/ram.h"

// After a program was replaced in `all`, which is to become the program memory: the keys of its
// labels are theirs alone, and those that only the old program had are free.
void move_key_assignments(hp41_ram_image&, hp41_code before, hp41_bytes& all, size_t start,
                          size_t size);
// Closes the gaps between key assignments and buffers. Gives the first free register, or nothing
// when they are damaged.
std::optional<int> compact_buffers(hp41_ram_image&);
