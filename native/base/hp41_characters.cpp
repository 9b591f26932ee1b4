/*
 * Turns character codes into UTF-8 by a lookup in tables of 128 glyphs, and edited text back into
 * codes by a search of the printer's table. The way back is ambiguous, because some glyphs stand
 * at two codes. The codes from before the edit therefore settle which twin was meant, wherever the
 * text still looks the same from its start or its end.
 */
#include "base/hp41_characters.h"

#include <algorithm>

// The display has 83 characters. The others look alike: a star of all segments, here "~".
const character_set LCD_TO_UTF8 = {
    "@", "A", "B",  "C", "D", "E", "F", "G", "H", "I", "J", "K", "L",  "M", "N", "O",  //
    "P", "Q", "R",  "S", "T", "U", "V", "W", "X", "Y", "Z", "[", "\\", "]", "↑", "_",  //
    " ", "!", "\"", "#", "$", "%", "&", "'", "(", ")", "*", "+", "{",  "-", "}", "/",  //
    "0", "1", "2",  "3", "4", "5", "6", "7", "8", "9", "~", ";", "<",  "=", ">", "?",  //
    "Ͱ", "a", "b",  "c", "d", "e", "¯", "⸆", "~", "~", "~", "~", "µ",  "≠", "Σ", "∡",  //
    "~", "~", "~",  "~", "~", "~", "¯", "~", "~", "~", "~", "~", "µ",  "~", "~", "∡",  //
    "~", "a", "b",  "c", "d", "e", "f", "g", "h", "i", "j", "k", "l",  "m", "n", "o",  //
    "p", "q", "r",  "s", "t", "u", "v", "w", "x", "y", "z", "~", "~",  "~", "Σ", "Ͱ",
};

const character_set HP82143A_TO_UTF8 = {
    "◆", "×", "x",  "←", "α", "β", "Γ", "↓", "Δ", "σ", "◆", "λ", "µ",  "∡", "τ", "ɸ",  //
    "θ", "Ω", "δ",  "Å", "å", "Ä", "ä", "Ö", "ö", "Ü", "ü", "Æ", "æ",  "≠", "£", "░",  //
    " ", "!", "\"", "#", "$", "%", "&", "'", "(", ")", "*", "+", ",",  "-", ".", "/",  //
    "0", "1", "2",  "3", "4", "5", "6", "7", "8", "9", ":", ";", "<",  "=", ">", "?",  //
    "@", "A", "B",  "C", "D", "E", "F", "G", "H", "I", "J", "K", "L",  "M", "N", "O",  //
    "P", "Q", "R",  "S", "T", "U", "V", "W", "X", "Y", "Z", "[", "\\", "]", "↑", "_",  //
    "⸆", "a", "b",  "c", "d", "e", "f", "g", "h", "i", "j", "k", "l",  "m", "n", "o",  //
    "p", "q", "r",  "s", "t", "u", "v", "w", "x", "y", "z", "π", "|",  "→", "Σ", "Ͱ",
};

std::string qd_hp41_alpha_glyph(int code) {
    // The mask keeps the index inside the table, even for a char that arrives as a negative
    // number.
    return HP82143A_TO_UTF8[static_cast<size_t>(code & 0x7F)];
}

std::string qd_hp41_alpha_text(std::string_view codes) {
    std::string text;
    for (const char code : codes) text += qd_hp41_alpha_glyph(static_cast<unsigned char>(code));
    return text;
}

std::optional<std::string> qd_hp41_alpha_codes(std::string_view text, std::string_view before) {
    std::string codes;
    while (!text.empty()) {
        const char c = text.front();
        // From the end, as small letters come twice.
        const auto glyph = std::find_if(HP82143A_TO_UTF8.rbegin(), HP82143A_TO_UTF8.rend(),
                                        [&](const char* one) { return text.starts_with(one); });
        // ASCII keeps its own number even where the table shows another glyph there: a typed "~"
        // becomes 126, which prints as "Σ".
        if (c >= 32 && c <= 126) {
            codes += c;
            text.remove_prefix(1);
        } else if (glyph != HP82143A_TO_UTF8.rend()) {
            // A reverse iterator counts from the back: for "Ͱ", the last glyph, this is 128 - 0 -
            // 1 = 127.
            codes += static_cast<char>(HP82143A_TO_UTF8.rend() - glyph - 1);
            text.remove_prefix(std::string_view(*glyph).size());
        } else {
            return std::nullopt;
        }
    }
    const auto alike = [](char a, char b) {
        return qd_hp41_alpha_glyph(a) == qd_hp41_alpha_glyph(b);
    };
    // Example: `before` is 2, 65, which reads "xA", and the new text is "xAB". The search gave
    // 120, 65, 66, but 2 and 120 look alike, so the start becomes 2, 65 again.
    const auto changed =
        std::mismatch(codes.begin(), codes.end(), before.begin(), before.end(), alike);
    std::copy(before.begin(), changed.second, codes.begin());
    // Both ranges end where the common start ended, so no code is matched twice when the lengths
    // differ.
    const auto tail =
        std::mismatch(codes.rbegin(), std::make_reverse_iterator(changed.first), before.rbegin(),
                      std::make_reverse_iterator(changed.second), alike);
    std::copy(before.rbegin(), tail.second, codes.rbegin());
    return codes;
}
