// Rows of listings that people typed, or that other programs wrote: keycodes, a mnemonic or both,
// in either order, with a step number or without. The instructions of the model tell which is
// which.
#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "listing/program.h"

class RowMatcher {
public:
    // With the spellings of the Rezirorev emulators, if asked.
    RowMatcher(std::string_view model, bool rezirorev);
    bool empty() const { return instructions_.empty(); }

    // Adds the row's step, if it has one. False, with the reason, when it cannot be told which.
    bool step_row(qd_program&, std::string_view row, int line, std::string& error);

    // After a row with an error the next ones keep their numbers.
    void skip_step() { ++count_of(slot); }

    bool numbers_reliable = false;  // a number in front is the step's, as the rows count up
    char slot = 0;                  // of the HP-95C
    int unrecognized = 0;           // mnemonics, where the keycodes told the step

private:
    struct Field;
    struct Reading;
    struct Names;

    static const std::array<Names, 3>& names_of(std::string_view model, bool rezirorev);
    std::vector<Field> fields_of(std::string_view row) const;
    std::vector<size_t> named(std::string_view mnemonic) const;
    int match_code(const Field* first, const Field* end) const;
    void consider(Reading& best, int code, const Field* first, const Field* end, int base,
                  int number, bool allow_unknown) const;
    void read_fields(Reading& best, const Field* first, const Field* end, int base, int number,
                     bool first_is_number = false) const;
    void read_pass(Reading& best, const std::vector<Field>& fields, int base, int number,
                   bool first_is_number = false) const;
    bool is_step(const Field* first, const Field* end) const;
    bool decide(qd_program&, const Reading&, int line, char row_slot, std::string& error);
    std::string codes_of(int instruction) const;
    int& count_of(char of) { return counts_[of ? static_cast<size_t>(of - 'A') : 0]; }

    std::string model_;
    const std::vector<qd_program_step>& instructions_;
    const std::array<Names, 3>& names_;  // on the HP-55 also after f and after g
    size_t shift_ = 0;
    std::array<int, 5> counts_{};  // steps of each slot; the first is for models without
};
