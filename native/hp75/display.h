// What the HP-75 shows: 32 characters of the operating system's line of 96.
#pragma once

#include <string>

#include "hp75/machine.h"

struct hp75_display {
    std::array<uint8_t, 96> line{};  // the operating system's buffer
    int window = 0;                  // where the LCD begins in it
    std::array<uint8_t, 32> lcd{};   // characters as the HP-75 numbers them; bit 7: underlined
    int cursor = -1;                 // its column in the LCD; -1: none
    bool insert_cursor = false;
    uint8_t annunciators = 0;
    bool running = false;
    bool operator==(const hp75_display&) const = default;
};

hp75_display hp75_get_display(const hp75_machine&);

// The prompt and the line as one text for a screen of 80 columns, moved so that the cursor shows.
struct hp75_wide_line {
    std::string text;  // in the HP-75's characters
    int cursor = -1;
    int start = 0;  // where the line is cut; hand it on to the next call
};
hp75_wide_line hp75_get_wide_line(const hp75_machine&, int start);
