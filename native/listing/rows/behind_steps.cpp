#include "listing/rows/behind_steps.h"

#include <algorithm>

#include "base/text.h"
#include "base/words.h"
#include "listing/text.h"

namespace {
// "05 - SIN", too.
step_number number_of(std::string_view model, std::string_view row) {
    auto taken = take_step_number(model, row);
    if (taken.number >= 0 && taken.rest.starts_with("- ")) taken.rest = trim(taken.rest.substr(2));
    return taken;
}

bool is_step(std::string_view text, RowReader& reader) {
    text = trim(text.substr(0, inline_comment(text)));
    return reader.begins_with_step(text) || reader.read_text(text, {}).agrees();
}

// Pages have a few columns of steps, or pictures of the stack beside them. Rows with many more have
// steps in the first ones, too. To look at all of them in all ways would take minutes.
constexpr int columns_of_page = 8, columns_of_step = 4;

size_t next_column(std::string_view text, size_t at) {
    return std::min(text.find_first_not_of(" \t", gap_after(text, at + 1)), text.size());
}

std::string_view first_columns(std::string_view text, int count) {
    size_t end = 0;
    for (; count > 0 && end < text.size(); --count) end = next_column(text, end);
    return trim(text.substr(0, end));
}
}  // namespace

void BehindSteps::note(int line, const row_meaning& found, RowReader& reader, bool numbered) {
    if (found.comment.empty() || is_remark(found.comment)) return;
    const std::string_view text = first_columns(found.comment, columns_of_page),
                           model = reader.model();
    for (size_t at = 0; at < text.size(); at = next_column(text, at)) {
        auto column = first_columns(trim(text.substr(at)), columns_of_step);
        if (column.starts_with("| ") && is_digit(column[2])) column.remove_prefix(2);
        const std::string row = with_number_first(model, column, no_cells);
        auto behind = number_of(model, row);
        if (!numbered && !behind.marked) behind = {.rest = row};
        if (reader.read_text(behind.rest, {}).agrees()) steps_.insert(line);
        if (found.agrees()) continue;
        const bool counted = behind.number > 0 && reader.begins_with_step(behind.rest);
        const bool step = counted || reader.begins_with_step(row);
        if (counted) numbers_.emplace_back(line, behind.number);
        if (at == 0 && !step) remarked_ = true;
        if (at == 0 && step) first_.insert(line);
        // "x" and "2" are on the stack.
        if (step && character_count(row.substr(0, gap_after(row, 0))) > 2) any_.insert(line);
    }
}

void BehindSteps::note_marked(int line, std::string_view comment, std::string_view model) {
    for (const auto word : words(comment, " \t")) {
        const bool quoted = std::count(comment.begin(), word.begin(), '"') % 2 == 1;
        if (quoted || !is_digit(word[0])) continue;
        const auto taken = number_of(model, {word.begin(), comment.end()});
        if (taken.number > 0) marked_.push_back({line, taken.number, taken.rest});
    }
}

std::set<int> BehindSteps::steps(size_t rows, int next_row, int next_step,
                                 RowReader& reader) const {
    std::set<int> lines = steps_;
    for (const auto& [line, number] : numbers_)
        if (number == next_row || number == next_step) lines.insert(line);
    // A single number can be in a comment; in a column others count on.
    int highest = 0, tries = 100;
    for (auto one = marked_.rbegin(); one != marked_.rend(); ++one) {
        const bool next = one->number == next_row || one->number == next_step;
        if (next && one->number < highest && tries-- > 0 && is_step(one->rest, reader))
            lines.insert(one->line);
        highest = std::max(highest, one->number);
    }
    if (!remarked_) lines.insert(first_.begin(), first_.end());
    if (any_.size() * 2 > rows) lines.insert(any_.begin(), any_.end());
    return lines;
}
