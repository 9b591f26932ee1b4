/*
 * Makes one reading of a listing for each sign that could part its rows into cells, and keeps
 * those that hold up. tables_of first cleans the rows, as each RowTable starts from its own copy
 * of them. The constructor then splits off comments, takes out titles, remarks and an empty step
 * 0, and counts how the rest begins. could_part_cells judges the finished table and sets
 * `numbered` on the way, so it has to run before a table is used as one with cells.
 */
#include "listing/rows/row_tables.h"

#include <algorithm>

#include "base/text.h"
#include "base/words.h"
#include "listing/rows/row_text.h"
#include "listing/text.h"

namespace {
// Handbooks begin with the empty step 0: "000-", or "00" before "01 31 ENTER".
bool is_step_zero(std::string_view row, std::string_view next) {
    row = row.substr(0, row.find_last_not_of(" \t;,|") + 1);
    const bool marked = row.ends_with('-');
    if (marked) row.remove_suffix(row.ends_with(" -") ? 2 : 1);
    // A single "0" could as well be a key. Without a dash the next row decides: "00" above "01 31
    // ENTER" is step 0, "00" above a bare "01" is not.
    if (row.size() < 2 || row.find_first_not_of('0') != row.npos) return false;
    const auto behind = words(next, " \t,;|:.-");
    return marked || (behind.size() > 1 && parse_integer(behind[0], 10) == 1);
}

bool has_text(const listing_row& row) { return !row.text.empty(); }

// An empty first cell tells something only where other rows begin with a number or a keycode.
void take_indent(std::vector<listing_row>& rows, char sign) {
    const auto is_indented = [&](const auto& row) { return row.text.starts_with(sign); };
    if (std::ranges::any_of(rows, [](const auto& row) { return is_digit(row.text[0]); }) ||
        std::ranges::count_if(rows, is_indented) * 2 <= std::ranges::count_if(rows, has_text))
        return;
    for (auto& row : rows)
        if (is_indented(row)) row.text.erase(0, 1);
}
}  // namespace

RowTable::RowTable(char separator, const Vocabulary& vocabulary, std::vector<listing_row> all)
    : separator(separator), rows(std::move(all)) {
    for (auto& row : rows) {
        const size_t comment = inline_comment(row.text, separator);
        const bool commented = comment < row.text.size();
        row.comment += row.text.substr(comment);
        row.text.resize(comment);
        // A number behind the keys has to come to the front first, or the counts below would miss
        // it.
        if (vocabulary.has_codes())
            row.text = with_number_first(vocabulary.model, row.text, separator);
        const auto number = take_step_number(vocabulary.model, row.text);
        const bool alone = commented && number.number >= 0;
        only_numbers += alone && (number.rest.empty() || number.rest == "-");
        only_dashes += alone && number.rest == "-";
    }
    const auto titles =
        std::ranges::find_if(rows, [](const auto& row) { return has_titles_twice(row.text); });
    if (titles != rows.end()) {
        // Read before the erase, and before the remarks move away, so it is the line right below
        // the titles even if that has only a comment.
        columns_line = titles + 1 < rows.end() ? titles[1].line : 0;
        rows.erase(titles);
    }
    // Stable, so steps and remarks both keep their order. The test for step 0 needs this done, as
    // it looks at the next row with text.
    const auto comments = std::ranges::stable_partition(
        rows, [](const auto& row) { return !trim(row.text).empty(); });
    remarks.assign(comments.begin(), comments.end());
    rows.erase(comments.begin(), comments.end());
    const auto first =
        std::ranges::find_if(rows, [](const auto& row) { return is_digit(row.text[0]); });
    if (first != rows.end() &&
        is_step_zero(first->text, first + 1 < rows.end() ? first[1].text : ""))
        rows.erase(first);
    look_at_beginnings(vocabulary.model);
}

