// Runs a program and its translation side by side.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "listing/program.h"
#include "machine.h"
#include "translation/hp41/translate.h"
#include "translation/sequence.h"

// A program by the names of its commands and by numbers, "LBLA 2 * 12.5 + RTN"; see names.h.
qd_program written(std::string_view model, std::string_view commands);

// What stands for a command on another model, with the source's next commands behind it. Its exit
// is behind the first of them, as that is what a test skips.
qd_program laid_out_behind(std::string_view model, const command_sequence& substitute,
                           std::string_view next_command, std::string_view rest);

struct proof {
    std::string difference;     // empty: none was found
    int stops = 0;              // that were compared; 0: nothing was proven
    bool unkept_notes = false;  // whatever its user keys
    std::string excused;        // what differs where they were not kept
};

// Starts both at every entry with the same stack and registers, and goes on from stop to stop, with
// a number keyed now and then. Registers, flags and entries are looked up in the marks of the
// listing.
proof prove_same(const qd_program& source, const qd_program& translation, unsigned seed = 1);

// Steps after which a source counts as one that never stops.
inline int proof_patience = 4000;
// Beyond nine digits: what a long row of functions may add up to.
inline long double proof_tolerance = 0;

// The same with an HP-41 program. Letters begin at the labels 10 to 19.
proof prove_same(const qd_program& source, const hp41_program& translation, unsigned seed = 1);
