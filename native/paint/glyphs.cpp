/*
 * Opens a font and serves its glyphs, scaled to one em with y downwards. Font::open reads the
 * tables and takes the capital height from the letter H. Font::glyph builds each glyph when it is
 * first asked for and keeps it under the font's lock. Font::place takes a text apart with
 * take_character and sets the glyphs side by side.
 */
#include "paint/glyphs.h"

#include <algorithm>

#include "base/unicode.h"

FontRef Font::open(std::string bytes, FontFault& fault) {
    auto font = std::make_shared<Font>();
    font->bytes_ = std::move(bytes);
    // The bytes are moved into the font first, since the tables refer to them for as long as it
    // lives.
    SfntFault found = read_sfnt(font->bytes_, font->tables_);
    if (found == SfntFault::none && font->tables_.glyf.empty()) {
        if (auto cff = read_cff(font->tables_.cff))
            font->cff_ = *cff;
        else
            found = SfntFault::broken;
    }
    fault = found == SfntFault::none         ? FontFault::none
            : found == SfntFault::not_a_font ? FontFault::not_a_font
                                             : FontFault::broken;
    if (found != SfntFault::none) return nullptr;
    double top = 0;
    for (const qd_path_point& point : font->glyph(U'H').outline) top = std::max(top, -point.y);
    // 0.7 em serves when H has no outline above the base line.
    font->capital_height_ = top > 0 ? top : 0.7;
    return font;
}

const Glyph& Font::glyph(char32_t character) const {
    std::lock_guard hold(lock_);
    // The map holds pointers and entries are not removed, so a returned Glyph stays where it is as
    // long as the font lives, even when the map grows.
    std::unique_ptr<Glyph>& known = glyphs_[character];
    if (known) return *known;
    known = std::make_unique<Glyph>();
    double em = tables_.units_per_em;
    known->index = sfnt_glyph_index(tables_, character);
    known->advance = sfnt_advance(tables_, known->index) / em;
    if (auto outline = glyph_outline(tables_, cff_, known->index)) {
        for (qd_path_point& p : *outline)
            p = {p.op, p.x / em, -p.y / em, p.c1x / em, -p.c1y / em, p.c2x / em, -p.c2y / em};
        known->outline = std::move(*outline);
        // Index 0 is the font's sign for missing characters. Its outline is kept for drawing, but
        // does not count as having the character.
        known->sound = known->index != 0;
    }
    return *known;
}

double Font::place(std::string_view text, std::vector<PlacedGlyph>* glyphs) const {
    double x = 0;
    const Glyph* before = nullptr;
    while (!text.empty()) {
        const Glyph& next = glyph(take_character(text));
        if (before)
            x += sfnt_kerning(tables_, before->index, next.index) / double(tables_.units_per_em);
        if (glyphs) glyphs->push_back({&next, x});
        x += next.advance;
        before = &next;
    }
    return x;
}

char32_t take_character(std::string_view& text) {
    if (const auto character = take_valid_character(text)) return *character;
    // Drops one byte so that loops over a text always move on. The text must not be empty.
    text.remove_prefix(1);
    return not_a_character;
}
