/*
 * Reads the directory of a font file, checks the tables that later code relies on, and chooses the
 * character map to use. The tables are views into the caller's bytes, not copies, so those bytes
 * must outlive them. The lookups for glyphs and advances lean on the checks made while reading, so
 * call them only after read_sfnt() has returned none.
 */
#include "paint/sfnt.h"

#include <algorithm>

namespace {

// Packs the four letters in the order in which the file stores them, so a tag compares directly
// with a big-endian word. Short names need their trailing space, as in "CFF ".
constexpr uint32_t tag(const char (&name)[5]) {
    return static_cast<uint32_t>(name[0]) << 24 | static_cast<uint32_t>(name[1]) << 16 |
           static_cast<uint32_t>(name[2]) << 8 | static_cast<uint32_t>(name[3]);
}

struct TableName {
    uint32_t name;
    SfntBytes SfntTables::*table;
    size_t least;  // bytes that are read without looking
};
// A least size of 0 leaves the check to others: loca, for one, is measured against the glyph count
// once that is known.
constexpr TableName table_names[] = {
    {tag("head"), &SfntTables::head, 54}, {tag("hhea"), &SfntTables::hhea, 36},
    {tag("hmtx"), &SfntTables::hmtx, 4},  {tag("maxp"), &SfntTables::maxp, 6},
    {tag("cmap"), &SfntTables::cmap, 4},  {tag("loca"), &SfntTables::loca, 0},
    {tag("glyf"), &SfntTables::glyf, 0},  {tag("CFF "), &SfntTables::cff, 4},
    {tag("OS/2"), &SfntTables::os2, 0},   {tag("kern"), &SfntTables::kern, 0},
    {tag("GPOS"), &SfntTables::gpos, 0},
};

// Full Unicode before the basic plane before the private ways of older and symbol fonts.
int preference(uint32_t platform, uint32_t encoding, uint32_t format) {
    bool unicode = platform == 0 || (platform == 3 && (encoding == 1 || encoding == 10));
    bool symbol = platform == 3 && encoding == 0;
    if (format == 12 && unicode) return 5;
    if (format == 4 && unicode) return 4;
    if (format == 6 && unicode) return 3;
    if (format == 4 && symbol) return 2;
    if (format == 0 || format == 6) return 1;
    // Rank 0 is never chosen, since a map must beat a best that starts at 0.
    return 0;
}

uint32_t find_character(const SfntBytes& map, uint32_t c) {
    switch (map.u16(0)) {
        case 0:
            return c < 256 ? map.u8(6 + c) : 0;
        case 6: {
            // The lower bound is tested first, because the unsigned difference would wrap for a
            // smaller character.
            uint32_t first = map.u16(6), count = map.u16(8);
            return c >= first && c - first < count ? map.u16(10 + (c - first) * 2) : 0;
        }
        case 4: {
            if (c > 0xffff) return 0;
            size_t segments = map.u16(6) / 2;
            // Four parallel arrays with a spare word after the first: 3 segments put the ends at
            // 14, the starts at 22, the deltas at 28 and the offsets at 34.
            size_t ends = 14, starts = ends + segments * 2 + 2, deltas = starts + segments * 2,
                   offsets = deltas + segments * 2;
            // Finds the first segment that does not end before the character. If that one starts
            // after it, the character lies in a gap.
            size_t low = 0, high = segments;
            while (low < high) {
                size_t middle = (low + high) / 2;
                if (map.u16(ends + middle * 2) < c)
                    low = middle + 1;
                else
                    high = middle;
            }
            uint32_t start = map.u16(starts + low * 2);
            if (low == segments || c < start) return 0;
            uint32_t delta = map.u16(deltas + low * 2), offset = map.u16(offsets + low * 2);
            // The sum wraps at 16 bits, which lets a delta act as negative: 0x41 with delta 0xffe3
            // gives glyph 0x24.
            if (offset == 0) return (c + delta) & 0xffff;
            // The offset counts from the place of its own entry in the file, hence that position
            // in the sum. A 0 found there means no glyph and must not have the delta added.
            uint32_t glyph = map.u16(offsets + low * 2 + offset + (c - start) * 2);
            return glyph ? (glyph + delta) & 0xffff : 0;
        }
        case 12: {
            // The count is capped by what the map could hold, whatever it claims. A group of
            // 100..109 that starts at glyph 50 turns character 103 into glyph 53.
            size_t low = 0, high = std::min<size_t>(map.u32(12), map.size() / 12);
            while (low < high) {
                size_t middle = (low + high) / 2, group = 16 + middle * 12;
                if (c < map.u32(group))
                    high = middle;
                else if (c > map.u32(group + 4))
                    low = middle + 1;
                else
                    return map.u32(group + 8) + (c - map.u32(group));
            }
            return 0;
        }
        default:
            return 0;
    }
}

}  // namespace

