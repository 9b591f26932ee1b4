// A program step as a calculator's display shows it in program mode: its number, then its keycodes.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "listing/program.h"

struct qd_key_profile;

struct qd_shown_step {
    int number = 0;
    std::vector<std::string> codes;
    bool user = false;
    char slot = 0;  // of the HP-95C
};

// Nothing when the display shows no program step. The board that plays other models writes points
// between the keycodes of an HP-34C.
std::optional<qd_shown_step> parse_shown(const qd_key_profile&, std::string_view display,
                                         bool on_board = false);
// Keycodes are the same when these are.
std::string norm(std::string_view keycode);
bool shows(const qd_shown_step&, const qd_program_step&, char slot, int number);
// "05  14 11 02"
std::string shown_text(const qd_shown_step&);
