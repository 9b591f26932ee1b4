// What stands behind the steps of rows. Comments can say the same as steps, and on pages with two
// columns there are others.
#pragma once

#include <set>
#include <utility>
#include <vector>

#include "listing/rows/row_reader.h"

class BehindSteps {
public:
    // `numbered`: rows can begin with a number that no sign marks.
    void note(int line, const row_meaning&, RowReader&, bool numbered);
    // "01 RCL 1 ; a    05 +": what a sign makes a comment, as far as the rows count on in it.
    void note_marked(int line, std::string_view comment, std::string_view model);
    // The lines with further steps, when the next row and the next step have these numbers.
    std::set<int> steps(size_t rows, int next_row, int next_step, RowReader&) const;

private:
    std::set<int> steps_;    // lines with steps for sure: "24 01  RCL 1   51  +"
    std::set<int> first_;    // whose comments begin like steps: "RCL 1   +"
    bool remarked_ = false;  // others do not
    std::set<int> any_;  // that have something like a step anywhere in them: "RCL 1   R1   STO 2"
    // Lines, and the numbers in them that a step follows: "01 RCL 1   R1   03 +".
    std::vector<std::pair<int, int>> numbers_;
    // The same behind a sign, whatever follows: "01 RCL 1 ; R1   03 +".
    struct Marked {
        int line, number;
        std::string_view rest;
    };
    std::vector<Marked> marked_;
};
