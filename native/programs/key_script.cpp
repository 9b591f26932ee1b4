/*
 * Runs a script against the calculator, one line at a time. Script::run strips comments and hands
 * each line to take, which picks a handler by the word it begins with; the handlers press keys
 * through the driver and then look at the display or the paper roll. They share `result`: a check
 * that fails is only counted and the script goes on, while an error fills in code and message and
 * ends the run by returning false. Waiting is done in tenths of a second of the machine's time,
 * with a look at each.
 */
#include "programs/key_script.h"

#include <algorithm>

#include "base/text.h"
#include "base/words.h"
#include "core/app.h"
#include "core/calculator.h"
#include "core/firmware.h"
#include "programs/key_driver.h"

namespace {
constexpr double slice = 1. / 10;  // seconds between two looks at the display
// At ten looks a second, these are 30 seconds and one and a half.
constexpr int stop_looks = 300, stop_steady = 15;
// One look more than there are waits between them, so that the last comes after the full 30
// seconds.
constexpr int print_looks = 301;

// Tried only after the keymap itself, so a keymap that has the plain spelling keeps its own key.
// The right-hand names must be as keymaps write them.
constexpr Spelling aliases[] = {
    {"ENTER", "ENTER↑"}, {"ENTER^", "ENTER↑"}, {"SAVE", "SAVE↑"}, {"x<>y", "x≷y"}, {"X<>Y", "x≷y"},
    {"RDN", "R↓"},       {"R!", "R↓"},         {"RUP", "R↑"},     {"SQRT", "√x"},  {"sqrt", "√x"},
    {"y^x", "yˣ"},       {"Y^X", "yˣ"},        {"x^y", "xʸ"},     {"e^x", "eˣ"},   {"10^x", "10ˣ"},
    {"x^2", "x²"},       {"*", "×"},           {"/", "÷"},        {"-", "−"},      {"S+", "Σ+"},
    {"SIGMA+", "Σ+"},    {"<-", "←"},          {"BKSP", "←"},     {"PI", "π"},     {"pi", "π"},
};

// What an HP-41 types with its shift key, and the letters of the keys for it.
constexpr std::string_view shifted = "abcde%<>$0123456789.-+*/";
// Paired with the string above by place, so both must keep the same length and order: "$" at place
// 8 is shift and then P. Digits and signs sit on keys of their own name.
constexpr std::string_view shifted_keys = "ABCDEGIJP0123456789.-+*/";

// What is shown, what is printed and what the script expects all pass through here before they are
// compared, so the width of gaps does not matter.
std::string single_blanks(std::string_view text) {
    const auto parts = words(text, " \t\r\n");
    return join({parts.begin(), parts.end()});
}

// "#44" is a key, but "# 44" and "#x" begin comments.
std::string_view without_comment(std::string_view line) {
    for (size_t i = 0; i < line.size(); ++i) {
        // Only at the start of the line or after a blank can "#" begin a comment. The search goes
        // on behind a key code: "#44 # add" leaves "#44".
        if (line[i] != '#' || (i > 0 && !is_blank(line[i - 1]))) continue;
        const auto rest = line.substr(i + 1);
        const bool key =
            !rest.empty() &&
            (is_digit(rest[0]) || (rest.size() > 1 && rest[0] == '-' && is_digit(rest[1])));
        if (!key) return trim(line.substr(0, i));
    }
    return trim(line);
}

// The token must not be empty. A minus or a point alone is a key; it takes a digit or point behind
// it to begin a number, as in "-5" or ".5".
bool is_number(std::string_view token) {
    const auto part = [](char c) { return is_digit(c) || c == '.'; };
    const bool sign = token[0] == '-' || token[0] == '.';
    return is_digit(token[0]) || (sign && token.size() > 1 && part(token[1]));
}

// One run of one script. The driver keeps a reference to the keymap and is built from model_ and
// keys_, so these must be declared before it. printed_ begins at the roll's present count, which
// leaves out whatever was printed before the script.
class Script {
public:
    explicit Script(qdq_app& app)
        : app_(app),
          model_(qd_active_model(app)),
          keys_(qd_keymap(app)),
          driver_(app.machine, model_, keys_),
          printed_(app.paper.roll.printed()) {}

