// How the programs of each kind of calculator are read into the editor and written back: a row a
// kind.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "listing/notes.h"
#include "programs/hp41/changes.h"
#include "programs/program_memory.h"

// One version of a program that is edited.
struct qd_editor_draft {
    // Of the HP-41 an instruction's bytes are its codes, in hexadecimal.
    std::vector<qd_program_step> rows;
    std::vector<qd_program_step> other_slots;  // steps of the HP-95C's other programs
    qd_listing_notes notes;
    int unused = 0;      // steps at the end that only fill the calculator's memory
    std::string notice;  // what the user must know of the listing that it came from
    std::string action;  // what made it of the version before
    int place = 0;       // of the row that this was about
    char slot = 0;       // of the HP-95C, that the rows belong to
    int index = 0;       // of an HP-41's program when it was read
    hp41_bytes origin;   // its code then
    // What each Apply has changed on an HP-41 since: it is taken back before this is written.
    std::vector<std::shared_ptr<const std::vector<changed_program>>> applied_since;
    bool new_program = false;   // of an HP-41, not in its memory yet
    bool imported = false;      // of an HP-41: whole programs, stored by their names
    bool display_only = false;  // of an HP-65: codes that no key makes
};

struct program_store {
    int most_rows = program_step_limit;
    std::vector<program_entry> (*list)(const qdq_app&) = nullptr;
    // All that the model can hold.
    std::vector<qd_program_step> (*choices)(const qdq_app&) = nullptr;
    // False, with the reason, when there is nothing to edit.
    bool (*read)(const qdq_app&, int index, qd_editor_draft&, std::string& message) = nullptr;
    // What the calculator has now where the draft would be written; the editor compares it with
    // what was there when it opened. None: that is what `read` gives.
    std::string (*contents)(const qdq_app&, int index) = nullptr;
    // A listing as rows; their `line` tells where each stood. The draft has the slot that is
    // edited.
    bool (*take_listing)(const qdq_app&, std::string_view text, qd_editor_draft&,
                         std::string& message, std::vector<std::string>* errors) = nullptr;
    // Whatever fails leaves the calculator as it was. The index becomes that of the program where
    // it is now.
    bool (*write)(qdq_app&, int& index, const qd_editor_draft&, std::string& message) = nullptr;

    // --- Where there are any number of programs ---

    // Where the draft's program is among them now; -1: nowhere.
    int (*place)(const qdq_app&, const qd_editor_draft&) = nullptr;
    // What else in the calculator writing the draft would cost, such as "Replaces AREA."; none,
    // with the reason, when it would be refused.
    std::optional<std::string> (*costs)(const qdq_app&, const qd_editor_draft&,
                                        std::string& message) = nullptr;
    std::vector<hp41_bytes> (*codes)(const qdq_app&) = nullptr;
};

// An HP-65 program as files have it, without the empty steps at its end.
std::string prog_text(const std::vector<qd_program_step>& rows);

// An HP-41 instruction, or its bytes.
std::optional<qd_program_step> hp41_row(std::string_view text);
inline bool is_end_row(const qd_program_step& row) {
    return row.text == "END" || row.text == ".END.";
}

const program_store& store_of(program_kind);
extern const program_store keyed_store, hp41_store, hp95c_store, hp65_store;
