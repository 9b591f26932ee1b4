// The words of a ROM from whatever file they come in.
#pragma once

#include <string>
#include <vector>

#include "engine/sim.h"

// Assembler source (.asm), a module file of the HP-41, or an object file with one word a line as
// the processor reads it. `error` says what is wrong, and is empty otherwise.
std::vector<rom_line> read_rom_words(const std::string& path, int arch, std::string& error);

// What a dump that was cut short, or lost lines on its way, lacks: "0398 to 03ff". Empty when each
// ROM that it has words of is whole.
std::string missing_words(const std::vector<rom_line>&, int arch);
