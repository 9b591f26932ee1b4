// From a text to the keys that enter its number, and how the display shows that.
#include <algorithm>
#include <clocale>
#include <cmath>

#include "base/text.h"
#include "core/app.h"
#include "core/copies.h"
#include "core/keymap.h"
#include "core/numbers.h"
#include "core/paste.h"
#include "engine/memory.h"
#include "engine/tables.h"

namespace {
constexpr size_t keyed_digits = 10;

// How the calculator writes numbers now.
struct Notation {
    bool comma = false;                  // as radix mark
    std::optional<qd_y_format> integer;  // the mode in which an HP-16C shows integers
};

// Nothing when the format cannot be read at the moment. The integer member holds the whole format,
// since the parser of integers needs it.
std::optional<Notation> notation_of(const qdq_app& app) {
    auto& sim = *app.machine.sim;
    const auto format =
        sim.platform == platform_coconut ? qd_hp41_y_format(sim) : qd_stack_y_read(sim);
    if (!format) return std::nullopt;
    return Notation{format->comma, format->integer ? format : std::nullopt};
}

// A Voyager tells only while it shows a result: ENTER on a copy ends an entry and clears an error.
Notation notation_now(const qdq_app& app) {
    if (const auto notation = notation_of(app)) return *notation;
    std::string ignored;
    const auto enter = qd_keymap(app).find("ENTER↑");
    const auto copy = app.machine.sim->platform == platform_voyager && enter
                          ? qd_open_twin(app, ignored)
                          : nullptr;
    // Without a copy, or when the copy does not tell either, a point as radix mark and no integer
    // mode are assumed.
    if (!copy) return {};
    qd_press(*copy, keys_to_press(app, *enter));
    return notation_of(*copy).value_or(Notation{});
}

bool alpha_mode(sim_handle& sim) {
    constexpr int flag_register = 14, alpha = 48;  // flags are its bits, from the left
    // Flag 0 is the highest of 56 bits, bit 55, so flag 48 is bit 55 - 48 = 7. A register that
    // cannot be read counts as ALPHA off.
    return sim.platform == platform_coconut &&
           (sim_read_ram(sim, flag_register).value_or(0) >> (55 - alpha) & 1);
}

// Where a computer writes 1.234 as 1,234, a number from there can be either to the calculator.
bool ambiguous(std::string_view number, bool comma) {
    const char mark = comma ? ',' : '.', separator = comma ? '.' : ',';
    // On a calculator with a point, from a computer with a decimal comma, "1,234" is ambiguous.
    // "1,234,567" is not, as a number has only one radix mark, nor is "1,234.5", which has both
    // marks.
    return *std::localeconv()->decimal_point == separator && number.find(mark) == number.npos &&
           std::ranges::count(number, separator) == 1;
}

// Collects key presses without pressing anything. The first key that is missing sets the error and
// returns false, so the steps are chained with && and a plan that failed halfway must be thrown
// away.
class Planner {
public:
    Planner(const qdq_app& app, std::string& error)
        : app_(app), keys_(qd_keymap(app)), error_(error) {}

    bool press(std::string_view name) {
        const auto key = keys_.find(name);
        if (!key) return refuse("This calculator has no key \"" + std::string(name) + "\".");
        return press(*key);
    }
    bool press_digits(std::string_view digits) {
        // The digit is taken by reference, because the view made from its address must point into
        // digits and not to a copy. Each character is looked up as the name of a key, the radix
        // mark "." included.
        return std::all_of(digits.begin(), digits.end(), [this](const char& digit) {
            return press({&digit, 1});
        });
    }
    bool press_exponent_key() {
        const auto& keys = keys_.exponent();
        if (keys.empty()) return refuse("This calculator takes no exponent.");
        return std::all_of(keys.begin(), keys.end(), [this](int key) { return press(key); });
    }

