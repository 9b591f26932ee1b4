// What the modules are for that Hewlett-Packard made, in the order of qd_standard_modules().
#pragma once

#include <array>

extern const std::array<const char*, 32> hp_module_descriptions;