void RowTable::look_at_beginnings(std::string_view model) {
    int before = 0;
    for (const auto& row : rows) {
        const std::string_view text = row.text;
        size_t end = text.find_first_of("\t|;,");
        // "1, ENTER" can be two steps.
        if (end != text.npos && text[end] != '|' && text.substr(end + 1).starts_with(' '))
            end = text.npos;
        const auto taken = take_step_number(model, text.substr(0, end));
        if (taken.number < 0 || (taken.rest.empty() && end >= text.size())) continue;
        ++numbers;
        dashed += taken.rest == "-" || starts_with_any(taken.rest, {"- ", "-,", "-;"});
        // A 1 starts a new run; others count only above the last one counted. 1, 2, 5, 3, 6, 1
        // gives five, without the 3. Before the first 1 nothing counts.
        if (taken.number != 1 && (before == 0 || taken.number <= before)) continue;
        ++counted;
        before = taken.number;
    }
}

// "01;LBL A" is a table, "LBL A; STO 1" are two steps, and "1, ENTER" above "2, +" is either.
bool RowTable::could_part_cells(std::string_view model) {
    // A fraction, as many write it.
    if (separator == ',' && rows.size() == 1 &&
        rows[0].text.find_first_not_of("0123456789,") == std::string::npos)
        return false;
    size_t parted = 0, spaced = 0, tight = 0, listed = 0;
    for (const auto& row : rows) {
        const std::string_view text = row.text;
        const size_t at = text.find(separator);
        if (at == text.npos) continue;
        ++parted;
        const auto first = take_step_number(model, text.substr(0, at));
        const bool sign = separator == ',' || separator == ';';
        // "001 42,21,11" and "001 - 42,21,11"
        const bool codes =
            separator == ',' && all_digits(trim(first.rest.substr(first.rest.starts_with('-'))));
        // A tab or bar counts wherever it stands, a comma or semicolon only without a blank behind
        // it. In "001 42,21,11" the comma follows the keycode 42, so it parts no cells.
        tight += !sign || (!codes && text.substr(at + 1, 1) != " ");
        spaced += separator == ';' && (at == 0 || text[at - 1] == ' ');
        listed += first.rest.empty() && first.number == static_cast<int>(listed) + 1;
    }
    // Every row with the sign has to continue 1, 2, 3 without a gap. "1, ENTER" above "2, +"
    // passes here, though neither comma is tight.
    numbered = listed > 1 && listed == parted && listed * 2 > rows.size();
    return tight * 2 > rows.size() || numbered || (spaced > 0 && spaced == rows.size());
}

std::vector<RowTable> tables_of(const Vocabulary& vocabulary, std::vector<listing_row> rows) {
    const auto is_framed = [](const auto& row) { return row.text.starts_with('|'); };
    const bool framed =
        std::ranges::count_if(rows, is_framed) * 2 > std::ranges::count_if(rows, has_text);
    for (auto& row : rows) {
        row.text = with_plain_signs(cut_at_character(row.text, row_limit + 4));
        // Tested again after the signs were changed: a row that began with |-" begins with ⊢" by
        // now and loses nothing.
        if (framed && is_framed(row)) row.text.erase(0, 1);
    }
    for (const char sign : {'\t', ','}) take_indent(rows, sign);

    if (RowTable barred('|', vocabulary, rows); barred.could_part_cells(vocabulary.model))
        return {barred};
    // The reading without cells needs no test. It has to stand first, for the erase below.
    std::vector<RowTable> tables{{no_cells, vocabulary, rows}};
    for (const char separator : {'\t', ';', ','})
        if (RowTable table(separator, vocabulary, rows); table.could_part_cells(vocabulary.model))
            tables.push_back(std::move(table));
    // ";-1" below "35;g" has an empty cell in front, and is no comment.
    const auto has_empty_cell = [](const auto& row) {
        return row.text.starts_with(';') && row.text.size() > 1 && !is_blank(row.text[1]);
    };
    // The table for semicolons is among them here, so the result cannot become empty.
    if (std::ranges::any_of(tables, [](const auto& table) { return table.separator == ';'; }) &&
        std::ranges::any_of(rows, has_empty_cell))
        tables.erase(tables.begin());
    return tables;
}
