// Which keys of an HP-41 are assigned to programs and functions, and what lies beside that below
// program memory.
#pragma once

#include <optional>

#include "programs/hp41/code.h"
#include "programs/hp41/ram.h"

// Listings do not tell which key a label is assigned to: it stays with the label of that name.
hp41_bytes keeping_keys(hp41_code, const std::vector<hp41_label>& there);
// A program as it was before a change, but for keys that somebody has assigned since.
hp41_bytes with_todays_keys(const hp41_ram_image&, const std::vector<hp41_label>& today,
                            hp41_code before, hp41_code after);
// A key is there for a name. Labels of the code get the keys that those of their names have.
void take_over_keys(const std::vector<hp41_label>& there, hp41_bytes& code);
// After programs were added to `all`, which is to become the program memory, from `start` on: what
// they know of keys may come from another calculator, and takes none from other names and
// functions.
void assign_new_programs(hp41_ram_image&, hp41_bytes& all, size_t start);
// After a program was replaced in `all`: the keys of its labels are theirs alone, and those that
// only the old program had are free, or for other labels of the same names.
void move_key_assignments(hp41_ram_image&, hp41_code before, hp41_bytes& all, size_t start,
                          size_t size);
// Closes the gaps between key assignments and buffers. Gives the first free register, or nothing
// when they are damaged.
std::optional<int> compact_buffers(hp41_ram_image&);
