// Text from the clipboard, entered as if somebody had typed it.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "display/stack_line.h"

struct qdq_app;

constexpr size_t paste_most_bytes = 4096;

// A number for X, and the keys that enter it.
struct NumberEntry {
    std::vector<std::vector<int>> presses;  // the keys of each are held together
    uint64_t real = 0;                      // the number as a register's value
    bool comma = false;                     // as radix mark
    std::string digits;                     // in place of both, of an integer on an HP-16C
};
// None with the reason, in words for the user, when the text is no value that the calculator can
// take.
std::optional<NumberEntry> plan_entry(const qdq_app& app, std::string_view text,
                                      std::string& error);
// The calculator means "1,234" by it, and the computer writes 1.234 so.
bool can_be_fraction(const qdq_app& app, std::string_view number);
// A display's text is this number, as far as it has digits.
bool shows(std::string_view display, const NumberEntry& number);

// Enters the number at once. Silent copies of the calculator find out which keys it takes now;
// when none do, no key is pressed, and the error says why.
bool enter_number(qdq_app& app, const NumberEntry& number, std::string& error);

// The display as a text that can be pasted again.
std::string qd_display_value(const qdq_app& app);
std::string value_of_display(std::string_view shown);
// An HP-16C shows eight digits of a long integer at a time, and points where there are more:
// "01010101 .b", and left of them "1 b.". Empty when the windows are no such number.
std::string integer_of_windows(const std::function<std::string(int)>& window);

// A text that a machine with a typewriter's keyboard takes character by character, while it runs.
struct Paste {
    std::string reason;  // why it ended
    std::u32string text;
    size_t next = 0;   // the character that is not typed yet
    double since = 0;  // when the one before was, in milliseconds

    std::shared_ptr<const int> token;  // the calculator has it too; gone when the paste is over
    unsigned touched = 0, restarts = 0;
};

enum class PasteState { over, goes_on, done, stopped };

// A number is in X when this returns.
std::unique_ptr<Paste> qd_paste_begin(qdq_app& app, std::string_view text, std::string& error);
// To be called after every tick of the calculator, with the time since the paste began.
PasteState qd_paste_tick(Paste& paste, qdq_app& app, double milliseconds);
void qd_paste_cancel(Paste& paste, const std::string& reason);
