// The comments of programs, kept with the calculator. They come back for the very program that they
// were written for, which is known by its text.
#pragma once

#include <string>
#include <string_view>

#include "core/sockets.h"
#include "listing/notes.h"

struct qdq_app;

// Those of steps `first` to `first + count - 1`. Without a program's text what was kept is
// forgotten.
void qd_listing_notes_save(qdq_app&, std::string_view model, int program, std::string_view text,
                           const qd_listing_notes&, char bank, int first, int count, bool header,
                           bool tail);
qd_listing_notes qd_listing_notes_open(const qdq_app&, std::string_view model, int program,
                                       std::string_view text, char bank);

extern const StateSection listing_notes_section;
