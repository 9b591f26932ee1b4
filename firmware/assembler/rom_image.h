// The HP-75's system ROM as a file, which the machine reads in place of words in its definition.
#pragma once

#include <string>
#include <vector>

#include "engine/sim.h"

// 32 KB: what the processor sees from 0000 on, and then from E000 on.
std::string rom_image(const std::vector<rom_line>& bytes, std::string& error);
