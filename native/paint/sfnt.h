// The tables of a TrueType or OpenType file, read so that no offset in the file can lead out of it.
#pragma once

#include <cstdint>
#include <string_view>

// Big-endian numbers; what lies outside the bytes reads as 0.
struct SfntBytes {
    std::string_view data;

    bool has(size_t at, size_t count) const {
        return at <= data.size() && count <= data.size() - at;
    }
    uint32_t get(size_t at, size_t count) const {
        if (!has(at, count)) return 0;
        uint32_t value = 0;
        for (size_t i = 0; i < count; ++i) value = value << 8 | static_cast<uint8_t>(data[at + i]);
        return value;
    }
    uint32_t u8(size_t at) const { return get(at, 1); }
    uint32_t u16(size_t at) const { return get(at, 2); }
    int32_t s16(size_t at) const { return static_cast<int16_t>(get(at, 2)); }
    uint32_t u32(size_t at) const { return get(at, 4); }
    SfntBytes from(size_t at) const {
        return {at <= data.size() ? data.substr(at) : std::string_view()};
    }
    SfntBytes part(size_t at, size_t count) const {
        return {has(at, count) ? data.substr(at, count) : std::string_view()};
    }
    bool empty() const { return data.empty(); }
    size_t size() const { return data.size(); }
};

struct SfntTables {
    SfntBytes file, head, hhea, hmtx, maxp, cmap, loca, glyf, cff, os2, kern, gpos;
    uint32_t glyph_count = 0;
    uint32_t units_per_em = 0;
    uint32_t advance_count = 0;  // entries of hmtx; the glyphs after them share the last
    SfntBytes characters;        // the cmap subtable in use
};

enum class SfntFault { none, not_a_font, broken };
SfntFault read_sfnt(std::string_view file, SfntTables& tables);

// 0 when the font has no glyph for the character.
uint32_t sfnt_glyph_index(const SfntTables& tables, char32_t character);
int sfnt_advance(const SfntTables& tables, uint32_t glyph);
// How much the pair moves together, in font units, mostly negative.
int sfnt_kerning(const SfntTables& tables, uint32_t left, uint32_t right);
