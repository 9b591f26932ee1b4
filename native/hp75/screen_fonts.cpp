/*
 * Turns a character code into a mask for a cell of any size, one byte of coverage per pixel.
 * Outline fonts are drawn by the rasteriser and give their alpha; everything else starts as rows
 * of dots, from a bitmap font, the LCD or the tiny letters for control codes, and is stretched by
 * scaled(). Characters that no outline font has also take the way over dots. The list of fonts is
 * made once, and the screen's layout refers to a font by its index there.
 */
#include "hp75/screen_fonts.h"

#include <algorithm>

#include "hp75/characters.h"
#include "paint/bitmap_fonts.h"
#include "paint/embedded_fonts.h"
#include "paint/glyphs.h"
#include "paint/raster.h"

namespace {

using kinds = hp75_screen_font;

// Rows of eight dots, bit 7 the left one.
using dots = std::vector<uint8_t>;

// One character of the HP-75 needs two, one over the other.
std::vector<std::string_view> layers_of(std::string_view character) {
    // It consists of two code points, while the bitmap fonts are asked for one at a time.
    if (character == "x̄") return {"x", "¯"};
    return {character};
}

// What a control character is called, in letters of three by five dots: rows as octal digits.
constexpr const char* control_names[] = {
    "NU", "SH", "SX", "EX", "ET", "EQ", "AK", "BL", "BS", "HT", "LF", "VT", "FF", "CR", "SO", "SI",
    "DL", "D1", "D2", "D3", "D4", "NK", "SY", "EB", "CN", "EM", "SB", "EC", "FS", "GS", "RS", "US",
};
struct small_letter {
    char letter;
    int rows;
};
// The top row is the first octal digit: L is 4, 4, 4, 4, 7, a left stroke with a full bottom row.
// Each letter used in control_names needs an entry, because control_picture does not check whether
// it found one.
constexpr small_letter small_letters[] = {
    {'A', 025755}, {'B', 065656}, {'C', 034443}, {'D', 065556}, {'E', 074647}, {'F', 074644},
    {'G', 034553}, {'H', 055755}, {'I', 072227}, {'K', 055655}, {'L', 044447}, {'M', 057755},
    {'N', 065555}, {'O', 025552}, {'Q', 025563}, {'R', 065655}, {'S', 034216}, {'T', 072222},
    {'U', 055557}, {'V', 055552}, {'X', 055255}, {'Y', 055222}, {'1', 026227}, {'2', 061247},
    {'3', 061216}, {'4', 055711},
};

dots control_picture(uint8_t code) {
    // The first letter fills rows 3 to 7 in the left three dots, the second rows 8 to 12 in bits 3
    // to 1, so the pair steps down to the right. The code has to be below 32, the number of names.
    dots rows(16);
    for (int n = 0; n < 2; ++n) {
        const auto letter =
            std::ranges::find(small_letters, control_names[code][n], &small_letter::letter);
        for (int row = 0; row < 5; ++row)
            rows[static_cast<size_t>(3 + 5 * n + row)] |=
                static_cast<uint8_t>((letter->rows >> (12 - 3 * row) & 7) << (n ? 1 : 5));
    }
    return rows;
}

dots lcd_dots(uint8_t code) {
    dots rows;
    // The five dots of the LCD move to bits 6 to 2, which leaves one empty column at the left and
    // two at the right.
    for (const uint8_t row : hp75_lcd_dots()[code]) rows.push_back(static_cast<uint8_t>(row << 2));
    return rows;
}

// From the font itself, or the other one.
dots bitmap(BitmapFont font, std::string_view character) {
    const BitmapFont other = font == BitmapFont::spleen ? BitmapFont::terminus : BitmapFont::spleen;
    dots rows;
    for (std::string_view layer : layers_of(character)) {
        const char32_t code = take_character(layer);
        auto glyph = bitmap_character(font, code);
        if (!glyph) glyph = bitmap_character(other, code);
        // An empty result says that neither font has one of the layers; callers then choose
        // something else, or a blank.
        if (!glyph) return {};
        rows.resize(glyph->size());
        for (size_t n = 0; n < rows.size(); ++n) rows[n] |= (*glyph)[n];
    }
    return rows;
}

// A pixel counts how many of 16 points in it lie on a dot.
std::vector<uint8_t> scaled(const dots& rows, int width, int height) {
    std::vector<uint8_t> cell(static_cast<size_t>(width * height));
    // Even a blank has its full size, as the painter reads a byte for each pixel of the cell.
    if (rows.empty()) return cell;
    const auto place = [](int pixel, int part, int size, int dot_count) {
        // Each pixel is split into four parts per axis and looked at in the middle of each. With
        // 16 rows in 12 pixels, pixel 1 gives 9, 11, 13 and 15 times 16 / 96: rows 1, 1, 2 and 2,
        // so both rows count half.
        return std::min((8 * pixel + 2 * part + 1) * dot_count / (8 * size), dot_count - 1);
    };
    const int row_count = static_cast<int>(rows.size());
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            int set = 0;
            for (int n = 0; n < 16; ++n)
                set += rows[static_cast<size_t>(place(y, n / 4, height, row_count))] >>
                           (7 - place(x, n % 4, width, 8)) &
                       1;
            // 16 points on dots make 255, and 8 make 127.
            cell[static_cast<size_t>(y * width + x)] = static_cast<uint8_t>(set * 255 / 16);
        }
    return cell;
}

