// The build names the files, in the X window system's format for compiled bitmap fonts (PCF).
#include "paint/bitmap_fonts.h"

#include <map>
#include <string_view>

// The assembler copies the file into read-only data between two labels, and .previous returns to
// the section in use before. The names are extern "C" so that they match the labels.
#define EMBED(name, file)                                                                         \
    asm(".section .rodata\n" #name "_first:\n.incbin \"" file "\"\n" #name "_end:\n.previous\n"); \
    extern "C" const char name##_first[], name##_end[]
// The distance between the labels is the file's size. The view stays valid as long as the program
// runs.
#define EMBEDDED(name) \
    std::string_view(name##_first, static_cast<size_t>(name##_end - name##_first))

#ifdef QDQ_SPLEEN
EMBED(spleen_font, QDQ_SPLEEN);
#endif
#ifdef QDQ_TERMINUS
EMBED(terminus_font, QDQ_TERMINUS);
#endif

namespace {

using glyphs = std::map<char32_t, bitmap_glyph>;

// A table of the file. Numbers behind its first one have the byte order that this names.
class table {
public:
    // Searches the file's directory, whose entries of 16 bytes begin at byte 8, with the kind at
    // 0, the size at 8 and the offset at 12. Without a match the table stays empty, and its
    // numbers are all 0.
    table(std::string_view file, uint32_t wanted) {
        const table header(file);
        for (size_t n = 0; n < header.number(4, 4); ++n) {
            const size_t row = 8 + 16 * n;
            if (header.number(row, 4) == wanted)
                bytes = file.substr(header.number(row + 12, 4), header.number(row + 8, 4));
        }
        // A table's format has its low byte first whatever order it names, so it is read through a
        // table whose own format is still 0.
        const table little(bytes);
        format = little.number(0, 4);
    }

    uint32_t format = 0;

    // 0 behind the table's end.
    uint32_t number(size_t at, int size) const {
        constexpr uint32_t high_byte_first = 4;
        uint32_t value = 0;
        for (int n = 0; n < size; ++n) {
            // The highest byte comes first into the value: 12 34 is 0x1234 with the high byte
            // first, else 0x3412.
            const size_t from =
                at + static_cast<size_t>(format & high_byte_first ? n : size - 1 - n);
            value = value << 8 | (from < bytes.size() ? static_cast<uint8_t>(bytes[from]) : 0);
        }
        return value;
    }

private:
    // Takes the bytes as they are, without a search, which the other constructor needs for reading
    // the directory.
    explicit table(std::string_view all) : bytes(all) {}
    std::string_view bytes;
};

// Mirrors the dots of a row: 0x03 becomes 0xC0.
uint8_t reversed(uint8_t byte) {
    uint8_t out = 0;
    for (int n = 0; n < 8; ++n) out = static_cast<uint8_t>(out << 1 | (byte >> n & 1));
    return out;
}

// Every character fills its cell, so that the bitmaps alone say what it looks like.
[[maybe_unused]] glyphs read_font(std::string_view file) {
    constexpr uint32_t bitmaps = 8, encodings = 32;
    constexpr uint32_t high_bit_first = 8, row_padding = 3, no_glyph = 0xFFFF;
    const table map(file, encodings), pictures(file, bitmaps);
    const uint32_t count = pictures.number(4, 4);
    const uint32_t first_low = map.number(4, 2), last_low = map.number(6, 2);
    const uint32_t first_high = map.number(8, 2), last_high = map.number(10, 2);
    // The low two bits give the bytes that a row is padded to: 1, 2, 4 or 8. Only the first of
    // them is read below.
    const size_t row = size_t{1} << (pictures.format & row_padding);
    // Behind format and count stand an offset of 4 bytes for each glyph and four sizes: with 256
    // glyphs the dots begin at 8 + 1024 + 16 = 1048.
    const size_t data = 8 + 4 * size_t{count} + 16;
    glyphs found;
    // Behind the format, 4 bytes, and five numbers of 2 bytes each.
    size_t entry = 14;
    for (uint32_t high = first_high; high <= last_high; ++high)
        for (uint32_t low = first_low; low <= last_low; ++low, entry += 2) {
            const uint32_t index = map.number(entry, 2);
            // Also ends the matter for an empty table, where count is 0. The entry moves on in the
            // loop's head, so a skipped character does not shift the next ones.
            if (index == no_glyph || index >= count) continue;
            const size_t at = data + pictures.number(8 + 4 * size_t{index}, 4);
            bitmap_glyph glyph;
            for (size_t n = 0; n < glyph.size(); ++n) {
                const auto dots = static_cast<uint8_t>(pictures.number(at + n * row, 1));
                glyph[n] = pictures.format & high_bit_first ? dots : reversed(dots);
            }
            // High byte 0x25 and low byte 0x00 make the character 0x2500.
            found.emplace(high << 8 | low, glyph);
        }
    return found;
}

// Both fonts are read at the first call, whichever is asked for, and kept from then on. One that
// is not built in is an empty map, so has_bitmap_font is false and bitmap_character finds nothing.
const glyphs& glyphs_of(BitmapFont font) {
    static const glyphs spleen =
#ifdef QDQ_SPLEEN
        read_font(EMBEDDED(spleen_font));
#else
        {};
#endif
    static const glyphs terminus =
#ifdef QDQ_TERMINUS
        read_font(EMBEDDED(terminus_font));
#else
        {};
#endif
    return font == BitmapFont::spleen ? spleen : terminus;
}

}  // namespace

bool has_bitmap_font(BitmapFont font) { return !glyphs_of(font).empty(); }

std::optional<bitmap_glyph> bitmap_character(BitmapFont font, char32_t character) {
    const glyphs& all = glyphs_of(font);
    const auto found = all.find(character);
    if (found == all.end()) return std::nullopt;
    return found->second;
}
