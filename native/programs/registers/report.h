// What the stack, the flags and the registers of the open calculator hold, each value written as
// the calculator itself would show it, and where it lies.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "display/stack_line.h"

struct qdq_app;

// Some bits of a register, and which bits of a value they are.
struct register_location {
    enum { nowhere, ram, processor, slide } in = nowhere;
    int address = 0;          // in RAM, or the number of a switch
    const char* name = "";    // of the processor's register
    int bit = 0, count = 56;  // of the register
    int value_bit = 0;        // the lowest of them in the value
    explicit operator bool() const { return in != nowhere; }
};
constexpr register_location in_ram(int address, int bit = 0, int count = 56, int value_bit = 0) {
    return {register_location::ram, address, "", bit, count, value_bit};
}
constexpr register_location in_processor(const char* name, int bit = 0, int count = 56) {
    return {register_location::processor, 0, name, bit, count, 0};
}

// How the calculator shows numbers now.
struct register_format : qd_y_format {
    bool all_digits = false;  // nine of them, without zeros at the end, as the HP-35 does
    bool grouped = false;     // in threes before the radix mark
    int window = -1;          // of a long integer; -1: all of it
};

enum class row_kind : char {
    value = 'S',  // the stack, and what is there once
    user = 'R',   // registers
    flag = 'F',
    matrix = 'M',
    element = 'E',  // of the matrix before it
    note = 'N',
};

struct register_row {
    row_kind kind = row_kind::value;
    std::string label;  // such as "X", "R.5" or, of a flag, "07"
    std::string value;  // of a flag "1" or "0"
    bool integer = false;
    int columns = 0;  // of a matrix
    // Where the value lies; nowhere, when it cannot be changed.
    std::array<register_location, 4> places{};
    int place_count = 0;
};

struct register_report {
    register_format format;
    std::vector<register_row> rows;
};
// Reads memory, and does not let the calculator work.
register_report qd_register_report(const qdq_app&);

// The same as text with lines for people; nothing when there are no rows.
std::string qd_register_clipboard(const qdq_app&);
