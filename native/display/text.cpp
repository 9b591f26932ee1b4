/*
 * Turns the segment words of a display into text. Each word is split into the segments of a mark
 * and those of a character; which bits are marks depends on the machine, and the rest is matched
 * against glyph tables. The joined places make the text, unless a reader is registered for the
 * architecture: then that one answers alone and the words are ignored. The table of readers is the
 * only state kept here, so a reader must be registered before the first text is asked for.
 */
#include "display/text.h"

#include <array>

#include "base/hp41_characters.h"
#include "engine/calcdef.h"
#include "engine/lowpower/lowpower.h"
#include "engine/nut/lcd_coconut.h"
#include "engine/tables.h"

namespace {

constexpr uint64_t all_segments = 0x1FFFF;
constexpr uint64_t bit(int n) { return uint64_t{1} << n; }

// The segments beside a character.
struct mark_segments {
    uint64_t point = 0, comma = 0, upper_point = 0;
    bool own_place = false;  // a mark stands where a character would
    uint64_t all() const { return point | comma | upper_point; }
};

// The platform is asked before the architecture, for its three mark bits differ from those of the
// other arch_nut machines. A mask left at 0 matches nothing, so that mark is never reported.
mark_segments marks_of(const sim_handle& sim) {
    if (sim.platform == platform_coconut) return {bit(14), bit(15), bit(16)};
    if (sim.arch == arch_cricket) return {bit(14), 0, bit(16), true};
    if (sim.arch == arch_nut || qd_lp_present(sim)) return {bit(7), bit(8)};
    if (!sim.display_char_gen) return {};
    const uint64_t point = (*sim.display_char_gen)['.'];
    // The comma keeps only the segments that it has beyond the point. A lit comma may thus light
    // both masks, which is why mark_in asks for the comma first.
    return {point, (*sim.display_char_gen)[','] & ~point, 0, sim.arch == arch_classic};
}

char mark_in(uint64_t word, const mark_segments& marks) {
    if (word & marks.upper_point) return ':';
    if (word & marks.comma) return ',';
    return word & marks.point ? '.' : 0;
}

// Segments a to g as bits 0 to 6. Where a digit and a letter look alike, it is a digit.
struct shape {
    uint8_t segments;
    char character;
};
// The first match wins, so the order decides between equal shapes.
constexpr shape shapes[] = {
    {0x00, ' '}, {0x3F, '0'}, {0x06, '1'}, {0x5B, '2'}, {0x4F, '3'}, {0x66, '4'}, {0x6D, '5'},
    {0x7D, '6'}, {0x07, '7'}, {0x27, '7'}, {0x7F, '8'}, {0x6F, '9'}, {0x67, '9'}, {0x40, '-'},
    {0x08, '_'}, {0x48, '='}, {0x77, 'A'}, {0x7C, 'b'}, {0x39, 'C'}, {0x58, 'c'}, {0x5E, 'd'},
    {0x79, 'E'}, {0x71, 'F'}, {0x3D, 'G'}, {0x76, 'H'}, {0x74, 'h'}, {0x30, 'I'}, {0x04, 'i'},
    {0x10, 'i'}, {0x1E, 'J'}, {0x0E, 'J'}, {0x38, 'L'}, {0x37, 'N'}, {0x54, 'n'}, {0x5C, 'o'},
    {0x73, 'P'}, {0x50, 'r'}, {0x78, 't'}, {0x3E, 'U'}, {0x1C, 'u'}, {0x6E, 'y'}, {0x63, '*'},
};

char seven_segment_character(const sim_handle& sim, uint64_t lit) {
    // The machine's own glyphs go first, as its segments may be numbered differently from the
    // table below. A blank skips them, or an entry of 0 would turn it into a digit.
    if (const auto* glyphs = sim.display_char_gen; glyphs && lit) {
        if (lit == (*glyphs)['-']) return '-';
        for (size_t digit = 0; digit < 10; ++digit)
            if (lit == (*glyphs)[digit] || lit == (*glyphs)['0' + digit])
                return static_cast<char>('0' + digit);
    }
    for (const shape& one : shapes)
        if (one.segments == lit) return one.character;
    return '?';
}

// Some of the HP-41's characters look alike, so its display chip is asked first.
std::string hp41_character(sim_handle& sim, int position, uint64_t lit) {
    if (!sim.display_char_gen) return "?";
    const auto& glyphs = *sim.display_char_gen;
    const auto looks_so = [&](size_t code) { return (glyphs[code] & 0x3FFF) == lit; };
    const int code = coconut_lcd_code(sim, position);
    // The chip's code counts only if its glyph is what is lit; otherwise the first character of
    // that look is taken.
    if (code >= 0 && looks_so(static_cast<size_t>(code)))
        return LCD_TO_UTF8[static_cast<size_t>(code)];
    if (!lit) return " ";
    for (size_t other = 0; other < LCD_TO_UTF8.size(); ++other)
        if (looks_so(other)) return LCD_TO_UTF8[other];
    return "?";
}

std::array<display_reader, arch_saturn + 1>& readers() {
    // Made on first use, so that registering works even while other files' static objects are
    // still being set up.
    static std::array<display_reader, arch_saturn + 1> table{};
    return table;
}

}  // namespace

std::vector<display_place> qd_display_places(sim_handle& sim, const segment_words& shown) {
    const mark_segments marks = marks_of(sim);
    std::vector<display_place> places;
    for (size_t n = 0; n < shown.size() && n < static_cast<size_t>(sim.display_digits); ++n) {
        // With the point on bit 7, 0x86 splits into the mark "." and 0x06, which the shapes read
        // as "1".
        const uint64_t lit = shown[n] & all_segments & ~marks.all();
        display_place place;
        place.mark = mark_in(shown[n], marks);
        // Where marks have their own place, a lone mark leaves the character empty and the text
        // gets "."; elsewhere it gets " .".
        if (sim.platform == platform_coconut)
            place.character = hp41_character(sim, static_cast<int>(n), lit);
        else if (lit || !place.mark || !marks.own_place)
            place.character = seven_segment_character(sim, lit);
        // In "running" the last letter has the shape of a 9.
        if (place.character == "9" && !places.empty() && places.back().character == "n")
            place.character = "g";
        places.push_back(std::move(place));
    }
    return places;
}

std::string qd_display_text(sim_handle& sim, const segment_words& shown) {
    if (const auto reader = readers()[static_cast<size_t>(sim.arch)]) return reader(sim);
    std::string text;
    for (const display_place& place : qd_display_places(sim, shown)) {
        text += place.character;
        if (place.mark) text += place.mark;
    }
    return text;
}

void qd_register_display_reader(int arch, display_reader reader) {
    readers()[static_cast<size_t>(arch)] = reader;
}
