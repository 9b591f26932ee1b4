// The comments of a listing. Steps go into a calculator; these stay beside its program, move with
// its steps and come back when the program is written out.
#pragma once

#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "listing/program.h"

struct qd_listing_note {
    int index = 0;       // of the step, from 1; while reading, the line that has the step
    char bank = 0;       // the HP-95C's slot
    std::string before;  // whole lines, each with its "#"
    std::string beside;  // at the end of the step's row, without a marker
    bool label = false;  // while reading: the row is a label

    bool operator==(const qd_listing_note&) const = default;
};

struct qd_listing_notes {
    std::string header, tail;  // whole lines, each with its "#"
    std::vector<qd_listing_note> steps;

    bool empty() const { return header.empty() && tail.empty() && steps.empty(); }
};

std::optional<qd_listing_notes> qd_listing_notes_read(std::string_view text, std::string& error);
// What was read for a line without a step, as a translation leaves them, goes above the next step
// of these lines.
void qd_listing_notes_settle(qd_listing_notes& read, const std::set<int>& lines);
// Gives the step at this place, which has this number, what was read for its line.
void qd_listing_notes_map(qd_listing_notes& target, qd_listing_notes& read,
                          const std::vector<qd_program_step>& steps, size_t place, char bank,
                          int number);
// Puts all that belongs to no step at the end.
void qd_listing_notes_finish(qd_listing_notes& target, const qd_listing_notes& read);

// After `delta` steps were inserted at a step, or removed. With `drop` the step's own notes go, but
// what stands above the first one is about the program.
qd_listing_notes qd_listing_notes_edit(const qd_listing_notes&, char bank, int at, int delta,
                                       bool drop);
const qd_listing_note* qd_listing_note_at(const qd_listing_notes&, char bank, int index);
bool qd_listing_notes_equal(const qd_listing_notes&, const qd_listing_notes&);

// A step's row, with the comments before it and beside it.
std::string qd_listing_note_write(const qd_listing_notes&, char bank, int index,
                                  std::string_view row);

// The card and help texts of an HP-65 "PROG" listing as card fields. False, with the reason, when
// they are not valid; the message may be a warning, too.
bool qd_listing_hp65_legacy_notes(std::string_view text, std::string& header, std::string& message);
