// All rows of a listing, read in one of the ways that they could be written in.
#pragma once

#include <array>
#include <string>
#include <tuple>
#include <vector>

#include "listing/rows/behind_steps.h"
#include "listing/rows/listing_rows.h"
#include "listing/rows/page_columns.h"
#include "listing/rows/row_reader.h"
#include "listing/rows/row_tables.h"

struct Way {
    Columns columns = Columns::names;
    char separator = no_cells;
    bool numbered = false;  // a number in front is the step's
    bool dashed = false;    // and a dash stands behind it: "001 - LBL A"
    bool capitals = true;   // names have them, so that "gto a" is not GTO A

    bool has_codes() const { return columns != Columns::names && columns != Columns::either; }
    // Nobody writes so who could write otherwise.
    int oddness() const {
        return columns == Columns::either ? 2 : columns == Columns::codes ? 1 : 0;
    }
};

std::string ambiguous(int line);
std::string too_long(int line);

class OneWay {
public:
    OneWay(const Vocabulary& vocabulary, const Way& way, bool in_order)
        : way(way),
          vocabulary_(vocabulary),
          reader_(vocabulary, way.columns, way.capitals),
          any_columns_(vocabulary, Columns::either, way.capitals),
          in_order_(in_order) {}

    // Gives up behind that many errors.
    void read(const RowTable& table, size_t most_errors);
    bool reads_all() const { return result.errors.empty(); }
    int left_out() const { return static_cast<int>(remarks_.size()) + uncounted_steps_; }
    // The way with the least makes the most sense.
    auto nonsense() const {
        return std::tuple(result.errors.size(), -line_, unread_, left_out(), way.oddness(),
                          result.unrecognized);
    }

    const Way way;
    rows_reading result;

private:
    // The numbers count the rows, or the steps, but not now these and now those.
    struct Counts {
        int steps = 0, rows = 0;
        int number = 0;                        // of the last row that has one
        bool by_steps = true, by_rows = true;  // what the numbers so far can have counted

        bool is_next_step(int number) const { return by_steps && number == steps + 1; }
        bool is_next_row(int number) const { return by_rows && number == rows + 1; }
        int expected() const { return (by_steps ? steps : rows) + 1; }
    };

    std::string_view model() const { return vocabulary_.model; }
    Counts& counts_of(char slot) { return counts_[slot ? static_cast<size_t>(slot - 'A' + 1) : 0]; }

    void refuse(int line, std::string why) { result.errors.emplace_back(line, std::move(why)); }
    void refuse_all(const std::vector<int>& lines) {
        for (const int line : lines) refuse(line, ambiguous(line));
    }
    void fail_unread(int line);

    void take(std::string_view row);
    step_number take_number(std::string_view row) const;
    void add(const row_meaning&, const step_number&);
    bool is_left_out(std::string_view cell, std::string_view row);
    bool goes_on(const Counts&, int number);
    bool accept(const row_meaning&, bool counted, int expected, int number);
    // What one row leaves open, and all together tell.
    void note_doubts(const row_meaning&, std::string_view text);
    void note_other_column(const row_meaning&);
    void settle_doubts(size_t rows);

    const Vocabulary& vocabulary_;
    RowReader reader_, any_columns_;
    const bool in_order_;
    std::array<Counts, 5> counts_;  // of each slot; the first is for models without
    char slot_ = 0;
    std::string comment_;  // of the first row
    bool padded_ = false;  // numbers have zeros in front
    int line_ = 0;
    size_t unread_ = 0;         // rows that say nothing
    std::vector<int> remarks_;  // lines that say nothing where the others have numbers
    std::string remark_;        // what to tell of the first of them
    int uncounted_steps_ = 0;   // steps without a number among those with one
    int counted_steps_ = 0;     // rows with one
    int uncounted_ = 0;         // the first of them that no number behind it has counted

    // Lines that leave something open, and what settles it.
    std::vector<int> codes_or_number_;  // "25"
    bool named_and_coded_ = false;      // then it is a keycode without its name, or the reverse
    std::vector<int> without_codes_;
    std::vector<int> doubtful_remarks_;
    std::vector<int> said_twice_;  // by name and by keycode
    bool other_step_ = false;      // comments name other steps
    size_t commented_ = 0;
    size_t with_codes_ = 0;  // other rows, but for digits, which are their own keycodes
    BehindSteps behind_;
    PageColumns page_;
};
