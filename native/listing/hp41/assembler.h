// HP-41 listings into program bytes: LBL "AREA", RCL 05, STO IND X, 1.5E-3, "TEXT".
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "listing/hp41/code.h"

struct hp41_assembled {
    hp41_bytes bytes;
    std::vector<int> lines;  // the listing's line of each byte; 0 for an END that was added
    int uncounted_line = 0;  // the first step without a number among those with one; 0: none
};

// Nothing, with the reason, when it is not valid. A message with a result is a note for the user.
std::optional<hp41_assembled> qd_hp41_assemble(std::string_view text, std::string& message);
// As the editor's own texts are: with step numbers that need not be in order.
std::optional<hp41_assembled> qd_hp41_assemble_editor(std::string_view text, std::string& message,
                                                      std::vector<std::string>* errors = nullptr);

// Where a listing says that it is for a calculator without HP-41 programs: "model: 67", or
// "# Model: HP-67", before its first step. 0: nowhere.
int qd_hp41_line_of_other_model(std::string_view text);
