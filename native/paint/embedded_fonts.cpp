// The build names the files that it found; the assembler takes them in whole.
#include "paint/embedded_fonts.h"

#include <string_view>

#define EMBED(name, file)                                                                         \
    asm(".section .rodata\n" #name "_first:\n.incbin \"" file "\"\n" #name "_end:\n.previous\n"); \
    extern "C" const char name##_first[], name##_end[]
#define EMBEDDED(name) \
    std::string_view(name##_first, static_cast<size_t>(name##_end - name##_first))

#ifdef QDQ_BOLD_FONT
EMBED(bold_font, QDQ_BOLD_FONT);
#endif
#ifdef QDQ_INCONSOLATA
EMBED(inconsolata_font, QDQ_INCONSOLATA);
#endif
#ifdef QDQ_JETBRAINS_MONO
EMBED(jetbrains_mono_font, QDQ_JETBRAINS_MONO);
#endif

FontRef qd_bold_font() {
#ifdef QDQ_BOLD_FONT
    static const FontRef font = open_font(std::string(EMBEDDED(bold_font)));
    return font;
#else
    return nullptr;
#endif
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
