// The programs that a calculator holds: of which kind they are, what there is, and steps as text.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "listing/program.h"

struct qdq_app;

enum class program_kind {
    keyed,  // one program, read and written through keyboard and display
    hp41,   // a chain of programs in RAM
    hp95c,  // four, in slots A to D
    hp65,   // a hundred steps in a memory of their own
};
program_kind qd_progmem_catalog_for(const qdq_app&);

struct qd_progmem_caps {
    bool applies = false;
    int max_steps = 0;  // 0: it depends on what else is in memory
    std::string branch_style = "";
    std::string note = "";  // for the user
};
qd_progmem_caps qd_progmem_caps_for(std::string_view model);

struct program_entry {
    std::string name;
    size_t bytes = 0;  // of an HP-41 program
};
// Empty for calculators with a single program.
std::vector<program_entry> qd_progmem_catalog(const qdq_app&);

// The program of a keyed calculator. Nothing, with the reason, when it cannot be read.
std::optional<qd_program> qd_progmem_read(const qdq_app&, std::string& message);

// A listing's steps for this model, translated if need be, with their instructions checked. The
// message may be a warning, and the notice tells what a translation has changed.
std::optional<qd_program> qd_progmem_import_listing(std::string_view model, std::string_view text,
                                                    std::string& message, std::string& notice,
                                                    std::vector<std::string>* errors = nullptr);

// After steps were inserted before or deleted at a position, counted from 1, branches to those
// behind it get their new numbers. False, with the reason and nothing changed, when one cannot.
bool qd_progmem_shift_branches(std::string_view model, std::vector<qd_program_step>& steps,
                               int position, int delta, std::string& message);

std::string codes_of(const qd_program_step&);  // "44 11 u"
// "model: 25", then "03  f FIX 2  14 11 02", a line a step.
std::string qd_progmem_listing(const qd_program&);
// How many of the last steps only fill the memory. The first of them may be the program's own end.
int qd_progmem_unused(std::string_view model, const std::vector<qd_program_step>&);
// The listing without them: the same for a program before and after it was keyed in.
std::string qd_progmem_used_listing(qd_program);
// "3", the keycodes, the mnemonic and "u", parted by tabs.
std::string qd_progmem_rows(const std::vector<qd_program_step>&);