    void run(std::string_view text) {
        driver_.ready();
        bool good = true;
        while (good && !text.empty()) {
            // The last line may lack its line end; then find gives npos and the size is taken
            // instead.
            const size_t end = std::min(text.find('\n'), text.size());
            // Empty lines and comments count too, so that messages give the line as an editor
            // shows it.
            ++line_;
            const auto line = without_comment(text.substr(0, end));
            good = line.empty() || take(line);
            text.remove_prefix(std::min(end + 1, text.size()));
        }
        // The handler that failed has already set code and message.
        if (!good) return;
        // A script without checks ends with code 0, as 0 of 0 have passed.
        result.code = result.passed == result.checks ? 0 : 7;
        result.message = format_text("%d of %d checks passed.", result.passed, result.checks);
    }
    qd_script_result result;

private:
    // On a machine that has stopped, every key fails, so code 3 takes the place of the caller's
    // code. The result is false so that handlers can return it directly.
    bool fail(int code, std::string message) {
        result.code = app_.machine.sim->running ? code : 3;
        result.message = std::move(message);
        return false;
    }
    bool no_key(std::string_view key) {
        return fail(5, format_text("Line %d: key \"%s\" is not on the %s.", line_,
                                   std::string(key).c_str(), model_.c_str()));
    }

    // False ends the script. A failed check still returns true.
    bool take(std::string_view line) {
        const auto argument = [&](std::string_view word) {
            return line.starts_with(word) ? std::optional(trim(line.substr(word.size())))
                                          : std::nullopt;
        };
        if (const auto text = argument("keys:")) return take_keys(*text);
        if (const auto text = argument("alpha:")) return take_alpha(*text, false);
        if (const auto text = argument("xeq:")) return take_alpha(*text, true);
        if (const auto text = argument("print:")) return take_print(*text);
        if (const auto text = argument("stop:")) return take_stop(*text);
        if (const auto text = argument("switch:")) return take_switch(*text);
        if (const auto text = argument("wait:")) {
            const double seconds = parse_number(*text).value_or(0);
            // Times that cannot be read, are not above zero or reach an hour are passed over
            // without an error.
            if (seconds > 0 && seconds < 3600) driver_.advance(driver_.cycles(seconds));
            return true;
        }
        if (const auto text = argument("model:")) {
            // Either name will do, the active model's or the one its firmware goes by for
            // listings.
            if (*text == model_ || *text == qd_firmware_listing_model(app_)) return true;
            // Set here and not by fail, so that the code stays 2 even if the machine has stopped.
            result.code = 2;
            result.message = format_text("Line %d: script is for %s, calculator is %s.", line_,
                                         std::string(*text).c_str(), model_.c_str());
            return false;
        }
        if (argument("title:") || argument("source:")) return true;
        return fail(5, format_text("Line %d: expected \"keys:\", \"alpha:\", \"xeq:\", \"print:\", "
                                   "\"stop:\", \"switch:\", \"wait:\" or a header.",
                                   line_));
    }

    std::string shown() const { return single_blanks(driver_.display()); }

    bool press_number(std::string_view token) {
        // The sign is pressed last, since CHS changes a number that is already there: "-2.5"
        // becomes 2, point, 5, CHS.
        const bool negative = token[0] == '-';
        if (negative) token.remove_prefix(1);
        for (const char& c : token) {
            if (c != '.' && !is_digit(c)) return false;
            if (!driver_.press(std::string_view(&c, 1))) return false;
        }
        return !negative || driver_.press("CHS");
    }

    bool take_keys(std::string_view line) {
        const size_t arrow = line.find("=>");
        const auto list = trim(line.substr(0, arrow));
        for (const auto token : words(list, " \t")) {
            // Numbers are spelled out digit by digit and other tokens looked up as one key. In "2
            // ENTER↑ 3 + => 5.00" the 2 and 3 go to press_number, the other two to the keymap, and
            // "5.00" is what must be shown.
            const auto key = is_number(token) ? std::nullopt : script_key(keys_, token);
            if (!(key ? driver_.press(*key) : is_number(token) && press_number(token)))
                return no_key(token);
        }
        // No arrow means nothing to check; an arrow with nothing behind it expects a blank
        // display.
        check_display(list, arrow == line.npos
                                ? std::nullopt
                                : std::optional(single_blanks(line.substr(arrow + 2))));
        return true;
    }

