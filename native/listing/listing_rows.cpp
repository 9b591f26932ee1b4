/*
 * Finds the layout of a listing's rows by trial: each plausible layout of each table reads the
 * rows, and the reading with the least nonsense wins. read_listing_rows has the rows cut into
 * tables, ways_of picks the layouts to try, OneWay reads row by row and settles open questions
 * after the last one, and read_best compares the results. When another layout reads the rows as
 * well but finds other steps, the listing is refused as ambiguous. Steps, errors and the warning
 * travel together in a rows_reading. The readings share the vocabulary by reference, and its
 * capitals flag is switched between two passes.
 */
#include "listing/listing_rows.h"

#include <algorithm>
#include <array>
#include <tuple>

#include "base/text.h"
#include "base/words.h"
#include "listing/row_reader.h"
#include "listing/row_tables.h"
#include "listing/row_text.h"
#include "listing/text.h"

namespace {
constexpr size_t field_limit = 64;
constexpr size_t rows_limit = 10000;  // of any program, with remarks
constexpr size_t shown_limit = 40;

// One guess at the layout, fixed before reading starts. A reading never changes its way; another
// guess needs another OneWay.
struct Way {
    Columns columns = Columns::names;
    char separator = no_cells;
    bool numbered = false;  // a number in front is the step's
    bool dashed = false;    // and a dash stands behind it: "001 - LBL A"

    // True where the layout promises a code in each row. Columns::either promises nothing, so its
    // rows without codes raise no doubt in note_doubts.
    bool has_codes() const { return columns != Columns::names && columns != Columns::either; }
    // Nobody writes so who could write otherwise.
    int oddness() const {
        // Breaks ties in nonsense(): the higher the number, the later this layout is chosen among
        // otherwise equal readings.
        return columns == Columns::either ? 2 : columns == Columns::codes ? 1 : 0;
    }
};

std::string codes_of(const step_sequence& steps) {
    std::vector<std::string> codes;
    // The user flag shows as " u" behind the codes, so that messages tell apart two steps that
    // differ in nothing else.
    for (const auto& step : steps) codes.push_back(join(step.codes) + (step.user ? " u" : ""));
    return join(codes);
}
std::string text_of(const step_sequence& steps) {
    std::vector<std::string> names;
    for (const auto& step : steps) names.push_back(step.text);
    return join(names);
}

std::string ambiguous(int line) {
    return format_text(
        "Line %d: ambiguous listing. Use a step number or mark the code and "
        "mnemonic columns with a tab.",
        line);
}

std::string too_long(int line) {
    return format_text("Line %d: listing exceeds %d steps.", line, program_step_limit);
}

// All rows, read in one way.
class OneWay {
public:
    OneWay(const Vocabulary& vocabulary, const Way& way, bool in_order)
        : way(way),
          vocabulary_(vocabulary),
          reader_(vocabulary, way.columns),
          in_order_(in_order) {}

    void read(const RowTable& table) {
        const auto& rows = table.rows;
        // One row with a leading zero is enough. take_number then expects small step numbers to
        // have zeros, too.
        padded_ = std::ranges::any_of(rows, [](const auto& row) { return row.text[0] == '0'; });
        // Two or more rows of bare numbers, and nothing else, could be step numbers, digits or
        // keycodes. The error goes in before the rows are read, so no way gets through without
        // one.
        if (table.only_numbers > 1 && table.only_numbers == rows.size()) fail_unread(rows[0].line);
        for (const auto& row : rows) {
            // Gives up on a hopeless layout. line_ stays where the reading broke off, and
            // nonsense() uses it to prefer the way that came further.
            if (result.errors.size() > errors_limit) break;
            line_ = row.line;
            // A slot holds for the rows after it until another one is named.
            if (row.slot) slot_ = row.slot;
            take(row.text);
        }
        // If each row was passed over as a remark, there is no program, and an empty success would
        // hide that.
        if (result.steps.empty() && result.errors.empty() && remarks_ > 0)
            fail_unread(rows[0].line);
        // Must come after the loop: these doubts depend on totals and on rows further down.
        settle_doubts(rows.size());
        // The warning holds the text of the first case alone; the others are added here as a
        // number, so three unrecognized names give one text and "2 more".
        if (result.unrecognized > 1)
            result.warning +=
                format_text(" %d more unrecognized mnemonic(s).", result.unrecognized - 1);
        else if (remarks_ > 1)
            result.warning += " So were others.";
    }
    bool reads_all() const { return result.errors.empty(); }
    int left_out() const { return remarks_ + uncounted_steps_; }
    // The way with the least makes the most sense.
    auto nonsense() const {
        // Compared from left to right, the smaller value winning: one error beats two whatever
        // follows. Readings that broke off have similar error counts, so the negated line favours
        // the one that got further. The number of unrecognized names decides last.
        return std::tuple(result.errors.size(), -line_, unread_, left_out(), way.oddness(),
                          result.unrecognized);
    }

