// An HP-16C tells its word size and its complement mode only by its STATUS key.
#pragma once

#include <optional>

#include "display/stack_line.h"

struct qdq_app;

struct integer_modes {
    int word_size = 0;
    qd_y_complement complement = qd_y_complement::twos;
    bool operator==(const integer_modes&) const = default;
};
// What it told last.
std::optional<integer_modes> known_integer_modes(const qdq_app&);
// Asks a silent copy, where an HP-16C shows integers, or no number, and has worked since. True when
// it answers something new.
bool ask_integer_modes(const qdq_app&);
