// A listing of ours that somebody has edited as text.
#pragma once

#include "programs/program_store.h"

// As take_listing, where `shown` is what stood there before. Who types rows between the others,
// takes some out or moves them need not number all of them anew, but where steps branch to numbers.
// What could be meant in two ways is refused, and nothing is left out.
bool take_edited(const qdq_app&, std::string_view text, std::string_view shown, qd_editor_draft&,
                 std::string& message, std::string& errors);
