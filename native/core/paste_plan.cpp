// From a text to the keys that enter its number.
#include <algorithm>

#include "base/text.h"
#include "core/app.h"
#include "core/keymap.h"
#include "core/numbers.h"
#include "core/paste.h"
#include "core/sockets.h"
#include "engine/memory.h"
#include "engine/tables.h"
#include "paint/glyphs.h"

namespace {
// The most digits that a number may need without an exponent, with the zeros between the point and
// its first digit counted.
constexpr size_t keyed_digits = 10;

// Decodes the text to its end, or gives nothing at the first character that is no valid UTF-8, so
// that a damaged text is never half used.
std::optional<std::u32string> characters_of(std::string_view text) {
    std::u32string all;
    while (!text.empty()) {
        all += take_character(text);
        if (all.back() == not_a_character) return std::nullopt;
    }
    return all;
}

// The HP-41's flags are the bits of a register, from the left.
bool hp41_flag(sim_handle& sim, int flag) {
    // Flag 55 is the lowest bit, so flag 28 is read by a shift of 27 and flag 48 by one of 7. A
    // register that cannot be read counts as all flags clear.
    return sim_read_ram(sim, 14).value_or(0) >> (55 - flag) & 1;
}
constexpr int decimal_point = 28, alpha_mode = 48;

// Gathers presses in the order they are asked for. Each step gives false and sets the error at the
// first key that cannot be had; the plan then holds only a beginning and must be dropped. It keeps
// references to the app and the error, so both must outlive it.
class Planner {
public:
    Planner(const qdq_app& app, std::string& error)
        : app_(app), keys_(qd_keymap(app)), error_(error) {}

    bool press(std::string_view name) {
        const auto key = keys_.find(name);
        if (!key) return refuse("This calculator has no key \"" + std::string(name) + "\".");
        return press(*key);
    }
    // Every character is the name of a key, so the point and the letters of a hexadecimal number
    // pass through here too. It stops at the first one refused.
    bool press_digits(std::string_view digits) {
        return std::all_of(digits.begin(), digits.end(), [this](const char& digit) {
            return press({&digit, 1});
        });
    }
    // The exponent may need several keys one after the other; each becomes a press of its own.
    bool press_exponent_key() {
        const auto& keys = keys_.exponent();
        if (keys.empty()) return refuse("This calculator takes no exponent.");
        return std::all_of(keys.begin(), keys.end(), [this](int key) { return press(key); });
    }

    KeyPlan plan;

private:
    // One key can mean several held together, and that set is one entry of the plan.
    bool press(int key) {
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
    // The value holds one decimal digit in four bits: the sign in digit 13, the mantissa in 12 to
    // 3, the exponent in 2 to 0. 12.5 is 0 1250000000 001, which gives "125" and exponent 1, and
    // is keyed as "12.5".
    std::string digits;
    for (int digit = 12; digit >= 3; --digit)
        digits += static_cast<char>('0' + (value >> 4 * digit & 15));
    // With nothing but zeros the search finds nothing, and adding one to that wraps to 0, so the
    // whole string goes and the next line keys a single 0.
    digits.erase(digits.find_last_not_of('0') + 1);
    if (digits.empty()) return to.press("0");
    int exponent =
        static_cast<int>((value >> 8 & 15) * 100 + (value >> 4 & 15) * 10 + (value & 15));
    // Negative exponents are stored as 1000 less their size: 998 is -2.
    if (exponent > 499) exponent -= 1000;

    bool with_exponent = false;
    // 0.05 is "5" with exponent -2; that makes three places, so it becomes ".05". 1200 is "12"
    // with exponent 3 and is filled up to "1200". 6.02E23 fits neither way and stays "602".
    if (exponent < 0 && digits.size() + static_cast<size_t>(-exponent) <= keyed_digits)
        digits.insert(0, "." + std::string(static_cast<size_t>(-exponent - 1), '0'));
    else if (exponent >= 0 && exponent < static_cast<int>(keyed_digits))
        digits.resize(std::max(digits.size(), static_cast<size_t>(exponent) + 1), '0');
    else
        with_exponent = true;
    // Below zero this count is meaningless, but then the digits begin with a point and the next
    // line does not use it.
    const size_t before_mark = with_exponent ? 1 : static_cast<size_t>(exponent + 1);
    if (digits.front() != '.' && digits.size() > before_mark) digits.insert(before_mark, ".");

    // The sign of the mantissa must come before the exponent key, since CHS after that key changes
    // the sign of the exponent.
    if (!to.press_digits(digits) || (value >> 52 && !to.press("CHS"))) return false;
    if (!with_exponent) return true;
    return to.press_exponent_key() && to.press_digits(std::to_string(std::abs(exponent))) &&
           (exponent >= 0 || to.press("CHS"));
}

// Expects a text that the integer parser has accepted. "-00ff h" loses its radix, then becomes
// "FF" followed by CHS.
bool plan_integer(Planner& to, std::string_view text) {
    std::string digits;
    text = trim(text);
    if (text.size() > 2 && text[text.size() - 2] == ' ') text.remove_suffix(2);  // the radix
    for (const char c : text)
        if (c != ' ' && c != '+' && c != '-')
            digits += static_cast<char>(c >= 'a' ? c - 'a' + 'A' : c);
    // Of a number that is all zeros, the last one stays.
    digits.erase(0, std::min(digits.find_first_not_of('0'), digits.size() - 1));
    return to.press_digits(digits) && (text.front() != '-' || to.press("CHS"));
}
}  // namespace

// Checks the text, then takes one of three ways: characters for a machine with a typewriter,
// digits for integer mode, or a real number. The last goes through the register's value, so the
// keys enter what was understood and rounded, not the text as written: "1,234.50" is keyed as
// 1234.5.
std::optional<KeyPlan> plan_entry(const qdq_app& app, std::string_view text, std::string& error) {
    const auto characters = characters_of(text);
    if (text.empty() || text.size() > paste_most_bytes || !characters) {
        error = "Clipboard text is empty, invalid Unicode, or exceeds 4096 UTF-8 bytes.";
        return std::nullopt;
    }
    const auto& typewriter = sockets().typewriter;
    if (typewriter.present && typewriter.present(app)) return KeyPlan{{}, *characters};

    auto& sim = *app.machine.sim;
    // Texts for people have a minus that is no hyphen.
    std::string number(trim(text));
    if (number.starts_with("−")) number.replace(0, std::string_view("−").size(), "-");
    bool comma = false;
    if (sim.platform == platform_coconut) {
        // Flag 28 set means a point as the radix mark, clear means a comma.
        comma = !hp41_flag(sim, decimal_point);
        if (hp41_flag(sim, alpha_mode)) {
            error = "Leave ALPHA mode before pasting a number.";
            return std::nullopt;
        }
    }
    Planner planner(app, error);
    const auto mode = qd_stack_y_read(sim);
    if (mode && mode->integer) {
        // The parser serves only as a check here; the keys are made from the text itself.
        if (!qd_register_parse_integer(*mode, number, error) || !plan_integer(planner, number))
            return std::nullopt;
        return std::move(planner.plan);
    }
    const auto value = qd_register_parse_real(number, mode ? mode->comma : comma, error);
    if (!value || !plan_real(planner, *value)) return std::nullopt;
    return std::move(planner.plan);
}
