/*
 * Takes a written row apart into its step number, its keycodes and the texts of its steps.
 * plain_row comes first, since the other functions look for ASCII dashes and quoteless cells with
 * plain blanks or tabs between them. with_number_first then moves a number found behind the keys
 * to the front, where take_step_number expects it, and dash_follows judges what that has left. The
 * lists from parts_of and keys_of_number hold views of the text given, which must outlive them,
 * while a numbered_row owns its rest.
 */
#include "listing/step_numbers.h"

#include <algorithm>

#include "base/text.h"
#include "base/words.h"

namespace {
// A longer run of digits is no step number, and the row stays whole.
constexpr size_t most_digits = 4;

// The count of digits at the start; the minimum turns npos, for a text of digits alone, into its
// size.
size_t digits_of(std::string_view text) {
    return std::min(text.find_first_not_of("0123456789"), text.size());
}

// "01-12" could be a branch of the HP-55, and "16-35" is a keycode of the HP-97.
size_t digits_before_dash(std::string_view model) { return model == "55" || model == "97" ? 3 : 2; }

// A quote beside a comma goes without leaving a blank: take_step_number refuses a comma with a
// blank behind it, as "01, LBL A" would have.
constexpr Spelling signs[] = {
    {"\",\"", ","},  {",\"", ","},    {"\",", ","},  // a table with commas
    {"\u00A0", " "}, {"\u2009", " "}, {"\u202F", " "}, {"\"", " "}, {"“", " "},
    {"”", " "},      {"−", "-"},      {"–", "-"},      {"—", "-"},  {"‐", "-"},
    {"\u2011", "-"}, {"‒", "-"},      {"－", "-"},
};

// An empty text counts as an end, so text[0] can be read wherever this is false.
bool ends(std::string_view text) { return text.empty() || is_blank(text[0]) || text[0] == ','; }

// Whether a sign follows the number, for which a blank does, too. Others are no step numbers.
bool is_marked(std::string_view model, char sign, std::string_view behind, size_t digits) {
    // On an HP-97 "16-35" has two digits where three are needed and is refused, while "001-35"
    // passes; with a blank behind the dash the count does not matter.
    if (sign == '-') return ends(behind) || digits >= digits_before_dash(model);
    // "12.5" is a number to key in and not step 12.
    if (sign == '.' || sign == ':') return ends(behind) || !is_digit(behind[0]);
    return sign == ')' || sign == ']' || (sign == 'u' && ends(behind));
}
}  // namespace

// Whatever prefix is already gone, a refusal returns the whole row as it was, with number -1 and
// no slot.
numbered_row take_step_number(std::string_view model, std::string_view row) {
    numbered_row taken;
    taken.rest = row;
    std::string_view text = trim(row);
    if ((begins(text, "step ") || begins(text, "line ")) && digits_of(text.substr(5)) > 0)
        text.remove_prefix(5);
    // The closing parenthesis of "(12)" is taken below as the sign behind the number.
    if (text.starts_with('(') && digits_of(text.substr(1)) > 0) text.remove_prefix(1);
    if (model == "95c" && text.size() > 2 && text[1] == '-' && is_digit(text[2])) {
        // Clearing this bit makes a small letter a capital, so "b-012" is in slot B. Digits and
        // signs end up outside of A to D and are refused.
        taken.slot = static_cast<char>(text[0] & ~0x20);
        if (taken.slot < 'A' || taken.slot > 'D') return {.rest = std::string(row)};
        text.remove_prefix(2);
    }
    const size_t digits = digits_of(text);
    if (digits == 0 || digits > most_digits) return {.rest = std::string(row)};
    const auto number = text.substr(0, digits);
    text.remove_prefix(digits);
    // "01*LBL A" needs no sign or blank behind its number.
    if (!ends(text) && !begins(text, "*LBL")) {
        if (!is_marked(model, text[0], text.substr(1), digits)) return {.rest = std::string(row)};
        taken.marked = true;
        if (text[0] != 'u') text.remove_prefix(1);  // which belongs to the keycodes, too
    }
    text = trim(text);
    bool columns = false;  // "01,LBL A,a remark"
    if (text.starts_with(',')) {
        columns = true;
        text.remove_prefix(1);
        if (text.starts_with(' ')) return {.rest = std::string(row)};  // "1, +, RTN"
    }
    // A number with nothing behind it may be a step itself, so it stays in the row.
    if (text.empty()) return {.rest = std::string(row)};
    taken.number = static_cast<int>(*parse_integer(number, 10));
    taken.marked |= taken.slot != 0;
    taken.rest = text;
    // Only a comma between two digits stays: "01,42,21,11,LBL 1" leaves "42,21,11", a tab and "LBL
    // 1".
    for (size_t i = 1; columns && i < taken.rest.size(); ++i) {
        const bool codes = is_digit(taken.rest[i - 1]) && i + 1 < taken.rest.size() &&
                           is_digit(taken.rest[i + 1]);  // "42,21,11"
        if (taken.rest[i] == ',' && !codes) taken.rest[i] = '\t';
    }
    return taken;
}

