// The program library: a folder of program files with a manifest, programs/library.xml, that names
// each one, its model and its digest.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "listing/program.h"

struct qdq_app;

enum class program_format { listing, hp41, raw, hp75, hp75raw };

struct qd_program_entry {
    size_t book = 0;
    std::string model, title, file, sha256, page, rev, size, modules, name, note;
    program_format format = program_format::listing;
    bool as_printed = false;
    int bytes = 0, steps = 0;  // 0: not told
};
struct qd_program_book {
    std::string id, title, part, edition, credit, source;
};

struct qd_program_library {
    std::string folder;  // with a "/" at its end
    std::vector<qd_program_book> books;
    std::vector<qd_program_entry> programs;
};

// Nothing when any part of the manifest is not as it should be.
std::optional<qd_program_library> qd_program_library_open(const std::string& manifest);

bool qd_program_library_model_supported(std::string_view model);
std::string qd_program_entry_name(const qd_program_entry&);  // with its revision
bool qd_program_library_offers(const qd_program_entry&, std::string_view model);
// Also what the calculator takes with the modules that it has.
bool qd_program_library_offers_active(const qd_program_entry&, const qdq_app&);

// The program's file. Nothing, with the reason, when it is another one than the manifest says.
std::optional<std::string> qd_program_library_file(const qd_program_library&,
                                                   const qd_program_entry&, std::string& error);

// Why a program of another kind of machine cannot go into this one; empty: it may.
std::string qd_program_library_obstacle(const qd_program_entry&, const qdq_app&);

// Whether a program fits, as far as that is known beforehand.
struct qd_program_capacity {
    int needed = 0;
    int available = -1;   // -1: not known
    int lacking = -1;     // 0: it fits
    std::string row;      // for a table
    std::string message;  // for the user
};
qd_program_capacity qd_program_library_capacity(const qd_program_entry&, const qdq_app&);

// What the user is asked before a program is loaded.
struct qd_program_plan {
    enum Kind {
        refused,       // the text says why
        may_clear,     // program memory can be cleared first, or not
        must_replace,  // what is in program memory goes
        adds,          // what is there stays
    } kind = refused;
    std::string text;
};
qd_program_plan qd_program_library_plan(const qdq_app&, const qd_program_library&, size_t index);

// Puts a program into the calculator. Code 6 asks to confirm that memory is replaced, and is
// answered by `replace_memory`.
int qd_program_library_load(qdq_app&, const qd_program_library&, size_t index, bool replace_memory,
                            translation_report&);
