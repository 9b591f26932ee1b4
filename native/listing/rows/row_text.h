// The text of a listing's row, taken apart: its comment, its step number, and columns that stand in
// a table or apart by blanks.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// With plain blanks, dashes and quotes.
std::string with_plain_signs(std::string_view row);
// Rules and titles of columns.
bool stands_between_rows(std::string_view line);
// "Step  Keys      Step  Keys", as above pages with several columns of steps.
bool has_titles_twice(std::string_view line);

// "012", "12.", "1)", "001-42,21,11", "B-012", and "002u" for a step of USER mode.
struct step_number {
    int number = -1;        // -1: none
    char slot = 0;          // of the HP-95C
    bool marked = false;    // by a sign behind it, so it is no keycode
    bool shown = false;     // with its keycodes, as on a display
    std::string_view rest;  // the row without it
};
step_number take_step_number(std::string_view model, std::string_view row);
constexpr char no_cells = 0;  // a separator that parts none

// The same row with its number in front: handbooks have "f LBL A  001-42,21,11", too.
std::string with_number_first(std::string_view model, std::string_view row, char separator);

std::vector<std::string> cells_of(std::string_view row, char separator);

// The next place outside of texts in quotes, after the first characters, where a gap parts columns
// or a remark in parentheses begins that ends the text.
size_t gap_after(std::string_view text, size_t first);
// Where that remark begins; npos: there is none.
size_t remark_of(std::string_view text);
bool is_remark(std::string_view text);  // and nothing else
// "x" and "2" are functions, or what comments say of the stack.
bool is_on_stack(std::string_view text);
// "LBL A, STO 1; RTN" by its signs.
std::vector<std::string_view> parts_of(std::string_view text);

// A word that could be a keycode, "42" in "42,21,11".
struct row_field {
    std::string_view text;
    bool apart = false;  // the gap before it is two or more blanks, or a tab
};
std::vector<row_field> fields_of(std::string_view model, std::string_view row);
bool is_code(std::string_view field);  // "42", ".1", "-35", "b"