// "-35" is a keycode and gives false, as does a dash with nothing behind it.
bool dash_follows(const numbered_row& row) {
    return row.number >= 0 && row.rest.size() > 1 && row.rest[0] == '-' &&
           (is_blank(row.rest[1]) || row.rest[1] == ',');
}

std::string plain_row(std::string_view written) {
    std::string row = respelled(written, signs);
    // This has to precede the change of bars to tabs, which would tear the key apart. With more
    // than two bars the row is a table, and x is one of its cells.
    if (const size_t abs = row.find("|x|"); std::ranges::count(row, '|') == 2 && abs != row.npos)
        row.replace(abs, 3, "ABS");
    std::ranges::replace(row, '|', '\t');
    // "01;LBL A" is a table, "LBL A; STO 1" are two steps.
    for (size_t i = 0; i < row.size(); ++i)
        if (row[i] == ';' && (i + 1 == row.size() || !is_blank(row[i + 1]))) row[i] = '\t';
    return std::string(trim(row));
}

std::string with_number_first(std::string_view model, std::string_view row) {
    for (const auto field : words(row, " \t")) {
        const size_t digits = digits_of(field);
        const auto at = static_cast<size_t>(field.data() - row.data());
        // A bare number in the middle of a row could be a keycode or an operand, so only a dash or
        // a "u" tells that it is the step's.
        const bool shown = digits >= digits_before_dash(model) && digits <= most_digits &&
                           (field.substr(digits).starts_with('-') || field.substr(digits) == "u");
        if (!shown) continue;
        if (at == 0) break;
        const auto number = field.substr(0, digits);
        auto keys = trim(row.substr(0, at));
        // "001  f LBL A  001-42,21,11"
        if (keys.starts_with(number) && ends(keys.substr(digits))) keys = trim(keys.substr(digits));
        // "f LBL A  001-42,21,11" becomes "001-42,21,11", a tab and "f LBL A".
        return std::string(row.substr(at)) + (keys.empty() ? "" : "\t" + std::string(keys));
    }
    return std::string(row);
}

bool is_code(std::string_view field) {
    if (field.ends_with(':')) field.remove_suffix(1);
    if (field.empty() || field.size() > 3) return false;
    const bool sign = field[0] == '-' || field[0] == '.';
    const auto rest = field.substr(sign ? 1 : 0);
    if (all_digits(rest)) return true;
    // A sign alone leaves no letter to read, hence the zero, which fails the range below.
    const char letter = rest.empty() ? '\0' : static_cast<char>(rest[0] & ~0x20);
    return letter >= 'A' && letter <= 'F' &&
           (rest.size() == 1 || (rest.size() == 2 && is_digit(rest[1])));
}

// A sign is keyed after its digits: "-5" gives 5, CHS, and "1E-3" gives 1, EEX, 3, CHS.
std::vector<std::string_view> keys_of_number(std::string_view text) {
    std::vector<std::string_view> keys;
    const auto add = [&](std::string_view digits) {
        const bool negative = digits.starts_with('-');
        if (negative) digits.remove_prefix(1);
        for (size_t i = 0; i < digits.size(); ++i) keys.push_back(digits.substr(i, 1));
        if (negative) keys.push_back("CHS");
        return digits;
    };
    const size_t end = std::min(text.find_first_of("Ee"), text.size());
    const auto mantissa = add(text.substr(0, end));
    // Refuses other signs, a second point, a text without digits, and a leading zero unless a
    // point follows: "0.5" is a number, "05" is not.
    if (mantissa.find_first_not_of("0123456789.") != mantissa.npos ||
        std::ranges::count(mantissa, '.') > 1 || std::ranges::none_of(mantissa, is_digit) ||
        (mantissa.size() > 1 && mantissa[0] == '0' && mantissa[1] != '.'))
        return {};
    if (end < text.size()) {
        keys.push_back("EEX");
        if (!all_digits(add(text.substr(end + 1)))) return {};
    }
    // "7" is a key by itself and needs no taking apart, but "-5" has two keys and stays.
    if (keys.size() == 1) keys.clear();
    return keys;
}

std::vector<std::string_view> parts_of(std::string_view row) {
    std::vector<std::string_view> parts;
    size_t start = 0;
    for (size_t i = 0; i < row.size(); ++i) {
        // A comma before a digit belongs to keycodes, so "42,21,11" remains one part, while "LBL
        // A, STO 1; RTN" gives three.
        const bool comma = row[i] == ',' && (i + 1 == row.size() || !is_digit(row[i + 1]));
        if (!comma && row[i] != ';') continue;
        parts.push_back(trim(row.substr(start, i - start)));
        start = i + 1;
    }
    parts.push_back(trim(row.substr(start)));
    // Separators at the end or in a row leave empty parts, which are no steps.
    std::erase(parts, "");
    return parts;
}
