/*
 * Gathers, row by row, what speaks for further steps in a comment, and settles it for the whole
 * listing at the end. note() cuts the comment into columns and files the line under three sets;
 * steps() joins them, so it has its full worth only after the last row was noted.
 */
#include "listing/rows/behind_steps.h"

#include "base/text.h"
#include "base/words.h"
#include "listing/rows/page_columns.h"

void BehindSteps::note(int line, const row_meaning& found, RowReader& reader, bool numbered) {
    // What follows keycodes may be a name that nobody knows, and no comment.
    if (found.comment.empty() || is_remark(found.comment) || !found.mnemonic.empty()) return;
    const std::string_view text = first_columns(found.comment, columns_of_page),
                           model = reader.model();
    for (size_t at = 0; at < text.size(); at = next_column(text, at)) {
        const auto column = first_columns(trim(text.substr(at)), columns_of_step);
        const std::string row = with_number_first(model, column, no_cells);
        auto behind = number_in_column(model, row);
        if (behind.number >= 0 && behind.rest.starts_with("- "))
            behind.rest = trim(behind.rest.substr(2));
        if (!numbered && !behind.marked) behind = {.rest = row};
        // "0   0   0" is the stack.
        const auto meaning = reader.read_text(behind.rest, {});
        if (meaning.agrees() && !is_entry(meaning.steps[0])) steps_.insert(line);
        if (found.agrees()) continue;
        const bool step = (behind.number > 0 && reader.begins_with_step(behind.rest)) ||
                          reader.begins_with_step(row);
        // One comment that begins like no step is enough for steps() to drop first_ as a whole.
        if (at == 0 && !step) remarked_ = true;
        if (at == 0 && step) first_.insert(line);
        if (step && !is_on_stack(row.substr(0, gap_after(row, 0)))) any_.insert(line);
    }
}

std::set<int> BehindSteps::steps(size_t rows) const {
    std::set<int> lines = steps_;
    if (!remarked_) lines.insert(first_.begin(), first_.end());
    // More than half of the rows must have such a line: 6 of 10 will do, 5 will not.
    if (any_.size() * 2 > rows) lines.insert(any_.begin(), any_.end());
    return lines;
}
