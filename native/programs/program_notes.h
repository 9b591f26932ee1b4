// The comments of a listing that went into the calculator by another way than the editor.
#pragma once

#include <string_view>

#include "listing/program.h"

struct qdq_app;

void remember_listing_notes(qdq_app&, std::string_view text, const qd_program& loaded);
// Of an HP-41 listing with one program, which has this number now.
void remember_hp41_notes(qdq_app&, std::string_view text, int program);
