/*
 * Reads the drawing of one character into a 64-bit pattern, either as segment letters or as bitmap
 * dots. The generator's kind picks the function that adds each character, and the result is stored
 * under the reader's current_char.
 */
#include "engine/calcdef_patterns.h"

#include <cctype>

namespace {
// A letter lights its segment, a point stands for a dark one.
bool add_segment(definition_reader& reader, uint64_t& pattern, char c) {
    // The letter alone chooses the bit, not its position: "a.c" gives 5, and so does "ca.".
    if (c >= 'a' && c <= 'z')
        pattern |= uint64_t{1} << (c - 'a');
    else if (c != '.')
        return reader.fail("invalid character '%c' in segments", c);
    return true;
}

// The first dot ends up as the highest bit.
bool add_dot(definition_reader& reader, uint64_t& pattern, char c) {
    if (c != '.' && c != '*') return reader.fail("invalid character '%c' in bitmap", c);
    // "*.*" gives binary 101, which is 5.
    pattern = pattern << 1 | (c == '*');
    return true;
}
}  // namespace

bool read_char_pattern(definition_reader& reader, char_generator& gen, std::string_view text) {
    uint64_t pattern = 0;
    int count = 0;
    for (const char c : text) {
        // Blanks and line breaks do not count, so a bitmap can be drawn row by row.
        if (std::isspace(static_cast<unsigned char>(c))) continue;
        if (!(gen.bitmap ? add_dot : add_segment)(reader, pattern, c)) return false;
        ++count;
    }
    // Dark places count too, and a wrong total leaves the stored pattern untouched.
    if (count != gen.count)
        return reader.fail(gen.bitmap ? "char %02x incorrect bitmap pixel count %d, should be %d"
                                      : "char %02x incorrect segment count %d, should be %d",
                           static_cast<unsigned>(reader.current_char), count, gen.count);
    gen.patterns[static_cast<size_t>(reader.current_char)] = pattern;
    return true;
}
