/*
 * Lays out a calculator register as the places of a display line, each with a character code and
 * an optional mark. Integers become text first and are set from the right; otherwise a matrix name
 * is tried, then a decimal number. A number is unpacked, rounded and placed in fixed notation, or
 * in scientific notation if that fails or another mode is set. Place 0 holds the sign, and places
 * 1 to 10 the digits and exponent. What cannot be decoded leaves the line as it was created.
 */
#include "display/stack_line.h"

#include <algorithm>

namespace {

constexpr int mantissa_digits = 10;
constexpr uint64_t smallest_mantissa = 1'000'000'000;
constexpr int largest_exponent = 99;
constexpr int scientific_digits = 7;  // the exponent takes the other three places

uint64_t power_of_ten(int n) {
    uint64_t power = 1;
    while (n-- > 0) power *= 10;
    return power;
}

// Index 0 is the leading digit. Zeros outside the mantissa supply both the leading zeros of small
// numbers and the padding at the end.
int digit_at(const qd_y_real& real, int index) {
    if (index < 0 || index >= mantissa_digits) return 0;
    return static_cast<int>(real.mantissa / power_of_ten(mantissa_digits - 1 - index) % 10);
}

// Mark 1 is a point and 2 a comma. The separator of thousands gets whichever the radix mark does
// not.
uint8_t mark_of(const qd_y_format& format, bool radix) { return radix != format.comma ? 1 : 2; }

// `whole` digits, the radix mark, and the decimals. The first digit stands for 10^first.
void put_digits(qd_y_places& places, const qd_y_format& format, const qd_y_real& real, int first,
                int whole, int decimals, bool grouped) {
    // For 0.05 the exponent is -2 and `first` is 0, so the indices -2, -1 and 0 give 0, 0 and 5.
    // With seven whole digits, marks follow the first and the fourth, and the radix mark the
    // seventh.
    for (int n = 0; n < whole + decimals; ++n) {
        qd_y_place& place = places[static_cast<size_t>(n + 1)];
        place.code = static_cast<uint8_t>(digit_at(real, real.exponent - first + n));
        if (n == whole - 1)
            place.mark = mark_of(format, true);
        else if (grouped && n < whole && (whole - 1 - n) % 3 == 0)
            place.mark = mark_of(format, false);
    }
}

// False for a number of more than ten whole digits, or one that rounds to nothing: 0.001 with two
// decimals goes to scientific notation, while 0.006 becomes 0.01.
bool put_fixed(qd_y_places& places, const qd_y_format& format, qd_y_real real) {
    // Worked out anew at each call, since rounding can add a digit: 9.99 with one decimal becomes
    // 10.0.
    const auto whole = [&] { return std::max(real.exponent, 0) + 1; };
    const auto decimals = [&] { return std::min(format.digits, mantissa_digits - whole()); };
    if (real.mantissa) {
        if (real.exponent >= mantissa_digits) return false;
        qd_y_round(real, real.exponent + 1 + decimals());
        if (!real.mantissa || real.exponent >= mantissa_digits) return false;
    }
    put_digits(places, format, real, whole() - 1, whole(), decimals(), true);
    return true;
}

void put_scientific(qd_y_places& places, const qd_y_format& format, qd_y_real real, int digits,
                    bool engineering) {
    qd_y_real rounded = real;
    qd_y_round(rounded, digits);
    // Cut where rounding would need a third digit of the exponent.
    if (rounded.exponent <= largest_exponent) real = rounded;
    // C++ remainders can be negative, hence the second step. For 0.5 the exponent -1 gives 2, so
    // three whole digits, and the exponent shown is -3: 500 times 10^-3.
    const int whole = engineering ? ((real.exponent % 3) + 3) % 3 + 1 : 1;
    put_digits(places, format, real, real.exponent, whole, std::max(digits - whole, 0), false);
    const int exponent = real.exponent - (whole - 1), size = std::abs(exponent);
    if (exponent < 0) places[8].code = qd_y_place::y_minus;
    places[9].code = static_cast<uint8_t>(size / 10 % 10);
    places[10].code = static_cast<uint8_t>(size % 10);
}

int digit_of(uint64_t value, int n) { return static_cast<int>(value >> 4 * n & 15); }

// "A      2  3" names a matrix with its rows and columns.
bool put_matrix(qd_y_places& places, const qd_y_format& format, uint64_t value) {
    // Digit 13 is 1 here, which is no valid sign of a number, so the two forms cannot be confused.
    const int letter = digit_of(value, 12) - 10;
    if (format.kind != y_15c || digit_of(value, 13) != 1 || letter < 0 || letter > 4) return false;
    places[1].code = static_cast<uint8_t>(qd_y_place::y_upper_a + letter);
    // The number ends at place `last`; a tens digit goes one place before it.
    const auto put = [&](int number, size_t last) {
        places[last].code = static_cast<uint8_t>(number % 10);
        if (number > 9) places[last - 1].code = static_cast<uint8_t>(number / 10 % 10);
    };
    put(format.matrix_rows, 7);
    put(format.matrix_columns, 10);
    return true;
}

uint8_t code_of(char c) {
    if (c >= '0' && c <= '9') return static_cast<uint8_t>(c - '0');
    if (c >= 'A' && c <= 'Z') return static_cast<uint8_t>(qd_y_place::y_upper_a + c - 'A');
    if (c >= 'a' && c <= 'z') return static_cast<uint8_t>(qd_y_place::y_lower_a + c - 'a');
    return c == '-' ? qd_y_place::y_minus : qd_y_place::y_blank;
}

// Integers stand at the right end.
void put_integer(qd_y_places& places, const std::string& text) {
    auto place = places.rbegin();
    uint8_t mark = 0;
    for (auto c = text.rbegin(); c != text.rend() && place != places.rend(); ++c) {
        if (*c == '.') {
            // Read backwards, a point comes before the character it belongs to, so it waits for
            // the next place and takes none itself.
            mark = 1;
            continue;
        }
        *place++ = {code_of(*c), mark};
        mark = 0;
    }
}

}  // namespace