FontRef font_with(const FontRef& chosen, std::string_view character) {
    // The chosen font goes first, then the others in the order of the list; a null font says that
    // none has the character.
    if (font_has_text(*chosen, character)) return chosen;
    for (const ScreenFont& other : qd_screen_fonts())
        if (font_has_text(*other.font, character)) return other.font;
    return nullptr;
}

// In the largest size in which all of the font fits the cell. False: no font has the character.
bool draw_outline(const FontRef& chosen, std::string_view character, Picture& cell) {
    for (const std::string_view layer : layers_of(character)) {
        const FontRef font = font_with(chosen, layer);
        // One layer may be drawn already by now. The caller drops the picture on false and starts
        // again with dots.
        if (!font) return false;
        const double advance = font->glyph(U'M').advance, line = font->ascent() + font->descent();
        if (advance <= 0 || line <= 0) return false;
        qd_raster_item item;
        item.kind = QD_ITEM_TEXT;
        item.font = font;
        item.text = layer;
        item.fill = 0xFFFFFFFF;
        // The tighter of width and height decides. For a cell of 10 by 20, an advance of 0.6 and a
        // line of 1.25, the limits are 16.7 and 16, so the size is 16 and 0.4 pixels of width are
        // shared between the two sides.
        item.text_size = std::min(cell.width / advance, cell.height / line);
        item.baseline = true;
        item.x = (cell.width - advance * item.text_size) / 2;
        item.y = (cell.height - line * item.text_size) / 2 + font->ascent() * item.text_size;
        raster_item(cell, item, {});
    }
    return true;
}

void underline(std::vector<uint8_t>& cell, int width, int height) {
    // Starts at seven eighths of the height and grows with the cell: one pixel at row 14 of 16,
    // two from row 28 of 32.
    const int first = height * 14 / 16, thick = height >= 32 ? height / 16 : 1;
    for (int y = first; y < std::min(first + thick, height); ++y)
        std::fill_n(cell.begin() + y * width, width, uint8_t{255});
}

// None when the sign is nothing but dots of its own.
std::string_view character_of(hp75_sign sign, uint8_t code) {
    if (sign == hp75_sign::insert_cursor) return "←";
    if (sign == hp75_sign::lcd) {
        constexpr uint8_t only_dots[] = {7, 10, 13, 27, 126, 127};
        return std::ranges::count(only_dots, code) ? std::string_view() : hp75_lcd_character(code);
    }
    // Codes below the space and from 127 to 159 have no character here. Of these, dots_of still
    // draws the ones below the space, as control pictures.
    return code >= 160                 ? hp75_roman8_character(code)
           : code >= ' ' && code < 127 ? hp75_lcd_character(code)
                                       : std::string_view();
}

