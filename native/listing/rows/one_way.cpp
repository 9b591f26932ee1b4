/*
 * Reads all rows of a table in one fixed way and gathers the steps, errors and a warning in
 * `result`. A row goes from take() through the reader to note_doubts() and add(), which keeps the
 * counts of rows and steps for its slot. What one row leaves open is only noted; settle_doubts()
 * weighs these notes against the whole listing and turns them into errors. page_ and behind_
 * collect during the same pass, so they are asked only behind it. Nothing is reset in read(), so
 * one object reads one table.
 */
#include "listing/rows/one_way.h"

#include <algorithm>

#include "base/text.h"
#include "base/words.h"
#include "listing/text.h"

namespace {
constexpr size_t field_limit = 64;
constexpr size_t shown_limit = 40;
constexpr size_t remarks_limit = 1000;  // a book is no listing

// Serves the messages, and note_other_column() puts it before a comment to have both read again as
// one row.
std::string codes_of(const step_sequence& steps) {
    std::vector<std::string> codes;
    for (const auto& step : steps) codes.push_back(join(step.codes) + (step.user ? " u" : ""));
    return join(codes);
}
std::string text_of(const step_sequence& steps) {
    std::vector<std::string> names;
    for (const auto& step : steps) names.push_back(step.text);
    return join(names);
}

// Behind the first of them.
std::string further_lines(const std::vector<int>& lines) {
    // Needs at least one line and passes over lines[0], which the warning has named already. Up to
    // eight others are listed: nine lines end with "and" and the last number, ten with "and
    // others".
    constexpr size_t most = 8;
    if (lines.size() == 1) return "";
    if (lines.size() == 2) return format_text(" So was line %d.", lines[1]);
    std::string text = " So were lines " + std::to_string(lines[1]);
    for (size_t i = 2; i < lines.size() && i <= most; ++i)
        text += (i + 1 == lines.size() ? " and " : ", ") + std::to_string(lines[i]);
    return text + (lines.size() > most + 1 ? " and others." : ".");
}
}  // namespace

std::string ambiguous(int line) {
    return format_text(
        "Line %d: ambiguous listing. Use a step number or mark the code and "
        "mnemonic columns with a tab.",
        line);
}

std::string too_long(int line) {
    return format_text("Line %d: listing exceeds %d steps.", line, program_step_limit);
}

// The table must stay as it is until this returns, because note_words() keeps views into the
// comments, and page_ looks at them only in settle_doubts().
void OneWay::read(const RowTable& table, size_t most_errors) {
    const auto& rows = table.rows;
    // In a text of "0" alone, text[1] is the closing null character and no digit. The first padded
    // row sets the width for the whole page: "007 SIN" gives 3 digits.
    const auto padded = std::ranges::find_if(
        rows, [](const auto& row) { return row.text[0] == '0' && is_digit(row.text[1]); });
    padded_ = padded != rows.end();
    if (padded_) page_.set_digits(padded->text.find_first_not_of("0123456789"));
    // Dashes must be in more than half of the rows: 3 of 5 are refused, 2 of 4 are not. One row
    // with only a number is let through.
    if (table.only_numbers > 1 &&
        (table.only_numbers == rows.size() || table.only_dashes * 2 > rows.size()))
        fail_unread(rows[0].line);
    const auto note_marked = [this](int line, std::string_view comment) {
        const auto text = comment_text(comment);
        // "# Press   GSB 1  (start)" has no step with a comment of its own.
        page_.note(line, trim(text.substr(0, remark_of(text))), false);
    };
    // These come before any row is counted, so their columns get a rows_before of 0, and the test
    // for a stack in later rows passes them over.
    for (const auto& remark : table.remarks) note_marked(remark.line, remark.comment);
    for (const auto& row : rows) {
        // With a limit of 0 the first error ends the pass. line_ then stays at the row that was
        // taken last, and of two ways with equally many errors nonsense() prefers the one that got
        // further.
        if (result.errors.size() > most_errors) break;
        line_ = row.line;
        // A slot holds for the following rows, too, until another row or a step number names a
        // different one.
        if (row.slot) slot_ = row.slot;
        take(row.text);
        if (way.numbered) page_.note_words(line_, row.comment, model());
        note_marked(line_, row.comment);
    }
    if (table.columns_line) page_.add(table.columns_line);
    const auto& steps = result.steps;
    // Only if all steps stand in one line can that line be the whole listing. Otherwise a first
    // comment that happens to begin like a step would refuse an ordinary listing.
    const bool single = steps.empty() || steps.front().line == steps.back().line;
    // Line ends can have got lost: "01 RCL 1   first 02 RCL 2   second 03 +".
    if (single && !steps.empty()) {
        if (way.numbered) page_.note_words(steps[0].line, comment_, model());
        if (any_columns_.begins_with_step(comment_)) page_.add(steps[0].line);
    }
    settle_doubts(rows.size());
    // A single step among remarks is no program.
    if (steps.size() < 2 && result.errors.empty() && !remarks_.empty()) fail_unread(remarks_[0]);
    // accept() words the warning for the first such row only, so the others are just counted here:
    // three rows give "2 more".
    if (result.unrecognized > 1)
        result.warning +=
            format_text(" %d more unrecognized mnemonic(s).", result.unrecognized - 1);
    if (!remarks_.empty())
        result.warning += (result.warning.empty() ? "" : " ") + remark_ + further_lines(remarks_);
}

