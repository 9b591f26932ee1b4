// What the owner of a translated program must know before he runs it, in sentences. What the
// planner has to say is in the program's warning.
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "listing/program.h"

// Which registers stand in for those of the source, by translation_marks.
std::string register_notes(std::string_view source_model,
                           const std::array<std::string, 36>& redirects);

// Where the program is started and where its registers are. Each sentence has a blank before it.
std::string translation_notes(const qd_program& made, std::string_view source_model);
