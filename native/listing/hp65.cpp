/*
 * Converts between HP-65 card text, the numeric codes of the program memory and a qd_program.
 * parse_card_text takes the lines apart and looks each one up with keycode_to_code, which in turn
 * searches the output of qd_hp65_card_keycode, so both directions rest on the same catalog.
 * qd_hp65_program then gives the codes line numbers, keycodes and labels. The table of legends
 * serves qd_hp65_legends alone.
 */
#include "listing/hp65.h"

#include <algorithm>
#include <array>

#include "base/text.h"
#include "base/words.h"
#include "listing/catalog.h"

namespace {
constexpr size_t text_limit = 65536;
constexpr size_t line_limit = 254;
constexpr size_t keycode_limit = 15;

// The catalog has the 59 codes that a key makes, in order. 39 and 40 repeat keycodes of others,
// as the memory can hold them; the rest is unused.
constexpr std::array unnamed = {39, 40, 57, 61, 63};

// Functions that the memory does not merge into one step. After f-1 the legend of f stands for its
// inverse, too.
constexpr struct {
    // A semicolon parts several legends of one function; an empty string means that there is none.
    std::string_view keycode, f, inverse, g;
} functions[] = {
    {"00", "→OCT", "OCT→", ""},
    {"01", "R→P", "P→R", ""},
    {"02", "D.MS+;H.MS+", "D.MS−;H.MS−", "π"},
    {"03", "→D.MS;→H.MS", "D.MS→;→H", "n!"},
    {"04", "SIN", "SIN⁻¹", "1/x"},
    {"05", "COS", "COS⁻¹", "yˣ"},
    {"06", "TAN", "TAN⁻¹", "ABS"},
    {"07", "LN", "eˣ", ""},
    {"08", "LOG", "10ˣ", ""},
    {"09", "√x", "x²", ""},
    {"83", "INT", "FRAC", "DSZ"},
    {"41", "", "", "DEG"},
    {"42", "CLSTK;STK", "", "RAD"},
    {"43", "CLREG;REG", "", "GRD"},
    {"51", "SF 1", "CF 1", ""},
    {"61", "TF 1;F? 1", "", ""},
    {"71", "SF 2", "CF 2", ""},
    {"81", "TF 2;F? 2", "", ""},
};

// A view into the text given by the caller, which has to outlive it.
struct Line {
    std::string_view text;
    std::string_view first() const { return text.substr(0, text.find_first_of(" \t")); }
};

// Lettering, notes or data follow, in lines of any length.
bool ends_program(const Line& line) {
    const auto word = line.first();
    return word == "CARD" || word == "HELP" || word == "DATA";
}

// Those of the program, without step numbers such as "012:" and without blank lines.
std::optional<std::vector<Line>> lines_of(std::string_view text) {
    if (text.size() > text_limit) return std::nullopt;
    std::vector<Line> lines;
    for (auto line : words(text, "\r\n")) {
        const size_t digits = std::min(line.find_first_not_of("0123456789"), line.size());
        // Digits go only with a colon behind them; without one they are keycodes, as in "35 01".
        if (digits && digits < line.size() && line[digits] == ':') line.remove_prefix(digits + 1);
        line = trim(line);
        // Tested before the length, since the lines from here on may exceed the limit without
        // making the program invalid.
        if (ends_program({line})) break;
        if (line.size() > line_limit) return std::nullopt;
        if (!line.empty()) lines.push_back({line});
    }
    return lines;
}

// The strict reading needs a PROG line whose number equals the count of steps. The lenient one
// does without that line and ignores a differing number, but a PROG line without a proper number
// fails in both.
std::optional<std::vector<int>> parse_card_text(std::string_view text, bool lenient) {
    const auto lines = lines_of(text);
    if (!lines) return std::nullopt;
    size_t next = 0;
    std::optional<int64_t> count;
    if (!lines->empty() && lines->front().first() == "PROG") {
        const auto number = trim(lines->front().text.substr(4));
        if (!all_digits(number)) return std::nullopt;
        count = parse_integer(number, 10);
        ++next;
    }
    if (!lenient && (!count || *count > hp65_steps)) return std::nullopt;
    std::vector<int> codes;
    for (; next < lines->size(); ++next) {
        const auto code = keycode_to_code((*lines)[next].text);
        // Checked before adding, so a program of exactly hp65_steps codes passes and one more step
        // fails.
        if (!code || codes.size() == hp65_steps) return std::nullopt;
        codes.push_back(*code);
    }
    if (!lenient && static_cast<int64_t>(codes.size()) != *count) return std::nullopt;
    return codes;
}
}  // namespace

// The catalog skips the unnamed codes, so a code's place is lower by the number of those before
// it: 41 has two before it and is at place 39, and 62 has four and is at 58. Unnamed codes and
// those outside the memory's range give an empty string.
std::string qd_hp65_card_keycode(int code) {
    if (code < 0 || std::find(unnamed.begin(), unnamed.end(), code) != unnamed.end()) return "";
    const auto& steps = qd_progmem_mnemonic_catalog("65");
    const auto before =
        std::count_if(unnamed.begin(), unnamed.end(), [&](int c) { return c < code; });
    const auto place = static_cast<size_t>(code - before);
    return place < steps.size() ? join(steps[place].codes) : "";
}

// The words are joined anew, so the spacing of the input doesn't matter. An empty text is refused
// first, as it would otherwise match the unnamed codes.
std::optional<int> keycode_to_code(std::string_view keycodes) {
    const auto parts = words(keycodes);
    const std::string text = join({parts.begin(), parts.end()});
    if (text.empty() || text.size() > keycode_limit) return std::nullopt;
    for (int code = 0; code < 64; ++code)
        if (qd_hp65_card_keycode(code) == text) return code;
    return std::nullopt;
}

std::optional<std::vector<int>> qd_hp65_listing_codes(std::string_view text) {
    return parse_card_text(text, false);
}
std::optional<std::vector<int>> qd_hp65_editor_codes(std::string_view text) {
    return parse_card_text(text, true);
}

qd_program qd_hp65_program(const std::vector<int>& codes) {
    qd_program program;
    program.model = "65";
    for (const int code : codes) {
        qd_program_step step;
        step.line = step.number = static_cast<int>(program.steps.size()) + 1;
        // Kept in a variable because the parts in the loop are views into it.
        const std::string keycodes = qd_hp65_card_keycode(code);
        for (const auto part : words(keycodes)) step.codes.emplace_back(part);
        // The label is looked up from the step, so its keycodes have to be filled in by now.
        step.text = qd_progmem_mnemonic_label("65", step);
        program.steps.push_back(std::move(step));
    }
    return program;
}

std::optional<qd_program> qd_hp65_card_program(std::string_view text) {
    const auto codes = qd_hp65_listing_codes(text);
    if (!codes) return std::nullopt;
    return qd_hp65_program(*codes);
}

// The shifts 31, 32 and 35 select f, f-1 and g. For f-1 the inverse comes first and the legend of
// f after it: "04" gives SIN⁻¹, then SIN. Unknown keycodes and shifts give an empty list. The
// views point into the constant table and stay valid.
std::vector<std::string_view> qd_hp65_legends(std::string_view keycode, std::string_view shift) {
    for (const auto& function : functions) {
        if (function.keycode != keycode) continue;
        if (shift == "31") return words(function.f, ";");
        if (shift == "35") return words(function.g, ";");
        if (shift != "32") break;
        auto legends = words(function.inverse, ";");
        for (const auto legend : words(function.f, ";")) legends.push_back(legend);
        return legends;
    }
    return {};
}