    NumberEntry plan;

private:
    bool press(int key) {
        // One entry of presses is a group held together, which can be several keys on a board that
        // plays another model.
        auto together = keys_to_press(app_, key);
        if (together.empty()) return refuse("A key for this number is missing.");
        plan.presses.push_back(std::move(together));
        return true;
    }
    bool refuse(std::string reason) {
        error_ = std::move(reason);
        return false;
    }

    const qdq_app& app_;
    const keymap& keys_;
    std::string& error_;
};

// As few keys as the number needs, and an exponent only where it does not fit otherwise.
bool plan_real(Planner& to, uint64_t value) {
    std::string digits;
    for (int digit = 12; digit >= 3; --digit)
        digits += static_cast<char>('0' + (value >> 4 * digit & 15));
    digits.erase(digits.find_last_not_of('0') + 1);
    if (digits.empty()) return to.press("0");
    int exponent =
        static_cast<int>((value >> 8 & 15) * 100 + (value >> 4 & 15) * 10 + (value & 15));
    // Negative exponents are stored as their complement to 1000: 998 means -2.
    if (exponent > 499) exponent -= 1000;

    bool with_exponent = false;
    // 0.0125 is "125" with exponent -2; 3 + 2 digits fit, and it becomes ".0125". 1200 is "12"
    // with exponent 3 and is filled up to "1200". 1.2 with exponent 10 fits neither way and is
    // keyed as 1.2, exponent key, 10.
    if (exponent < 0 && digits.size() + static_cast<size_t>(-exponent) <= keyed_digits)
        digits.insert(0, "." + std::string(static_cast<size_t>(-exponent - 1), '0'));
    else if (exponent >= 0 && exponent < static_cast<int>(keyed_digits))
        digits.resize(std::max(digits.size(), static_cast<size_t>(exponent) + 1), '0');
    else
        with_exponent = true;
    const size_t before_mark = with_exponent ? 1 : static_cast<size_t>(exponent + 1);
    // A number below one already begins with its mark; before_mark means nothing then. The name is
    // "." even where the calculator shows a comma, since that is what the key is called in the
    // keymap.
    if (digits.front() != '.' && digits.size() > before_mark) digits.insert(before_mark, ".");

    // CHS must come before the exponent key, because after it CHS changes the sign of the
    // exponent, as it does at the end.
    if (!to.press_digits(digits) || (value >> 52 && !to.press("CHS"))) return false;
    if (!with_exponent) return true;
    return to.press_exponent_key() && to.press_digits(std::to_string(std::abs(exponent))) &&
           (exponent >= 0 || to.press("CHS"));
}

// Expects a text that the parser has accepted. "-00FF h" loses the radix, sign and leading zeros,
// is keyed as F, F, CHS, and is remembered as "-FF".
bool plan_integer(Planner& to, std::string_view text) {
    std::string digits;
    text = trim(text);
    if (text.size() > 2 && text[text.size() - 2] == ' ') text.remove_suffix(2);  // the radix
    for (const char c : text)
        if (c != ' ' && c != '+' && c != '-') digits += upper_case(c);
    // Stops before the last digit, so "000" still leaves one "0" to press.
    digits.erase(0, std::min(digits.find_first_not_of('0'), digits.size() - 1));
    to.plan.digits = (text.front() == '-' ? "-" : "") + digits;
    return to.press_digits(digits) && (text.front() != '-' || to.press("CHS"));
}

// "12.50": what the last digit counts.
double last_place(std::string_view shown, char mark) {
    const size_t e = std::min(shown.find('E'), shown.size()), point = shown.substr(0, e).find(mark);
    const int exponent = e < shown.size() ? std::atoi(std::string(shown.substr(e + 1)).c_str()) : 0;
    const auto decimals = point == std::string_view::npos ? 0 : static_cast<int>(e - point) - 1;
    return std::pow(10., exponent - decimals);
}

double value_of(uint64_t reg) {
    const auto real = qd_y_real_from_register(reg).value_or(qd_y_real{});
    // The mantissa is a whole number of ten digits, the first of which counts units, hence the 9:
    // 1.25 is 1250000000 times 10 to the power of -9.
    const double size = static_cast<double>(real.mantissa) * std::pow(10., real.exponent - 9);
    return real.negative ? -size : size;
}

// The display has a window of eight digits, and marks where there are more.
bool shows_integer(std::string_view shown, std::string digits) {
    constexpr size_t window = 8;
    std::string seen;
    for (const char c : trim(shown))
        if (c != '.') seen += upper_case(c);
    seen.erase(std::min(seen.rfind(' '), seen.size()));  // the radix
    // The window shows the end of a long number: of "123456789ABC" only "56789ABC" is compared.
    if (digits.size() > window) digits.erase(0, digits.size() - window);
    const auto without_zeros = [](const std::string& text) {
        return text.substr(std::min(text.find_first_not_of('0'), text.size()));
    };
    // Leading zeros are ignored on both sides, which makes a zero an empty text. An empty display
    // would then pass for zero, so it is ruled out first.
    return !seen.empty() && without_zeros(seen) == without_zeros(digits);
}
}  // namespace

