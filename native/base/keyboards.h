// The keyboards of the calculators that the program knows by name: one table for all of them.
#pragma once

#include <string_view>
#include <vector>

// Keys that lie side by side, as a row of the table shows them. Their codes count up from the
// first, or down from it where codes are negative.
struct KeyboardRow {
    int first_code = 0;
    const char* names = "";    // by blanks
    const char* letters = "";  // printed on or above the keys, one character each; "_" is none
};

struct Keyboard {
    const char* models = "";  // by blanks
    std::vector<KeyboardRow> rows;
    const char* digits = "0123456789";  // keys that enter one
    std::vector<int> exponent = {};     // what is pressed for EEX where it is no key of its own
};

struct KeyboardKey {
    int code = 0;
    std::string_view name;
    char letter = 0;  // 0: none
};
std::vector<KeyboardKey> keys_of(const Keyboard&);

// Also for a model such as "12c-old", which is the 12C with something changed. Null when unknown.
const Keyboard* keyboard_of(std::string_view model);
const std::vector<Keyboard>& keyboards();
