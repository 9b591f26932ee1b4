/*
 * Finds the best meaning of a single row for one arrangement of columns. read_text() tries the
 * places where a name, keycodes and a comment could part, while read_cells() takes them from the
 * cells of a table. Their candidates go through consider(), where the highest score wins and an
 * equal one with other steps makes the row ambiguous. best_ and before_ are shared by all these
 * methods and overwritten by each new question, so a result must be taken out before the next is
 * asked.
 */
#include "listing/rows/row_reader.h"

#include <algorithm>
#include <array>
#include <utility>

#include "base/text.h"
#include "base/words.h"

namespace {
constexpr size_t mnemonic_limit = 127;
constexpr size_t words_limit = 16;  // of a name; what follows is a comment

// What a reading of a row is worth.
constexpr int both_agree = 48;
// The order of these values decides between readings: a name and keycodes that confirm each other
// beat either alone, and a known name that contradicts beats an unknown one. Two keycodes beside
// an unknown name give 14, one gives 13, so the longer keycode wins. agrees() tests for 48, so
// whatever else is added must stay below that.
constexpr int one_alone = 30;
constexpr int both_differ = 22;
constexpr int unknown_mnemonic = 12;  // and the number of keycodes

// Text in quotes and a remark behind the name do not count, as their capitals say nothing about
// how names are written.
bool has_capitals(std::string_view name) {
    name = name.substr(0, remark_of(name));
    bool quoted = false;
    return std::ranges::any_of(name, [&](char c) {
        quoted ^= c == '"';
        return !quoted && c >= 'A' && c <= 'Z';
    });
}

// Compares keycodes and the user mark but not the text, so two spellings of one key are no
// ambiguity.
bool same_steps(const step_sequence& a, const step_sequence& b) {
    return std::ranges::equal(
        a, b, [](const auto& x, const auto& y) { return x.codes == y.codes && x.user == y.user; });
}

}  // namespace

bool row_meaning::agrees() const { return score >= both_agree; }

bool is_entry(const qd_program_step& step) {
    return step.text.size() == 1 && (is_digit(step.text[0]) || step.text[0] == '.');
}

// True for one step with one keycode that is no digit key, such as "25", which could as well be a
// number to key in.
bool could_be_number(const step_sequence& codes) {
    return codes.size() == 1 && codes[0].codes.size() == 1 && !is_entry(codes[0]);
}

// Gives each meaning that the text can have, and nothing if it is no name or too long. A text of
// several parts has a single meaning or none, as each part must be clear by itself.
std::vector<step_sequence> RowReader::steps_of(std::string_view text) const {
    const auto named = [&](std::string_view one, std::span<const qd_program_step> before) {
        auto found = vocabulary_.named(one, before, capitals_);
        // "TEST 3 (x≥0)"
        if (const size_t remark = remark_of(one); found.empty() && remark != one.npos)
            found = vocabulary_.named(trim(one.substr(0, remark)), before, capitals_);
        return found;
    };
    if (text.size() > mnemonic_limit) return {};
    const auto parts = parts_of(text);
    if (parts.size() == 1) return named(text, before_);
    step_sequence all;
    for (size_t i = 0; i < parts.size(); ++i) {
        // Parts are read in the light of those before them in the same text; only the first one
        // sees the steps of earlier rows.
        const auto before = all.empty() ? before_ : std::span<const qd_program_step>(all);
        auto one = named(parts[i], before);
        if (one.empty() && i + 1 < parts.size()) {  // "ŷ, r" is one key
            one = vocabulary_.named({parts[i].begin(), parts[i + 1].end()}, before, capitals_);
            ++i;
        }
        if (one.size() != 1) return {};
        all.insert(all.end(), one[0].begin(), one[0].end());
    }
    return {all};
}

// "25" is two steps, 2 and 5, and so a number; a single digit is not. before_ is cleared, since it
// may point into steps that the caller has moved since.
bool RowReader::is_number(std::string_view text) {
    before_ = {};
    const auto found = steps_of(text);
    return !found.empty() && found[0].size() > 1 && is_entry(found[0][0]);
}

// Asks only whether there is a step, so ties do not matter. The first field is also tried as
// keycodes and part by part.
bool RowReader::begins_with_step(std::string_view text) {
    best_ = {};
    before_ = {};
    read_names(text);
    const auto start = text.substr(0, gap_after(text, 0));
    return best_.score >= 0 || !coded(start).empty() ||
           std::ranges::any_of(parts_of(start), [&](auto part) { return !steps_of(part).empty(); });
}

// With equal score and equal steps the first candidate stays, together with its comment. The order
// in which callers try their candidates therefore decides where the comment begins. A better one
// also replaces the mark of a tie.
void RowReader::consider(row_meaning one) {
    if (one.score > best_.score)
        best_ = std::move(one);
    else if (one.score == best_.score && !same_steps(one.steps, best_.steps))
        best_.tied = true;
}

