// Pair kerning from a font's GPOS table, or from the kern table of fonts that have no GPOS.
#include <algorithm>
#include <bit>
#include <optional>

#include "paint/sfnt.h"

namespace {

constexpr uint32_t kern_feature = 0x6b65726e;  // "kern"
// Far more than fonts have, and few enough for a file made to keep us busy.
constexpr uint32_t most_lookups = 32, most_tables = 256;

// The index of the first of `count` sorted records whose key is not below the wanted one.
template <typename Key>
size_t lower_record(size_t count, uint32_t wanted, Key key) {
    // Gives back the original count when every key is below the wanted one, so callers must test
    // for that before they trust the record. Unsorted records can make it miss an entry, but the
    // range shrinks at each step, so it still ends.
    size_t low = 0;
    while (low < count) {
        size_t middle = (low + count) / 2;
        if (key(middle) < wanted)
            low = middle + 1;
        else
            count = middle;
    }
    return low;
}

std::optional<uint32_t> coverage_index(const SfntBytes& table, uint32_t glyph) {
    // Format 1 lists glyphs, and the position is the index. Format 2 lists ranges and is searched
    // by their last glyph; the start is then compared to rule out gaps. A range 40..49 whose index
    // starts at 12 gives 15 for glyph 43.
    size_t count = table.u16(2);
    if (table.u16(0) == 1) {
        size_t i = lower_record(count, glyph, [&](size_t n) { return table.u16(4 + n * 2); });
        if (i < count && table.u16(4 + i * 2) == glyph) return static_cast<uint32_t>(i);
    } else if (table.u16(0) == 2) {
        size_t i = lower_record(count, glyph, [&](size_t n) { return table.u16(6 + n * 6); });
        size_t range = 4 + i * 6;
        if (i < count && glyph >= table.u16(range))
            return table.u16(range + 4) + glyph - table.u16(range);
    }
    return std::nullopt;
}

uint32_t glyph_class(const SfntBytes& table, uint32_t glyph) {
    // The first format holds one class for each glyph from a starting glyph on, the other has
    // ranges. A glyph found in neither way belongs to class 0, which is a real class with its own
    // row or column in the pair matrix.
    if (table.u16(0) == 1) {
        uint32_t first = table.u16(2);
        return glyph >= first && glyph - first < table.u16(4) ? table.u16(6 + (glyph - first) * 2)
                                                              : 0;
    }
    size_t count = table.u16(2);
    size_t i = lower_record(count, glyph, [&](size_t n) { return table.u16(6 + n * 6); });
    size_t range = 4 + i * 6;
    return i < count && glyph >= table.u16(range) ? table.u16(range + 4) : 0;
}

// A pair table says nothing about glyphs that it does not cover; then the next one is asked.
std::optional<int> pair_value(const SfntBytes& table, uint32_t left, uint32_t right) {
    auto index = coverage_index(table.from(table.u16(2)), left);
    if (!index) return std::nullopt;
    uint32_t first = table.u16(4), second = table.u16(6);
    // Each bit set in a format word stands for one 16-bit number in the record. A first format of
    // 5 with a second of 0 makes records of 4 bytes with the advance at byte 2; a format of 4
    // alone makes 2 bytes with it at byte 0.
    size_t value_size = 2 * static_cast<size_t>(std::popcount(first) + std::popcount(second));
    size_t advance = 2 * static_cast<size_t>(std::popcount(first & 3));  // after x and y placement
    bool has_advance = first & 4;
    if (table.u16(0) == 1) {
        SfntBytes set = table.from(table.u16(10 + *index * size_t{2}));
        // Nothing is taken from the set until its index is known to be within the table's count.
        if (*index >= table.u16(8)) return std::nullopt;
        size_t count = set.u16(0), record = 2 + value_size;
        size_t i = lower_record(count, right, [&](size_t n) { return set.u16(2 + n * record); });
        // A pair that is not listed gives no value rather than 0, so that the next table is still
        // asked.
        if (i == count || set.u16(2 + i * record) != right) return std::nullopt;
        // A listed pair without an advance gives 0, which counts as an answer and ends the search.
        return has_advance ? set.s16(2 + i * record + 2 + advance) : 0;
    }
    if (table.u16(0) == 2) {
        // A matrix with a row for each left class and a column for each right class. Row 2, column
        // 3 with 5 columns and 2-byte values is entry 13, at byte 42. Once the left glyph is
        // covered, even a 0 from here keeps later tables from being asked.
        uint32_t row = glyph_class(table.from(table.u16(8)), left);
        uint32_t column = glyph_class(table.from(table.u16(10)), right);
        size_t columns = table.u16(14);
        if (row >= table.u16(12) || column >= columns) return std::nullopt;
        return has_advance ? table.s16(16 + (row * columns + column) * value_size + advance) : 0;
    }
    return std::nullopt;
}

// The first table with an answer wins, so a table of single pairs can make exceptions to a class
// table that comes after it.
std::optional<int> lookup_value(const SfntBytes& lookup, uint32_t left, uint32_t right) {
    for (size_t i = 0, n = std::min(lookup.u16(4), most_tables); i < n; ++i) {
        SfntBytes table = lookup.from(lookup.u16(6 + i * 2));
        uint32_t kind = lookup.u16(0);
        if (kind == 9) {  // a table further away than 16 bits reach
            kind = table.u16(2);
            table = table.from(table.u32(4));
        }
        // Tested after the step above, so that a pair table reached through the longer offset is
        // accepted too.
        if (kind != 2) continue;
        if (auto value = pair_value(table, left, right)) return value;
    }
    return std::nullopt;
}

// What the font does with Latin text in no language in particular.
SfntBytes latin_features(const SfntBytes& gpos) {
    constexpr uint32_t latin = 0x6c61746e, any = 0x44464c54;  // "latn", "DFLT"
    SfntBytes scripts = gpos.from(gpos.u16(4));
    for (uint32_t wanted : {latin, any})
        for (size_t i = 0, n = scripts.u16(0); i < n; ++i) {
            if (scripts.u32(2 + i * 6) != wanted) continue;
            SfntBytes script = scripts.from(scripts.u16(6 + i * 6));
            // A script without default language settings has 0 here. The search then goes on, so a
            // bare Latin entry still falls back to the default script.
            if (script.u16(0)) return script.from(script.u16(0));
        }
    return {};
}

int gpos_kerning(const SfntBytes& gpos, uint32_t left, uint32_t right) {
    // When no script fits, this is empty and reads as 0 features, so the kerning comes out as 0.
    SfntBytes used = latin_features(gpos);
    SfntBytes features = gpos.from(gpos.u16(6)), lookups = gpos.from(gpos.u16(8));
    int sum = 0;
    for (size_t i = 0, n = used.u16(4); i < n; ++i) {
        // Feature records are 6 bytes after a 2-byte count, so index 3 lies at byte 20.
        size_t record = 2 + used.u16(6 + i * 2) * size_t{6};
        if (features.u32(record) != kern_feature) continue;
        SfntBytes feature = features.from(features.u16(record + 4));
        for (size_t k = 0, m = std::min(feature.u16(2), most_lookups); k < m; ++k) {
            uint32_t index = feature.u16(4 + k * 2);
            if (index >= lookups.u16(0)) continue;
            SfntBytes lookup = lookups.from(lookups.u16(2 + index * size_t{2}));
            // Lookups add up, unlike the tables within one lookup, where the first answer stands.
            sum += lookup_value(lookup, left, right).value_or(0);
        }
        // Only the first kerning feature of the language is used; its lookups are not mixed with
        // those of another.
        break;
    }
    return sum;
}

int table_kerning(const SfntBytes& kern, uint32_t left, uint32_t right) {
    // Only the first subtable is looked at, and only if it holds plain horizontal pairs; anything
    // else means no kerning.
    if (kern.u16(0) != 0 || kern.u16(2) == 0 || kern.u16(8) != 1) return 0;  // horizontal pairs
    size_t count = kern.u16(10);
    // Both glyphs make one key, laid out like the first four bytes of a 6-byte record: left 5 and
    // right 7 give 0x00050007. One search then finds the pair, and the value follows at byte 4 of
    // the record.
    uint32_t pair = left << 16 | right;
    size_t i = lower_record(count, pair, [&](size_t n) { return kern.u32(18 + n * 6); });
    return i < count && kern.u32(18 + i * 6) == pair ? kern.s16(22 + i * 6) : 0;
}

}  // namespace

int sfnt_kerning(const SfntTables& tables, uint32_t left, uint32_t right) {
    // A GPOS table settles the matter even when it has no kerning for the pair: the result is then
    // 0, and the kern table is not consulted.
    if (!tables.gpos.empty()) return gpos_kerning(tables.gpos, left, right);
    return tables.kern.empty() ? 0 : table_kerning(tables.kern, left, right);
}
