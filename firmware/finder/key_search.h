// Finds the codes of a calculator's keys by pressing them all and looking at its answers.
#pragma once

#include <map>
#include <string>

#include "bench.h"

// The codes by the keys' names, from those that are assumed. Keys that cannot be told from others
// are left out.
std::map<std::string, int> find_keys(Bench&, const std::map<std::string, int>& assumed);

// The flag that makes keys write programs, with its value while they write numbers.
std::optional<Bench::Flag> find_program_flag(Bench&, int key_of_two);
