// Rows that hold several steps: "LBL A, STO 1, RTN", the number 3.14, and functions of calculators
// whose shift keys are steps of their own.
#include <algorithm>
#include <utility>

#include "base/text.h"
#include "base/words.h"
#include "listing/catalog.h"
#include "listing/names.h"
#include "listing/row_matcher.h"
#include "listing/step_numbers.h"

namespace {
// Where its first column ends.
size_t gap_of(std::string_view row) {
    // npos is the greatest size_t, so a row without a gap gives its full length.
    return std::min({row.find("  "), row.find('\t'), row.size()});
}

// Each key but the last wants another one: "STO + 1", but not "LBL A RTN".
bool is_one_function(const qd_program& program, size_t first) {
    const std::string_view begin =
        program.model == "55" ? "24 31 32 33 34" : "21 22 23 31 32 33 34 35";
    // These may stand between the first key and the last, but not begin. For 33 61 01, the codes
    // of "STO + 1", 33 can begin, 61 can go on, and the last key is not asked.
    constexpr std::string_view go_on = "51 61 71 81 83";
    for (size_t i = first; i + 1 < program.steps.size(); ++i) {
        const std::string key = join(program.steps[i].codes);
        if (!has_word(begin, key) && (i == first || !has_word(go_on, key))) return false;
    }
    return true;
}

// Makes codes comparable however they were typed: "01" becomes "1", and "a" becomes "A".
std::vector<std::string> plain_codes(std::string_view written) {
    std::vector<std::string> codes;
    for (const auto code : words(written)) {
        const auto number = parse_integer(code, 10);
        codes.push_back(number ? std::to_string(*number) : upper_case(code));
    }
    return codes;
}
}  // namespace

// What fails leaves no trace.
bool RowMatcher::attempt(qd_program& program, const std::function<bool()>& steps) {
    // Only the steps and the counts are put back. known_ stays set if something in a failed try
    // was an instruction, and step_row relies on that.
    const size_t count = program.steps.size();
    const auto counts = counts_;
    if (steps()) return true;
    program.steps.resize(count);
    counts_ = counts;
    return false;
}

// Sets the count as if the refused row had been read: after a row numbered 7 the next is expected
// to be 8. In a numbered listing a row without a number changes nothing, as it may have been no
// step.
void RowMatcher::skip_step() {
    if (last_number_ >= 0)
        count_of(slot) = last_number_;
    else if (!ways.numbered)
        ++count_of(slot);
}

// Tries the row as one step, then as several, and last as a remark, which is allowed only in a
// listing with step numbers. True may therefore mean that no step was added.
bool RowMatcher::step_row(qd_program& program, std::string_view written, int line,
                          std::string& error) {
    const auto row = numbered(plain_row(written));
    known_ = false;
    // Kept before anything can fail, as skip_step needs it after an error.
    last_number_ = row.number;
    // The exchange clears the flag, so only one row is refused for it.
    if (std::exchange(ways.listed, false)) return refuse_ambiguous(line, error);
    if (single_step(program, row, line, error)) return ++rows_;
    const size_t first = program.steps.size();
    // Taken before several_steps, which raises the count.
    const int expected = count_of(slot) + 1;
    if (!several_steps(program, row.rest, line)) {
        // An unknown row that begins with a higher number and then has a name gets the reason
        // about step numbers, which tells more than that nothing was recognized.
        const auto other = take_step_number(model_, row.rest);  // "10 RCL 1", "20 RCL 2"
        if (!known_ && other.number > expected && has_name(other.rest))
            error =
                format_text("Line %d: expected step %d, found %d.", line, expected, other.number);
        // The numbers of the others tell that no step is missing.
        const bool remark = !known_ && ways.numbered && row.number < 0;
        if (remark && ++remarks == 1)
            program.warning = format_text("Line %d was left out, as it is no step: %s.", line,
                                          std::string(cut_at_character(row.rest, 40)).c_str());
        return remark;
    }
    // Raised first, so the number is compared with rows_ below, where decide, which runs before
    // the row is counted, compares with rows_ + 1.
    ++rows_;
    // The rows are numbered, or the steps: the next row tells.
    if (row.number >= 0 && row.number != expected && !(rows_counted_ && row.number == rows_)) {
        program.steps.resize(first);
        error = format_text("Line %d: expected step %d, found %d.", line, expected, row.number);
        return false;
    }
    rows_counted_ = true;
    if (several_line == 0) several_line = line;
    // The steps get numbers in sequence: a row numbered 4 with three steps gives 4, 5 and 6.
    if (row.number >= 0)
        for (size_t i = first; i < program.steps.size(); ++i)
            program.steps[i].number = expected + static_cast<int>(i - first);
    // single_step has left its reason here, although the row was read in the end.
    error.clear();
    return true;
}

