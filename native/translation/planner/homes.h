// Where the registers of a program live on another model.
#pragma once

#include <optional>
#include <string_view>

#include "listing/program.h"
#include "translation/banks.h"
#include "translation/registers.h"

struct register_homes {
    register_map map{};           // by register_index; -1: the target has no such register
    register_set taken = 0;       // of the target
    register_set housed = 0;      // registers of the source that have a home
    register_set paired = 0;      // R0 to R9 that P<>S exchanges with those of the second bank
    int limit = 20;               // registers R0 up to this number are there
    register_set other_sums = 0;  // of the target, which the source does not keep
    bool own_sums = false;        // the HP-41 keeps them where the HP-67 did, from R14 on
    bool may_read_sums = false;   // that its user keys, and the target keeps elsewhere
    int selected_offset = 0;      // I must be so much more to select the same register
    int source_selector = 0, target_selector = 0;  // the registers that count and select
    std::string note;                              // what the program may select
    bool index_from_r0 = false;                    // I selects what R0 selected
};

// The names of commands that select through I mean R0 on the HP-19C and HP-29C.
std::optional<register_homes> find_homes(const qd_program& source, const program_flow& flow,
                                         std::string_view target_model, int limit, bool low_index,
                                         translation_report& report);
