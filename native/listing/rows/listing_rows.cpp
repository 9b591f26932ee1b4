/*
 * Reads the rows of a listing in several ways and keeps the one with the least nonsense. ways_of()
 * lists the ways for a table, read_best() tries them and adds an error if another complete reading
 * gives a different program, and read_listing_rows() does this with capitals told apart and, if
 * need be, once more without. The tables are made once and serve both rounds.
 */
#include "listing/rows/listing_rows.h"

#include <algorithm>

#include "listing/rows/one_way.h"
#include "listing/rows/row_tables.h"
#include "listing/text.h"

namespace {
constexpr size_t rows_limit = 10000;  // of any program, with remarks

std::vector<Way> ways_of(const Vocabulary& vocabulary, const RowTable& table, bool capitals) {
    const bool cells = table.separator != no_cells;
    // "01 SIN" above "02 COS" is not 1, SIN, 2 and COS.
    const bool surely = table.counted * 2 > table.rows.size() || table.numbered;
    // Nor is "01 - SIN" above "02 - COS" a subtraction.
    const bool all_dashed = table.numbers > 1 && table.dashed == table.numbers;
    std::vector<Way> ways;
    for (const auto columns : {Columns::codes_names, Columns::names_codes, Columns::names,
                               Columns::codes, Columns::either}) {
        if (columns != Columns::names && !vocabulary.has_codes()) continue;
        if (columns == Columns::either && cells) continue;
        // The same object goes from plain to numbered to dashed, and each push copies it as it is
        // then. If all numbers have dashes, only the last copy is taken.
        Way way{.columns = columns, .separator = table.separator, .capitals = capitals};
        if (!surely && !all_dashed) ways.push_back(way);
        way.numbered = true;
        if (!all_dashed && (table.counted > 0 || cells)) ways.push_back(way);
        way.dashed = true;
        if (table.dashed * 2 > table.numbers) ways.push_back(way);
    }
    return ways;
}

rows_reading read_best(const Vocabulary& vocabulary, const std::vector<RowTable>& tables,
                       bool capitals, bool in_order, size_t most_errors) {
    std::vector<OneWay> readings;
    for (const auto& table : tables)
        for (const Way& way : ways_of(vocabulary, table, capitals)) {
            readings.emplace_back(vocabulary, way, in_order);
            readings.back().read(table, most_errors);
        }
    // Of equal readings the first is taken, so the order in ways_of() settles ties.
    const auto best =
        std::ranges::min_element(readings, {}, [](const OneWay& one) { return one.nonsense(); });
    if (!best->reads_all()) return std::move(best->result);
    // "1, ENTER" above "2, +" need not be two steps each.
    if (best->way.separator == no_cells && !best->way.numbered &&
        std::ranges::any_of(tables, &RowTable::numbered)) {
        const int line = best->result.steps.empty() ? 1 : best->result.steps[0].line;
        best->result.errors.emplace_back(line, ambiguous(line));
    }
    const auto& steps = best->result.steps;
    for (const auto& other : readings) {
        // Only a reading that takes all rows and leaves out no more than the best one can cast
        // doubt on it.
        if (!other.reads_all() || other.left_out() > best->left_out()) continue;
        // Names do not count here, only codes, user and bank. If one program is the beginning of
        // the other, one side is at its end, and the line comes from the other side.
        const auto [mine, its] =
            std::ranges::mismatch(steps, other.result.steps, [](const auto& a, const auto& b) {
                return a.codes == b.codes && a.user == b.user && a.bank == b.bank;
            });
        if (mine == steps.end() && its == other.result.steps.end()) continue;
        const int line = mine != steps.end() ? mine->line : its->line;
        best->result.errors.emplace_back(line, ambiguous(line));
        break;
    }
    return std::move(best->result);
}
}  // namespace

rows_reading read_listing_rows(const Vocabulary& vocabulary, std::vector<listing_row> rows,
                               bool in_order, size_t most_errors) {
    if (rows.empty()) return {};
    const auto count =
        std::ranges::count_if(rows, [](const auto& row) { return !row.text.empty(); });
    if (static_cast<size_t>(count) > rows_limit) {
        rows_reading refused;
        // More than rows_limit rows with text means more than that in all, so this index exists.
        const int line = rows[rows_limit].line;
        refused.errors.emplace_back(
            line, vocabulary.has_codes() ? too_long(line) : vocabulary.unread(line));
        return refused;
    }
    const auto tables = tables_of(vocabulary, std::move(rows));
    auto reading = read_best(vocabulary, tables, true, in_order, most_errors);
    if (reading.capitals || reading.errors.size() > errors_limit) return reading;
    auto small = read_best(vocabulary, tables, false, in_order, most_errors);
    // The first one may have given up before it came to a name in capitals.
    if (small.capitals && reading.errors.size() > most_errors) return reading;
    return small;
}
