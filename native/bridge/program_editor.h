// The program editor of the Program Memory window: a draft of one program, with undo. The
// calculator keeps what it has until the draft is applied.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

struct qdq_app;

// Which calculators keep programs in the same way.
enum class qdq_program_kind {
    keyed,  // one program
    hp41,   // any number, by their names
    hp95c,  // four, A to D
    hp65,   // a hundred steps
};
qdq_program_kind qdq_pm_kind(const qdq_app*);
// Their names, with their size where it is known; empty where there is only one.
std::vector<std::string> qdq_pm_catalog(const qdq_app*);

struct qdq_pm;
void qdq_pm_destroy(qdq_pm*);
struct qdq_pm_closer {
    void operator()(qdq_pm* editor) const { qdq_pm_destroy(editor); }
};
using qdq_pm_ref = std::unique_ptr<qdq_pm, qdq_pm_closer>;
qdq_pm_ref qdq_pm_create();

// Reads one of the calculator's programs, and gives the draft up that was there. The calculator
// must stay open for as long as the draft is used.
bool qdq_pm_open(qdq_pm&, qdq_app*, int index);
void qdq_pm_close(qdq_pm&);
// The draft is of this calculator, which is still the same model.
bool qdq_pm_edits(const qdq_pm&, const qdq_app*);
// The calculator has another program now, or one that could not be read before.
bool qdq_pm_outdated(qdq_pm&, const qdq_app*);
int qdq_pm_index(const qdq_pm&);     // of the program that the draft is; -1: there is none such
int qdq_pm_origin(const qdq_pm&);    // of the one that it was made of
bool qdq_pm_pending(const qdq_pm&);  // it has edits that wait for being applied
std::string qdq_pm_new_name(const qdq_pm&);  // of one that the calculator has not got yet

// What came of the last call, and why a listing could not be read, a line for each reason.
std::string qdq_pm_message(const qdq_pm&);
std::string qdq_pm_errors(const qdq_pm&);

struct qdq_pm_row {
    std::string codes, label;
};
std::vector<qdq_pm_row> qdq_pm_rows(const qdq_pm&);
std::vector<qdq_pm_row> qdq_pm_choices(const qdq_pm&);  // all that the model knows

// "insert", "replace" or "delete" with a row, from 0; -1 appends. The codes are those of a choice
// or what the user typed.
bool qdq_pm_edit(qdq_pm&, const std::string& command, int row, const std::string& codes);
int qdq_pm_place(const qdq_pm&);  // the row that the last edit was about
bool qdq_pm_history(qdq_pm&, bool redo);
std::string qdq_pm_history_label(const qdq_pm&, bool redo);  // empty: nothing to undo or redo
bool qdq_pm_new_program(qdq_pm&, const std::string& name);   // on an HP-41
bool qdq_pm_apply(qdq_pm&);

// --- Listings ---

// A file's text in UTF-8. None, with the reason, when it is none.
std::optional<std::string> qdq_listing_decode(const std::string& bytes, std::string& message);
// Takes a listing in place of the draft. On an HP-41 its programs go where those of their names
// are, and only text that was edited here replaces the program it came from: `convert`.
bool qdq_pm_import(qdq_pm&, const std::string& text);
bool qdq_pm_paste(qdq_pm&, const std::string& text);
bool qdq_pm_convert(qdq_pm&, const std::string& text);

struct qdq_pm_format {
    std::string key, label, extension;
    bool utf16 = false;
};
std::vector<qdq_pm_format> qdq_pm_formats(const qdq_app*);  // our own comes first
// The draft as a listing. None when it cannot be written; then the message says why.
std::optional<std::string> qdq_pm_text(const qdq_pm&);
std::string qdq_pm_unread_message(const qdq_pm&);
std::optional<std::string> qdq_pm_export_as(qdq_pm&, const std::string& format);
// The same of a text that is still edited.
std::optional<std::string> qdq_pm_export_edited_as(qdq_pm&, const std::string& format,
                                                   const std::string& text);

// --- HP-41 programs as they lie in its memory ---

// Empty when there is none.
std::string qdq_hp41_program_bytes(const qdq_app*, int index);
std::string qdq_hp41_all_program_bytes(const qdq_app*);
// Appends programs to those in memory. The message says what came of it.
bool qdq_hp41_import_raw(qdq_app*, const std::string& bytes, std::string& message);