    const Way way;
    rows_reading result;

private:
    struct Counts {
        int steps = 0, rows = 0;
    };

    std::string_view model() const { return vocabulary_.model; }
    // Slot 0 uses entry 0, and 'A' to 'D' use 1 to 4. The array has five entries, so no other
    // letter may come here.
    Counts& counts_of(char slot) { return counts_[slot ? static_cast<size_t>(slot - 'A' + 1) : 0]; }

    void refuse(int line, std::string why) { result.errors.emplace_back(line, std::move(why)); }
    void refuse_all(const std::vector<int>& lines) {
        for (const int line : lines) refuse(line, ambiguous(line));
    }
    void fail_unread(int line) {
        // Counted apart from the other errors, because a row that means nothing speaks more
        // against a layout than a row that is merely ambiguous.
        ++unread_;
        refuse(line, vocabulary_.unread(line));
    }
    // Counts each case under its kind but keeps the first text of either kind, so that the warning
    // stays short.
    void warn(int& kind, std::string what) {
        ++kind;
        if (result.warning.empty()) result.warning = std::move(what);
    }

    // What one row leaves open and all together tell.
    void settle_doubts(size_t rows) {
        // A row without a number is fine between numbered ones: in "01", none, "03", the 3 equals
        // the rows so far plus one and clears the mark. Nothing clears it behind the last number,
        // so such a row is refused where order matters.
        if (uncounted_ && in_order_) refuse(uncounted_, ambiguous(uncounted_));
        if (named_and_coded_) refuse_all(codes_or_number_);
        // Rows without a code must be the exception in a layout with codes. Two of them beside
        // three coded rows pass; three beside three are all refused.
        if (without_codes_.size() >= with_codes_) refuse_all(without_codes_);
        const Counts& counts = counts_of(slot_);
        // With 50 rows in the left column, a comment that starts with 51 matches the count plus
        // one. This can be tested only now, when the count is final.
        for (const auto& [line, number] : numbers_behind_)
            if (number == counts.rows + 1 || number == counts.steps + 1)
                further_steps_.push_back(line);  // of a second column, which goes on with it
        // If even one comment is clearly not a step, the others that look like steps get the
        // benefit of the doubt.
        if (!remarked_) std::ranges::copy(comments_or_steps_, std::back_inserter(further_steps_));
        // More than half as many finds as rows point to a second column. A line is in the list
        // once for each find in its comment, not just once.
        if (steps_behind_.size() * 2 > rows)
            std::ranges::copy(steps_behind_, std::back_inserter(further_steps_));
        // A line can come from several of the lists above. Sorting brings equal ones together for
        // unique, so that each line gets a single error.
        std::ranges::sort(further_steps_);
        const auto twice = std::ranges::unique(further_steps_);
        further_steps_.erase(twice.begin(), twice.end());
        result.crowded = !further_steps_.empty();
        for (const int line : further_steps_)
            refuse(line, format_text("Line %d holds more than one step. Write each in a line "
                                     "of its own, and \"#\" before comments.",
                                     line));
    }

