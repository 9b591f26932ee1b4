// The build names the files that it found; the assembler takes them in whole.
#include "paint/embedded_fonts.h"

#include <string_view>

// The section switch puts the bytes among the read-only data, and .previous goes back to where the
// compiler was. The labels are plain assembler names, so the declarations need extern "C" to match
// them.
#define EMBED(name, file)                                                                         \
    asm(".section .rodata\n" #name "_first:\n.incbin \"" file "\"\n" #name "_end:\n.previous\n"); \
    extern "C" const char name##_first[], name##_end[]
// No zero ends the bytes, so the length has to come from the distance between the two labels.
#define EMBEDDED(name) \
    std::string_view(name##_first, static_cast<size_t>(name##_end - name##_first))

#ifdef QDQ_BOLD_TEXT
EMBED(bold_font, QDQ_BOLD_TEXT);
#endif
#ifdef QDQ_BOLD_SIGNS
EMBED(bold_signs_font, QDQ_BOLD_SIGNS);
#endif
#ifdef QDQ_BOLD_ITALIC
EMBED(bold_italic_font, QDQ_BOLD_ITALIC);
#endif
#ifdef QDQ_PLAIN_SIGNS
EMBED(plain_signs_font, QDQ_PLAIN_SIGNS);
#endif
#ifdef QDQ_INCONSOLATA
EMBED(inconsolata_font, QDQ_INCONSOLATA);
#endif
#ifdef QDQ_JETBRAINS_MONO
EMBED(jetbrains_mono_font, QDQ_JETBRAINS_MONO);
#endif

FontRef qd_embedded_font(std::string_view file_name) {
    struct named_font {
        std::string_view path;  // as the build found it
        std::string_view bytes;
    };
    static const std::vector<named_font> fonts = {
#ifdef QDQ_BOLD_TEXT
        {QDQ_BOLD_TEXT, EMBEDDED(bold_font)},
#endif
#ifdef QDQ_BOLD_SIGNS
        {QDQ_BOLD_SIGNS, EMBEDDED(bold_signs_font)},
#endif
#ifdef QDQ_PLAIN_SIGNS
        {QDQ_PLAIN_SIGNS, EMBEDDED(plain_signs_font)},
#endif
    };
    const auto is_it = [&](std::string_view path) {
        // Compares what follows the last slash. Without a slash, rfind gives npos, and npos + 1 is
        // 0, so the whole path counts.
        return path.substr(path.rfind('/') + 1) == file_name;
    };
#ifdef QDQ_LABEL_FONT
    if (is_it(QDQ_LABEL_FONT)) return qd_card_font_heros();
#endif
    // open_font gets a copy of the bytes, but finds a font that is already open by its content, so
    // repeated calls share one while it is in use.
    for (const named_font& font : fonts)
        if (is_it(font.path)) return open_font(std::string(font.bytes));
    return nullptr;
}

// Opened at the first call and kept until the program ends. The static makes other threads wait
// until all three are filled.
const LetteringFonts& qd_lettering_fonts() {
    static const LetteringFonts fonts = [] {
        LetteringFonts found;
#ifdef QDQ_BOLD_TEXT
        found.text = open_font(std::string(EMBEDDED(bold_font)));
#endif
#ifdef QDQ_BOLD_SIGNS
        found.signs = open_font(std::string(EMBEDDED(bold_signs_font)));
#endif
#ifdef QDQ_BOLD_ITALIC
        found.variables = open_font(std::string(EMBEDDED(bold_italic_font)));
#endif
        // The list holds pointers so that the label font lands in the members themselves. Fonts
        // that did not open are replaced as well as those that were not embedded.
        for (FontRef* font : {&found.text, &found.signs, &found.variables})
            if (!*font) *font = qd_card_font_heros();
        return found;
    }();
    return fonts;
}

// One font must have the whole text, as the two are not mixed. The text font goes first, so the
// signs font serves just the texts that the first cannot write.
FontRef qd_bold_font_for(std::string_view text) {
    const LetteringFonts& fonts = qd_lettering_fonts();
    for (const FontRef& font : {fonts.text, fonts.signs})
        if (font_has_text(*font, text)) return font;
    return nullptr;
}

const std::vector<ScreenFont>& qd_screen_fonts() {
    static const std::vector<ScreenFont> fonts = [] {
        std::vector<ScreenFont> found;
        // Without either font in the build nothing calls this, hence maybe_unused. A font that
        // does not open is left out of the list.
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
