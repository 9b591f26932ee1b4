// The text of a program listing: its encoding, its comments and the facts that they state.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "listing/program.h"

// As UTF-8 with "\n" at the line ends, from UTF-8 or UTF-16. Nothing, with the reason, when it is
// too long or no text.
std::optional<std::string> qd_listing_decode(std::string_view bytes, std::string& error);

// A line from its first non-blank on. "#B" is a key of the HP-16C.
bool qd_listing_hash_comment(std::string_view line);
// From the first line on that is neither blank nor a comment.
std::string_view qd_listing_first_code(std::string_view text);
// "# model: 15c" stands before the program.
bool qd_listing_has_model_header(std::string_view text);
// Of a line "# name: value".
std::optional<std::string_view> qd_listing_field_value(std::string_view line,
                                                       std::string_view name);
// Where the comment at the end of a row begins, without the blank before it; its size without one.
// Texts in double quotes have no comments, and a separator of cells begins none.
size_t inline_comment(std::string_view row, char separator = ' ');
// What follows the marker of a comment.
std::string_view comment_text(std::string_view comment);

constexpr size_t errors_limit = 40;
// False when that were too many, which the last of them says; `error` is the first of them then.
bool add_error(std::vector<std::string>& errors, std::string& error);

// Lines one at a time, numbered from 1.
class ListingLines {
public:
    explicit ListingLines(std::string_view text) : rest_(text) {}
    bool next(bool blank = false);  // to the next line that is not blank, or to any
    std::string_view line() const { return line_; }  // trimmed
    bool indented() const { return indented_; }  // by a tab, as a table's first cell can be empty
    int number() const { return number_; }
    std::string_view rest() const { return rest_; }  // what follows the line

private:
    std::string_view rest_, line_;
    bool indented_ = false;
    int number_ = 0;
};

// Records what a comment before the first step tells the translator, such as
// "keyboard-statistics: yes".
void qd_program_translation_comment(qd_program&, std::string_view comment);
