// Lists the program in a calculator by stepping through a copy of it with SST.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "programs/shown_step.h"

struct qdq_app;

// At most `count` steps. Nothing when the calculator is paused, has no such programs or shows none.
std::optional<std::vector<qd_shown_step>> qd_program_snapshot_readback(const qdq_app&, int count);
// The program in one slot of an HP-95C.
std::optional<std::vector<qd_shown_step>> qd_hp95c_read_program(const qdq_app&, char slot);
// "05  14 11 02", a line a step.
std::string readback_text(const std::vector<qd_shown_step>&);
