// Attribute values of definition files: numbers and their ranges.
#include <algorithm>
#include <cmath>
#include <cstdarg>

#include "base/text.h"
#include "engine/calcdef_elements.h"

namespace {
// Both bounds are inclusive and hold for the attribute name in whatever element it stands. A
// lowest value of -1 lets reg and bit say that a segment is not wired.
struct number_range {
    const char* attribute;
    int64_t lowest;
    int64_t highest;
};
// The largest 32-bit signed integer, so that number() can narrow a checked value to int without
// loss.
constexpr int64_t most = 2147483647;
constexpr number_range ranges[] = {
    {"arch_variant", 0, most}, {"index", 0, most},        {"flags", 0, most},
    {"base_addr", 0, most},    {"size", 0, most},         {"addr", 0, most},
    {"data", 0, 1023},         {"count", 0, most},        {"digits", 0, most},
    {"segments", 0, most},     {"digit", 0, most},        {"reg", -1, most},
    {"bit", -1, most},         {"value", 0, 1},           {"position", 0, most},
    {"scan_line", 0, 15},      {"user_keycode", -99, 99}, {"hw_keycode", 0, 255},
    {"as_flags", 0, 1},        {"number", 0, most},
};

const number_range* range_of(std::string_view attribute) {
    for (const number_range& range : ranges)
        if (attribute == range.attribute) return &range;
    return nullptr;
}

// Blanks in front align columns: user_keycode=" 11" below "-11".
std::optional<int64_t> integer(std::string_view value) {
    // For a value of blanks alone the search gives npos; the minimum turns that into the length,
    // since substr throws when it starts past the end.
    return parse_integer(value.substr(std::min(value.find_first_not_of(' '), value.size())));
}
}  // namespace

const std::string* definition_element::find(std::string_view name) const {
    for (const auto& one : attributes)
        if (one.name == name) return &one.value;
    return nullptr;
}

// A missing attribute and an unreadable one both give 0, so a reader that must tell absence from
// zero asks find first.
int definition_element::number(std::string_view name) const {
    const std::string* value = find(name);
    return value ? static_cast<int>(integer(*value).value_or(0)) : 0;
}

bool definition_reader::fail(const char* format, ...) {
    // A caller may report a failure of its own after a deeper one; the first message, nearest the
    // cause, stays.
    if (!error.empty()) return false;
    constexpr size_t longest = 511;
    std::string text(longest + 1, '\0');
    va_list args;
    va_start(args, format);
    const int length = std::vsnprintf(text.data(), text.size(), format, args);
    va_end(args);
    // vsnprintf returns the length the whole text would have had, or a negative number on error:
    // 600 becomes 511 and -1 becomes 0. This also drops the terminating zero from the string.
    text.resize(std::min(longest, static_cast<size_t>(std::max(length, 0))));
    error = printable(cut_at_character(text, longest));
    return false;
}

bool check_attribute_values(definition_reader& reader, std::string_view element,
                            const definition_element& at) {
    for (const auto& [name, value] : at.attributes) {
        if (name == "freq") {
            const auto hertz = parse_number(value);
            if (!hertz || !std::isfinite(*hertz) || *hertz <= 0 || *hertz > 100e6)
                return reader.fail("clock frequency must be finite and between 0 and 100 MHz");
            continue;
        }
        if (name == "number" && element == "flag") continue;  // there it is a name
        const number_range* range = range_of(name);
        // An attribute without a range is text, or is checked by its element's reader.
        if (!range) continue;
        const auto number = integer(value);
        if (!number || *number < range->lowest || *number > range->highest)
            return reader.fail("invalid numeric attribute '%s'", value.c_str());
    }
    return true;
}