    // The display must stand still for a while.
    void check_display(std::string_view keys, const std::optional<std::string>& expected) {
        if (!expected) {
            wait_for_sleep();
            return;
        }
        const bool slow = model_ == "67";
        // In looks: the 67 must stand still for 7 seconds within 67, the others for 1.5 seconds
        // within 31.5.
        const int steady = slow ? 70 : 15;
        std::string last;
        bool good = false;
        for (int looks = slow ? 670 : 315, same = 0; looks > 0 && !good; --looks) {
            const std::string now = shown();
            same = now == last ? same + 1 : 0;
            last = now;
            // A steady display that differs does not end the loop, as the machine may still be
            // calculating. A failing check therefore takes the whole time. "Error" also matches
            // when a point is shown behind it.
            good =
                same >= steady && (now == *expected || (*expected == "Error" && now == "Error ."));
            if (!good && !driver_.advance(driver_.cycles(slice))) break;
        }
        count(good, format_text("%s => %s (shown %s)", std::string(keys).c_str(), expected->c_str(),
                                last.c_str()));
    }

    void count(bool good, const std::string& what) {
        ++result.checks;
        result.passed += good;
        result.log += format_text("%s line %d: %s\n", good ? "PASS" : "FAIL", line_, what.c_str());
    }

    void wait_for_sleep() {
        if (!model_.starts_with("41")) return;
        const chip& cpu = *app_.machine.sim->chips.front();
        // Two looks in a row must find the processor asleep, so a single zero is not enough. After
        // 300 looks the script goes on regardless.
        for (int looks = 0, asleep = 0; looks < stop_looks && asleep < 2; ++looks) {
            asleep = sim_register(cpu, "awake") == 0 ? asleep + 1 : 0;
            if (!driver_.advance(driver_.cycles(slice))) break;
        }
    }

    bool type(char c) {
        // This table comes before the general lookup, so "a" is typed as shift and A, while "f",
        // which it lacks, goes to qd_key_lookup.
        if (const size_t place = shifted.find(c); place != shifted.npos) {
            const auto shift = script_key(keys_, "shift"),
                       key = script_key(keys_, shifted_keys.substr(place, 1));
            return shift && key && driver_.press(*shift) && driver_.press(*key);
        }
        const auto key = qd_key_lookup(app_, c);
        return key && driver_.press(*key);
    }

    bool take_alpha(std::string_view line, bool execute) {
        const size_t arrow = line.find("=>");
        const auto text = trim(line.substr(0, arrow));
        const auto alpha = keys_.find("ALPHA"), xeq = keys_.find("XEQ");
        // The chain of && is also the order of the keys, and the first that fails ends it. "xeq:
        // SIN" presses XEQ, ALPHA, S, I, N and ALPHA again to close the text.
        const bool typed = !text.empty() && alpha && (!execute || (xeq && driver_.press(*xeq))) &&
                           driver_.press(*alpha) &&
                           std::ranges::all_of(text, [&](char c) { return type(c); }) &&
                           driver_.press(*alpha);
        if (!typed)
            return fail(5, format_text("Line %d: cannot type \"%s\" in ALPHA on the %s.", line_,
                                       std::string(text).c_str(), model_.c_str()));
        check_display("", arrow == line.npos
                              ? std::nullopt
                              : std::optional(single_blanks(line.substr(arrow + 2))));
        return true;
    }

    // A key held down stops a program that runs.
    bool take_stop(std::string_view name) {
        if (name.empty()) name = "R/S";
        const auto key = script_key(keys_, name);
        if (!key || !driver_.has(*key)) return no_key(name);
        // Set down by hand, because press would let go after its usual hold. The keys stay down
        // until the display has stood still, or for 30 seconds.
        const auto held = keys_to_press(app_, *key);
        for (const int code : held) sim_key(*app_.machine.sim, code, true);
        std::string last;
        for (int looks = 0, same = 0; looks < stop_looks && same < stop_steady; ++looks) {
            const std::string now = shown();
            same = now == last ? same + 1 : 0;
            last = now;
            if (!driver_.advance(driver_.cycles(slice))) break;
        }
        // Reached however the loop ended, so no key is left down.
        for (const int code : held) sim_key(*app_.machine.sim, code, false);
        driver_.advance(driver_.gap);
        return true;
    }