dots dots_of(const hp75_screen_font& font, hp75_sign sign, uint8_t code) {
    const bool lcd = font.kind == kinds::lcd;
    // Comes before the tests for the LCD font, so control codes on the terminal have their names
    // there too.
    if (sign == hp75_sign::screen && code < ' ') return control_picture(code);
    if (lcd && sign == hp75_sign::replace_cursor) return lcd_dots(hp75_replace_cursor);
    if (lcd && sign == hp75_sign::insert_cursor) return lcd_dots(hp75_insert_cursor);
    constexpr uint8_t tilde = 8;
    // At the code of "~" the LCD has a sign of its own, so the terminal's tilde is taken from
    // another place.
    if (lcd && sign == hp75_sign::screen && code == '~') return lcd_dots(tilde);
    if (lcd && code < 127) return lcd_dots(code);
    const std::string_view character = character_of(sign, code);
    if (character.empty()) return sign == hp75_sign::lcd ? lcd_dots(code) : dots();
    const dots found =
        bitmap(font.kind == kinds::spleen ? BitmapFont::spleen : BitmapFont::terminus, character);
    // A character of the LCD line falls back to the LCD's own dots, so that it is not lost; one of
    // the terminal stays blank.
    return found.empty() && sign == hp75_sign::lcd ? lcd_dots(code) : found;
}

}  // namespace

const std::vector<hp75_screen_font>& hp75_screen_fonts() {
    // Made at the first call and unchanged afterwards, so indexes and references into it stay
    // good. The LCD needs no font from elsewhere and is added in any case, so the list is never
    // empty.
    static const std::vector<hp75_screen_font> fonts = [] {
        std::vector<hp75_screen_font> found;
        if (has_bitmap_font(BitmapFont::spleen))
            found.push_back({kinds::spleen, "Spleen 8x16", {}});
        if (has_bitmap_font(BitmapFont::terminus))
            found.push_back({kinds::terminus, "Terminal 8x16", {}});
        for (const ScreenFont& font : qd_screen_fonts())
            found.push_back({kinds::outline, font.name, font.font});
        found.push_back({kinds::lcd, "HP-75 LCD", {}});
        return found;
    }();
    return fonts;
}

int hp75_find_screen_font(const std::string& name) {
    const auto& fonts = hp75_screen_fonts();
    const auto found = std::ranges::find(fonts, name, &hp75_screen_font::name);
    // The -1 for an unknown name is no index; it must be replaced before it gets into a layout.
    return found == fonts.end() ? -1 : static_cast<int>(found - fonts.begin());
}

std::vector<uint8_t> hp75_draw_cell(const hp75_screen_font& font, hp75_sign sign, uint8_t code,
                                    int width, int height, bool underlined) {
    const std::string_view character = character_of(sign, code);
    Picture drawn(width, height);
    std::vector<uint8_t> cell;
    // The order matters: draw_outline runs only for an outline font and a sign that has a
    // character. If it fails, the dots are used, and dots_of finds them by sign and code.
    if (font.kind == kinds::outline && !character.empty() &&
        draw_outline(font.face, character, drawn)) {
        for (const uint32_t pixel : drawn.pixels) cell.push_back(static_cast<uint8_t>(pixel >> 24));
    } else {
        dots rows = dots_of(font, sign, code);
        // The LCD has a row of its own for it, as wide as the character.
        if (underlined && rows.size() == std::tuple_size_v<hp75_dots>) {
            // The last row gets the same five columns as lcd_dots uses. The mark is then cleared,
            // or a second line would be drawn across the whole cell.
            rows.back() = 0x1F << 2;
            underlined = false;
        }
        cell = scaled(rows, width, height);
    }
    if (underlined) underline(cell, width, height);
    return cell;
}
