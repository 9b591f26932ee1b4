// The HP-67 and HP-97 have ten registers twice, and P<>S exchanges them. Other models need to know
// which of the two a command means.
#pragma once

#include <array>
#include <optional>

#include "translation/recipes/site.h"
#include "translation/registers.h"

// The program with a register of its own in each command, and no exchange: what runs with either
// bank stands twice. Nothing when the program can be started with either.
std::optional<program_flow> separate_banks(const program_flow& flow);

using register_map = std::array<int, register_index::count>;  // from source to target

// P<>S itself: the contents of these registers, R0 to R9, and of their twins change places.
substitute exchange_banks(const substitute_site& site, const register_map& homes,
                          register_set exchanged);
