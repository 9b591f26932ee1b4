// Turns readable source into words.
//
//     label:  a=a+c   w        ; an instruction as the disassembler writes it
//     count = 10               ; a name for a number
//             lc      count-1  ; names and sums in place of numbers
//             org     $100     ; the next word's address
//             con     0x2A     ; a word as it stands
//
// Numbers are decimal, $ or 0x hexadecimal, or octal behind a leading 0.
#pragma once

#include <string>
#include <vector>

#include "engine/sim.h"
#include "instruction_set.h"

// The words by address. `error` names the line when something is wrong, and is empty otherwise.
std::vector<rom_line> assemble(const std::string& source, const instruction_set&,
                               std::string& error);