    void take(std::string_view row) {
        if (row.size() > row_limit || words(row, " \t,").size() > field_limit)
            return refuse(line_, format_text("Line %d: too many listing fields.", line_));
        const bool table = way.separator != no_cells;
        auto cells = cells_of(row, way.separator);
        // Blanks replace the quotes one for one, so the cells keep their lengths. For models
        // without keycodes the quotes stay, as they can belong to a text step.
        if (vocabulary_.has_codes())
            for (auto& cell : cells) std::ranges::replace(cell, '"', ' ');
        const auto all_empty = [&](size_t from) {
            return std::all_of(cells.begin() + static_cast<long>(from), cells.end(),
                               [](const auto& cell) { return trim(cell).empty(); });
        };
        // Blank rows leave no trace in the counts. This also guarantees that cells[0] exists from
        // here on.
        if (all_empty(0)) return;
        // "01;5" is not 1 and 5.
        if (way.numbered && !table) {
            const size_t end = row.find_first_not_of("0123456789");
            if (end > 0 && end < row.size() && (row[end] == ';' || row[end] == ','))
                return fail_unread(line_);
        }
        const std::string front = cells[0];
        step_number number = take_number(front);
        if (number.number >= 0 && number.rest.empty() && all_empty(1))
            number = {.rest = front};  // "25" is a step
        cells[0] = trim(number.rest);
        // In a table, a number in a cell of its own leaves that cell empty: "001", "25 13", "LBL"
        // becomes "25 13", "LBL". Without this the reader would look for the code one column too
        // far left.
        if (cells[0].empty() && number.number >= 0) cells.erase(cells.begin());

        // The steps read so far go along, so that the reader can judge a row by what precedes it.
        auto found = table ? reader_.read_cells(cells, result.steps)
                           : reader_.read_text(cells[0], result.steps);
        // "001-25" is what a display shows.
        if (number.shown && !found.coded && found.steps.size() != 1) found = {};
        // The doubts are noted before add, so they count even if add refuses the row.
        if (found.score >= 0) note_doubts(found, table ? "" : cells[0]);
        add(found, number, cells[0]);
    }

    step_number take_number(std::string_view row) const {
        const step_number none{.rest = row};
        step_number taken = take_step_number(model(), row);
        // "03 E5" on the HP-41, where "3 E5" is a number.
        const bool zero = !vocabulary_.has_codes() && way.separator == no_cells &&
                          row.starts_with('0') && is_digit(row[1]);
        // A number in front counts as a step number if the layout says so, if it is marked as one,
        // or if it has a leading zero on a model without keycodes. Otherwise the whole row is
        // handed back as the step.
        if (taken.number < 0 || (!way.numbered && !taken.marked && !zero)) return none;
        // Between "01 SIN" and "02 COS", "2 E3" is no step 2.
        const bool exponent =
            begins(taken.rest, "E") && taken.rest.find_first_not_of("Ee-0123456789 ") == row.npos;
        // In a padded listing "2 E3" is a number to key in, as step 2 would be "02". "12 E3" can
        // be step 12, but only when eleven rows precede it.
        if (exponent && padded_ && !taken.marked && !row.starts_with('0') &&
            (taken.number < 10 || taken.number != counts_[0].rows + 1))
            return none;
        if (!way.dashed || !taken.rest.starts_with('-')) return taken;
        // "- LBL A" has a separating dash, but in "-25" the dash belongs to the text, and this
        // layout takes no step number there.
        if (taken.rest.size() > 1 && !is_blank(taken.rest[1])) return none;
        const auto rest = trim(taken.rest.substr(1));
        // In plain text "07 -" keeps its dash, which is the subtraction itself. In a table the
        // dash is dropped, as the step has its own cell.
        if (!rest.empty() || way.separator != no_cells) taken.rest = rest;
        return taken;
    }

    // Collects signs that the layout may be wrong, without refusing anything yet; settle_doubts
    // weighs them when all rows are known.
    void note_doubts(const row_meaning& found, std::string_view text) {
        named_and_coded_ |= found.agrees();
        if (!found.coded && way.has_codes()) without_codes_.push_back(line_);
        // Digits are left out of the count because their names and keycodes look the same and so
        // prove no code column.
        with_codes_ += found.coded && !is_entry(found.steps[0]);
        // A lone number such as "25" may be a keycode or digits to key in. It is refused later if
        // any other row shows a code beside a matching name.
        if (found.coded && !found.agrees() && found.mnemonic.empty() && !text.empty() &&
            (could_be_number(found.steps) || reader_.is_number(text.substr(0, gap_after(text, 0)))))
            codes_or_number_.push_back(line_);
        if (found.comment.empty() || is_remark(found.comment)) return;
        // There may be another row, on pages with two columns.
        const std::string_view comment = found.comment;
        // Tries each word of the comment as the start of another row, since the second column of a
        // page can begin anywhere behind the first step.
        for (size_t at = 0; at < comment.size(); at = gap_after(comment, at + 1)) {
            const std::string row = with_number_first(model(), trim(comment.substr(at)), no_cells);
            const auto behind = take_number(row);
            // A code and a name that agree are no accident, so this goes straight to the sure
            // cases. The weaker signs below are skipped if the row itself has such a pair.
            if (reader_.read_text(behind.rest, {}).agrees()) further_steps_.push_back(line_);
            if (found.agrees()) continue;
            const bool counted = behind.number > 0 && reader_.begins_with_step(behind.rest);
            const bool step = counted || reader_.begins_with_step(row);
            if (counted) numbers_behind_.emplace_back(line_, behind.number);
            if (at == 0 && step) comments_or_steps_.push_back(line_);
            if (at == 0 && !step) remarked_ = true;
            // "x" and "2" are on the stack.
            if (step && character_count(row.substr(0, gap_after(row, 0))) > 2)
                steps_behind_.push_back(line_);
        }
    }

