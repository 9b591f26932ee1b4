/*
 * Gathers signs that the text behind rows holds further steps, and weighs them at the end. Rows
 * are noted one by one, and the verdict comes after the last, since weak signs count only in view
 * of the whole page.
 */
#include "listing/behind_steps.h"

#include "base/text.h"

void BehindSteps::note(int line, const row_meaning& found, RowReader& reader, bool numbered) {
    const std::string_view text = found.comment, model = reader.model();
    if (text.empty() || is_remark(text)) return;
    for (size_t at = 0; at < text.size(); at = gap_after(text, at + 1)) {
        const std::string row = with_number_first(model, trim(text.substr(at)), no_cells);
        auto behind = take_step_number(model, row);
        // An unmarked number stays part of the text unless rows can begin so.
        if (!numbered && !behind.marked) behind = {.rest = row};
        if (reader.read_text(behind.rest, {}).agrees()) steps_.insert(line);
        // A row that already agrees gives no weak signs, only sure ones.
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

std::set<int> BehindSteps::steps(size_t rows, int next_row, int next_step) const {
    std::set<int> lines = steps_;
    for (const auto& [line, number] : numbers_)
        if (number == next_row || number == next_step) lines.insert(line);
    if (!remarked_) lines.insert(first_.begin(), first_.end());
    // More than half is needed: 6 of 10 rows, not 5.
    if (any_.size() * 2 > rows) lines.insert(any_.begin(), any_.end());
    return lines;
}
