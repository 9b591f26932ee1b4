// What the display shows, as a number for the clipboard.
#include "base/text.h"
#include "core/app.h"
#include "core/paste.h"
#include "display/text.h"

namespace {
constexpr const char* digits = "0123456789";
constexpr const char* of_numbers = "0123456789-.,";

bool only_of(std::string_view text, std::string_view characters) {
    return !text.empty() && text.find_first_not_of(characters) == std::string_view::npos;
}
}  // namespace

// The places of the exponent stand apart, or only its sign does; the letter of the HP-16C's radix
// stands apart, too. Other blanks say nothing. An HP-41 has a cursor.
std::string value_of_display(std::string_view shown) {
    shown = trim(shown);
    while (shown.ends_with('_')) shown = trim(shown.substr(0, shown.size() - 1));
    const size_t last_blank = shown.rfind(' ');
    std::string value;
    for (const char c : shown.substr(0, last_blank))
        if (c != ' ') value += c;
    if (last_blank != std::string_view::npos) {
        const std::string_view end = shown.substr(last_blank + 1);
        const bool exponent = only_of(end.substr(end.front() == '-'), digits) && end.size() <= 3;
        const bool radix = end.size() == 1 && std::string_view("hdob").find(end) != end.npos;
        if (exponent && only_of(value, of_numbers)) return value + "E" + std::string(end);
        if (radix && only_of(value, "0123456789-AbCdEF")) return value + " " + std::string(end);
        value += end;
    }
    const size_t minus = value.rfind('-');
    if (minus != std::string::npos && only_of(value, of_numbers) &&
        value.find_last_of(digits, minus) != std::string::npos)
        value.insert(minus, "E");
    return value;
}

std::string qd_display_value(const qdq_app& app) {
    return value_of_display(qd_display_text(*app.machine.sim, app.machine.display));
}
