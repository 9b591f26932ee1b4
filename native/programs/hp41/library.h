// Programs of the library for the open HP-41: its own, and translated ones.
#pragma once

#include "programs/library.h"

bool has_hp41_programs(const qdq_app&);

qd_program_plan plan_for_hp41(const qdq_app&, const qd_program_entry&, const std::string& bytes);
// How an HP-41 program fits into the memory that is free.
qd_program_capacity hp41_capacity(const qd_program_entry&, const qdq_app&);
// `replace`: programs that have the same labels go.
int load_into_hp41(qdq_app&, const qd_program_entry&, const std::string& bytes, bool replace,
                   translation_report&);
