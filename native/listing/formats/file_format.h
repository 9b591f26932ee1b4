// How a format is written: what begins the file, a row for each step, what ends it. For the files
// that write them.
#pragma once

#include <string>
#include <string_view>

#include "listing/program.h"

struct file_format {
    std::string (*begin)(const qd_program&);
    // Of the step at this place. False with the reason when it cannot be written.
    bool (*row)(const qd_program&, size_t place, std::string& text, const char*& reason);
    std::string (*end)(const qd_program&);
};
extern const file_format nutem_format, orvane_format, rlm_format, rezirorev_format, hp41uc_format;

// The steps' keycodes, each as wide as `width`.
std::string aligned_codes(const qd_program_step&, size_t width, std::string_view between = " ");
// The model of the list that an Orvane file is for; empty when there is none.
std::string_view orvane_model(std::string_view model);
