/*
 * Finds lines that hide steps of a page's further columns in what looks like comments. While the
 * rows are read, count() records their numbers, and note() and note_words() collect pieces of text
 * that could be such columns. lines() then looks for pieces whose numbers fill the gaps between
 * the counted ones, or that read as steps with comments of their own. It must come last, as a
 * later row can still fill a gap. set_digits() must come before the notes, which compare with its
 * width.
 */
#include "listing/rows/page_columns.h"

#include <algorithm>

#include "base/text.h"
#include "base/words.h"
#include "listing/text.h"

namespace {
constexpr size_t longest_column = 127;

// Counts the digits at the front; a text of digits only gives its full length.
size_t digits_of(std::string_view text) {
    return std::min(text.find_first_not_of("0123456789"), text.size());
}

// Bars become tabs and quotes blanks, and the column's own comment is cut off. It is enough that
// the text begins with a step. The reader's last result is overwritten.
bool is_step(std::string_view text, RowReader& reader) {
    text.remove_prefix(std::min(text.find_first_not_of(" \t|;,"), text.size()));
    std::string row(trim(text.substr(0, inline_comment(text))));
    std::ranges::replace(row, '|', '\t');
    std::ranges::replace(row, '"', ' ');
    return reader.begins_with_step(row) || reader.read_text(row, {}).score >= 0;
}

// Behind its number there can be a dash: "05 - SIN".
bool is_counted_step(std::string_view text, RowReader& reader) {
    return is_step(text, reader) || (text.starts_with('-') && is_step(text.substr(1), reader));
}

// "STO 1  ; sum" and "STO 1  (sum)" have comments of their own. "x  (sum)" can be one.
bool has_comment(std::string_view text) {
    const size_t comment = std::min(inline_comment(text), remark_of(text));
    return comment < text.size() &&
           !is_on_stack(text.substr(0, std::min(comment, gap_after(text, 0))));
}
}  // namespace

// Looks from behind the first character of the present column. If no column follows, this is
// text.size(), which ends the loops of the callers.
size_t next_column(std::string_view text, size_t at) {
    const size_t gap = std::min(gap_after(text, at + 1), text.find(" | ", at));
    return std::min(text.find_first_not_of(" \t|", gap), text.size());
}

std::string_view first_columns(std::string_view text, int count) {
    while (text.starts_with("| ")) text = trim(text.substr(1));
    // With fewer columns than asked for, the whole text is kept.
    size_t end = 0;
    for (; count > 0 && end < text.size(); --count) end = next_column(text, end);
    return trim(text.substr(0, end));
}

step_number number_in_column(std::string_view model, std::string_view text) {
    const auto taken = take_step_number(model, text);
    if (text.starts_with('(') && !taken.marked) return {.rest = text};  // "(21 11)" are keycodes
    const size_t end = text.find_first_of("|;,");
    if (taken.number >= 0 || end == text.npos) return taken;
    // The part before the separator must be a number and nothing else but a dash. "05|SIN" then
    // gives 5 with the rest "|SIN", whose bar is_step() skips.
    auto first = take_step_number(model, text.substr(0, end));
    if (!first.rest.empty() && first.rest != "-") return taken;
    first.rest = text.substr(end);
    return first;
}

std::string without_own_comment(std::string_view row) {
    const size_t comment = inline_comment(row);
    if (!row.substr(comment).starts_with('#')) return std::string(row);
    const auto numbered = [](std::string_view text) { return digits_of(text.substr(0, 2)) == 2; };
    const size_t text = std::min(row.find_first_not_of("# \t", comment), row.size());
    auto behind = row.substr(next_column(row, text));
    // Beside a row with its number the next one has it, too, and is no "R/S  (gives 12)".
    if (comment == 0 || numbered(row)) {
        // "01 RCL 1  # first    05 +" becomes "01 RCL 1  # -  05 +". Columns are skipped until one
        // begins with two digits; if none does, the whole comment goes. The dash takes the place
        // of the first column, which note() passes over where `apart` is false.
        behind = behind.substr(0, std::min(inline_comment(behind), remark_of(behind)));
        for (int column = 2; column < columns_of_page && !numbered(behind); ++column)
            behind.remove_prefix(next_column(behind, 0));
        if (!numbered(behind)) behind = {};
    }
    return std::string(row.substr(0, comment)) + (behind.empty() ? "" : "# -  ") +
           std::string(behind);
}

// The numbers count the rows, or their steps.
std::set<int> PageColumns::missing() const {
    // If the rows 1, 2 and 3 have 1, 2 and 1 steps, the candidates are 2, 3 and 4, and only 4 is
    // missing.
    std::set<int> numbers;
    for (const auto& [number, steps] : counted_)
        for (const int next : {number + 1, number + steps})
            if (!counted_.contains(next)) numbers.insert(next);
    return numbers;
}

