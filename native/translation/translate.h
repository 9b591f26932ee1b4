// The doors of the translator: a listing in, a listing for another model out.
#pragma once

#include <optional>
#include <string_view>

#include "listing/program.h"
#include "translation/hp41/translate.h"

// Rewrites the program for the target. When it is refused, the program is as it was and the report
// says why.
bool qd_program_translate(qd_program& program, std::string_view target_model,
                          translation_report& report);

std::optional<hp41_program> qd_program_translate_hp41(const qd_program& program,
                                                      std::string_view label,
                                                      const hp41_functions& functions,
                                                      translation_report& report);

// An HP-65 program as an HP-67 or HP-97 listing, and nothing else.
bool qd_program_translate_hp65(qd_program& program, std::string_view target_model,
                               translation_report& report);

// Whether the pair can be tried at all.
bool qd_program_check_translation(const qd_program& program, std::string_view target_model,
                                  translation_report& report);

// The model keeps its program and its data in the same memory.
bool qd_program_has_shared_registers(std::string_view model);

// Tells programs apart by their keystrokes alone: 64 hexadecimal digits.
std::string qd_program_translation_digest(const qd_program& program);
