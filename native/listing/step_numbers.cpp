#include "listing/step_numbers.h"

#include <algorithm>

#include "base/text.h"
#include "base/words.h"

namespace {
constexpr size_t most_digits = 4;

size_t digits_of(std::string_view text) {
    return std::min(text.find_first_not_of("0123456789"), text.size());
}

// "01-12" could be a branch of the HP-55, and "16-35" is a keycode of the HP-97.
size_t digits_before_dash(std::string_view model) { return model == "55" || model == "97" ? 3 : 2; }

constexpr Spelling signs[] = {
    {"\",\"", ","},  {",\"", ","},    {"\",", ","},  // a table with commas
    {"\u00A0", " "}, {"\u2009", " "}, {"\u202F", " "}, {"\"", " "}, {"“", " "},
    {"”", " "},      {"−", "-"},      {"–", "-"},      {"—", "-"},  {"‐", "-"},
    {"\u2011", "-"}, {"‒", "-"},      {"－", "-"},
};

bool ends(std::string_view text) { return text.empty() || is_blank(text[0]) || text[0] == ','; }

// The length of the sign behind a number, for which a blank does, too; 0: this is no step number.
size_t mark_length(std::string_view model, std::string_view text, size_t digits) {
    const auto behind = text.substr(1);
    switch (text[0]) {
        case '-':
            return ends(behind) || digits >= digits_before_dash(model);
        case '.':
        case ':':
            return ends(behind) || !is_digit(behind[0]);
        case ')':
        case ']':
            return 1;
        case 'u':
            return ends(behind);
        default:
            return 0;
    }
}
}  // namespace

numbered_row take_step_number(std::string_view model, std::string_view row) {
    numbered_row taken;
    taken.rest = row;
    std::string_view text = trim(row);
    if ((begins(text, "step ") || begins(text, "line ")) && digits_of(text.substr(5)) > 0)
        text.remove_prefix(5);
    if (text.starts_with('(') && digits_of(text.substr(1)) > 0) text.remove_prefix(1);
    if (model == "95c" && text.size() > 2 && text[1] == '-' && is_digit(text[2])) {
        taken.slot = static_cast<char>(text[0] & ~0x20);
        if (taken.slot < 'A' || taken.slot > 'D') return {.rest = std::string(row)};
        text.remove_prefix(2);
    }
    const size_t digits = digits_of(text);
    if (digits == 0 || digits > most_digits) return {.rest = std::string(row)};
    const auto number = text.substr(0, digits);
    text.remove_prefix(digits);
    if (!ends(text) && !begins(text, "*LBL")) {
        const size_t mark = mark_length(model, text, digits);
        if (!mark) return {.rest = std::string(row)};
        taken.marked = true;
        text.remove_prefix(text[0] == 'u' ? 0 : mark);  // it belongs to the keycodes, too
    }
    text = trim(text);
    if (text.starts_with(',')) {
        text.remove_prefix(1);
        if (text.starts_with(' ')) return {.rest = std::string(row)};  // "1, +, RTN"
    }
    if (text.empty()) return {.rest = std::string(row)};
    taken.number = static_cast<int>(*parse_integer(number, 10));
    taken.rest = text;
    return taken;
}

std::string plain_row(std::string_view written) {
    std::string row = respelled(written, signs);
    if (const size_t abs = row.find("|x|"); std::ranges::count(row, '|') == 2 && abs != row.npos)
        row.replace(abs, 3, "ABS");
    std::ranges::replace(row, '|', '\t');
    return std::string(trim(row));
}

std::string with_number_first(std::string_view model, std::string_view row) {
    for (const auto field : words(row, " \t")) {
        const size_t digits = digits_of(field);
        const auto at = static_cast<size_t>(field.data() - row.data());
        const bool shown = digits >= digits_before_dash(model) && digits <= most_digits &&
                           (field.substr(digits).starts_with('-') || field.substr(digits) == "u");
        if (!shown) continue;
        if (at == 0) break;
        const auto number = field.substr(0, digits);
        auto keys = trim(row.substr(0, at));
        // "001  f LBL A  001-42,21,11"
        if (keys.starts_with(number) && ends(keys.substr(digits))) keys = trim(keys.substr(digits));
        return std::string(row.substr(at)) + (keys.empty() ? "" : "\t" + std::string(keys));
    }
    return std::string(row);
}
