// TrueType and OpenType fonts: checked once when opened, then a source of outlines and widths.
#pragma once

#include <memory>
#include <string>
#include <string_view>

class Font;
// Opened fonts are shared: by everyone who opens the same bytes, in any thread.
using FontRef = std::shared_ptr<const Font>;

enum class FontFault {
    none,
    not_a_font,  // no TrueType or OpenType font with the tables that drawing needs
    broken,      // such a font, but a table or glyph reaches outside the file
};

FontRef open_font(std::string bytes, FontFault* fault = nullptr);
// Reads the file only when it is new or has changed. None when it cannot be read, holds more than
// 4 MiB, or holds no sound font.
FontRef open_font_file(const std::string& path, FontFault* fault = nullptr);

// The sans-serif font compiled into the program, for texts that bring no font along.
FontRef qd_card_font_heros();

// Every character of the UTF-8 text has a glyph of its own.
bool font_has_text(const Font& font, std::string_view text);

// Advance width with kerning, in pixels for a size in pixels per em; -1 without a font.
double qd_raster_text_width(const FontRef& font, std::string_view text, double size);
