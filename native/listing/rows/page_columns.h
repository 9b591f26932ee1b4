// Pages of handbooks have their steps in several columns: "01  RCL 1   first      05  +". There the
// next steps look like comments of the first ones.
#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "listing/rows/row_reader.h"

// Pages have a few columns of steps, or pictures of the stack beside them. Rows with many more have
// steps in the first ones, too. To look at all of them in all ways would take minutes.
constexpr int columns_of_page = 8, columns_of_step = 4;

// Where the next one begins, behind a gap or a bar.
size_t next_column(std::string_view text, size_t at);
std::string_view first_columns(std::string_view text, int count);
// "05 SIN" and "05|SIN".
step_number number_in_column(std::string_view model, std::string_view text);

// A row of our own listings, where "#" marks comments: "# 03 SIN" says nothing. Behind a gap there
// can still be the next column of a page.
std::string without_own_comment(std::string_view row);

class PageColumns {
public:
    // "001" has three digits, and so have the others.
    void set_digits(size_t count) { digits_ = count; }
    // A row's own number, and how many steps it has.
    void count(int number, int steps) { counted_[number] = steps; }
    // What follows a step, or is no step; with `apart` there is a gap before it.
    void note(int line, std::string_view text, bool apart);
    // Without its line ends a page is a single row: "01 RCL 1 first 02 RCL 2 second 03 +".
    void note_words(int line, std::string_view text, std::string_view model);
    void add(int line) { lines_.insert(line); }
    // Those with steps in further columns.
    std::set<int> lines(RowReader&) const;

private:
    // Numbers that follow those of the rows, and that no row has.
    std::set<int> missing() const;
    bool is_between(int number) const;

    size_t digits_ = 0;
    std::set<int> lines_;
    std::map<int, int> counted_;  // by their numbers, how many steps the rows have
    struct Column {
        int line;
        size_t rows_before;
        std::string text;
    };
    std::vector<Column> columns_;
    struct Numbered {
        int line, number;
        std::string_view rest;
    };
    std::vector<Numbered> words_;
};
