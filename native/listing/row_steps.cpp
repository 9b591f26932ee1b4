// Rows that hold several steps: "LBL A, STO 1, RTN", the number 3.14, and functions of calculators
// whose shift keys are steps of their own.
#include <algorithm>

#include "base/text.h"
#include "base/words.h"
#include "listing/names.h"
#include "listing/row_matcher.h"
#include "listing/step_numbers.h"

namespace {
// The keys of "3.14", "-5" or "1E-3"; none for "05", which is a keycode, and for a single digit.
std::vector<std::string_view> keys_of_number(std::string_view text) {
    const bool negative = text.starts_with('-');
    if (negative) text.remove_prefix(1);
    const size_t end = std::min(text.find_first_of("Ee"), text.size());
    const auto mantissa = text.substr(0, end);
    std::vector<std::string_view> keys;
    const auto add = [&](std::string_view digits) {
        for (size_t i = 0; i < digits.size(); ++i) keys.push_back(digits.substr(i, 1));
    };
    const bool number = mantissa.find_first_not_of("0123456789.") == text.npos &&
                        std::ranges::count(mantissa, '.') <= 1 &&
                        std::ranges::any_of(mantissa, is_digit);
    if (!number || (mantissa.size() > 1 && mantissa[0] == '0' && mantissa[1] != '.')) return {};
    add(mantissa);
    if (negative) keys.push_back("CHS");
    if (end < text.size()) {
        auto exponent = text.substr(end + 1);
        const bool minus = exponent.starts_with('-');
        if (minus) exponent.remove_prefix(1);
        if (!all_digits(exponent)) return {};
        keys.push_back("EEX");
        add(exponent);
        if (minus) keys.push_back("CHS");
    }
    return keys.size() > 1 ? keys : std::vector<std::string_view>{};
}

// At "; " and ", ", and at commas between names.
std::vector<std::string_view> parts_of(std::string_view row) {
    std::vector<std::string_view> parts;
    size_t start = 0;
    for (size_t i = 0; i < row.size(); ++i) {
        const bool comma = row[i] == ',' && (i + 1 == row.size() || !is_digit(row[i + 1]));
        if (!comma && row[i] != ';') continue;
        parts.push_back(trim(row.substr(start, i - start)));
        start = i + 1;
    }
    parts.push_back(trim(row.substr(start)));
    std::erase(parts, "");
    return parts;
}

// Each key but the last wants another one: "STO + 1", but not "LBL A RTN".
bool is_one_function(const qd_program& program, size_t first) {
    constexpr std::string_view begin = "21 22 23 24 31 32 33 34 35", go_on = "51 61 71 81 83";
    for (size_t i = first; i + 1 < program.steps.size(); ++i) {
        const std::string key = join(program.steps[i].codes);
        if (!has_word(begin, key) && (i == first || !has_word(go_on, key))) return false;
    }
    return true;
}

std::vector<std::string> plain_codes(const std::vector<std::string_view>& written) {
    std::vector<std::string> codes;
    for (const auto code : written) {
        const auto number = parse_integer(code, 10);
        codes.push_back(number ? std::to_string(*number) : upper_case(code));
    }
    return codes;
}
}  // namespace

// What a part that cannot be read gives back.
struct RowMatcher::Place {
    size_t steps;
    std::string warning;
    std::array<int, 5> counts;
    int unrecognized;

    Place(const RowMatcher& matcher, const qd_program& program)
        : steps(program.steps.size()),
          warning(program.warning),
          counts(matcher.counts_),
          unrecognized(matcher.unrecognized) {}
    bool restore(RowMatcher& matcher, qd_program& program) const {
        program.steps.resize(steps);
        program.warning = warning;
        matcher.counts_ = counts;
        matcher.unrecognized = unrecognized;
        return false;
    }
};

