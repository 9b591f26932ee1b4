// The tables of all program steps that each model can hold, as they are written: the keycodes of a
// step, "=" and its name. "13 00..49=GTO 00..49" is a run of fifty steps, in which the last
// characters of both sides count up.
#pragma once

#include <span>

struct instruction_table {
    const char* models;  // by blanks
    const char* steps;   // by semicolons
};

extern const std::span<const instruction_table> classic_instructions, woodstock_instructions,
    spice_instructions, voyager_instructions;
