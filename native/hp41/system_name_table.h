#pragma once

#include <string_view>

// 792 names with a blank between them.
std::string_view system_names();
constexpr int time_function_names = 35;  // the first ones
