// What stands behind the steps of rows. Comments can say the same as steps, and on pages with two
// columns there are others.
#pragma once

#include <set>
#include <utility>
#include <vector>

#include "listing/row_reader.h"

class BehindSteps {
public:
    // `numbered`: rows can begin with a number that no sign marks.
    void note(int line, const row_meaning&, RowReader&, bool numbered);
    // The lines with further steps, when the next row and the next step have these numbers.
    std::set<int> steps(size_t rows, int next_row, int next_step) const;

private:
    std::set<int> steps_;                       // lines with steps for sure
    std::set<int> first_;                       // whose comments begin like steps
    std::set<int> any_;                         // that have something like a step anywhere in them
    std::vector<std::pair<int, int>> numbers_;  // lines and the numbers of steps in them
    bool remarked_ = false;                     // other comments do not begin so
};