// From the top: one sign digit, ten of mantissa, one exponent sign and two of exponent. Signs are
// 0 or 9, and a negative exponent is stored as its complement to 100, so 98 means -2. A digit
// above 9 gives no number.
std::optional<qd_y_real> qd_y_real_from_register(uint64_t value) {
    qd_y_real real;
    for (int n = 12; n >= 0; --n) {
        if (digit_of(value, n) > 9) return std::nullopt;
        if (n >= 3) real.mantissa = real.mantissa * 10 + static_cast<uint64_t>(digit_of(value, n));
    }
    const int sign = digit_of(value, 13), exponent_sign = digit_of(value, 2);
    if ((sign != 0 && sign != 9) || (exponent_sign != 0 && exponent_sign != 9)) return std::nullopt;
    // Zero drops its sign and exponent, and would never leave the loop below.
    if (!real.mantissa) return real;
    real.negative = sign == 9;
    real.exponent = digit_of(value, 1) * 10 + digit_of(value, 0) - (exponent_sign ? 100 : 0);
    while (real.mantissa < smallest_mantissa) {  // not normalised, as while it is keyed in
        real.mantissa *= 10;
        --real.exponent;
    }
    return real;
}

void qd_y_round(qd_y_real& real, int digits) {
    if (digits >= mantissa_digits || !real.mantissa) return;
    // The number is less than a tenth of the last place kept, so nothing can remain. With exactly
    // 0 digits it may still round up to 1 in that place.
    if (digits < 0) {
        real = {};
        return;
    }
    const uint64_t unit = power_of_ten(mantissa_digits - digits);
    real.mantissa = (real.mantissa + unit / 2) / unit * unit;
    // A carry out of the top, as from 9.99 to 10.0, moves into the exponent to keep ten digits.
    if (real.mantissa >= smallest_mantissa * 10) {
        real.mantissa /= 10;
        ++real.exponent;
    }
    if (!real.mantissa) real = {};
}

