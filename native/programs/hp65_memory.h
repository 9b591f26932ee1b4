// The HP-65's program memory, which is no RAM: a hundred codes that circulate in a chip of their
// own. Programs are written there as its card reader does.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "listing/program.h"

struct qdq_app;
struct sim_handle;

// The codes of all 100 steps; nothing when the memory holds no program.
std::optional<std::vector<int>> read_program_codes(sim_handle&);
// The steps after them become code 0.
bool apply_program(sim_handle&, const std::vector<int>& codes);

// "PROG 3" and the keycodes, up to the last step that is not empty. Nothing when the memory holds a
// code that no key makes.
std::optional<std::string> qd_hp65_card_text(const qdq_app&);
// All steps, a line each.
std::optional<std::string> qd_hp65_program_view(const qdq_app&);
// Whatever fails leaves the program that was there.
bool qd_hp65_import_text(qdq_app&, std::string_view text, std::string& message);
int qd_hp65_load_program(qdq_app&, const qd_program&, translation_report&);
