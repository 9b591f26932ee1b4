// Writes the report, row by row; a family of calculators each has a function that does.
#pragma once

#include <span>

#include "programs/registers/format.h"

class report_builder {
public:
    explicit report_builder(const qdq_app& app)
        : source(app), format(display_mode(source)), numbers(format) {}

    // Something that cannot be changed.
    register_row& text(std::string label, std::string value);
    // What lies there, as a number.
    register_row& number(std::string label, const register_location& at);
    // A number in several pieces, of which only the first four can be told.
    register_row& number(std::string label, std::span<const register_location> pieces);
    void flag(int number, int width, const register_location& at);
    // The display says what X is while a number is keyed in.
    void shown(const char* label, const register_location* at = nullptr);

    const register_source source;
    const register_format format;  // of the stack
    register_format numbers;       // of the rows that are written now
    row_kind kind = row_kind::value;
    std::vector<register_row> rows;
};

void report_older(report_builder&);
void report_without_stack(report_builder&);
void report_hp41(report_builder&);
void report_voyager(report_builder&);
void report_own(report_builder&);

// Σ and financial registers, which may be numbered registers, too: "Σx (R2)".
std::string with_register(std::string label, const std::string& name);
