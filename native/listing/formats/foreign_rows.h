// Listings of other emulators and of simulators whose rows are steps, as ours are: what is their
// own in them, and their rows as we write them.
#pragma once

#include <string>
#include <string_view>

#include "listing/program.h"

// A file of the Rezirorev emulators. Behind the calculator's name it has "PROGRAM 1", "NAME Area",
// the steps, "END", and then other programs, registers and modes.
class RezirorevFile {
public:
    // By the file's first line. The sibling is meant where the caller has that. Empty: another
    // file.
    static std::string_view model(std::string_view line, std::string_view caller);

    enum class Line { step, other, last, outside };
    // `begun`: there were steps. `rest` is what follows the line.
    Line take(std::string_view line, std::string_view rest, bool begun, qd_program&);
    static std::string our_row(std::string_view model, std::string row);

private:
    bool block_ = false;  // of a program
};

// Of "#! 15C under NutEm/PC", which begins a file; empty: another one does.
std::string_view nutem_model(std::string_view line);

// Of a simulator's comment, "Program produced by JRPN for the HP-15C"; empty: it names none.
std::string simulator_model(std::string_view comment);
// "012-45 .1" for a simulator's row "012 { 45 .1 } RCL .1"; empty: it has no braces.
std::string row_of_braces(std::string_view row);