bool RowMatcher::several_steps(qd_program& program, std::string_view row, int line) {
    // "0,0,x" with keycodes has a comment.
    if (const auto parts = parts_of(row); parts.size() > 1)
        return (ways.codes != ListingWays::everywhere ||
                std::ranges::all_of(parts, [&](auto part) { return is_step(part); })) &&
               all_parts(program, parts, line);
    // "12   months"
    const size_t gap = gap_of(row);
    // A number without a comment comes through here, too: the rest is then empty, which is no
    // step, and "3.14" is read key by key.
    if (ways.codes == ListingWays::nowhere && !is_step(row.substr(gap)))
        if (const auto keys = keys_of_number(row.substr(0, gap)); !keys.empty())
            return all_parts(program, keys, line);
    const auto keys = words(row, " ");
    const bool entry = std::ranges::all_of(
        keys, [](auto key) { return has_word("0 1 2 3 4 5 6 7 8 9 . EEX CHS", upper_case(key)); });
    // Digit keys with blanks between, such as "3 . 1 4". A wide gap would mean columns, so these
    // are left alone.
    if (keys.size() > 1 && entry && gap == row.size()) return all_parts(program, keys, line);
    // The keys are first read one by one and then judged together. "LBL A RTN" can be spelled as
    // keys but is more than one function, so attempt takes its steps back.
    return shifts_of(model_).size() > 1 && attempt(program, [&] {
               const size_t first = program.steps.size();
               return (keys_with_codes(program, row, line) || spelled_keys(program, row, line)) &&
                      is_one_function(program, first);
           });
}

// For a piece of a row: it has no number or slot of its own, its reason is dropped, and an unknown
// mnemonic is not allowed.
bool RowMatcher::one_step(qd_program& program, std::string_view text, int line) {
    std::string ignored;
    return single_step(program, {.rest = std::string(text)}, line, ignored, false);
}

// All of them or none.
bool RowMatcher::all_parts(qd_program& program, const std::vector<std::string_view>& parts,
                           int line) {
    // A part may itself be several steps, such as a number between commas.
    const auto read = [&](std::string_view text) {
        return one_step(program, text, line) || several_steps(program, text, line);
    };
    return attempt(program, [&] {
        for (auto part = parts.begin(); part != parts.end(); ++part) {
            const auto next = part + 1;
            // "RCL 1   the first, x" has a comment.
            if (next != parts.end() && gap_of(*part) < part->size()) return false;
            if (read(*part)) continue;
            // "ŷ, r" is one key.
            if (next == parts.end() || !one_step(program, {part->begin(), next->end()}, line))
                return false;
            // Both parts went into one step, so the loop goes on behind the second.
            part = next;
        }
        return true;
    });
}

bool RowMatcher::has_name(std::string_view row) {
    const auto fields = fields_of(row);
    // Keycodes alone are no name.
    if (fields.empty() || match_code(fields.data(), fields.data() + fields.size()) >= 0)
        return false;
    const Reading reading = read(fields);
    // The test below is turned round on purpose: when the keys can be spelled, the inner function
    // gives false, and attempt takes back the counts they raised. So asking never changes the
    // numbering.
    qd_program tried;
    return (reading.code < 0 && reading.name >= 0) ||
           !attempt(tried, [&] { return !spelled_keys(tried, row, 0); });
}

