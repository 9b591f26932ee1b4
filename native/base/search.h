// Searching for what somebody typed, whatever its capitals and accents.
#pragma once

#include <string_view>

bool contains_text(std::string_view text, std::string_view query);
