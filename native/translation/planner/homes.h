// Where the registers of a program live on another model.
#pragma once

#include <optional>
#include <string_view>

#include "listing/program.h"
#include "translation/banks.h"
#include "translation/registers.h"

struct register_homes {
    register_map map{};        // by register_index; -1: the target has no such register
    register_set taken = 0;    // of the target
    int limit = 20;            // registers R0 up to this number are there
    bool index_in_r0 = false;  // what I was is R0 now, or the other way round
};

// The names of commands that select through I mean R0 on the HP-19C and HP-29C.
std::optional<register_homes> find_homes(const qd_program& source, const program_flow& flow,
                                         std::string_view target_model, int limit,
                                         translation_report& report);

// The numbered registers that a program of so many steps leaves.
int translated_numbered_registers(std::string_view model, int steps);
