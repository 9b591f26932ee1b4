// Changes of HP-41 program memory, as the calculator's own editor would leave it. They work on a
// copy of its registers; what is refused is of no use then, and the message says why.
#pragma once

#include <string>
#include <vector>

#include "programs/hp41/code.h"
#include "programs/hp41/ram.h"

// Program memory with its programs; the last may have no END of its own, but the .END..
struct hp41_chain {
    hp41_bytes code;  // from the top down, with the .END.
    std::vector<hp41_range> programs;
    bool last_is_open = false;
    bool sound = false;  // instruction follows instruction down to the .END.

    explicit hp41_chain(const hp41_ram_image&);
    // With an END; empty when there is no such program.
    hp41_bytes program(size_t index) const;
    std::vector<hp41_bytes> all() const;
    // Where a program is, or the whole of an empty memory for the first one.
    std::optional<hp41_range> place(size_t index) const;
    // Programs get other numbers when some before them are added or go.
    std::optional<size_t> find(hp41_code, size_t likely) const;
};

// How many registers are missing for so many bytes of further programs; 0: they fit.
int hp41_registers_needed(const hp41_ram_image&, size_t bytes);

// Whole programs behind the last one, whose links and distances are made anew. They take no key
// from others.
bool append_programs(hp41_ram_image&, hp41_code, std::string& message);
// Puts code in place of a program, and packs the memory; no code deletes the program. Labels of the
// same name stay assigned to their keys.
bool edit_program(hp41_ram_image&, size_t index, hp41_code, std::string& message);
// Each program replaces the one of its name, or is appended. Gives the numbers that they have then.
std::optional<std::vector<size_t>> import_programs(hp41_ram_image&, hp41_code,
                                                   std::string& message);
// Whether the HP-41 would find the one where it looks for the other.
bool share_labels(hp41_code, hp41_code);
// Deletes the programs that share a label with the code. Gives how many they were.
std::optional<size_t> replace_labels(hp41_ram_image&, hp41_code, std::string& message);

// A program that is another one now. No code: it was not there, or is gone.
struct changed_program {
    size_t index = 0;
    hp41_bytes before, now;
};
std::vector<changed_program> changes_between(const std::vector<hp41_bytes>& before,
                                             const std::vector<hp41_bytes>& now);
// Refused where a program has changed again.
bool take_back(hp41_ram_image&, std::vector<changed_program>, std::string& message);

// The checks of a program that is new: a name that is free, and one END.
bool check_new_program(const hp41_ram_image&, hp41_code, std::string& message);

// A program as the editor shows it: lines of listing text. Empty memory has no line.
std::optional<std::string> hp41_resident_text(const hp41_ram_image&, size_t index);
