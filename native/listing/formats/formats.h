// Programs as files of other emulators and tools.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "listing/program.h"

struct qd_program_format {
    std::string id;
    std::string label;      // for people
    std::string extension;  // without a dot
    bool utf16 = false;     // saved as UTF-16, little-endian, with its mark
};

// The first, "quenderil", is our own and there for every model; listing/writer.h writes it.
std::vector<qd_program_format> qd_program_formats(std::string_view model);
// Nothing, with the reason, when a step has no form in the file.
std::optional<std::string> qd_format_listing(std::string_view format, const qd_program&,
                                             std::string& error);
// Nothing when that emulator has no such instruction.
std::optional<std::string> qd_format_rezirorev_name(std::string_view model,
                                                    std::string_view mnemonic);
