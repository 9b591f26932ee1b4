// What the display shows, as a number for the clipboard.
#include "base/text.h"
#include "core/app.h"
#include "core/copies.h"
#include "core/display_text.h"
#include "core/keymap.h"
#include "core/paste.h"
#include "core/sockets.h"

namespace {
constexpr const char* digits = "0123456789";
constexpr const char* of_numbers = "0123456789-.,";

// Empty text fails, so a missing mantissa or exponent does not pass for a number.
bool only_of(std::string_view text, std::string_view characters) {
    return !text.empty() && text.find_first_not_of(characters) == std::string_view::npos;
}
}  // namespace

// The places of the exponent stand apart, or only its sign does; the letter of the HP-16C's radix
// stands apart, too. Other blanks say nothing. An HP-41 has a cursor.
std::string value_of_display(std::string_view shown) {
    shown = trim(shown);
    while (shown.ends_with('_')) shown = trim(shown.substr(0, shown.size() - 1));
    // Without a blank this is npos, and the substr below takes the whole text.
    const size_t last_blank = shown.rfind(' ');
    std::string value;
    for (const char c : shown.substr(0, last_blank))
        if (c != ' ') value += c;
    if (last_blank != std::string_view::npos) {
        const std::string_view end = shown.substr(last_blank + 1);
        // The comparison counts as 0 or 1 and so skips a minus sign. "1.5 -03" has the end "-03"
        // and becomes "1.5E-03"; "3.14 05" becomes "3.14E05".
        const bool exponent = only_of(end.substr(end.front() == '-'), digits) && end.size() <= 3;
        const bool radix = end.size() == 1 && std::string_view("hdob").find(end) != end.npos;
        if (exponent && only_of(value, of_numbers)) return value + "E" + std::string(end);
        if (radix && only_of(value, "0123456789-AbCdEF")) return value + " " + std::string(end);
        value += end;
    }
    // For an exponent whose sign takes the place of the blank: "1.5-03" becomes "1.5E-03". In "-5"
    // no digit comes before the minus, so it stays as it is.
    const size_t minus = value.rfind('-');
    if (minus != std::string::npos && only_of(value, of_numbers) &&
        value.find_last_of(digits, minus) != std::string::npos)
        value.insert(minus, "E");
    return value;
}

// Joins a number that is spread over several windows, lowest digits first. A period before the
// radix letter says that more digits follow to the left: "34567890 .h" and then "12 h" give
// "1234567890 h". The sign is that of the last window read. Empty when a window does not look like
// this, or when the eighth still announces more.
std::string integer_of_windows(const std::function<std::string(int)>& window) {
    constexpr int windows = 8;
    std::string whole;
    for (int n = 0; n < windows; ++n) {
        const std::string text = window(n);
        const std::string_view shown = trim(text);
        const size_t blank = shown.rfind(' ');
        if (blank == std::string_view::npos) return {};
        std::string_view part = shown.substr(0, blank), radix = shown.substr(blank + 1);
        const bool minus = part.starts_with('-'), more = radix.starts_with('.');
        part.remove_prefix(minus);
        // Skips that period and takes one letter, so whatever comes after the letter is ignored.
        radix = radix.substr(more, 1);
        if (!only_of(part, "0123456789AbCdEF") || !only_of(radix, "hdob")) return {};
        whole.insert(0, part);
        if (!more) return (minus ? "-" : "") + whole + " " + std::string(radix);
    }
    return {};
}

std::string qd_display_value(const qdq_app& app) {
    const auto& typewriter = sockets().typewriter;
    if (typewriter.shown && typewriter.present(app))
        return std::string(trim(typewriter.shown(app)));
    const std::string shown = qd_display_text(app);
    std::unique_ptr<qdq_app> copy;  // to look at the other windows
    // Window 0 is the text already at hand. For another, the keys are pressed on a twin, so the
    // open calculator's display stays; the twin is made at the first need and then used again. If
    // it cannot be made, the empty text ends the search, and the shown window alone is used below.
    const auto window = [&](int n) {
        std::string ignored;
        if (n == 0) return shown;
        if (!copy) copy = qd_open_twin(app, ignored);
        for (const auto& name : {std::string("f"), std::string("ENTER↑"), std::to_string(n)})
            if (const auto key = qd_keymap(app).find(name); key && copy)
                qd_press(*copy, keys_to_press(app, *key));
        return copy ? qd_display_text(*copy) : std::string();
    };
    const std::string whole = integer_of_windows(window);
    if (!whole.empty()) return whole;
    std::string value = value_of_display(shown);
    if (can_be_fraction(app, value))
        std::erase_if(value, [](char c) { return c == ',' || c == '.'; });
    return value;
}
