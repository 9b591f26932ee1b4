// Character patterns of a character generator: lists of segments, or rows of dots.
#pragma once

#include <string_view>

#include "engine/calcdef_elements.h"

bool read_char_pattern(definition_reader&, char_generator&, std::string_view text);
