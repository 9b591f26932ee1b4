// The rows of a listing as people write them: steps by their keycodes, their names or both, with
// step numbers or without, in the columns of a table or apart by blanks, with comments behind them.
//
// A row alone often has several meanings: "25" is a keycode or a number, "3 -" a step number or
// not. But a listing is written in one way from its first row to its last. So the rows are read in
// each way that there is, and that one counts which makes sense of them all. Where two do, and the
// programs differ, nobody can tell, and the listing is refused.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "listing/rows/vocabulary.h"
#include "listing/text.h"

struct listing_row {
    int line = 0;
    char slot = 0;  // of the HP-95C, when a comment before the row says it
    std::string text;
    std::string comment = "";  // that a sign marks; from there on it is no longer in the text
};

struct rows_reading {
    step_sequence steps;
    std::vector<std::pair<int, std::string>> errors;  // by line
    std::string warning;
    int unrecognized = 0;    // rows with a name that nobody knows, whose keycodes tell the step
    int several_line = 0;    // the first row with several steps; 0: none
    int uncounted_line = 0;  // the first step without a number among those with one; 0: none
    bool coded = false;      // by keycodes
    bool capitals = false;   // in names
    bool crowded = false;    // a row may have had several steps, and was refused
};

// With `in_order` step numbers must count up. Who only wants to know whether all rows can be read
// takes no errors: that is much faster.
rows_reading read_listing_rows(const Vocabulary&, std::vector<listing_row>, bool in_order = true,
                               size_t most_errors = errors_limit);
