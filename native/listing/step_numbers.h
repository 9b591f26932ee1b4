// Step numbers before a row, as people, handbooks and calculators write them: "012", "12.", "1)",
// "001-42,21,11", "B-012", and "002u" for a step of USER mode.
#pragma once

#include <string>
#include <string_view>
#include <vector>

struct numbered_row {
    int number = -1;      // -1: none
    char slot = 0;        // of the HP-95C
    bool marked = false;  // by a sign behind it, so it is no keycode
    std::string rest;     // the row without it
};

numbered_row take_step_number(std::string_view model, std::string_view row);

// "- LBL A" or "-,LBL A" behind the number, where the dash may be the number's or the key.
bool dash_follows(const numbered_row&);

// With plain blanks and dashes, without quotes, and with tabs between the columns of a table.
std::string plain_row(std::string_view row);

// The same row with its number in front: handbooks have "f LBL A  001-42,21,11", too.
std::string with_number_first(std::string_view model, std::string_view row);

// "42", ".1", "-35", "b".
bool is_code(std::string_view field);

// The keys of "3.14", "-5" or "1E-3"; none for "05", which is a keycode, and for a single digit.
std::vector<std::string_view> keys_of_number(std::string_view text);

// The steps of a row, between "; ", ", ", and commas between names.
std::vector<std::string_view> parts_of(std::string_view row);
