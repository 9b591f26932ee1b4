// What the display shows, as a number for the clipboard.
#include "base/text.h"
#include "core/app.h"
#include "core/paste.h"
#include "display/text.h"

namespace {
constexpr const char* digits = "0123456789";

bool only_of(std::string_view text, std::string_view characters) {
    return !text.empty() && text.find_first_not_of(characters) == std::string_view::npos;
}
}  // namespace

// The places of the exponent stand apart, and so does the letter of the HP-16C's radix. Other
// blanks say nothing.
std::string value_of_display(std::string_view shown) {
    shown = trim(shown);
    const size_t last_blank = shown.rfind(' ');
    std::string value;
    for (const char c : shown.substr(0, last_blank))
        if (c != ' ') value += c;
    if (last_blank == std::string_view::npos) return value;

    const std::string_view end = shown.substr(last_blank + 1);
    const bool exponent = only_of(end.substr(end.front() == '-'), digits) && end.size() <= 3;
    const bool number = only_of(value, "0123456789-.,");
    const bool radix = end.size() == 1 && std::string_view("hdob").find(end) != std::string::npos;
    if (exponent && number) return value + "E" + std::string(end);
    if (radix && only_of(value, "0123456789-AbCdEF")) return value + " " + std::string(end);
    return value + std::string(end);
}

std::string qd_display_value(const qdq_app& app) {
    return value_of_display(qd_display_text(*app.machine.sim, app.machine.display));
}
