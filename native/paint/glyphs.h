// An opened font, as the painter uses it: glyphs in units of one em, y downwards.
#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "paint/font.h"
#include "paint/glyph_outline.h"

struct Glyph {
    uint32_t index = 0;
    double advance = 0;
    bool sound = false;  // the font has the character, and its outline can be drawn
    std::vector<qd_path_point> outline;
};

struct PlacedGlyph {
    const Glyph* glyph;
    double x;
};

class Font {
public:
    static FontRef open(std::string bytes, FontFault& fault);

    const Glyph& glyph(char32_t character) const;
    // The text's glyphs from x = 0 on, kerned, and its advance width.
    double place(std::string_view text, std::vector<PlacedGlyph>* glyphs) const;
    double capital_height() const { return capital_height_; }
    // Of a line of text, over and under its base line.
    double ascent() const { return tables_.hhea.s16(4) / double(tables_.units_per_em); }
    double descent() const { return -tables_.hhea.s16(6) / double(tables_.units_per_em); }
    const std::string& bytes() const { return bytes_; }

private:
    std::string bytes_;
    SfntTables tables_;
    CffParts cff_;
    double capital_height_ = 0;
    mutable std::mutex lock_;  // of the glyphs met so far
    mutable std::unordered_map<char32_t, std::unique_ptr<Glyph>> glyphs_;
};

// The first character of a UTF-8 text, which loses it.
constexpr char32_t not_a_character = 0xfffd;  // for bytes that are none
char32_t take_character(std::string_view& text);
