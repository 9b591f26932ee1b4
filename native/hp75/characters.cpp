/*
 * Turns character codes into UTF-8 text and into dot patterns for the LCD. The dots are derived
 * from the text: a code becomes its UTF-8 character, which is looked up first among the shapes
 * drawn here and then in the printer's character set, and the columns found are turned into rows.
 * The finished patterns are kept in a table that is built once, on first use.
 */
#include "hp75/characters.h"

#include <algorithm>

#include "base/hp41_characters.h"
#include "engine/printer_font.h"

namespace {

// The position is the code, from 0 to 31, so the order must not change.
constexpr const char* special[] = {
    "Δ", "°", "x̄", "←", "α", "β", "Γ", "↓", "~", "σ", "⊢", "λ", "µ", "∡", "τ", "Φ",
    "θ", "Ω", "δ", "ε", "π", "Ä", "ä", "Ö", "ö", "Ü", "ü", "Æ", "Σ", "≠", "£", "▒",
};

// Begins at code 160, so "À" at position 1 is code 161.
constexpr const char* roman8[] = {
    "",  "À", "Â", "È", "Ê", "Ë", "Î", "Ï", "´", "`", "ˆ", "¨", "˜", "Ù", "Û", "£",  //
    "¯", "Ý", "ý", "°", "Ç", "ç", "Ñ", "ñ", "¡", "¿", "¤", "£", "¥", "§", "ƒ", "¢",  //
    "â", "ê", "ô", "û", "á", "é", "ó", "ú", "à", "è", "ò", "ù", "ä", "ë", "ö", "ü",  //
    "Å", "î", "Ø", "Æ", "å", "í", "ø", "æ", "Ä", "ì", "Ö", "Ü", "É", "ï", "ß", "Ô",  //
    "Á", "Ã", "ã", "Ð", "ð", "Í", "Ì", "Ó", "Ò", "Õ", "õ", "Š", "š", "Ú", "Ÿ", "ÿ",  //
    "Þ", "þ", "·", "µ", "¶", "¾", "—", "¼", "½", "ª", "º", "«", "■", "»", "±", "",
};

// Characters that the printer's set lacks, or has in another shape; columns as it has them.
struct own_dots {
    const char* character;
    printer_glyph columns;
};
constexpr own_dots own[] = {
    {"°", {0x00, 0x06, 0x09, 0x09, 0x06}}, {"x̄", {0x45, 0x29, 0x11, 0x29, 0x45}},
    {"~", {0x08, 0x04, 0x08, 0x10, 0x08}}, {"⊢", {0x00, 0x7F, 0x08, 0x08, 0x08}},
    {"ε", {0x00, 0x38, 0x54, 0x54, 0x44}}, {"Φ", {0x1C, 0x22, 0x7F, 0x22, 0x1C}},
    {"▒", {0x55, 0x2A, 0x55, 0x2A, 0x55}}, {"^", {0x04, 0x02, 0x01, 0x02, 0x04}},
    {"`", {0x00, 0x01, 0x02, 0x04, 0x00}}, {"{", {0x00, 0x08, 0x36, 0x41, 0x00}},
    {"}", {0x00, 0x41, 0x36, 0x08, 0x00}}, {"|", {0x00, 0x00, 0x7F, 0x00, 0x00}},
};

// The shapes above go first, so they win over the printer's. A character in neither place comes
// out blank.
printer_glyph columns_of(std::string_view character) {
    for (const own_dots& one : own)
        if (character == one.character) return one.columns;
    const auto found = std::ranges::find(HP82143A_TO_UTF8, character);
    if (found == HP82143A_TO_UTF8.end()) return {};
    return helios_chargen[static_cast<size_t>(found - HP82143A_TO_UTF8.begin())];
}

hp75_dots rows_of(const printer_glyph& columns) {
    hp75_dots rows{};
    // Bit 0 of a column is its top dot, and the first column ends up in bit 4. The five columns of
    // "x̄" all have bit 0 set, so the top row is 0x1F, its bar. The ninth row stays empty for the
    // underline.
    for (size_t row = 0; row + 1 < rows.size(); ++row)
        for (const uint8_t column : columns)
            rows[row] = static_cast<uint8_t>(rows[row] << 1 | (column >> row & 1));
    return rows;
}

}  // namespace

std::string_view hp75_lcd_character(uint8_t code) {
    // The views returned point into this table, so it has to outlive the call. They are one
    // character long with no terminator behind it.
    static const auto ascii = [] {
        std::array<char, 128> all{};
        for (size_t n = 0; n < all.size(); ++n) all[n] = static_cast<char>(n);
        return all;
    }();
    code &= 0x7F;
    return code < std::size(special) ? std::string_view(special[code])
                                     : std::string_view(&ascii[code], 1);
}

std::string_view hp75_roman8_character(uint8_t code) {
    return code >= 160 ? std::string_view(roman8[code - 160]) : std::string_view();
}

const std::array<hp75_dots, 128>& hp75_lcd_dots() {
    static const auto all = [] {
        std::array<hp75_dots, 128> made{};
        for (size_t code = 0; code < made.size(); ++code)
            made[code] = rows_of(columns_of(hp75_lcd_character(static_cast<uint8_t>(code))));
        // Code 3 is the left arrow. The cursors replace just the dots of codes 126 and 127, not
        // their text.
        made[hp75_insert_cursor] = made[3];
        made[hp75_replace_cursor] = rows_of({0x7F, 0x7F, 0x7F, 0x7F, 0x7F});
        return made;
    }();
    return all;
}
