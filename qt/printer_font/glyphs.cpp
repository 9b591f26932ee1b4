// Lists the characters of the thermal printers for make_font.py: a code point and the five columns
// of dots, bit 0 the topmost.
#include <cstdio>
#include <map>
#include <string_view>

#include "base/hp41_characters.h"
#include "engine/printer_font.h"

namespace {

char32_t code_point(std::string_view text) {
    char32_t code = static_cast<unsigned char>(text[0]);
    if (code >= 0x80) code &= 0x3F >> (text.size() - 1);
    for (const char byte : text.substr(1)) code = code << 6 | (byte & 0x3F);
    return code;
}

// Signs that only the desktop models print.
const std::map<char32_t, printer_glyph> desktop_signs = {
    {U'√', {0x10, 0x20, 0x7F, 0x01, 0x01}}, {U'²', {0x00, 0x09, 0x0D, 0x0A, 0x00}},
    {U'ˣ', {0x00, 0x05, 0x02, 0x05, 0x00}}, {U'≤', {0x00, 0x44, 0x4A, 0x51, 0x00}},
    {U'⇄', {0x22, 0x72, 0x22, 0x27, 0x22}}, {U'÷', {0x08, 0x08, 0x2A, 0x08, 0x08}},
};

}  // namespace

int main() {
    std::map<char32_t, printer_glyph> glyphs = desktop_signs;
    for (size_t code = helios_chargen.size(); code-- > 0;) {
        if (code >= ' ' && code < 'z') glyphs.insert({code, helios_chargen[code]});
        glyphs.insert({code_point(HP82143A_TO_UTF8[code]), helios_chargen[code]});
    }
    for (const auto& [code, columns] : glyphs) {
        std::printf("%x", static_cast<unsigned>(code));
        for (const unsigned column : columns) std::printf(" %x", column);
        std::printf("\n");
    }
}
