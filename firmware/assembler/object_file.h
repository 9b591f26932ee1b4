// Words from an object file, in the line forms that the calculator's processor reads.
#pragma once

#include <string>
#include <vector>

#include "engine/sim.h"

// `error` says what is wrong, and is empty otherwise.
std::vector<rom_line> read_object_file(const std::string& text, int arch, std::string& error);
