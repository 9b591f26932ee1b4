/*
 * Parses a display's program step and compares it with a step of a program. `parse_shown` works
 * from left to right through slot, number, mark and keycodes, and gives up at the first part that
 * doesn't fit the key profile. `shows` compares keycodes through `norm`, so that case and the
 * leading zero of a two-digit code don't matter.
 */
#include "programs/shown_step.h"

#include <algorithm>
#include <cctype>

#include "base/text.h"
#include "base/words.h"
#include "listing/profiles.h"

namespace {
constexpr size_t field_limit = 8;
constexpr size_t slide_blanks = 4;  // before the step number where unused digits stay dark

// The text must not be empty. For an HP-34C on the board, the point in "14.11" separates two
// codes, but in "14.1" it begins the code ".1".
bool is_separator(std::string_view text, bool hp34c_on_board) {
    if (text[0] == ' ' || text[0] == ',') return true;
    return hp34c_on_board && text[0] == '.' &&
           (text.size() == 1 || text[1] == ' ' ||
            (text.size() > 2 && is_digit(text[1]) && is_digit(text[2])));
}

// A minus counts only before two characters: "-41" passes, "-4" doesn't.
bool is_code(std::string_view field) {
    if (field.size() == 3 && field[0] == '-') field.remove_prefix(1);
    return field.size() <= 3 && std::all_of(field.begin(), field.end(), [](char c) {
               return c == '.' || std::isxdigit(static_cast<unsigned char>(c));
           });
}

std::optional<std::vector<std::string>> fields_of(std::string_view text, bool hp34c_on_board) {
    std::vector<std::string> fields;
    while (!text.empty()) {
        if (is_separator(text, hp34c_on_board)) {
            text.remove_prefix(1);
            continue;
        }
        // Starting at 1 lets a field begin with '-' or '.', while a later one ends it: "14-11"
        // gives "14" and "-11".
        size_t end = 1;
        while (end < text.size() && !is_separator(text.substr(end), hp34c_on_board) &&
               text[end] != '-' && text[end] != '.')
            ++end;
        if (!is_code(text.substr(0, end)) || fields.size() == field_limit) return std::nullopt;
        fields.emplace_back(text.substr(0, end));
        text.remove_prefix(end);
    }
    return fields;
}
}  // namespace

std::optional<qd_shown_step> parse_shown(const qd_key_profile& profile, std::string_view text,
                                         bool on_board) {
    qd_shown_step step;
    const size_t blanks = std::min(text.find_first_not_of(' '), text.size());
    text.remove_prefix(blanks);
    if (profile.slots) {
        if (text.size() < 2 || text[1] != '-') return std::nullopt;
        step.slot = upper_case(text[0]);
        if (step.slot < 'A' || step.slot > 'D') return std::nullopt;
        text.remove_prefix(2);
    }
    // If only digits are left, npos becomes the length. The limit of four keeps the number within
    // an int.
    const size_t digits = std::min(text.find_first_not_of("0123456789"), text.size());
    if (digits < 2 || digits > 4) return std::nullopt;
    step.number = static_cast<int>(*parse_integer(text.substr(0, digits), 10));
    text.remove_prefix(digits);
    const char mark = text.empty() ? '\0' : text[0];
    // Fixed memory needs a point after the number. With `dash` set, '-' or 'u' must follow;
    // without it, a blank or the end will do too.
    if (profile.fixed_memory) {
        if (blanks < slide_blanks || mark != '.') return std::nullopt;
    } else if (profile.dash ? mark != '-' && mark != 'u'
                            : mark && mark != ' ' && mark != '-' && mark != 'u') {
        return std::nullopt;
    }
    step.user = mark == 'u';
    if (mark) text.remove_prefix(1);
    auto codes = fields_of(text, on_board && profile.models == "34c");
    if (!codes) return std::nullopt;
    step.codes = std::move(*codes);
    return step;
}

std::string norm(std::string_view code) {
    if (code.size() <= 2 && all_digits(code)) return std::to_string(*parse_integer(code, 10));
    return upper_case(code);
}

bool shows(const qd_shown_step& shown, const qd_program_step& step, char slot, int number) {
    return shown.number == number && shown.slot == slot && shown.user == step.user &&
           std::equal(shown.codes.begin(), shown.codes.end(), step.codes.begin(), step.codes.end(),
                      [](const auto& a, const auto& b) { return norm(a) == norm(b); });
}

std::string shown_text(const qd_shown_step& step) {
    std::string text = step.slot ? format_text("%c-%03d ", step.slot, step.number)
                                 : format_text("%02d ", step.number);
    for (const auto& code : step.codes) text += " " + code;
    return text + (step.user ? " u" : "");
}
