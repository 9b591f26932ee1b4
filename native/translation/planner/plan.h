// One way to write a program for another model: its commands one by one, in their order, with the
// jumps that this takes.
#pragma once

#include <optional>
#include <string_view>

#include "listing/program.h"
#include "translation/banks.h"
#include "translation/flow.h"

struct plan_options {
    // What R/S does behind the end of the program may differ, with a note, where there is no room
    // for more.
    bool plain_ends = false;
    bool fewer_labels = false;  // those that nothing refers to are left out
    // With a note on what the user must keep to.
    bool whole_counters = false;  // ISZ and DSZ count whole numbers
    bool low_index = false;       // I selects R0 to R9 only
};

struct written_listing {
    qd_program program;
    register_map homes{};            // where each register of the source lives now
    std::vector<std::string> notes;  // for the user; also in the program's warning
};

std::optional<written_listing> plan_listing(const qd_program& source, const program_flow& flow,
                                            std::string_view target_model,
                                            const plan_options& options,
                                            translation_report& report);

// Once, with a blank before it.
void add_note(std::string& text, const std::string& note);

// For calculators that are not programmed by keys.
std::nullopt_t refuse_pair(translation_report& report);
// The step is one of the source.
std::nullopt_t refuse(translation_report& report, refusal reason, int step, std::string message);
