// What the user of a translated program must know.
#pragma once

#include <string>

#include "translation/hp41/translate.h"
#include "translation/planner/plan.h"

// A line each; those of the listing itself come first.
std::string hp41_notes(const qd_program& source, const hp41_program& made,
                       const written_listing& listing, const hp41_functions& functions);
