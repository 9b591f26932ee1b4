/*
 * Shows a 56-bit register as text, number or raw digits, tried in that order, with text only on
 * request. Counted from the right, digit 13 is the sign, 12 to 3 the mantissa, 2 the sign of the
 * exponent, and 1 and 0 the exponent. A sign is 0 or 9.
 */
#include "hp41/register_value.h"

#include "base/text.h"

namespace {

bool is_number(uint64_t value) {
    for (int digit = 0; digit < 14; ++digit)
        if ((value >> 4 * digit & 0xF) > 9) return false;
    const auto sign = [&](int digit) {
        const unsigned s = value >> 4 * digit & 0xF;
        return s == 0 || s == 9;
    };
    return sign(13) && sign(2);
}

}  // namespace

std::string hp41_alpha_codes(uint64_t value) {
    std::string codes;
    // A value without the text mark never enters the loop; zero bytes are left out.
    for (int byte = 5; byte >= 0 && value >> 48 == hp41_alpha_data; --byte)
        if (const auto code = static_cast<char>(value >> 8 * byte & 0xFF)) codes += code;
    return codes;
}

std::string qd_debug_value(uint64_t value, bool text) {
    if (text && value >> 48 == hp41_alpha_data) {
        std::string shown = "\"";
        for (const char code : hp41_alpha_codes(value))
            shown += code >= 32 && code <= 126 ? code : '?';
        return shown + '"';
    }
    if (!is_number(value)) return format_text("raw 0x%014lX", value);
    const std::string digits = format_text("%014lX", value);
    // A negative exponent is stored as its complement to 100: sign 9 with 98 is 98 - 100 = -2.
    const int exponent = std::stoi(digits.substr(12)) - (digits[11] == '9' ? 100 : 0);
    return format_text("%s%c.%se%+03d", digits[0] == '9' ? "-" : "", digits[1],
                       digits.substr(2, 9).c_str(), exponent);
}
