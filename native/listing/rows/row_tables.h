// The rows of a listing, for each sign that could part them into cells. Which rows have comments
// and step numbers depends on it: in "01 ; LBL A" a semicolon begins a comment, or the next cell.
#pragma once

#include <string_view>
#include <vector>

#include "listing/rows/listing_rows.h"

constexpr size_t row_limit = 1023;

struct RowTable {
    char separator;                 // or no_cells
    std::vector<listing_row> rows;  // without comments
    std::vector<listing_row> remarks;
    int columns_line = 0;  // the first row below the titles of several columns of steps; 0: none
    // Rows that begin with a number; with a higher one than the row before; with a dash behind it.
    size_t numbers = 0, counted = 0, dashed = 0;
    size_t only_numbers = 0;  // rows that have nothing else but a comment
    size_t only_dashes = 0;   // those of them with a dash behind the number
    bool numbered = false;    // the first cells count the rows

    RowTable(char separator, const Vocabulary&, std::vector<listing_row>);
    bool could_part_cells(std::string_view model);

private:
    void look_at_beginnings(std::string_view model);
};

std::vector<RowTable> tables_of(const Vocabulary&, std::vector<listing_row>);
