// Readers for files that are no rows of steps: RLM's JSON and the HP-65's "PROG" texts.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "listing/program.h"

std::optional<qd_program> read_rlm_program(std::string_view text, std::string_view model,
                                           bool draft, std::string& error);
std::optional<qd_program> read_prog_listing(std::string_view text, std::string_view model,
                                            bool draft, std::string& error);
