// Changes to what the report shows, typed as the calculator would write them.
#pragma once

#include <string>
#include <string_view>

#include "programs/registers/report.h"

bool qd_register_writable(const qdq_app&, const register_row&);

// Into the row of this kind and name, if the calculator still shows it: a number, an integer in the
// HP-16C's radix, "1" or "0" for a flag; on an HP-41 also "TEXT" in quotes. False with the reason.
bool qd_register_set(qdq_app&, row_kind kind, std::string_view label, std::string_view text,
                     std::string& error);