void RowMatcher::survey(const std::vector<std::string>& rows) {
    const int most_keys = shifts_of(model_).size() > 1 ? 3 : 1;  // in a row
    size_t counted = 0, all = 0;
    int before = 0;
    int names = 0, coded = 0, bare = 0;  // rows of names, of both, and of what may be a number
    capitals_ = std::ranges::any_of(rows, [](const auto& row) {
        return std::ranges::any_of(row, [](char c) { return c >= 'A' && c <= 'Z'; });
    });
    for (const auto& row : rows) {
        const auto numbered = take_step_number(model_, row);
        const auto parts = parts_of(numbered.rest);
        if (numbered.number < 0 && parts.size() == 1 && !is_step(row)) continue;  // a remark
        ++all;
        const bool next = numbered.number > before && numbered.number <= before + most_keys;
        if (next || numbered.number == 1) ++counted;
        if (numbered.number >= 0) before = numbered.number;
        for (const auto part : parts) {
            if (all_digits(part))
                bare += part.size() > 1 && part[0] != '0';
            else if (!named(part).empty())
                ++names;
            else
                coded += std::ranges::any_of(words(part, " \t,"), all_digits);
        }
    }
    numbers_reliable = counted * 2 > all;
    names_alone_ = names > coded && names >= 3 * bare;
}

void RowMatcher::skip_step() {
    if (last_number_ >= 0)
        count_of(slot) = last_number_;
    else if (!numbers_reliable)
        ++count_of(slot);
}

bool RowMatcher::step_row(qd_program& program, std::string_view written, int line,
                          std::string& error) {
    const std::string row = plain_row(written);
    const auto numbered = take_step_number(model_, row);
    const bool sure = numbered.number >= 0 && (numbered.marked || numbers_reliable);
    const auto rest = trim(sure ? std::string_view(numbered.rest) : row);
    const bool number = names_alone_ && !keys_of_number(rest).empty();
    known_ = false;
    if (!number && single_step(program, row, line, error)) {
        ++rows_;
        return true;
    }
    const size_t first = program.steps.size();
    const int expected = count_of(slot) + 1;
    if (!several_steps(program, rest, line)) {
        if (number && single_step(program, row, line, error)) return ++rows_;
        // The numbers of the others tell that no step is missing.
        const bool remark = !known_ && numbers_reliable && numbered.number < 0;
        if (remark && ++remarks == 1)
            program.warning = format_text("Line %d was left out, as it is no step: %s.", line,
                                          std::string(cut_at_character(row, 40)).c_str());
        return remark;
    }
    ++rows_;
    // The rows are numbered, or the steps: the next row tells.
    if (sure && numbered.number != expected && !(rows_counted_ && numbered.number == rows_)) {
        program.steps.resize(first);
        error =
            format_text("Line %d: expected step %d, found %d.", line, expected, numbered.number);
        return false;
    }
    rows_counted_ = true;
    if (several_line == 0) several_line = line;
    if (sure)
        for (size_t i = first; i < program.steps.size(); ++i)
            program.steps[i].number = expected + static_cast<int>(i - first);
    error.clear();
    return true;
}

bool RowMatcher::several_steps(qd_program& program, std::string_view row, int line) {
    if (auto parts = parts_of(row); parts.size() > 1) {
        const Place before(*this, program);
        for (size_t i = 0; i < parts.size(); ++i) {
            if (part(program, parts[i], line)) continue;
            if (i + 1 == parts.size()) return before.restore(*this, program);
            // "ŷ, r" is one key.
            const auto start = static_cast<size_t>(parts[i].data() - row.data());
            const auto& next = parts[i + 1];
            const auto end = static_cast<size_t>(next.data() + next.size() - row.data());
            if (!one_step(program, row.substr(start, end - start), line))
                return before.restore(*this, program);
            ++i;
        }
        return true;
    }
    auto keys = keys_of_number(row);
    if (keys.empty()) {  // "1 EEX 3"
        const auto apart = words(row, " \t");
        const bool entry = std::ranges::all_of(apart, [](auto key) {
            return has_word("0 1 2 3 4 5 6 7 8 9 . EEX CHS", upper_case(key));
        });
        if (apart.size() > 1 && entry) keys = apart;
    }
    if (!keys.empty()) return all_parts(program, keys, line);
    constexpr size_t most_words = 7;  // "33 61 01  STO + 1"
    if (shifts_of(model_).size() == 1 || words(row, " \t").size() > most_words) return false;
    const Place before(*this, program);
    return ((keys_with_codes(program, row, line) || spelled_keys(program, row, line)) &&
            is_one_function(program, before.steps)) ||
           before.restore(*this, program);
}

