/*
 * Turns one glyph into path points by way of stb_truetype, after walking through all the data that
 * the library will read. Fonts without a glyf table have their charstring followed by
 * charstring_ends. The others go through glyf_sound, which descends into compound glyphs and
 * passes simple ones to simple_sound, with one Budget for the whole glyph. Only then is the
 * library's font record filled in by hand and the shape asked for, so the checks must stay ahead
 * of that call.
 */
#include "paint/glyph_outline.h"

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-function"
#pragma GCC diagnostic ignored "-Wunused-parameter"
#pragma GCC diagnostic ignored "-Wmissing-field-initializers"
#pragma GCC diagnostic ignored "-Wsign-compare"
#pragma GCC diagnostic ignored "-Wcast-qual"
#define STB_TRUETYPE_IMPLEMENTATION
#define STBTT_STATIC
// The library's own assertions are switched off, so nothing but the checks in front of it stops
// bad data.
#define STBTT_assert(x) ((void)0)
#include <stb/stb_truetype.h>
#pragma GCC diagnostic pop

namespace {

// Two neighbouring entries of loca bound a glyph. The short format stores half the position:
// entries 100 and 130 mean bytes 200 to 260 of glyf.
SfntBytes glyf_entry(const SfntTables& tables, uint32_t glyph) {
    const SfntBytes& loca = tables.loca;
    bool words = tables.head.u16(50) == 0;
    size_t from = words ? loca.u16(glyph * size_t{2}) * size_t{2} : loca.u32(glyph * size_t{4});
    size_t to =
        words ? loca.u16(glyph * size_t{2} + 2) * size_t{2} : loca.u32(glyph * size_t{4} + 4);
    return tables.glyf.part(from, to - from);
}

// Points and parts that a glyph may still use, over all levels: a few nested compounds can name
// each other's parts a billion times.
struct Budget {
    // Points and parts are used up for good, while a level is given back once its compound is
    // done.
    int points = 30'000;
    int parts = 256;
    int levels = 6;
};

// Every byte that a simple outline asks for lies in the glyph, and each contour has the points that
// its first one needs.
bool simple_sound(const SfntBytes& glyph, size_t contours, Budget& budget) {
    size_t ends = 10, count = 0;
    for (size_t i = 0; i < contours; ++i) {
        // The table names the last point of each contour, so + 1 gives the points so far. They
        // must grow, which leaves no contour empty.
        size_t end = glyph.u16(ends + i * 2) + size_t{1};
        if (end <= count) return false;
        count = end;
    }
    budget.points -= static_cast<int>(count);
    if (budget.points < 0) return false;
    size_t at = ends + contours * 2;
    // Skips the instructions: two bytes of length and then that many bytes.
    at += 2 + glyph.u16(at);
    size_t coordinates = 0, contour = 0, contour_start = 0;
    for (size_t i = 0; i < count;) {
        if (!glyph.has(at, 1)) return false;
        uint32_t flags = glyph.u8(at++);
        size_t repeat = 1;
        // The next byte tells how many further points share these flags: a 3 there makes 4 points
        // in all.
        if (flags & 8) repeat += glyph.u8(at++);
        // A coordinate takes one byte when its short bit is set, none when it repeats the previous
        // one, and otherwise two.
        size_t x = flags & 2 ? 1 : flags & 16 ? 0 : 2, y = flags & 4 ? 1 : flags & 32 ? 0 : 2;
        // Stops at the last point even if the repeat count goes on. As i stays below count,
        // contour stays within the table of ends.
        for (; repeat && i < count; --repeat, ++i) {
            coordinates += x + y;
            size_t end = glyph.u16(ends + contour * 2);
            // A single control point has no neighbour to start from.
            if (i == contour_start && i == end && !(flags & 1)) return false;
            if (i == end) {
                contour_start = i + 1;
                ++contour;
            }
        }
    }
    // `at` is now behind the flags, where all x and then all y coordinates lie.
    return glyph.has(at, coordinates);
}

bool glyf_sound(const SfntTables& tables, uint32_t index, Budget& budget) {
    if (index >= tables.glyph_count) return false;
    SfntBytes glyph = glyf_entry(tables, index);
    // A glyph without bytes, such as a space, is sound and has no outline.
    if (glyph.empty()) return true;
    if (!glyph.has(0, 10)) return false;
    int contours = glyph.s16(0);
    if (contours == 0) return true;
    if (contours > 0)
        return glyph.has(10, static_cast<size_t>(contours) * 2 + 2) &&
               simple_sound(glyph, static_cast<size_t>(contours), budget);
    // Also ends compounds that name themselves. On failure the levels need not be given back,
    // because the whole glyph is refused.
    if (budget.levels == 0) return false;
    --budget.levels;
    uint32_t flags = 0;
    size_t at = 10;
    do {
        flags = glyph.u16(at);
        uint32_t part = glyph.u16(at + 2);
        // Flags and glyph number take 4 bytes, the offsets 4 or 2, and the scale 0, 2, 4 or 8.
        // Flags 1, 2 and 8 together make 4 + 4 + 2 = 10.
        size_t length = 4 + (flags & 1 ? 4 : 2) +
                        (flags & 8     ? 2
                         : flags & 64  ? 4
                         : flags & 128 ? 8
                                       : 0);
        bool offset_by_distance = flags & 2;  // the other way, by matching points, is not drawn
        if (!glyph.has(at, length) || !offset_by_distance || --budget.parts < 0 ||
            !glyf_sound(tables, part, budget))
            return false;
        at += length;
    } while (flags & 32);
    ++budget.levels;
    return true;
}

stbtt__buf stb_bytes(const SfntBytes& bytes) {
    return stbtt__new_buf(bytes.data.data(), bytes.size());
}

}  // namespace