std::optional<NumberEntry> plan_entry(const qdq_app& app, std::string_view text,
                                      std::string& error) {
    if (alpha_mode(*app.machine.sim)) {
        error = "Leave ALPHA mode before pasting a number.";
        return std::nullopt;
    }
    const std::string number = plain_number(text);
    const Notation notation = notation_now(app);
    Planner planner(app, error);
    if (notation.integer) {
        // The parser only judges the text and gives the reason for a refusal; the keys are planned
        // from the text itself.
        if (!qd_register_parse_integer(*notation.integer, number, error) ||
            !plan_integer(planner, number))
            return std::nullopt;
        return std::move(planner.plan);
    }
    auto value = qd_register_parse_real(number, notation.comma, error);
    std::string ignored;
    // The other radix mark is tried only after the calculator's own has failed, and with a
    // separate error, so that the first reason is what the user reads.
    const auto other =
        value ? std::nullopt : qd_register_parse_real(number, !notation.comma, ignored);
    if (other && number.find_first_not_of("+-.,0123456789") == number.npos) {
        value = other;  // 12,5 and 1.234,56 can be nothing else
    } else if (other || (value && ambiguous(number, notation.comma))) {
        // The text could be meant in two ways, so it is refused with a hint instead of entering a
        // number that may be wrong.
        error = fractions_are_written(notation.comma);
        return std::nullopt;
    }
    if (!value || !plan_real(planner, *value)) return std::nullopt;
    // Kept for shows(), which later compares the display with this value and must read it with the
    // same radix mark.
    planner.plan.real = *value;
    planner.plan.comma = notation.comma;
    return std::move(planner.plan);
}

bool can_be_fraction(const qdq_app& app, std::string_view number) {
    const bool comma = *std::localeconv()->decimal_point == '.';  // or nothing is ambiguous
    std::string ignored;
    return ambiguous(number, comma) && qd_register_parse_real(number, comma, ignored) &&
           notation_now(app).comma == comma;  // which may take a copy of the calculator
}

bool shows(std::string_view display, const NumberEntry& number) {
    // Digits are set only by plan_integer(), so they tell which kind of number was entered.
    if (!number.digits.empty()) return shows_integer(display, number.digits);
    const std::string shown = value_of_display(display);
    std::string ignored;
    const auto value = qd_register_parse_real(shown, number.comma, ignored);
    if (!value) return false;
    // Digits that it does not show are cut off while they are typed, and rounded afterwards.
    const double place = last_place(shown, number.comma ? ',' : '.'), is = value_of(*value),
                 wanted = value_of(number.real), hidden = std::abs(wanted) - std::abs(is);
    // With "1.23" on the display, place is 0.01: 1.239 passes as cut off (0.009 hidden) and 1.226
    // as rounded up (-0.004), but 1.241 does not. The limits leave a little room for the
    // inexactness of doubles. A displayed zero agrees with either sign.
    return is * wanted >= 0 && hidden > -0.500001 * place && hidden < 0.999999 * place;
}
