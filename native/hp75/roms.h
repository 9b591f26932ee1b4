// The files of the HP-75's ROMs, which every owner has to bring.
#pragma once

#include <string>

#include "hp75/machine.h"

// Looks for them beside the calculator's definition. Without them the machine says what is missing.
void hp75_load_roms(hp75_machine&, const std::string& definition_path);

// A ROM of 1 to 65536 bytes; none when there is no such file.
std::optional<std::vector<uint8_t>> hp75_read_rom(const std::string& path);
