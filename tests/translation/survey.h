// What a program uses and where its owner starts it, read from its steps.
#pragma once

#include <set>
#include <string>

#include "machine.h"

struct survey {
    survey(const machine& source, const qd_program& program);

    std::set<std::string> starts;  // apart from the top: labels, or steps such as "@12"
    std::set<int> flags;
    std::set<int> named;  // registers; none where P<>S exchanges them
    bool statistics = false;
    bool counts = false;  // as the HP-65, which never ends with fractions
};

std::string label_text(int label);  // "A", "3", ".3"
