// Names of the HP-75's routines and variables: the system's own, and the BASIC keywords of all ROMs
// that are plugged in, each with a full stop.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "hp75/machine.h"

struct hp75_symbol_place {
    uint16_t address = 0;
    std::optional<uint8_t> bank;  // its id, for an address in the window
};

std::optional<std::string> hp75_symbol(const hp75_machine&, uint16_t address);
// In any case of letters, a keyword also without its full stop.
std::optional<hp75_symbol_place> hp75_symbol_find(const hp75_machine&, std::string_view name);