// Counts apart from the errors, since nonsense() tells ways with equal errors at the same line by
// how many rows said nothing at all.
void OneWay::fail_unread(int line) {
    ++unread_;
    refuse(line, vocabulary_.unread(line));
}

// Runs once, behind all rows, since each test compares numbers of rows. It only adds errors, which
// therefore stand behind those of the rows and not in the order of lines. One line can be refused
// by several tests.
void OneWay::settle_doubts(size_t rows) {
    // "GTO 00" below "07 RCL 3" is the last step, or says how to start.
    if (uncounted_ && in_order_) refuse(uncounted_, ambiguous(uncounted_));
    // Among rows without numbers, "3" beside "ENTER" is one to key in, also in the third row.
    const bool orderly = in_order_ && way.separator == no_cells;
    // More rows without a number than with one speak against numbers: 3 against 2 are refused, 2
    // against 2 are not. Zeros in front settle that the numbers are those of steps.
    if (!orderly && !padded_ && counted_steps_ > 0 && uncounted_steps_ > counted_steps_)
        refuse(result.uncounted_line, ambiguous(result.uncounted_line));
    // "02  25" below "01  44 1  STO 1" is a key without its name, or a number.
    if (named_and_coded_) refuse_all(codes_or_number_);
    // "15" between "LBL A" and "RTN" is no keycode.
    if (without_codes_.size() >= with_codes_) refuse_all(without_codes_);
    // "RCL 1" behind "24 01" is its name, and that of another step behind a keycode no comment.
    if ((other_step_ && said_twice_.size() > 1) || said_twice_.size() * 2 >= commented_)
        refuse_all(said_twice_);
    if (doubtful_remarks_.size() >= result.steps.size()) refuse_all(doubtful_remarks_);
    // Both finders give sets, so a line that both have found gets one error here.
    auto further = behind_.steps(rows);
    further.merge(page_.lines(any_columns_));
    result.crowded = !further.empty();
    for (const int line : further)
        refuse(line, format_text("Line %d holds more than one step. Write each in a line "
                                 "of its own, and \"#\" before comments.",
                                 line));
}

// Splits the row, takes off its number and has the rest read. Then the row is left out as a
// remark, added as steps or refused. Blank rows are dropped before anything is counted, so they do
// not shift the step numbers.
void OneWay::take(std::string_view row) {
    if (row.size() > row_limit || words(row, " \t,").size() > field_limit)
        return refuse(line_, format_text("Line %d: too many listing fields.", line_));
    const bool table = way.separator != no_cells;
    auto cells = cells_of(row, way.separator);
    if (vocabulary_.has_codes())
        for (auto& cell : cells) std::ranges::replace(cell, '"', ' ');
    const auto all_empty = [&](size_t from) {
        return std::all_of(cells.begin() + static_cast<long>(from), cells.end(),
                           [](const auto& cell) { return trim(cell).empty(); });
    };
    if (all_empty(0)) return;
    // "01;5" is not 1 and 5.
    const std::string front = cells[0];
    // For a row of digits only this is npos, and the comparison with the size below keeps
    // front[digits] within the text.
    const size_t digits = front.find_first_not_of("0123456789");
    if (way.numbered && digits > 0 && digits < front.size() &&
        (front[digits] == ';' || front[digits] == ','))
        return fail_unread(line_);
    // A number with nothing behind it, in its cell or the further ones, is given back to the text
    // to be read as a step.
    step_number number = take_number(front);
    if (number.number >= 0 && number.rest.empty() && all_empty(1))
        number = {.rest = front};  // "25" is a step
    cells[0] = trim(number.rest);
    // "01" in a cell of its own leaves that cell empty, and it is erased so that the step's
    // columns begin at 0. Without a number an empty first cell stays, or the cells behind it would
    // move into the wrong columns.
    if (cells[0].empty() && number.number >= 0) cells.erase(cells.begin());

    auto found =
        table ? reader_.read_cells(cells, result.steps) : reader_.read_text(cells[0], result.steps);
    // "001-25" is what a display shows.
    if (number.shown && !found.coded && found.steps.size() != 1) found = {};
    // Doubts are noted before the row is added, as the reader must still see the steps before it.
    // Cells pass an empty text, so they are not taken for "keycode or number".
    if (found.score >= 0) note_doubts(found, table ? "" : cells[0]);
    if (found.score < 0 && way.numbered && number.number < 0 && remarks_.size() < remarks_limit &&
        is_left_out(cells[0], row)) {
        // A row that is no step in the first column can still have one in the next.
        page_.note(line_, row, false);
        if (remarks_.empty())
            remark_ = format_text("Line %d was left out, as it is no step: %s.", line_,
                                  std::string(cut_at_character(row, shown_limit)).c_str());
        // Once remarks_limit is reached, such rows go on to add() and are refused as unread.
        return remarks_.push_back(line_);
    }
    add(found, number);
}

