// The font compiled into the program. The build names the file; the assembler takes it in whole.
#include <string>

#include "paint/font.h"

asm(R"(
    .section .rodata
label_font_first:
    .incbin ")" QDQ_LABEL_FONT R"("
label_font_end:
    .previous
)");
extern "C" const char label_font_first[], label_font_end[];

FontRef qd_card_font_heros() {
    static const FontRef font = open_font(std::string(label_font_first, label_font_end));
    return font;
}
