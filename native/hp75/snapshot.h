// A whole HP-75 in one piece of memory, but for its modules and the devices on its loop.
#pragma once

#include <span>
#include <vector>

#include "hp75/machine.h"

std::vector<uint8_t> hp75_snapshot(const hp75_machine&);
bool hp75_load_snapshot(hp75_machine&, std::span<const uint8_t>);  // false: it changed nothing