// "f SIN", "LBL A" and "STO + 1" are two or three keys, "SIN" alone is short for the first.
bool RowMatcher::spelled_keys(qd_program& program, std::string_view mnemonic, int line) {
    const auto keys = words(mnemonic, " \t");
    if (keys.empty()) return false;
    // With digits among the words this may be a row with keycodes, which keys_with_codes compares.
    // Only a row that is digits throughout is still spelled here.
    const bool coded = all_digits(keys[0]) || std::ranges::any_of(keys, [](auto key) {
                           return all_digits(key) && !keys_of_number(key).empty();
                       });
    constexpr size_t most_words = 7;  // "33 61 01  STO + 1"
    if (shifts_of(model_).size() == 1 || keys.size() > most_words ||
        (coded && !std::ranges::all_of(keys, all_digits)))
        return false;
    // The first key must be added before the rest is read, because shift_before looks at the last
    // step to choose the names for the next.
    const auto both = [&](std::string_view first, std::string_view second) {
        return attempt(program, [&] {
            return one_step(program, first, line) && function(program, second, line);
        });
    };
    if (keys.size() == 1) {
        const auto name = qd_listing_name(model_, mnemonic);
        if (name && name->find(' ') != name->npos) return spelled_keys(program, *name, line);
        // Puts a shift key in front and reads the word again. If that fails once more, the shift
        // key is then the last step and this test is false, which ends the recursion.
        return shift_before(program) == 0 &&
               std::ranges::any_of(shifts_of(model_), [&](auto shift) {
                   qd_program_step key;
                   key.codes.emplace_back(shift);
                   const auto place = qd_progmem_mnemonic_catalog_find(model_, key);
                   return place && both(instructions_[*place].text, mnemonic);
               });
    }
    // Tries the longest first part first: for "STO + 1" that is "STO +" and "1", then "STO" and "+
    // 1".
    for (size_t count = keys.size() - 1; count > 0; --count)
        if (both({mnemonic.begin(), keys[count].begin()}, {keys[count].begin(), mnemonic.end()}))
            return true;
    return false;
}

bool RowMatcher::function(qd_program& program, std::string_view mnemonic, int line) {
    if (one_step(program, mnemonic, line)) return true;
    const auto digits = keys_of_number(mnemonic);  // "DSP .2"
    return digits.empty() ? spelled_keys(program, mnemonic, line)
                          : all_parts(program, digits, line);
}

// "23 11  LBL A" or "LBL A  23 11"
bool RowMatcher::keys_with_codes(qd_program& program, std::string_view row, int line) {
    // Reads the mnemonic as keys and accepts it only if their codes are those written beside it.
    // For "23 11  LBL A" the keys must give 23 and 11. At least two steps are wanted, as one alone
    // is single_step's to read.
    const auto fit = [&](std::string_view codes, std::string_view mnemonic) {
        return attempt(program, [&] {
            const size_t first = program.steps.size();
            if (!function(program, trim(mnemonic), line)) return false;
            std::string made;
            for (size_t i = first; i < program.steps.size(); ++i)
                made += join(program.steps[i].codes) + " ";
            return program.steps.size() > first + 1 && plain_codes(made) == plain_codes(codes);
        });
    };
    const auto fields = words(row, " \t");
    // Tries each place between two words, with the codes on either side. The row must have a word;
    // one without any has already succeeded in single_step.
    return std::any_of(fields.begin() + 1, fields.end(), [&](auto field) {
        const std::string_view left(row.begin(), field.begin()), right(field.begin(), row.end());
        return fit(left, right) || fit(right, left);
    });
}

// The place of the last step in shifts_of, if it is a shift key, else 0. Models without such steps
// always get 0.
size_t RowMatcher::shift_before(const qd_program& program) const {
    if (program.steps.empty()) return 0;
    const auto shifts = shifts_of(model_);
    const auto shift = std::ranges::find(shifts, join(program.steps.back().codes));
    return shift == shifts.end() ? 0 : static_cast<size_t>(shift - shifts.begin());
}