    bool take_switch(std::string_view text) {
        const auto fields = words(text, " \t");
        const auto number = fields.size() == 2 ? parse_integer(fields[0], 10) : std::nullopt;
        const auto position = fields.size() == 2 ? parse_integer(fields[1], 10) : std::nullopt;
        const auto& switches = app_.skin.kml.switches;
        // The number is an index into the skin's switches, where a place may be empty. It is
        // checked before it is used; whether the position exists is left to sim_set_switch.
        const bool there = number && position && *number >= 0 &&
                           *number < static_cast<int64_t>(switches.size()) &&
                           switches[static_cast<size_t>(*number)];
        if (!there || !sim_set_switch(*app_.machine.sim, static_cast<int>(*number),
                                      static_cast<int>(*position)))
            return fail(5, format_text("Line %d: no switch \"%s\" on the %s.", line_,
                                       std::string(text).c_str(), model_.c_str()));
        driver_.advance(driver_.gap);
        return true;
    }

    // The next line that was printed and is not empty.
    std::optional<std::string> next_print() {
        const Paper& roll = app_.paper.roll;
        while (printed_ < roll.printed()) {
            const uint64_t gone = roll.printed() - static_cast<uint64_t>(roll.count());
            printed_ = std::max(printed_, gone);
            // The count moves on before the line is judged, so an empty one is not looked at
            // again.
            const auto& line = roll.lines()[static_cast<size_t>(printed_++ - gone)];
            const auto& characters = qd_paper_characters(app_);
            const auto cells = characters.cells(line);
            std::string text = single_blanks(cells ? characters.text(*cells) : "(graphics)");
            if (!text.empty()) return text;
        }
        return std::nullopt;
    }

    bool take_print(std::string_view expected) {
        std::optional<std::string> text;
        // Looks before it waits, so a line that is already on the paper is taken at once. Each
        // "print:" uses up one printed line, whether it matches or not.
        for (int looks = 0; looks < print_looks && !(text = next_print()); ++looks)
            if (!driver_.advance(driver_.cycles(slice))) break;
        const std::string wanted = single_blanks(expected);
        // An empty optional equals no string, so paper with nothing new on it fails even if the
        // expected text is empty.
        count(text == wanted, format_text("print %s (printed %s)", wanted.c_str(),
                                          text.value_or("nothing").c_str()));
        return true;
    }

    qdq_app& app_;
    const std::string model_;
    const keymap& keys_;
    qd_key_driver driver_;
    uint64_t printed_;  // lines that were looked at
    int line_ = 0;
};
}  // namespace

// Tries a code after "#", the keymap's own name, an alias, and last a capital letter for the key
// that types it. A code is returned unchecked; whether the machine has such a key is found out
// when it is pressed.
std::optional<int> script_key(const keymap& keys, std::string_view name) {
    if (name.starts_with('#'))
        if (const auto code = parse_integer(name.substr(1), 10)) return static_cast<int>(*code);
    if (const auto key = keys.find(name)) return key;
    for (const auto& alias : aliases)
        if (name == alias.written) return keys.find(alias.read);
    if (name.size() == 1 && name[0] >= 'A' && name[0] <= 'Z') return keys.with_letter(name[0]);
    return std::nullopt;
}

qd_script_result qd_script_run(qdq_app& app, std::string_view script) {
    // Comes before anything is touched, so a stopped calculator stays as it was.
    if (!app.machine.sim->running)
        return {.code = 3, .message = "Resume the calculator first.", .log = ""};
    qd_release(app);
    Script run(app);
    run.run(script);
    ++app.input.touched;
    app.clock.still_seconds = 0;
    // A member of a local object is not moved by a plain return, and the log would be copied.
    return std::move(run.result);
}
