// The HP-41's two character sets as UTF-8, by character code: what its display shows, and what its
// printer prints, which is also how text in its registers is written.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>

using character_set = std::array<const char*, 128>;
extern const character_set LCD_TO_UTF8;
extern const character_set HP82143A_TO_UTF8;

// A character of an ALPHA text; the calculator does not look at the highest bit.
std::string qd_hp41_alpha_glyph(int code);
// A whole ALPHA text, and its codes again: none when the calculator lacks one of the characters.
// Several codes look alike. Those of the text before it was edited stay where it did not change.
std::string qd_hp41_alpha_text(std::string_view codes);
std::optional<std::string> qd_hp41_alpha_codes(std::string_view text, std::string_view before = {});
