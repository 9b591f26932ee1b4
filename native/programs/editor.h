// The program editor behind the Program Memory window: a draft of one program, with undo. Nothing
// reaches the calculator before Apply.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "programs/draft_history.h"

struct qdq_app;

class qd_editor {
public:
    // Reads a program of the open calculator, which must stay open. The index counts the
    // calculator's programs, or its slots. Edits that were not applied are given up.
    bool open(qdq_app&, int index);
    void close() { *this = {}; }
    bool is_open() const { return open_; }
    // The program is one of this calculator, which is still the same model.
    bool edits(const qdq_app&) const;

    // Somebody has keyed in another program since this one was read or applied. Nothing: it cannot
    // be read now, as while a program runs.
    std::optional<bool> changed_meanwhile() const;

    // All of these say in `message` what came of them.
    // "insert", "delete" or "replace"; positions count from 0, and -1 appends.
    bool edit(std::string_view action, int position, std::string_view text);
    bool history(bool redo);
    // Replaces the program by a listing. Text that was edited here keeps a new program new.
    bool import(std::string_view text, bool edited = false);
    bool new_program(std::string_view name);  // on an HP-41
    bool apply();

    // What undo or redo would do; empty: nothing. Undo also brings back what was there before
    // Apply, but for an HP-95C's slots that were not shown.
    std::string action(bool redo) const { return open_ ? history_.action(redo) : ""; }
    // Edits that wait for Apply.
    bool pending() const { return is_open() && history_.pending(); }

    const qd_editor_draft& draft() const { return history_.now(); }
    int index() const;   // -1: the calculator has no such program
    int origin() const;  // the index of the program that the draft was made of
    program_kind kind() const { return kind_; }
    std::vector<std::string> labels() const;  // of the rows, as people read them
    const std::vector<qd_program_step>& choices() const { return choices_; }
    std::string new_name() const;  // of an HP-41's program that it has not got
    // Of the last import, a line each, when there were several.
    const std::string& errors() const { return errors_; }
    std::string unread_message() const;

    // The draft as our own listing, or in another format; empty when it cannot be written.
    std::string text() const;
    std::string export_as(std::string_view format);
    // The same of a text that is edited, without taking it over.
    std::string export_edited_as(std::string_view format, std::string_view text);

    std::string message;

private:
    const program_store& store() const { return store_of(kind_); }
    std::optional<qd_editor_draft> read(qdq_app&, int index);
    bool fail(std::string reason);
    std::optional<qd_program_step> edited_row(std::string_view text);
    bool record(qd_editor_draft, std::string action, std::string_view what);
    void foresee();
    qd_editor_draft empty_draft() const;
    std::string size_text() const;
    std::string opened_text() const;

    qdq_app* app_ = nullptr;
    std::string model_;
    int index_ = 0;
    program_kind kind_ = program_kind::keyed;
    bool open_ = false;
    draft_history history_;  // stays while the calculator cannot be read
    std::vector<qd_program_step> choices_;
    std::string contents_;  // of the calculator when it was opened
    std::string costs_;     // what else Apply would replace or delete, as the user was told
    std::string read_error_, errors_;
};