std::optional<std::vector<qd_path_point>> glyph_outline(const SfntTables& tables,
                                                        const CffParts& cff, uint32_t glyph) {
    stbtt_fontinfo info{};
    info.data = reinterpret_cast<unsigned char*>(const_cast<char*>(tables.file.data.data()));
    info.numGlyphs = static_cast<int>(tables.glyph_count);
    // Without a glyf table the outlines are charstrings, and the library takes them from these
    // four buffers.
    if (tables.glyf.empty()) {
        if (!charstring_ends(cff, glyph)) return std::nullopt;
        info.cff = stb_bytes(tables.cff);
        info.charstrings = stb_bytes(cff.charstrings);
        info.gsubrs = stb_bytes(cff.global_subrs);
        info.subrs = stb_bytes(cff.local_subrs);
    } else {
        Budget budget;
        if (!glyf_sound(tables, glyph, budget)) return std::nullopt;
        // The library wants positions from the start of the file. The tables point into the file's
        // bytes, so the difference of the pointers gives them.
        info.glyf = static_cast<int>(tables.glyf.data.data() - tables.file.data.data());
        info.loca = static_cast<int>(tables.loca.data.data() - tables.file.data.data());
        info.indexToLocFormat = static_cast<int>(tables.head.u16(50));
    }
    stbtt_vertex* vertices = nullptr;
    int count = stbtt_GetGlyphShape(&info, static_cast<int>(glyph), &vertices);
    // Stays empty for a glyph that draws nothing, which is a valid result, unlike the nullopt for
    // unsound data.
    std::vector<qd_path_point> points;
    for (int i = 0; i < count; ++i) {
        const stbtt_vertex& v = vertices[i];
        // Indexed by the library's vertex types, which run from 1 to 4.
        constexpr int32_t ops[] = {0, QD_PATH_MOVE, QD_PATH_LINE, QD_PATH_QUAD, QD_PATH_CUBIC};
        if (v.type >= 1 && v.type <= 4)
            points.push_back({ops[v.type], double(v.x), double(v.y), double(v.cx), double(v.cy),
                              double(v.cx1), double(v.cy1)});
    }
    stbtt_FreeShape(&info, vertices);
    return points;
}
