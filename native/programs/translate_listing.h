// A listing for this calculator, whichever model it was written for.
#pragma once

#include <string_view>

#include "listing/program.h"
#include "listing/siblings.h"

// Between siblings key by key, which keeps the program as it is; else by the translator. Whatever
// is refused leaves the listing as it was. The report says why, or what the user has to know now.
bool translate_listing(qd_program&, std::string_view target, translation_report&);
