// Programs of all other models as HP-41 programs.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "listing/program.h"

// What a translation must know of the HP-41 that is to run it.
struct hp41_functions {
    bool prx = false;    // XROM 29,20 under that name
    bool prstk = false;  // XROM 29,19
};

struct hp41_program {
    std::vector<uint8_t> bytes;  // with the END
    int registers = 0;           // the SIZE that it needs
    std::string notes;           // for the user, a line each
};

// Begins with a global label of that name.
std::optional<hp41_program> translate(const qd_program& source, std::string_view label,
                                      const hp41_functions& functions, translation_report& report);

// Step by step, without the label: programs that print with PRTX. Nothing and no message when the
// program is none of these.
std::optional<hp41_program> qd_program_translate_hp41_print(const qd_program& source,
                                                            const hp41_functions& functions,
                                                            translation_report& report);
