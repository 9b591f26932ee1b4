// Comments behind steps that no sign marks. They can say the same as steps, and on pages with two
// columns they are steps.
#pragma once

#include <set>

#include "listing/rows/row_reader.h"

class BehindSteps {
public:
    // `numbered`: rows can begin with a number that no sign marks.
    void note(int line, const row_meaning&, RowReader&, bool numbered);
    // The lines with further steps, among so many rows.
    std::set<int> steps(size_t rows) const;

private:
    std::set<int> steps_;    // lines with steps for sure: "24 01  RCL 1   51  +"
    std::set<int> first_;    // whose comments begin like steps: "RCL 1   +"
    bool remarked_ = false;  // others do not
    std::set<int> any_;  // that have something like a step anywhere in them: "RCL 1   R1   STO 2"
};
