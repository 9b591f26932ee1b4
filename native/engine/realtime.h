// Which models wait in a pause loop, and where.
#pragma once

#include <string_view>

#include "engine/sim.h"

realtime_rules realtime_rules_for(std::string_view model);