bool RowMatcher::one_step(qd_program& program, std::string_view text, int line) {
    const Place before(*this, program);
    std::string ignored;
    return (single_step(program, text, line, ignored) && unrecognized == before.unrecognized) ||
           before.restore(*this, program);
}

bool RowMatcher::part(qd_program& program, std::string_view text, int line) {
    const bool number = names_alone_ && !keys_of_number(text).empty();
    return (!number && one_step(program, text, line)) || several_steps(program, text, line);
}

// All of them or none.
bool RowMatcher::all_parts(qd_program& program, const std::vector<std::string_view>& parts,
                           int line) {
    const Place before(*this, program);
    return std::ranges::all_of(parts, [&](auto text) { return part(program, text, line); }) ||
           before.restore(*this, program);
}

// "f SIN", "LBL A" and "STO + 1" are two or three keys, "SIN" alone is short for the first.
bool RowMatcher::spelled_keys(qd_program& program, std::string_view mnemonic, int line) {
    const auto keys = words(mnemonic, " \t");
    const auto is_keycode = [](auto key) {
        return key.size() > 1 && key[0] != '0' && all_digits(key);
    };
    if (std::ranges::any_of(keys, is_keycode) && !std::ranges::all_of(keys, all_digits))
        return false;
    const Place before(*this, program);
    if (keys.size() == 1) {
        const auto name = qd_listing_name(model_, mnemonic);
        if (name && name->find(' ') != name->npos) return spelled_keys(program, *name, line);
        if (shift_before(program) > 0) return false;
        return std::ranges::any_of(shifts_of(model_), [&](auto shift) {
            return !shift.empty() &&
                   ((one_step(program, shift, line) && one_step(program, mnemonic, line)) ||
                    before.restore(*this, program));
        });
    }
    for (size_t count = keys.size() - 1; count > 0; --count) {
        const auto at = static_cast<size_t>(keys[count].data() - mnemonic.data());
        if (one_step(program, trim(mnemonic.substr(0, at)), line) &&
            function(program, mnemonic.substr(at), line))
            return true;
        before.restore(*this, program);
    }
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
    const auto fields = words(row, " \t");
    for (size_t split = 1; split < fields.size(); ++split) {
        const auto at = static_cast<size_t>(fields[split].data() - row.data());
        for (const bool codes_first : {true, false}) {
            const auto codes = trim(codes_first ? row.substr(0, at) : row.substr(at));
            const auto mnemonic = trim(codes_first ? row.substr(at) : row.substr(0, at));
            const Place before(*this, program);
            if (!function(program, mnemonic, line)) continue;
            std::vector<std::string_view> made;
            for (size_t i = before.steps; i < program.steps.size(); ++i)
                made.insert(made.end(), program.steps[i].codes.begin(),
                            program.steps[i].codes.end());
            if (plain_codes(made) == plain_codes(words(codes, " \t"))) return true;
            before.restore(*this, program);
        }
    }
    return false;
}

size_t RowMatcher::shift_before(const qd_program& program) const {
    if (program.steps.empty()) return 0;
    const auto shifts = shifts_of(model_);
    const auto shift = std::ranges::find(shifts, join(program.steps.back().codes));
    return shift == shifts.end() ? 0 : static_cast<size_t>(shift - shifts.begin());
}
