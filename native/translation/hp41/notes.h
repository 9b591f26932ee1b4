// What the user of a translated program must know.
#pragma once

#include <string>
#include <vector>

#include "translation/hp41/translate.h"

// A line each; those of the translation itself come first.
std::string hp41_notes(const qd_program& source, const hp41_program& made,
                       const std::vector<std::string>& first, const hp41_functions& functions);
