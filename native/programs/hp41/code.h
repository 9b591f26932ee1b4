// What holds HP-41 programs together: their ENDs, the chain of links from each END or global label
// to the one before, and the distances that GTO and XEQ remember once they have run.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "listing/hp41/code.h"

// A program in a row of several, up to and with its END.
struct hp41_range {
    size_t start = 0, end = 0;
    size_t used = 0;  // the end of the last instruction before the END, which nulls may follow
    bool empty() const { return used == start; }
};
// Up to the last END, or an instruction that the code cuts short.
std::vector<hp41_range> hp41_programs_in(hp41_code);

inline bool is_hp41_end(hp41_code code, size_t at) {
    return at + 2 < code.size() && is_hp41_global(code[at]) && code[at + 2] < 0xF0;
}

// The bytes of an END or label that say how far away the one before begins.
constexpr size_t hp41_longest_link = 3583;
size_t hp41_link(hp41_code, size_t at);
void hp41_set_link(hp41_bytes&, size_t at, size_t distance);

// The links lead from the .END. up to the first END or label.
bool is_hp41_memory(hp41_code);

// The program as somebody keyed it in: without what the calculator has added since, and without the
// gaps of deleted lines.
hp41_bytes hp41_as_keyed(hp41_code);
// The same, whatever keys its labels are assigned to.
hp41_bytes hp41_without_keys(hp41_code);

// GTO and XEQ look for their labels again.
void hp41_forget_distances(hp41_bytes&, size_t start, size_t end);

struct hp41_label {
    size_t at = 0;
    int key = 0;       // that it is assigned to, 1 to 80; 0: none
    std::string name;  // as the calculator codes it
};
std::vector<hp41_label> hp41_labels(hp41_code);
// Of the program's first label that has one; empty without.
std::string hp41_program_name(hp41_code);

struct qd_hp41_probe {
    enum Kind { native, non_native, unusable } kind = unusable;
    // Of all jumps and links that know a distance. None knows one: `offsets_absent`.
    bool offsets_valid = true, offsets_absent = true;
    bool numbers_followed_by_null = true, nulls_between_numbers = true;
    size_t usable_length = 0;   // up to the last END
    int registers_needed = -1;  // more than there are; -1: not known
};
// Whether the code looks as an HP-41 leaves it.
qd_hp41_probe classify(hp41_code);
