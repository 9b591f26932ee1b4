// Rows of listings that people typed, or that other programs wrote: keycodes, a mnemonic or both,
// in either order, with a step number or without. The instructions of the model tell which is
// which.
#pragma once

#include <array>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "listing/program.h"
#include "listing/step_numbers.h"

// The shift keys that are steps of their own, on the HP-55 and the HP-65; the first is none.
std::vector<std::string_view> shifts_of(std::string_view model);

// The ways of a listing, which are the same from its first row to its last.
struct ListingWays {
    // Where it has keycodes, "25" is one. Where it has none, "25" is two keys.
    enum Codes { everywhere, nowhere, somewhere };

    Codes codes = somewhere;
    bool numbered = false;  // a number in front is the step's, as the rows count up
    bool dashed = false;    // and a dash stands behind it: "001 - LBL A"
    bool listed = false;    // "1, ENTER" and "2, +" are two steps, or four
    bool capitals = true;   // tell GTO A from GTO a, and STO I from STO i
    bool operator==(const ListingWays&) const = default;
};

class RowMatcher {
public:
    // With the spellings of the Rezirorev emulators, if asked.
    RowMatcher(std::string_view model, bool rezirorev);
    bool empty() const { return instructions_.empty(); }

    // Finds the ways by which the rows, which are all that follow, make sense together.
    void survey(const std::vector<std::string>& rows);

    // Adds the row's step, if it has one; several only where they cannot be taken for a comment.
    // False, with the reason, when it cannot be told which.
    bool step_row(qd_program&, std::string_view row, int line, std::string& error);

    // After a row with an error the next ones keep their numbers.
    void skip_step();

    ListingWays ways;
    char slot = 0;         // of the HP-95C
    int unrecognized = 0;  // mnemonics, where the keycodes told the step
    int several_line = 0;  // the first with several steps; 0: none
    bool crowded = false;  // a row may have had several, and was refused
    int remarks = 0;       // lines that are no steps, in a listing with step numbers

private:
    struct Field {
        std::string_view text;
        bool wide = false;   // the gap before it is two or more characters, or a tab
        bool comma = false;  // stands in it
    };
    struct Reading {
        int code = -1, name = -1;  // instructions
        int score = -1;
        bool several = false;  // instructions have this name
        bool tied = false;
        bool second_step = false;  // stands in the same row
        std::string mnemonic;
        int instruction() const { return code >= 0 ? code : name; }
    };
    struct Names;

    static const std::vector<Names>& names_of(std::string_view model, bool rezirorev);
    std::vector<Field> fields_of(std::string_view row) const;
    const std::vector<size_t>& named(std::string_view mnemonic) const;
    std::vector<size_t> look_up(std::string_view mnemonic) const;
    int match_code(const Field* first, const Field* end) const;
    void consider(Reading& best, int code, const Field* first, const Field* end, int weight,
                  bool allow_unknown) const;
    Reading read_fields(const Field* first, const Field* end) const;
    Reading read(const std::vector<Field>& fields) const;
    static std::string_view text_of(const Field* first, const Field* end);
    bool is_step(std::string_view row) const;
    bool are_steps(const Field* first, const Field* end) const;
    bool is_digit_key(int instruction) const;
    bool has_codes(std::string_view row) const;
    bool has_name(std::string_view row);
    static bool refuse_ambiguous(int line, std::string& error);
    bool decide(qd_program&, const Reading&, const numbered_row&, int line, std::string& error);
    std::string codes_of(int instruction) const;

    // Rows with several steps.
    numbered_row numbered(std::string_view row) const;
    bool single_step(qd_program&, const numbered_row&, int line, std::string& error,
                     bool allow_unknown = true);
    bool attempt(qd_program&, const std::function<bool()>& steps);
    bool several_steps(qd_program&, std::string_view row, int line);
    bool one_step(qd_program&, std::string_view text, int line);
    bool function(qd_program&, std::string_view mnemonic, int line);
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
    bool rows_counted_ = false;  // a row had several steps, and the next one the next number
};