// With a comment apart from them. "10   x" is 10ˣ, or 10 with a comment.
void RowReader::read_names(std::string_view text) {
    // Ends the name at one gap after the other, the shortest first: "SIN   first" gives SIN with
    // the comment "first". A longer name that means something else has the same score and makes a
    // tie.
    const size_t first_gap = gap_after(text, 0);
    for (size_t end = 0; end < text.size();) {
        // The name, as in "TEST 3 (x≥0)".
        bool goes_on = end == first_gap && text[end] == '(';
        end = gap_after(text, end + 1);
        const auto name = trim(text.substr(0, end)), comment = trim(text.substr(end));
        if (name.size() > mnemonic_limit) break;
        for (auto& steps : steps_of(name)) {
            // A bracket behind the first gap belongs to the longer name, which replaces the
            // shorter one instead of tying with it. The exchange does this once, so that further
            // meanings of the longer name still compete.
            if (std::exchange(goes_on, false)) best_ = {};
            consider(
                {.steps = std::move(steps),
                 .score = one_alone,
                 .tied = name.size() > first_gap && text[first_gap] != '(' && is_digit(name[0]),
                 .capitals = has_capitals(name),
                 .comment = std::string(comment)});
        }
    }
}

// Takes the fields from `from` up to, but not including, `to`, and gives nothing unless all are
// keycodes or the mark "u". The array has one place more than a step has keycodes, for that mark.
step_sequence RowReader::coded(const std::vector<row_field>& fields, size_t from, size_t to) const {
    std::array<std::string_view, step_code_limit + 1> codes;
    if (to - from > codes.size()) return {};
    for (size_t i = from; i < to; ++i) {
        if (!is_code(fields[i].text) && fields[i].text != "u") return {};
        codes[i - from] = fields[i].text.substr(0, fields[i].text.find(':'));
    }
    auto steps = vocabulary_.coded({codes.data(), to - from});
    // "32    12" is g with a comment, and not g yˣ.
    const bool parted =
        steps.size() > 1 &&
        std::any_of(fields.begin() + static_cast<long>(from) + 1,
                    fields.begin() + static_cast<long>(to), [](auto& f) { return f.apart; });
    return parted ? step_sequence{} : steps;
}

step_sequence RowReader::coded(std::string_view text) const {
    const auto fields = fields_of(vocabulary_.model, text);
    return coded(fields, 0, fields.size());
}

bool RowReader::agree(const step_sequence& codes, std::string_view name, std::string_view comment) {
    const auto meanings = steps_of(name);
    // One meaning that fits is enough. A name that needs the user mark does not agree with
    // keycodes that lack it.
    const bool agrees = std::ranges::any_of(meanings, [&](const auto& steps) {
        // The mark beside the keycodes says it all: "45 11 u  RCL A".
        return std::ranges::equal(codes, steps, [](const auto& code, const auto& named) {
            return code.codes == named.codes && (code.user || !named.user);
        });
    });
    if (agrees)
        consider(
            {.steps = codes,
             .score = both_agree,
             // "31 ENTER", "1, 1 0 0"
             .tied = columns_ == Columns::either && codes.size() == 1 && codes[0].codes.size() == 1,
             .coded = true,
             .capitals = has_capitals(name),
             .comment = std::string(comment)});
    return agrees;
}

// Only for keycodes without a matching name; there must be at least one step. Just the first field
// of the name is judged. If it is known, accept() refuses the row and names both keys; if not, the
// keycodes count and accept() warns.
void RowReader::disagree(const step_sequence& codes, std::string_view name) {
    const auto mnemonic = name.substr(0, gap_after(name, 0));
    const auto meanings = steps_of(mnemonic);
    row_meaning one{.steps = codes,
                    .score = one_alone,
                    .tied = columns_ == Columns::either && could_be_number(codes),
                    .coded = true};
    if (!meanings.empty()) {
        one.score = both_differ;
        one.differs = meanings[0];
        one.mnemonic = mnemonic;
    } else if (is_entry(codes[0]) || is_remark(name)) {
        one.comment = name;  // a digit has no other name
    } else {
        one.score = unknown_mnemonic + static_cast<int>(codes[0].codes.size());
        // The comment gets the whole text, so that nothing behind the unknown word is lost to the
        // search for further steps.
        one.mnemonic = cut_at_character(mnemonic, mnemonic_limit);
        one.comment = name;  // with what follows it
    }
    consider(std::move(one));
}

