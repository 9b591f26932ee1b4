/*
 * Turns the bits of a register into the text that the calculator would show for them. display_mode
 * reads the present display setting out of the calculator's memory, by a different route for each
 * family, and value_text applies such a format to one value. It tries the possible readings in a
 * fixed order, from integer through alpha data and matrix to decimal number, and the first that
 * fits decides the text. Decimal numbers then split: Spice and Voyager models use the line that
 * the display code lays out, while the others go through older_text, which chooses between fixed
 * and scientific notation itself.
 */
#include "programs/registers/format.h"

#include <algorithm>

#include "base/hp41_characters.h"
#include "base/text.h"
#include "engine/tables.h"
#include "hp41/register_value.h"
#include "programs/registers/own.h"
#include "programs/registers/sheets.h"
#include "programs/registers/voyager.h"

namespace {

constexpr const char* unavailable = "Unavailable";
constexpr int most_decimals = 9, most_digits = 10;

register_format format_41(const register_source& source) {
    register_format format;
    // Only the base part is assigned, so the members that register_format adds keep their
    // defaults. If nothing can be read, the whole format stays at its defaults.
    if (const auto read = qd_hp41_y_format(source.sim())) static_cast<qd_y_format&>(format) = *read;
    constexpr int grouping = 26;  // flag 29
    format.grouped = source.bits(in_ram(14, grouping, 1)) != 0;
    return format;
}

register_format format_by_sheet(const register_source& source) {
    const auto* sheet = register_sheet_of(source.model());
    register_format format;
    format.grouped = source.platform() == platform_spice;
    if (source.model().starts_with("37") || source.model().starts_with("38")) format.kind = y_12c;
    format.all_digits = source.model().starts_with("35");
    if (sheet && !sheet->digits) {  // it has no other format
        // The sheets of the 35 and the 80 come through here. For the 35 the two decimals do not
        // count, since all_digits makes older_text use nine.
        format.digits = 2;
        return format;
    }
    // A model without a sheet is read from the lowest digit of the processor's register f.
    format.digits = static_cast<int>(source.bits(sheet ? sheet->digits : in_processor("f", 0, 4)));
    if (sheet && !sheet->mode.letters.empty()) {
        const char mode = source.letter(sheet->mode);
        format.mode = mode == 'S' ? qd_y_mode::sci : mode == 'E' ? qd_y_mode::eng : qd_y_mode::fix;
        if (mode == 'E') format.digits += sheet->further_digits;
    } else if (format.digits == 10) {
        // Without mode letters the digit itself tells the mode: 10 means scientific notation with
        // six decimals.
        format.mode = qd_y_mode::sci;
        format.digits = 6;
    }
    // Four bits can hold up to 15, and further_digits may add to that, but ten digits leave at
    // most nine behind the mark.
    format.digits = std::min(format.digits, most_decimals);
    return format;
}

std::string text_of(const qd_y_places& places, const register_format& format) {
    std::string text;
    for (const qd_y_place& place : places) {
        text += qd_y_character(place);
        if (!place.mark) continue;
        // A mark of 2 is a comma and another nonzero one a period. The one that equals the radix
        // mark stays; the other separates groups and needs format.grouped.
        const bool comma = place.mark == 2;
        if (comma == format.comma || format.grouped) text += comma ? ',' : '.';
    }
    return std::string(trim(text));
}

// "1.2340000  02" with as many digits as the display has places for.
std::string scientific(const register_format& format, qd_y_real real, int rounded, int shown) {
    constexpr int largest_exponent = 99;
    qd_y_real whole = real;
    qd_y_round(whole, rounded);
    // Rounding 9.999999999E99 to eight digits would carry to an exponent of 100, for which there
    // are only two places. The unrounded value is then kept and its digits are cut off.
    if (whole.exponent <= largest_exponent) real = whole;
    // The remainder is made positive first, because it is negative for a negative exponent. For
    // 1.234E-4 this gives three leading digits, and the exponent below becomes -4 - 3 + 1 = -6:
    // 123.4E-6.
    const int leading = format.mode == qd_y_mode::eng ? ((real.exponent % 3) + 3) % 3 + 1 : 1;
    std::string digits = format_text("%010lu", real.mantissa);
    size_t count = static_cast<size_t>(std::max(std::min(rounded, shown), leading));
    if (format.all_digits)
        while (count > static_cast<size_t>(leading) && digits[count - 1] == '0') --count;
    digits.resize(count);
    // Blanks fill the unused places so that the exponent keeps its column: three digits of eight
    // give "1.23", five blanks and the exponent.
    digits.resize(static_cast<size_t>(std::max(shown, leading)), ' ');
    digits.insert(static_cast<size_t>(leading), 1, format.comma ? ',' : '.');
    const int exponent = real.mantissa ? real.exponent - leading + 1 : 0;
    return format_text("%s%s%c%02d", real.negative ? "-" : "", digits.c_str(),
                       exponent < 0 ? '-' : ' ', std::abs(exponent));
}

// All that the calculator can show, so that a text can be edited without losing any of it.
std::string alpha_text(uint64_t value) {
    return '"' + qd_hp41_alpha_text(hp41_alpha_codes(value)) + '"';
}

// It would be shown as zero.
bool vanishes(const qd_y_real& real, int decimals) {
    if (!real.mantissa) return false;
    // Counts the digits left after rounding; at 0 the first digit decides. With two decimals,
    // 0.005 has place 2 - 3 + 1 = 0 and rounds up to 0.01, 0.004 vanishes, and 0.0005 has place -1
    // and vanishes too.
    const int place = decimals + real.exponent + 1;
    return place < 0 || (place == 0 && real.mantissa < 5'000'000'000);
}

std::string fixed(const register_format& format, uint64_t value) {
    std::string text = text_of(qd_y_line(format, value), format);
    const char mark = format.comma ? ',' : '.';
    // Zeros go only behind a radix mark, so "100" keeps its own, and "12.000" becomes "12." with
    // the mark left. A text with a blank inside is not touched.
    if (format.all_digits && text.find(mark) != text.npos && text.find(' ') == text.npos)
        text.erase(text.find_last_not_of('0') + 1);
    return text;
}

// ".5" for "0.5".
void drop_leading_zero(std::string& text, char mark) {
    const size_t at = text.find(std::string("0") + mark);
    // The zero must be the first digit: in "10.5" it follows another one and stays.
    if (at == text.npos || (at > 0 && text[at - 1] != '-')) return;
    // Without a nonzero digit behind it the zero is kept, so "0.00" is not changed.
    if (text.find_first_of("123456789", at) != text.npos) text.erase(at, 1);
}

std::string older_text(const register_source& source, const register_format& format, uint64_t value,
                       const qd_y_real& real) {
    const std::string& model = source.model();
    const bool narrow =
        source.platform() == platform_woodstock || source.platform() == platform_coconut;
    const int shown = narrow ? 8 : most_digits;
    const int decimals = format.all_digits ? most_decimals : format.digits;
    if (format.mode != qd_y_mode::fix) {
        const bool is_41 = source.platform() == platform_coconut;
        // The HP-41 rounds at the digits that were set even if fewer fit: with SCI 9 it rounds to
        // ten and shows the first eight. The others round at the last digit shown.
        const int digits = is_41 ? decimals + 1 : std::min(decimals + 1, shown);
        return scientific(format, real, digits, shown);
    }
    // These models show a number that is too small for the decimals as zero; the rest go on to
    // scientific notation below.
    if (vanishes(real, decimals) &&
        (model == "45" || model == "65" || model == "70" || model == "80"))
        return fixed(format, 0);
    if (vanishes(real, decimals) || real.exponent > 9 ||
        (format.all_digits && real.exponent < -2)) {
        // The 19C and 29C keep to the decimals that were set, while the others fill the display:
        // with FIX 2, 0.001234 has the digits 1.23 on the former and 1.2340000 on a 25.
        const int digits = model == "19c" || model == "29c" ? std::min(decimals + 1, shown) : shown;
        return scientific(format, real, digits, shown);
    }
    register_format all = format;
    all.digits = decimals;
    return fixed(all, value);
}

}  // namespace

register_format display_mode(const register_source& source) {
    if (source.platform() == platform_coconut) return format_41(source);
    if (source.platform() != platform_voyager) return format_by_sheet(source);
    // The calculator that comes with the program runs on the Voyager platform too, so it must be
    // told apart here.
    return is_own_calculator(source) ? own_format(source) : voyager_format(source);
}

std::string value_text(const register_source& source, const register_format& format, uint64_t value,
                       uint64_t high) {
    if (format.integer) return qd_y_integer_text(format, value, high, format.window);
    if (source.platform() == platform_coconut && value >> 48 == hp41_alpha_data)
        return alpha_text(value);
    if (const auto matrix = matrix_named(source, value)) {
        register_format named = format;
        named.matrix_rows = matrix->rows;
        named.matrix_columns = matrix->columns;
        std::string text = text_of(qd_y_line(named, value), named);
        // Two dashes take the place of two blanks behind the first character, so the width of the
        // line does not change.
        if (matrix->decomposed && text.compare(1, 2, "  ") == 0) text.replace(1, 2, "--");
        return text;
    }
    const auto real = qd_y_real_from_register(value);
    if (!real) return unavailable;
    const bool as_shown =
        source.platform() == platform_spice || source.platform() == platform_voyager;
    std::string text = as_shown ? fixed(format, value) : older_text(source, format, value, *real);
    if (format.all_digits || source.model() == "55")
        drop_leading_zero(text, format.comma ? ',' : '.');
    return text;
}
