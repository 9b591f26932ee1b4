// The comments of programs, kept with the calculator. They come back for the very program that they
// were written for, which is known by its steps.
#pragma once

#include "core/sockets.h"
#include "programs/program_store.h"

// Of a listing that was keyed in as this program, alone or above what was there.
void remember_listing_notes(qdq_app&, std::string_view text, const qd_program& loaded, bool alone);
// Of a draft that is the program of this number now.
void remember_draft_notes(qdq_app&, int program, const qd_editor_draft&);
// Of the program of this number, as it was read.
qd_listing_notes remembered_notes(const qdq_app&, int program, const qd_editor_draft&);

extern const StateSection listing_notes_section;
