// The instructions of each model: every program step that it can hold, in a fixed order, with its
// keycodes and the name that people read.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "listing/program.h"

// "15c-ce", "12c-improved" and "16c-plus" are programmed like the models that they repeat.
std::string_view plain_model(std::string_view model);

// Empty for models that are not programmed by keycodes. Those of the HP-65 lie in the order of its
// codes, see listing/hp65.h.
const std::vector<qd_program_step>& qd_progmem_mnemonic_catalog(std::string_view model);
// Where a step stands there. Its keycodes may lack the zero before a digit.
std::optional<size_t> qd_progmem_mnemonic_catalog_find(std::string_view model,
                                                       const qd_program_step& step);
// The step as people read it. One that the model cannot hold is named by its keys.
std::string qd_progmem_mnemonic_label(std::string_view model, const qd_program_step& step);

// The name where the step before it counts: on the HP-55 a shift key is a step of its own.
std::string step_name(const qd_program&, size_t place);

// The step with the keycodes and the text of the catalog.
qd_program_step known_step(std::string_view model, const qd_program_step& step);

// What an HP-55 key does after the step before it, "31" for f or "32" for g. Empty when nothing.
std::string qd_progmem_hp55_shift_label(std::string_view keycode, std::string_view previous);
