// The build names the files that it found; the assembler takes them in whole.
#include "paint/embedded_fonts.h"

#include <string_view>

#define EMBED(name, file)                                                                         \
    asm(".section .rodata\n" #name "_first:\n.incbin \"" file "\"\n" #name "_end:\n.previous\n"); \
    extern "C" const char name##_first[], name##_end[]
#define EMBEDDED(name) \
    std::string_view(name##_first, static_cast<size_t>(name##_end - name##_first))

#ifdef QDQ_BOLD_TEXT
EMBED(bold_font, QDQ_BOLD_TEXT);
#endif
#ifdef QDQ_BOLD_SIGNS
EMBED(bold_signs_font, QDQ_BOLD_SIGNS);
#endif
#ifdef QDQ_INCONSOLATA
EMBED(inconsolata_font, QDQ_INCONSOLATA);
#endif
#ifdef QDQ_JETBRAINS_MONO
EMBED(jetbrains_mono_font, QDQ_JETBRAINS_MONO);
#endif

FontRef qd_bold_font_for(std::string_view text) {
    static const std::vector<FontRef> fonts = {
#ifdef QDQ_BOLD_TEXT
        open_font(std::string(EMBEDDED(bold_font))),
#endif
#ifdef QDQ_BOLD_SIGNS
        open_font(std::string(EMBEDDED(bold_signs_font))),
#endif
    };
    for (const FontRef& font : fonts)
        if (font && font_has_text(*font, text)) return font;
    return nullptr;
}

const std::vector<ScreenFont>& qd_screen_fonts() {
    static const std::vector<ScreenFont> fonts = [] {
        std::vector<ScreenFont> found;
        [[maybe_unused]] const auto add = [&](const char* name, std::string_view bytes) {
            if (FontRef font = open_font(std::string(bytes)))
                found.push_back({name, std::move(font)});
        };
#ifdef QDQ_INCONSOLATA
        add("Inconsolata", EMBEDDED(inconsolata_font));
#endif
#ifdef QDQ_JETBRAINS_MONO
        add("JetBrains Mono", EMBEDDED(jetbrains_mono_font));
#endif
        return found;
    }();
    return fonts;
}