// Gives the number only if it is the step's own; otherwise the whole row comes back as the rest.
// In a way without numbers it still counts when it is marked or, on a model without keycodes and
// outside tables, begins with a zero.
step_number OneWay::take_number(std::string_view row) const {
    const step_number none{.rest = row};
    step_number taken = take_step_number(model(), row);
    // "03 E5" on the HP-41, where "3 E5" is a number.
    const bool zero = !vocabulary_.has_codes() && way.separator == no_cells &&
                      row.starts_with('0') && row.size() > 1 && is_digit(row[1]);
    const bool exponent =
        begins(taken.rest, "E") && taken.rest.find_first_not_of("Ee-0123456789 ") == row.npos;
    // "6.E7" among rows without numbers.
    if (exponent && taken.marked && !way.numbered && !vocabulary_.has_codes()) return none;
    // From here on a number was found that this way can take for the step's; what follows are the
    // cases where it belongs to the step itself.
    if (taken.number < 0 || (!way.numbered && !taken.marked && !zero)) return none;
    // Between "01 SIN" and "02 COS", "2 E3" is no step 2.
    if (exponent && padded_ && !row.starts_with('0') &&
        (taken.number < 10 || taken.number != counts_[0].rows + 1))
        return none;
    // "001 - LBL A" loses its dash, but "001 -5" is given back whole. In "3 -" without cells the
    // dash stays as the rest, for there it is the step. In a table it goes, and the step is looked
    // for in the next cell.
    if (!way.dashed || !taken.rest.starts_with('-')) return taken;
    if (taken.rest.size() > 1 && !is_blank(taken.rest[1])) return none;
    const auto rest = trim(taken.rest.substr(1));
    if (!rest.empty() || way.separator != no_cells) taken.rest = rest;
    return taken;
}

// Needs a meaning with at least one step, as steps[0] is read. It refuses nothing itself.
void OneWay::note_doubts(const row_meaning& found, std::string_view text) {
    named_and_coded_ |= found.agrees();
    if (!found.coded && way.has_codes()) without_codes_.push_back(line_);
    with_codes_ += found.coded && !is_entry(found.steps[0]);
    // Takes a row whose keycodes have neither a matching nor an unknown name beside them, and
    // which as digits would make a number, too.
    if (found.coded && !found.agrees() && found.mnemonic.empty() && !text.empty() &&
        (could_be_number(found.steps) || reader_.is_number(text.substr(0, gap_after(text, 0)))))
        codes_or_number_.push_back(line_);
    note_other_column(found);
    behind_.note(line_, found, reader_, way.numbered);
    if (!is_remark(found.comment)) page_.note(line_, found.comment, true);
}

// goes_on() is evaluated before accept() looks at the number of errors, so an older row that it
// refuses does not reject this one.
void OneWay::add(const row_meaning& found, const step_number& number) {
    const char slot = number.slot ? number.slot : slot_;
    Counts& counts = counts_of(slot);
    if (!accept(found, goes_on(counts, number.number), counts.expected(), number.number)) {
        // The counts go on from the refused row's own number, so that one gap gives one error:
        // where 5 was expected and 7 found, 8 fits again.
        counts.steps = counts.rows = number.number >= 0 ? number.number : counts.steps + 1;
        return;
    }
    // Must be asked before the counts change below. Without a number it is false, and the steps
    // get the number -1.
    const bool counts_steps = counts.is_next_step(number.number);
    if (number.number >= 0) {
        uncounted_ = 0;
        counts.number = number.number;
        ++counted_steps_;
        page_.count(number.number, static_cast<int>(found.steps.size()));
        if (in_order_) {
            // Each number can rule out one way of counting. Behind a row 1 with two steps, a 3
            // leaves only steps, and a 2 leaves only rows.
            counts.by_rows = counts.is_next_row(number.number);
            counts.by_steps = counts_steps;
        }
    } else if (way.numbered) {
        ++uncounted_steps_;
        // The next accepted number clears this again. What is left at the end has no number behind
        // it, and settle_doubts() refuses it if numbers must count up.
        if (uncounted_ == 0) uncounted_ = line_;
        if (result.uncounted_line == 0) result.uncounted_line = line_;
    }
    if (found.steps.size() > 1 && !result.several_line) result.several_line = line_;
    result.capitals |= found.capitals;
    result.coded |= found.coded && !is_entry(found.steps[0]);
    slot_ = slot;
    if (++counts.rows == 1) comment_ = found.comment;
    for (qd_program_step step : found.steps) {
        ++counts.steps;
        step.line = line_;
        // Where the numbers count steps, a row 05 with two steps gives them 5 and 6.
        step.number = counts_steps ? counts.steps : -1;
        step.bank = slot;
        result.steps.push_back(std::move(step));
    }
}

