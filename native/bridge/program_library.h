// The program library: books of listings, which go into the open calculator.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

struct qdq_app;

struct qdq_programs;
void qdq_programs_close(qdq_programs*);
struct qdq_programs_closer {
    void operator()(qdq_programs* library) const { qdq_programs_close(library); }
};
using qdq_programs_ref = std::unique_ptr<qdq_programs, qdq_programs_closer>;
// By the path of its manifest, library.xml. None when any part of that is not as it should be.
qdq_programs_ref qdq_programs_open(const std::string& manifest);

struct qdq_library_program {
    int index = 0;  // in the library
    std::string title, model, page, remark, note;
    std::string size;      // for a table
    std::string capacity;  // why it does not fit
};
struct qdq_library_book {
    std::string id, title, part, edition, credit, source;
    std::vector<qdq_library_program> programs;
};
// Books with programs for this calculator, or all of them.
std::vector<qdq_library_book> qdq_programs_books(const qdq_programs*, const qdq_app*,
                                                 bool all_models);

enum class qdq_plan {
    refused,       // the text says why
    may_clear,     // asks whether program memory is cleared first
    must_replace,  // what is in program memory goes
    adds,          // what is there stays
};
struct qdq_program_plan {
    qdq_plan kind = qdq_plan::refused;
    std::string text;
};
qdq_program_plan qdq_programs_plan(const qdq_programs*, const qdq_app*, int index);
// The message says what came of it, and what the user must know to run the program.
bool qdq_programs_load(const qdq_programs*, qdq_app*, int index, bool replace,
                       std::string& message);
