#include "face/fonts.h"

#include <algorithm>

#include "base/files.h"
#include "base/text.h"

namespace {

constexpr const char* weight_names[] = {"regular", "bold", "medium", "book"};
constexpr size_t largest_font = 4 << 20;

std::string why_not(const std::string& path, FontFault fault, const char* weight) {
    const auto bytes = read_whole(path, largest_font);
    if (!bytes || bytes->size() <= 11)
        return "cannot read font file: " +
               std::string(cut_at_character(path.substr(path.find_last_of("/\\") + 1), 260));
    return fault == FontFault::broken ? format_text("invalid font structure in %s weight", weight)
                                      : "font file is not a usable TrueType font";
}

bool has_text(const qd_face& face, const std::string& text, qd_weight weight,
              std::string& message) {
    const FontRef& font = face.fonts[weight] ? face.fonts[weight] : face.fonts[QD_WEIGHT_REGULAR];
    if (!font || font_has_text(*font, text)) return true;
    message = format_text("The %s font lacks a character of the text \"%s\".", weight_names[weight],
                          text.c_str());
    return false;
}

}  // namespace

bool qd_face_fonts_valid(qd_face& face, std::string& message) {
    for (size_t i = 0; i < face.fonts.size(); ++i) {
        if (face.font_paths[i].empty()) continue;
        FontFault fault = FontFault::none;
        face.fonts[i] = open_font_file(face.font_paths[i], &fault);
        if (face.fonts[i]) continue;
        message = why_not(face.font_paths[i], fault, weight_names[i]);
        return false;
    }
    return std::all_of(face.items.begin(), face.items.end(),
                       [&](const qd_face_item& item) {
                           return item.kind != QD_ITEM_TEXT ||
                                  has_text(face, item.text, item.weight, message);
                       }) &&
           std::all_of(face.annunciators.begin(), face.annunciators.end(),
                       [&](const qd_face_annunciator& one) {
                           return has_text(face, one.text, one.weight, message);
                       });
}

double qd_face_text_width(const qd_face& face, const std::string& text, double size) {
    return std::max(0.0, qd_raster_text_width(face.fonts[QD_WEIGHT_REGULAR], text, size));
}
