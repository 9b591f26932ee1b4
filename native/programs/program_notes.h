// The comments of a listing that went into the calculator by another way than the editor.
#pragma once

#include <string_view>

#include "listing/program.h"

struct qdq_app;

void remember_listing_notes(qdq_app&, std::string_view text, const qd_program& loaded);
