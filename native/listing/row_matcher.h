// Rows of listings that people typed, or that other programs wrote: keycodes, a mnemonic or both,
// in either order, with a step number or without. The instructions of the model tell which is
// which.
#pragma once

#include <array>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "listing/program.h"

// The shift keys that are steps of their own, on the HP-55 and the HP-65; the first is none.
std::vector<std::string_view> shifts_of(std::string_view model);

class RowMatcher {
public:
    // With the spellings of the Rezirorev emulators, if asked.
    RowMatcher(std::string_view model, bool rezirorev);
    bool empty() const { return instructions_.empty(); }

    // How the listing is written, from its first row on.
    void survey(const std::vector<std::string>& rows);

    // Adds the row's step, if it has one; several only where they cannot be taken for a comment.
    // False, with the reason, when it cannot be told which.
    bool step_row(qd_program&, std::string_view row, int line, std::string& error);

    // After a row with an error the next ones keep their numbers.
    void skip_step();

    bool numbers_reliable = false;  // a number in front is the step's, as the rows count up
    char slot = 0;                  // of the HP-95C
    int unrecognized = 0;           // mnemonics, where the keycodes told the step
    int several_line = 0;           // the first with several steps; 0: none
    int remarks = 0;                // lines that are no steps, in a listing with step numbers

private:
    struct Field {
        std::string_view text;
        bool wide = false;   // the gap before it is two or more characters, or a tab
        bool apart = false;  // and has no comma
    };
    struct Reading;
    struct Names;

    static const std::vector<Names>& names_of(std::string_view model, bool rezirorev);
    std::vector<Field> fields_of(std::string_view row) const;
    const std::vector<size_t>& named(std::string_view mnemonic) const;
    std::vector<size_t> look_up(std::string_view mnemonic) const;
    int match_code(const Field* first, const Field* end) const;
    void consider(Reading& best, int code, const Field* first, const Field* end, int base,
                  int number, bool allow_unknown) const;
    void read_fields(Reading& best, const Field* first, const Field* end, int base, int number,
                     bool first_is_number = false) const;
    void read_pass(Reading& best, const std::vector<Field>& fields, int base, int number,
                   bool first_is_number = false) const;
    static std::string_view text_of(const Field* first, const Field* end);
    bool is_step(std::string_view row) const;
    bool are_steps(const Field* first, const Field* end) const;
    bool decide(qd_program&, const Reading&, int line, char row_slot, std::string& error);
    std::string codes_of(int instruction) const;

    // Rows with several steps.
    struct Place;
    bool single_step(qd_program&, std::string_view row, int line, std::string& error);
    bool several_steps(qd_program&, std::string_view row, int line);
    bool one_step(qd_program&, std::string_view text, int line);
    bool function(qd_program&, std::string_view mnemonic, int line);
    bool part(qd_program&, std::string_view text, int line);
    bool all_parts(qd_program&, const std::vector<std::string_view>& parts, int line);
    bool spelled_keys(qd_program&, std::string_view mnemonic, int line);
    bool keys_with_codes(qd_program&, std::string_view row, int line);
    size_t shift_before(const qd_program&) const;
    int& count_of(char of) { return counts_[of ? static_cast<size_t>(of - 'A') : 0]; }

    std::string model_;
    const std::vector<qd_program_step>& instructions_;
    const std::vector<Names>& names_;  // on the HP-55 and HP-65 also after each shift key
    size_t shift_ = 0;
    mutable std::array<std::map<std::string, std::vector<size_t>>, 4> found_;  // by shift
    std::array<int, 5> counts_{};  // steps of each slot; the first is for models without
    int rows_ = 0, last_number_ = -1;
    bool known_ = false;         // something in the row is an instruction
    bool names_alone_ = false;   // no keycodes stand beside them
    bool capitals_ = true;       // tell GTO A from GTO a, and STO I from STO i
    bool rows_counted_ = false;  // a row had several steps, and the next one the next number
};