// A step that was typed between others is none: "RCL 1", and "SIN  23" where the others have their
// keycodes first or no names. "n  number of years" is one, unless most rows are so.
bool OneWay::is_left_out(std::string_view cell, std::string_view row) {
    // A row that begins with a digit or a known name is not passed over in silence: it goes on to
    // add(), which refuses it.
    const bool digit = !cell.empty() && is_digit(cell[0]);
    if (digit || !vocabulary_.named(cell, {}, way.capitals).empty()) return false;
    std::string text(row);
    if (way.separator != no_cells) std::ranges::replace(text, way.separator, '\t');
    const auto meaning = any_columns_.read_text(text, {});
    // Noted even if the row is not left out in the end. When there are as many of these as steps,
    // settle_doubts() refuses them all.
    if (meaning.score >= 0) doubtful_remarks_.push_back(line_);
    // "o9  RCL 1  24 01" has a damaged number.
    const auto rest =
        trim(text).substr(std::min(trim(text).find_first_of(" \t"), trim(text).size()));
    // Where a name and its keycodes confirm each other, the row is a step with a broken front. A
    // row of one word leaves an empty rest.
    return !meaning.agrees() && !any_columns_.read_text(trim(rest), {}).agrees();
}

// Keeps in mind where this way takes a step's name for a comment on its keycodes, or the reverse.
void OneWay::note_other_column(const row_meaning& found) {
    const bool codes = way.columns == Columns::codes;
    if ((!codes && way.columns != Columns::names) || (found.comment.empty() && !found.agrees()))
        return;
    // The step is put in front of its comment again, two blanks apart, and read in any columns. If
    // both halves agree, the comment was the other column of the same step.
    const std::string both =
        (codes ? codes_of(found.steps) : text_of(found.steps)) + "  " + found.comment;
    const bool same = found.agrees() || any_columns_.read_text(both, result.steps).agrees();
    if (codes && !same) other_step_ |= any_columns_.begins_with_step(found.comment);
    if (is_entry(found.steps[0])) return;
    ++commented_;
    if (same) said_twice_.push_back(line_);
}

// Whether the number in front of a row follows those before it. A row may have none.
bool OneWay::goes_on(const Counts& counts, int number) {
    // Without strict order, a 1 starts a new program and the same or a higher number goes on:
    // behind 12, both 12 and 40 pass, but 5 does not.
    if (number < 0) return true;
    // Rows were inserted or taken out, but a lower number is that of another column or program.
    if (!in_order_) return number == 1 || number >= counts.number;
    // Take a row 01 with two steps and then a row with one step and no number: 3 would count rows
    // and 4 steps. Either also decides whether the row between was counted, so that row is
    // refused.
    const bool step = counts.is_next_step(number), row = counts.is_next_row(number);
    // Behind a row that has none, it does not tell what the numbers count.
    if (uncounted_ && counts.by_steps && counts.by_rows && step != row) {
        refuse(uncounted_, ambiguous(uncounted_));
        // Cleared so that settle_doubts() does not refuse the same row again.
        uncounted_ = 0;
    }
    return step || row;
}

// The first case that applies decides, so a row gets one error at most. The unknown name comes
// last and only warns: its keycodes are used, and the row is accepted.
bool OneWay::accept(const row_meaning& found, bool counted, int expected, int number) {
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
        refuse(line_, format_text("Line %d: expected step %d, found %d.", line_, expected, number));
    else if (vocabulary_.has_codes() &&
             result.steps.size() + found.steps.size() > program_step_limit)
        refuse(line_, too_long(line_));
    else if (!found.mnemonic.empty() && result.unrecognized++ == 0)
        result.warning = format_text("Line %d: unrecognized mnemonic %s. Used keycode %s (%s).",
                                     line_, found.mnemonic.c_str(), codes.c_str(), text.c_str());
    return result.errors.size() == errors;
}
