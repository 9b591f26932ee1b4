// Decimal numbers: 1,234.5 or 6.02E23, or as a display shows them, 1.5 -03.
#include <algorithm>
#include <cstdlib>

#include "base/text.h"
#include "base/words.h"
#include "core/numbers.h"

namespace {
constexpr const char* no_number = "Enter a number, such as 12.5, -3E-7 or 6.02E23.";
constexpr const char* bad_groups = "Digit groups must have three digits.";
// Further digits are refused before the radix mark, where they carry size, and dropped after it.
constexpr size_t most_digits = 64;
constexpr int register_digits = 10;
constexpr int largest_exponent = 99;

// Reads from the front and shortens its view as it goes. At the end next() gives a zero character,
// which matches no digit, sign or blank, so loops stop by themselves.
struct Scanner {
    std::string_view text;
    char next() const { return text.empty() ? '\0' : text.front(); }
    void step() { text.remove_prefix(1); }
    bool skip_blanks() {
        const size_t before = text.size();
        while (next() == ' ' || next() == '\t') step();
        return text.size() != before;
    }
    bool skip_sign() {  // true for a minus
        const bool minus = next() == '-';
        if (minus || next() == '+') step();
        return minus;
    }
};

// Digits without marks or separators, and how many stood before the mark: 012.5 is "0125" with 3.
struct Mantissa {
    std::string digits;
    int before_mark = 0;
    bool marked = false;
};

// Takes digits, one radix mark and separators before it, and stops at the first character that is
// none of these; the caller judges the rest.
std::optional<Mantissa> read_mantissa(Scanner& in, char mark, char separator, std::string& error) {
    Mantissa number;
    bool marked = false, grouped = false;
    int group = 0;
    // The first group may be short.
    const auto group_ends = [&] { return grouped ? group == 3 : group >= 1 && group <= 3; };
    for (;; in.step()) {
        const char c = in.next();
        if (is_digit(c)) {
            ++group;
            if (number.digits.size() < most_digits) {
                number.digits += c;
            } else if (!marked) {
                error = "The number is too large.";
                return std::nullopt;
            }
        } else if (c == mark && !marked) {
            // In 1,234.5 the last group before the mark has three digits and passes; 1,23.5 fails.
            // Ungrouped digits such as 1234.5 are not checked.
            if (grouped && !group_ends()) {
                error = bad_groups;
                return std::nullopt;
            }
            marked = true;
            number.before_mark = static_cast<int>(number.digits.size());
        } else if (c == separator && !marked && !number.digits.empty()) {
            if (!grouped && number.digits.front() == '0') {  // 0,125 is no 125
                error = fractions_are_written(mark == ',');
                return std::nullopt;
            }
            // A first group of four, as in 1234,567, fails here.
            if (!group_ends()) {
                error = bad_groups;
                return std::nullopt;
            }
            grouped = true;
            group = 0;
        } else {
            break;
        }
    }
    if (number.digits.empty()) {
        error = no_number;
        return std::nullopt;
    }
    number.marked = marked;
    if (!marked) number.before_mark = static_cast<int>(number.digits.size());
    // Without a mark no later check has seen the last group, so 1,23 is refused here.
    if (grouped && !marked && !group_ends()) {
        error = bad_groups;
        return std::nullopt;
    }
    return number;
}

// A display shows the exponent after blanks, and a radix mark before it. "12 34" is two numbers.
bool exponent_follows(Scanner& in, bool marked) {
    const auto is_letter = [](char c) { return c == 'E' || c == 'e'; };
    const bool apart = in.skip_blanks();
    const char c = in.next();
    // Without a letter it needs a blank, a mark in the mantissa, and a digit or sign: "1.5 -03"
    // has an exponent, "12 34" has none. The blanks stay skipped either way.
    if (!is_letter(c)) return apart && marked && (is_digit(c) || c == '+' || c == '-');
    in.step();
    in.skip_blanks();
    return true;
}

std::optional<int> read_exponent(Scanner& in, std::string& error) {
    const bool minus = in.skip_sign();
    int exponent = 0, count = 0;
    // Four digits at most keep the sum small; a fifth stays in the text and makes the caller
    // refuse it.
    for (; count < 4 && is_digit(in.next()); ++count, in.step())
        exponent = exponent * 10 + (in.next() - '0');
    if (!count) {
        error = "The exponent needs digits after E.";
        return std::nullopt;
    }
    return minus ? -exponent : exponent;
}

// Ten significant digits, the tenth rounded; the exponent grows when they are all nines.
std::string round_digits(std::string digits, int& exponent) {
    const bool up = digits.size() > register_digits && digits[register_digits] >= '5';
    digits.resize(register_digits, '0');
    if (!up) return digits;
    auto digit = digits.rbegin();
    while (digit != digits.rend() && *digit == '9') *digit++ = '0';
    if (digit != digits.rend()) {
        ++*digit;
        return digits;
    }
    ++exponent;
    digits.front() = '1';
    return digits;
}
}  // namespace

