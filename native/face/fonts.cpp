/*
 * Opens the fonts named by a face into its weight slots, then checks that the face's texts can be
 * drawn with them. The checks read the opened fonts, so they come second. The first problem ends
 * the work and is returned with a line of the face file, while fonts opened before it stay in the
 * face.
 */
#include "face/fonts.h"

#include <algorithm>

#include "base/files.h"
#include "base/text.h"
#include "paint/embedded_fonts.h"

namespace {

constexpr const char* weight_names[] = {"regular", "bold", "medium", "book"};
constexpr size_t largest_font = 4 << 20;

// Without a separator find_last_of gives npos, and npos + 1 wraps to 0, so the whole path counts
// as the name.
std::string file_of(const std::string& path) { return path.substr(path.find_last_of("/\\") + 1); }

// A file beside the face comes before a font of the same name that the program has.
FontRef open_named_font(const std::string& path, FontFault& fault) {
    if (!file_exists(path))
        if (FontRef brought = qd_embedded_font(file_of(path))) return brought;
    // A missing file with no built-in namesake also ends here, so its failure is reported the same
    // way. A file that exists but cannot be opened does not fall back to a built-in font.
    return open_font_file(path, &fault);
}

std::string why_not(const std::string& path, FontFault fault, const char* weight) {
    // The file is read once more just to choose the message: 11 bytes or fewer count as
    // unreadable.
    const auto bytes = read_whole(path, largest_font);
    if (!bytes || bytes->size() <= 11)
        return "cannot read font file: " + std::string(cut_at_character(file_of(path), 260));
    return fault == FontFault::broken ? format_text("invalid font structure in %s weight", weight)
                                      : "font file is not a usable TrueType font";
}

// The font's own line, where the text has none.
std::optional<qd_font_fault> lacks_text(const qd_face& face, const std::string& text,
                                        qd_weight weight, int line = 0) {
    // A weight without a font is checked against the regular one; if that is not open either, the
    // text passes unchecked.
    const qd_weight used = face.fonts[weight] ? weight : QD_WEIGHT_REGULAR;
    const FontRef& font = face.fonts[used];
    if (!font || font_has_text(*font, text)) return std::nullopt;
    return qd_font_fault{format_text("The %s font lacks a character of the text \"%s\".",
                                     weight_names[used], text.c_str()),
                         line ? line : face.font_lines[used]};
}

}  // namespace

std::optional<qd_font_fault> qd_face_open_fonts(qd_face& face) {
    for (size_t i = 0; i < face.fonts.size(); ++i) {
        if (face.font_paths[i].empty()) continue;
        FontFault fault = FontFault::none;
        face.fonts[i] = open_named_font(face.font_paths[i], fault);
        if (!face.fonts[i])
            return qd_font_fault{why_not(face.font_paths[i], fault, weight_names[i]),
                                 face.font_lines[i]};
    }
    for (const qd_face_item& item : face.items)
        if (item.kind == QD_ITEM_TEXT)
            if (auto fault = lacks_text(face, item.text, item.weight, static_cast<int>(item.line)))
                return fault;
    for (const qd_face_annunciator& one : face.annunciators)
        if (auto fault = lacks_text(face, one.text, one.weight)) return fault;
    return std::nullopt;
}

double qd_face_text_width(const qd_face& face, const std::string& text, double size) {
    return std::max(0.0, qd_raster_text_width(face.fonts[QD_WEIGHT_REGULAR], text, size));
}
