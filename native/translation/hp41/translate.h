// Programs of all other models as HP-41 programs.
#pragma once

#include <array>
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
    std::vector<uint8_t> bytes;    // with the END
    std::vector<int> lines;        // of the source's listing, one for each byte but the END
    int registers = 0;             // the SIZE that it needs
    std::string notes;             // for the user, a line each
    std::array<int, 36> places{};  // where each register of the source lies now, see models.h
};

// Begins with a global label of that name.
std::optional<hp41_program> translate(const qd_program& source, std::string_view label,
                                      const hp41_functions& functions, translation_report& report);
