// Questions about a loaded face. Every one takes no face for an answer of nothing.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "face/face.h"

// Size of what is shown, the Compact view or the whole canvas, in whole design units.
int qd_face_design_width(const qd_face* face);
int qd_face_design_height(const qd_face* face);
int qd_face_whole_height(const qd_face* face);

// The font of a weight and its file, or the regular one where the face has none of that weight.
FontRef qd_face_font_data(const qd_face* face, int weight);
std::string qd_face_font(const qd_face* face, int weight);

// Texts are numbered over all items, then the annunciators; an item that is no text has an empty
// one.
struct qd_weighted_text {
    std::string_view text;
    qd_weight weight = QD_WEIGHT_REGULAR;
};
std::optional<qd_weighted_text> qd_face_text(const qd_face* face, size_t index);

std::optional<uint32_t> qd_face_colour(const qd_face* face, std::string_view name);

void qd_face_set_compact(qd_face* face, bool on);
void qd_face_set_source_size(qd_face* face, int width, int height);

// Of two faces of one calculator, the one whose orientation suits the target.
qd_face* qd_face_pick(qd_face* a, qd_face* b, int width, int height);

// Whether two faces can stand for the same calculator; `message` says why not.
bool qd_face_compatible(const qd_face* a, const qd_face* b, std::string* message = nullptr);