std::string qd_y_integer_text(const qd_y_format& format, uint64_t value, uint64_t high,
                              int window) {
    constexpr unsigned radices[] = {16, 10, 8, 2};
    constexpr char letters[] = "hdob", digit_names[] = "0123456789AbCdEF";
    constexpr int window_size = 8;
    using wide = unsigned __int128;

    const int bits = format.word_size > 0 && format.word_size < 128 ? format.word_size
                     : format.word_size                             ? 128
                                                                    : 64;
    // Shifting by all 128 bits is undefined, so the full mask is made separately.
    const wide mask = bits == 128 ? ~wide{0} : (wide{1} << bits) - 1;
    const auto radix = static_cast<size_t>(std::clamp(format.radix, 0, 3));
    wide number = (wide{high} << 64 | value) & mask;
    const bool negative =
        radix == 1 && format.complement != qd_y_complement::none && (number >> (bits - 1) & 1);
    // Takes the magnitude. The 8-bit word FF is -1 in two's complement and -0 in one's; 80 gives
    // 128 in two's, which fits as the number is unsigned.
    if (negative) number = (~number + (format.complement == qd_y_complement::twos ? 1 : 0)) & mask;

    std::string digits;  // the last one first
    // Runs at least once, so zero has a digit.
    do digits += digit_names[static_cast<size_t>(number % radices[radix])];
    while ((number /= radices[radix]) != 0);
    const int count = static_cast<int>(digits.size());
    const int from = std::max(window, 0) * window_size;
    // A negative window takes all digits. Twelve binary digits fill window 0 with eight and a
    // point before the letter; window 1 has the other four and a point after it.
    const int to = window < 0 ? count : std::min(count, from + window_size);
    std::string text(negative ? "-" : "");
    for (int n = to - 1; n >= from; --n) text += digits[static_cast<size_t>(n)];
    text += " ";
    if (to < count) text += ".";
    text += letters[radix];
    if (from > 0) text += ".";
    return text;
}

qd_y_places qd_y_line(const qd_y_format& format, uint64_t value, uint64_t high) {
    qd_y_places places;
    if (format.integer) {
        put_integer(places, qd_y_integer_text(format, value, high, 0));
        return places;
    }
    // Must come before the number, which would reject the register and leave the line without
    // digits.
    if (put_matrix(places, format, value)) return places;
    const auto real = qd_y_real_from_register(value);
    if (!real) return places;
    if (real->negative) places[0].code = qd_y_place::y_minus;
    const int wanted = std::clamp(format.digits + 1, 1, scientific_digits);
    if (format.mode != qd_y_mode::fix)
        put_scientific(places, format, *real, wanted, format.mode == qd_y_mode::eng);
    else if (!put_fixed(places, format, *real))
        put_scientific(places, format, *real, format.kind == y_12c ? scientific_digits : wanted,
                       false);
    return places;
}

char qd_y_character(const qd_y_place& place) {
    if (place.code < 10) return static_cast<char>('0' + place.code);
    if (place.code == qd_y_place::y_minus) return '-';
    // Lower case is tested first, as its codes lie above those of the capitals and would pass that
    // test too.
    if (place.code >= qd_y_place::y_lower_a)
        return static_cast<char>('a' + place.code - qd_y_place::y_lower_a);
    if (place.code >= qd_y_place::y_upper_a)
        return static_cast<char>('A' + place.code - qd_y_place::y_upper_a);
    return ' ';
}

std::string qd_y_text(const qd_y_places& places) {
    std::string text;
    for (const qd_y_place& place : places) {
        text += qd_y_character(place);
        if (place.mark) text += place.mark == 1 ? '.' : ',';
    }
    return text;
}
