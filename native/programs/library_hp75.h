// Programs of the library for an open HP-75: BASIC, which is typed, and files as it has them.
#pragma once

#include "programs/library.h"

qd_program_plan plan_for_hp75(const qd_program_entry&);
int load_into_hp75(qdq_app&, const qd_program_entry&, const std::string& path, translation_report&);