    void add(const row_meaning& found, const step_number& number, std::string_view row) {
        const char slot = number.slot ? number.slot : slot_;
        Counts& counts = counts_of(slot);
        // In a numbered layout, text without a number is taken for a heading or note and left out
        // with a warning. One that starts with a digit goes on to accept and becomes an error, as
        // it may be a damaged step.
        if (found.score < 0 && way.numbered && number.number < 0 && !is_digit(row[0]))
            return warn(remarks_,
                        format_text("Line %d was left out, as it is no step: %s.", line_,
                                    std::string(cut_at_character(row, shown_limit)).c_str()));
        // The numbers count the rows, or the steps.
        const bool counts_steps = number.number == counts.steps + 1;
        // Both ways of counting are allowed, because a row can hold several steps: after two rows
        // with three steps, 3 and 4 both fit.
        const bool counted = !in_order_ || counts_steps || number.number == counts.rows + 1;
        if (!accept(found, number.number < 0 || counted, counts.steps + 1, number.number)) {
            // Takes up the count from the refused row, so that one gap gives one error. If step 5
            // was expected and 7 found, the next row may be 8.
            counts.steps = counts.rows = number.number >= 0 ? number.number : counts.steps + 1;
            return;
        }
        if (number.number >= 0) {
            uncounted_ = 0;
        } else if (way.numbered) {
            ++uncounted_steps_;
            if (uncounted_ == 0) uncounted_ = line_;
        }
        if (found.steps.size() > 1 && !result.several_line) result.several_line = line_;
        result.capitals |= found.capitals;
        result.coded |= found.coded && !is_entry(found.steps[0]);
        slot_ = slot;
        ++counts.rows;
        for (qd_program_step step : found.steps) {
            ++counts.steps;
            step.line = line_;
            // The number is kept only if the listing counts steps; a number that counts rows would
            // point to the wrong step. The further steps of one row are numbered on from it.
            step.number = number.number >= 0 && counts_steps ? counts.steps : -1;
            step.bank = slot;
            result.steps.push_back(std::move(step));
        }
    }

    // The first objection wins, so a row gets one error at most. An unreadable row comes first
    // because the later checks make sense only for steps that were understood.
    bool accept(const row_meaning& found, bool counted, int expected, int number) {
        const size_t errors = result.errors.size();
        const std::string codes = codes_of(found.steps), text = text_of(found.steps);
        if (found.score < 0)
            fail_unread(line_);
        else if (found.tied)
            refuse(line_, ambiguous(line_));
        else if (!found.differs.empty())
            refuse(line_,
                   format_text("Line %d: listing has keycode %s, which is %s, but the mnemonic %s, "
                               "which is keycode %s, was given instead.",
                               line_, codes.c_str(), text.c_str(), found.mnemonic.c_str(),
                               codes_of(found.differs).c_str()));
        else if (!counted && !vocabulary_.has_codes())
            refuse(line_, vocabulary_.unread(line_));
        else if (!counted)
            refuse(line_,
                   format_text("Line %d: expected step %d, found %d.", line_, expected, number));
        else if (vocabulary_.has_codes() &&
                 result.steps.size() + found.steps.size() > program_step_limit)
            refuse(line_, too_long(line_));
        else if (!found.mnemonic.empty())
            warn(result.unrecognized,
                 format_text("Line %d: unrecognized mnemonic %s. Used keycode %s (%s).", line_,
                             found.mnemonic.c_str(), codes.c_str(), text.c_str()));
        // An unrecognized name beside a good code is just a warning and adds no error, so the step
        // is still accepted.
        return result.errors.size() == errors;
    }

    const Vocabulary& vocabulary_;
    RowReader reader_;
    const bool in_order_;
    std::array<Counts, 5> counts_;  // of each slot; the first is for models without
    char slot_ = 0;
    bool padded_ = false;  // numbers have zeros in front
    int line_ = 0;
    size_t unread_ = 0;        // rows that say nothing
    int remarks_ = 0;          // the same where the others have numbers
    int uncounted_steps_ = 0;  // steps without a number among those with one
    int uncounted_ = 0;        // the first of them that no number behind it has counted