// Tries each run of fields that could be keycodes, and for each the names that could stand beside
// it. Only where names may come first does a run start behind the first field.
void RowReader::read_codes(std::string_view text) {
    const auto fields = fields_of(vocabulary_.model, text);
    const size_t count = fields.size();
    const auto between = [&](size_t from, size_t to) {
        return from < to ? std::string_view(fields[from].text.begin(), fields[to - 1].text.end())
                         : std::string_view();
    };
    // "3, 3 1, STO 1" is no keycode 3 with its name and a comment.
    const auto agree_up_to = [&](size_t end, const step_sequence& codes, std::string_view name) {
        const bool goes_on = end < count && is_entry(codes[0]) && !fields[end].apart &&
                             (*fields[end - 1].text.end() == ',' || is_digit(fields[end].text[0]));
        if (!goes_on) agree(codes, name, between(end, count));
    };
    const bool names_first = columns_ == Columns::names_codes || columns_ == Columns::either;
    for (size_t from = 0; from < (names_first ? std::min(count, words_limit) : 1); ++from)
        for (size_t to = from + 1; to <= std::min(count, from + step_code_limit + 1); ++to) {
            const auto codes = coded(fields, from, to);
            if (codes.empty()) continue;
            if (from > 0) {
                if (fields[from].text.ends_with(':')) break;  // "1: SIN  2: COS"
                agree_up_to(to, codes, between(0, from));
                continue;
            }
            // "ENTER ↑", and not "ENTER". In "LBL A   (10)" the next column begins.
            size_t last = std::min(count, to + words_limit);
            // Goes from the back to the front, so the nearest marked number is the last to be set,
            // and the name ends before it.
            for (size_t i = last; --i > to;)
                if (fields[i].apart && take_step_number(vocabulary_.model, fields[i].text).marked)
                    last = i;
            // The longest name comes first, because consider() keeps the first of equal
            // candidates; the other way round, part of the name would end up in the comment.
            for (size_t end = last; end > to; --end) agree_up_to(end, codes, between(to, end));
            const auto rest = between(to, count);
            const bool apart = to < count && (fields[to].apart || is_remark(rest));
            if (rest.empty() || (columns_ == Columns::codes && apart))
                consider({.steps = codes,
                          .score = one_alone,
                          .tied = columns_ == Columns::either && could_be_number(codes),
                          .coded = true,
                          .comment = std::string(rest)});
            else if (columns_ == Columns::codes)
                continue;
            // A letter is no keycode beside a word that nobody knows, and what begins with a
            // keycode is a row of another model.
            else if ((apart || !is_entry(codes[0])) &&
                     (to > 1 || is_digit(fields[0].text.back())) &&
                     !(is_code(fields[to].text) && is_digit(fields[to].text.back())))
                disagree(codes, rest);
        }
}

// `before` must stay unchanged during the reading, as only a view of it is kept. best_ is moved
// out at the end, which is why each reading starts by setting it anew.
row_meaning RowReader::read_text(std::string_view row, std::span<const qd_program_step> before) {
    best_ = {};
    before_ = before;
    if (columns_ == Columns::names || columns_ == Columns::either) read_names(row);
    if (columns_ == Columns::names) return std::move(best_);
    // "25" and "24.0" are numbers, or keycodes.
    if (best_.steps.size() > 1 && is_entry(best_.steps[0])) best_.tied = true;
    // Comes behind the names, so that a name confirmed by keycodes can still replace a tied
    // number.
    read_codes(row);
    // A number in one piece has no keycodes.
    if (best_.score < 0 && columns_ != Columns::codes && !is_code(row)) read_names(row);
    return std::move(best_);
}

row_meaning RowReader::read_cells(const std::vector<std::string>& cells,
                                  std::span<const qd_program_step> before) {
    best_ = {};
    before_ = before;
    const auto cell = [&](size_t n) {
        return n < cells.size() ? std::string_view(cells[n]) : std::string_view();
    };
    const bool both = columns_ == Columns::codes_names || columns_ == Columns::names_codes;
    // With both columns, one is cell 0 and the other cell 1; with a single column it is cell 0,
    // and all cells behind it are comment.
    const size_t names = columns_ == Columns::codes_names ? 1 : 0, keycodes = both ? 1 - names : 0;
    std::string comment;
    for (size_t i = both ? 2 : 1; i < cells.size(); ++i)
        if (!cells[i].empty()) comment += (comment.empty() ? "" : "\t") + cells[i];
    const auto name = columns_ == Columns::codes ? "" : cell(names), keys = cell(keycodes);
    // Behind the last cell there can be a comment.
    const auto is_last = [&](size_t n) {
        return std::all_of(cells.begin() + static_cast<long>(std::min(n + 1, cells.size())),
                           cells.end(), [](const auto& further) { return further.empty(); });
    };
    // A row without keycodes in its cell is read by its name. A comment inside the name's cell is
    // taken only if no further cell has text, or the row is unread.
    if (columns_ == Columns::names || keys.empty() || is_remark(keys)) {
        read_names(name);
        if (best_.comment.empty())
            best_.comment = comment;
        else if (!is_last(names))
            return {};
        return std::move(best_);
    }
    // Only in the last filled cell may a comment follow the keycodes; before other cells the whole
    // cell must be keycodes. No comment is overwritten below, since the cells behind are empty
    // then.
    const size_t end = is_last(keycodes) ? gap_after(keys, 0) : keys.size();
    const auto codes = coded(keys.substr(0, end));
    if (codes.empty()) return {};
    if (end < keys.size()) comment = trim(keys.substr(end));
    if (!both || name.empty())
        return {.steps = codes, .score = one_alone, .coded = true, .comment = comment};
    // agree() comes first, as disagree() expects that no name has matched. The comment of the
    // further cells is put behind what disagree() kept of the name.
    if (!agree(codes, name, comment)) {
        disagree(codes, name);
        best_.comment += "\t" + comment;
    }
    return std::move(best_);
}
