// What a row says when it is known in which columns keycodes and names stand.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "listing/rows/row_text.h"
#include "listing/rows/vocabulary.h"

enum class Columns { names, codes_names, names_codes, codes, either };

struct row_meaning {
    step_sequence steps = {};
    int score = -1;              // how much speaks for it; -1: it says nothing
    bool tied = false;           // as much speaks for other steps
    bool coded = false;          // by keycodes
    bool capitals = false;       // in the name
    step_sequence differs = {};  // what the name stands for, if not for the keycodes
    std::string mnemonic = {};   // then, and when nobody knows it
    std::string comment = {};    // which nothing marks but its place

    bool agrees() const;  // keycodes and name say the same
};

// A key of numbers.
bool is_entry(const qd_program_step&);
// Keycodes such as "25", and not "24 01" or "5".
bool could_be_number(const step_sequence& codes);

class RowReader {
public:
    RowReader(const Vocabulary& vocabulary, Columns columns, bool capitals)
        : vocabulary_(vocabulary), columns_(columns), capitals_(capitals) {}

    std::string_view model() const { return vocabulary_.model; }

    // `before` are the steps of the rows above.
    row_meaning read_text(std::string_view row, std::span<const qd_program_step> before);
    row_meaning read_cells(const std::vector<std::string>& cells,
                           std::span<const qd_program_step> before);

    // One that takes several keys.
    bool is_number(std::string_view text);
    // Whether a comment could be a step, too.
    bool begins_with_step(std::string_view text);

private:
    // By name, or several: "LBL A, STO 1, RTN". A sequence for each meaning.
    std::vector<step_sequence> steps_of(std::string_view text) const;
    step_sequence coded(const std::vector<row_field>& fields, size_t from, size_t to) const;
    step_sequence coded(std::string_view text) const;
    void read_names(std::string_view text);
    void read_codes(std::string_view text);
    void consider(row_meaning);
    bool agree(const step_sequence& codes, std::string_view name, std::string_view comment);
    void disagree(const step_sequence& codes, std::string_view name);

    const Vocabulary& vocabulary_;
    const Columns columns_;
    const bool capitals_;  // are in the listing
    std::span<const qd_program_step> before_;
    row_meaning best_;
};