    // Lines that leave something open, and what settles it.
    std::vector<int> codes_or_number_;  // "25"
    bool named_and_coded_ = false;      // then it is a keycode without its name, or the reverse
    std::vector<int> comments_or_steps_;
    bool remarked_ = false;                            // others are comments for sure
    std::vector<int> steps_behind_;                    // anywhere in comments
    std::vector<std::pair<int, int>> numbers_behind_;  // in comments, before a step
    std::vector<int> further_steps_;                   // for sure
    std::vector<int> without_codes_;
    size_t with_codes_ = 0;  // other rows, but for digits, which are their own keycodes
};

std::vector<Way> ways_of(const Vocabulary& vocabulary, const RowTable& table) {
    // If most rows have fitting numbers, reading those numbers as steps is not tried at all; it
    // could only add false ambiguities.
    const bool surely = table.counted * 2 > table.rows.size() || table.numbered;
    const bool all_dashed = table.numbers > 1 && table.dashed == table.numbers;
    const bool cells = table.separator != no_cells;
    std::vector<Way> ways;
    for (const auto columns : {Columns::codes_names, Columns::names_codes, Columns::names,
                               Columns::codes, Columns::either}) {
        // Without keycodes there is nothing but names, so one column layout remains.
        if (columns != Columns::names && !vocabulary.has_codes()) continue;
        if (columns == Columns::either && cells) continue;
        if (!surely && !all_dashed) ways.push_back({columns, table.separator, false, false});
        if (!all_dashed && (table.counted > 0 || cells))
            ways.push_back({columns, table.separator, true, false});
        if (table.dashed * 2 > table.numbers)
            ways.push_back({columns, table.separator, true, true});
    }
    return ways;
}

rows_reading read_best(const Vocabulary& vocabulary, const std::vector<RowTable>& tables,
                       bool in_order) {
    std::vector<OneWay> readings;
    for (const auto& table : tables)
        for (const Way& way : ways_of(vocabulary, table)) {
            readings.emplace_back(vocabulary, way, in_order);
            readings.back().read(table);
        }
    // Among equals min_element takes the first, so the order of the columns in ways_of decides
    // such ties. The iterator stays valid because readings does not grow after this.
    const auto best =
        std::ranges::min_element(readings, {}, [](const OneWay& one) { return one.nonsense(); });
    if (!best->reads_all()) return std::move(best->result);
    // The best reading took the numbers for part of the steps although a table looks numbered.
    // That contradiction is left to the user.
    if (best->way.separator == no_cells && !best->way.numbered &&
        std::ranges::any_of(tables, &RowTable::numbered)) {
        const int line = best->result.steps.empty() ? 1 : best->result.steps[0].line;
        best->result.errors.emplace_back(line, ambiguous(line));
    }
    const auto& steps = best->result.steps;
    for (const auto& other : readings) {
        // A rival counts only if it has no errors and leaves out no more than the best.
        // Columns::either is too lenient to cast doubt on another reading.
        if (!other.reads_all() || other.left_out() > best->left_out() ||
            other.way.columns == Columns::either)
            continue;
        // Names are not compared, as the same codes may be written in two ways. If one reading
        // merely ends earlier, the line comes from the first extra step of the other.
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

rows_reading read_listing_rows(Vocabulary& vocabulary, std::vector<listing_row> rows,
                               bool in_order) {
    if (rows.empty()) return {};
    // Checked before any work, since each row is read once for each layout and perhaps again in
    // the second pass.
    if (rows.size() > rows_limit) {
        rows_reading refused;
        const int line = rows[rows_limit].line;
        refused.errors.emplace_back(
            line, vocabulary.has_codes() ? too_long(line) : vocabulary.unread(line));
        return refused;
    }
    const auto tables = tables_of(vocabulary, std::move(rows));
    // The flag must be set before the readers run. A first pass that made use of capitals is
    // final, and so is one with too many errors; otherwise the same tables are read again without
    // it. The flag stays as the last pass had it.
    vocabulary.capitals = true;
    auto reading = read_best(vocabulary, tables, in_order);
    if (reading.capitals || reading.errors.size() > errors_limit) return reading;
    vocabulary.capitals = false;
    return read_best(vocabulary, tables, in_order);
}