SfntFault read_sfnt(std::string_view bytes, SfntTables& tables) {
    SfntBytes file{bytes};
    tables.file = file;
    uint32_t kind = file.u32(0);
    if (kind != 0x00010000 && kind != tag("true") && kind != tag("OTTO"))
        return SfntFault::not_a_font;
    size_t count = file.u16(4);
    if (!file.has(12, count * 16)) return SfntFault::broken;
    for (size_t i = 0; i < count; ++i) {
        size_t entry = 12 + i * 16;
        size_t offset = file.u32(entry + 8), length = file.u32(entry + 12);
        for (const TableName& known : table_names) {
            if (known.name != file.u32(entry)) continue;
            // Checked once here, so a table's view cannot leave the file. Tables that are not in
            // the list are passed over unchecked.
            if (!file.has(offset, length) || length < known.least) return SfntFault::broken;
            tables.*known.table = file.part(offset, length);
        }
    }
    bool outlines = !tables.cff.empty() || (!tables.glyf.empty() && !tables.loca.empty());
    if (tables.head.empty() || tables.hhea.empty() || tables.hmtx.empty() || tables.maxp.empty() ||
        tables.cmap.empty() || !outlines)
        return SfntFault::not_a_font;

    tables.glyph_count = tables.maxp.u16(4);
    tables.units_per_em = tables.head.u16(18);
    tables.advance_count = tables.hhea.u16(34);
    // An advance count of 0 would make the subtraction in sfnt_advance() wrap around.
    if (tables.glyph_count == 0 || tables.units_per_em < 16 || tables.units_per_em > 16384 ||
        tables.advance_count == 0 || !tables.hmtx.has(0, tables.advance_count * size_t{4}))
        return SfntFault::broken;
    if (!tables.glyf.empty()) {
        uint32_t format = tables.head.u16(50);
        size_t entry = format == 0 ? 2 : 4;
        if (format > 1 || !tables.loca.has(0, (tables.glyph_count + size_t{1}) * entry))
            return SfntFault::broken;
        // There is one offset more than there are glyphs, so that the last glyph has an end too.
        // Rising offsets within glyf mean that no glyph gets a negative length. The short format
        // stores halves: 100 stands for byte 200.
        size_t before = 0;
        for (size_t i = 0; i <= tables.glyph_count; ++i) {
            size_t at = format == 0 ? tables.loca.u16(i * 2) * size_t{2} : tables.loca.u32(i * 4);
            if (at < before || at > tables.glyf.size()) return SfntFault::broken;
            before = at;
        }
    }

    int best = 0;
    for (size_t i = 0, n = tables.cmap.u16(2); i < n; ++i) {
        size_t entry = 4 + i * 8;
        SfntBytes map = tables.cmap.from(tables.cmap.u32(entry + 4));
        int rank = preference(tables.cmap.u16(entry), tables.cmap.u16(entry + 2), map.u16(0));
        // Only a higher rank replaces the choice, so of two equally good maps the first stays.
        if (map.empty() || rank <= best) continue;
        best = rank;
        tables.characters = map;
    }
    return best ? SfntFault::none : SfntFault::not_a_font;
}

uint32_t sfnt_glyph_index(const SfntTables& tables, char32_t character) {
    uint32_t glyph = find_character(tables.characters, character);
    // Symbol fonts keep their characters in the private area.
    if (!glyph && character < 256) glyph = find_character(tables.characters, 0xf000 + character);
    // An index past the glyph count from a faulty map turns into 0, so callers get a glyph that
    // the tables do have.
    return glyph < tables.glyph_count ? glyph : 0;
}

int sfnt_advance(const SfntTables& tables, uint32_t glyph) {
    // With 3 entries, glyph 10 uses entry 2, at byte 8. The advance is the first half of the four
    // bytes and is in font units.
    return static_cast<int>(tables.hmtx.u16(std::min(glyph, tables.advance_count - 1) * size_t{4}));
}