const char* fractions_are_written(bool comma) {
    return comma ? "The calculator writes fractions with a comma, as in 12,5."
                 : "The calculator writes fractions with a point, as in 12.5.";
}

std::string plain_number(std::string_view text) {
    constexpr std::string_view unbreakable[] = {"\u00A0", "\u2007", "\u202F"};
    constexpr std::string_view minus = "−";
    // Ordinary and unbreakable blanks can be mixed, so both are stripped in turn until a round
    // removes nothing.
    for (size_t before = 0; before != text.size();) {
        before = text.size();
        text = trim(text);
        for (const auto blank : unbreakable) {
            if (text.starts_with(blank)) text.remove_prefix(blank.size());
            if (text.ends_with(blank)) text.remove_suffix(blank.size());
        }
    }
    if (!text.starts_with(minus)) return std::string(text);
    return "-" + std::string(text.substr(minus.size()));
}

// Reads sign, mantissa and exponent, moves the point behind the first digit that is not zero,
// rounds, and packs the result as decimal digits of four bits each. The layout is the one that
// plan_real takes apart.
std::optional<uint64_t> qd_register_parse_real(std::string_view text, bool comma,
                                               std::string& error) {
    Scanner in{text};
    in.skip_blanks();
    const bool minus = in.skip_sign();
    const auto number = read_mantissa(in, comma ? ',' : '.', comma ? '.' : ',', error);
    if (!number) return std::nullopt;
    int exponent = 0;
    if (exponent_follows(in, number->marked)) {
        const auto given = read_exponent(in, error);
        if (!given) return std::nullopt;
        exponent = *given;
    }
    in.skip_blanks();
    // Anything left over, such as the 34 of "12 34", makes the whole text invalid.
    if (!in.text.empty()) {
        error = "This is not a number the calculator can hold.";
        return std::nullopt;
    }

    const size_t zeros = number->digits.find_first_not_of('0');
    // Zero has neither sign nor exponent in the register, whatever was written.
    if (zeros == std::string::npos) return 0;
    // 0.05 has digits "005", one before the mark and two leading zeros: 1 - 2 - 1 gives -2. 12.5
    // gives 2 - 0 - 1 = 1.
    exponent += number->before_mark - static_cast<int>(zeros) - 1;
    const std::string digits = round_digits(number->digits.substr(zeros), exponent);
    // Checked after rounding, which can still push 9.9999999999E99 to 1E100.
    if (std::abs(exponent) > largest_exponent) {
        error = "Out of range: the calculator holds numbers from 1E-99 to 9.999999999E99.";
        return std::nullopt;
    }
    // A minus is the digit 9. -0.05 becomes 9 5000000000 998, its exponent -2 stored as 1000 - 2.
    uint64_t value = minus ? 9 : 0;
    for (const char digit : digits) value = value << 4 | static_cast<uint64_t>(digit - '0');
    const auto stored = static_cast<uint64_t>(exponent < 0 ? 1000 + exponent : exponent);
    return value << 12 | stored / 100 << 8 | stored / 10 % 10 << 4 | stored % 10;
}
