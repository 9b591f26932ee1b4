// Reads program listings as people have them: our own, typed ones with or without step numbers, and
// the files of other emulators.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "listing/program.h"

// All give nothing, with the reason, when they refuse a text. What was left out is said in the
// program's `warning`. A draft may have no steps.

std::optional<qd_program> qd_program_parse(std::string_view text, std::string& error);
// Of at most 1 MiB. The model may be empty.
std::optional<qd_program> qd_program_read_file(const std::string& path, std::string_view model,
                                               std::string& error);
// Also without a model line, when the caller names the model. Who asks for all `errors` gets one
// for each line that has any, up to a limit.
std::optional<qd_program> qd_program_read_listing(std::string_view text, std::string_view model,
                                                  bool draft, std::string& error,
                                                  std::vector<std::string>* errors = nullptr);