// As 7 is where 6 and 8 are rows, unless row 6 has two steps.
bool PageColumns::is_between(int number) const {
    const auto before = counted_.find(number - 1);
    return before != counted_.end() && before->second == 1 && counted_.contains(number + 1);
}

// Collects in two passes: words padded like the row numbers, wherever they stand, and then
// whatever begins a column. Without `apart` the first column is the remark itself and is skipped.
void PageColumns::note(int line, std::string_view text, bool apart) {
    const auto column_at = [&](size_t at) { return text.substr(at, longest_column); };
    long open = 0;  // "(31 07)" are keycodes
    for (const auto word : words(text, " \t")) {
        // While digits_ is 0 nothing matches here, as a word with a zero in front has at least one
        // digit.
        if (open <= 0 && word[0] == '0' && digits_of(word) == digits_)
            columns_.push_back(
                {line, 0, std::string(column_at(static_cast<size_t>(word.data() - text.data())))});
        open += std::ranges::count(word, '(') - std::ranges::count(word, ')');
    }
    text = first_columns(text, columns_of_page);
    for (size_t at = apart ? 0 : next_column(text, 0); at < text.size(); at = next_column(text, at))
        columns_.push_back(
            {line, counted_.size(), std::string(first_columns(column_at(at), columns_of_step))});
}

// Keeps views into `text`, which must therefore live until lines() has run. Numbers within quotes
// belong to a text and are skipped.
void PageColumns::note_words(int line, std::string_view text, std::string_view model) {
    bool quoted = false;
    for (const auto word : words(text, " \t")) {
        if (!quoted && is_digit(word[0])) {
            const auto taken = number_in_column(model, {word.begin(), text.end()});
            if (taken.number > 0) words_.push_back({line, taken.number, taken.rest});
        }
        quoted ^= std::ranges::count(word, '"') % 2 == 1;
    }
}

std::set<int> PageColumns::lines(RowReader& reader) const {
    const std::set<int> expected = missing();
    std::set<int> found = lines_, beside;
    std::vector<step_number> numbers;
    std::vector<std::string> rows;
    for (const auto& column : columns_)
        rows.push_back(with_number_first(reader.model(), column.text, no_cells));
    for (const auto& row : rows) {
        numbers.push_back(number_in_column(reader.model(), row));
        // Numbers with something behind them support the one before: a 5 is believed more readily
        // if a 6 also has its step.
        if (!numbers.back().rest.empty()) beside.insert(numbers.back().number);
    }
    const int highest_row = counted_.empty() ? 0 : counted_.rbegin()->first;
    const auto counts_on = [&](size_t i) {
        const auto& [number, slot, marked, shown, rest] = numbers[i];
        if (number <= 0 || rest.empty()) return false;
        const size_t digits = digits_of(rows[i]);
        const bool padded = digits_ > 0 && digits == digits_ && rows[i][0] == '0';
        const bool next = slot || expected.contains(number);
        // A number that fills no gap still has a chance if it is padded and lies beyond all rows,
        // as 015 does above a highest row of 010.
        if (!next && !(padded && number > highest_row)) return false;
        // "(02)" can be the keycode of the row's own step, too.
        const bool code = rows[i][0] == '(' && !beside.contains(number + 1);
        if (code && number < highest_row) return false;
        // A missing number with such support counts without its step being readable. All others
        // must pass the tests below.
        if (next &&
            (padded || (marked && !code) || beside.contains(number + 1) || is_between(number)))
            return true;
        // In a later row "10   x   y" is the stack. The next column begins in the first one.
        const bool is_stack =
            (digits > 0 && digits < digits_) ||
            (columns_[i].rows_before > 2 && is_on_stack(rest.substr(0, gap_after(rest, 0))));
        return !is_stack && is_counted_step(rest, reader);
    };
    for (size_t i = 0; i < rows.size() && found.size() <= errors_limit; ++i)
        if (counts_on(i) || (has_comment(columns_[i].text) && is_step(rows[i], reader)))
            found.insert(columns_[i].line);
    // A single number can be in a comment; in a column others count on.
    int highest = 0, tries = 100;
    // Goes from the back, so `highest` is the greatest number further on. In "01 RCL 1 first 02
    // RCL 2 second 03 +" the 03 comes first and counts for nothing, but then 02 is lower and
    // missing behind row 1. `tries` limits how often the slow reader is asked.
    for (auto one = words_.rbegin(); one != words_.rend(); ++one) {
        if (one->number < highest && expected.contains(one->number) && tries-- > 0 &&
            is_counted_step(one->rest, reader))
            found.insert(one->line);
        highest = std::max(highest, one->number);
    }
    return found;
}
