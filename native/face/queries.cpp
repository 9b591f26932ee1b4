/*
 * Answers questions about a loaded face and changes two of its settings, the Compact view and the
 * size of the outside picture. A null face gives zero, null or nothing. The design sizes follow
 * the compact flag, so a caller has to ask for them again after qd_face_set_compact.
 */
#include "face/queries.h"

#include <cmath>

namespace {

int rounded(double length) { return static_cast<int>(std::lround(length)); }

// The range test stands first, so a number outside bold to book never indexes font_paths. Such a
// number means regular, as does a weight whose path is empty.
qd_weight weight_or_regular(const qd_face& face, int weight) {
    const bool own = weight >= QD_WEIGHT_BOLD && weight <= QD_WEIGHT_BOOK &&
                     !face.font_paths[static_cast<size_t>(weight)].empty();
    return own ? static_cast<qd_weight>(weight) : QD_WEIGHT_REGULAR;
}

}  // namespace

int qd_face_design_width(const qd_face* face) {
    if (!face) return 0;
    // The crop is read without a test because qd_face_set_compact leaves the flag alone on a face
    // that has none. A crop 600 wide with a band of 100 taken out is shown 500 wide.
    return rounded(face->compact ? face->crop->w - face->band_x.length : face->width);
}

int qd_face_design_height(const qd_face* face) {
    if (!face) return 0;
    return rounded(face->compact ? face->crop->h - face->band_y.length : face->height);
}

int qd_face_whole_height(const qd_face* face) { return face ? rounded(face->height) : 0; }

FontRef qd_face_font_data(const qd_face* face, int weight) {
    return face ? face->fonts[weight_or_regular(*face, weight)] : nullptr;
}

std::string qd_face_font(const qd_face* face, int weight) {
    return face ? face->font_paths[weight_or_regular(*face, weight)] : std::string();
}

std::optional<qd_weighted_text> qd_face_text(const qd_face* face, size_t index) {
    if (!face) return std::nullopt;
    if (index < face->items.size()) {
        const qd_face_item& item = face->items[index];
        return qd_weighted_text{item.text, item.weight};
    }
    // What remains counts from the first annunciator: with 10 items, index 12 is annunciator 2.
    index -= face->items.size();
    if (index >= face->annunciators.size()) return std::nullopt;
    return qd_weighted_text{face->annunciators[index].text, QD_WEIGHT_REGULAR};
}

std::optional<uint32_t> qd_face_colour(const qd_face* face, std::string_view name) {
    if (face)
        for (const auto& entry : face->palette)
            if (entry.name == name) return entry.colour;
    return std::nullopt;
}

void qd_face_set_compact(qd_face* face, bool on) {
    // A call that changes nothing returns here, so it does not throw away a source size that still
    // holds.
    if (!face || !face->crop || face->compact == on) return;
    face->compact = on;
    // The outside picture showed the other view.
    face->source_width = face->source_height = 0;
}

void qd_face_set_source_size(qd_face* face, int width, int height) {
    if (!face) return;
    face->source_width = width;
    face->source_height = height;
}

qd_face* qd_face_pick(qd_face* a, qd_face* b, int width, int height) {
    // With fewer than two faces, or a target that is empty or square, there is nothing to choose
    // and the first comes back as it is, null included.
    if (!a || !b || width <= 0 || height <= 0 || width == height) return a;
    const auto landscape = [](const qd_face& face) { return face.width >= face.height; };
    // The second face wins only if the first does not suit and the two differ. A target of 800 by
    // 400 takes a landscape second face over a portrait first one, but of two portrait faces it
    // keeps the first. A square face counts as landscape.
    const bool suits = landscape(*a) == (width > height);
    return !suits && landscape(*b) != landscape(*a) ? b : a;
}
