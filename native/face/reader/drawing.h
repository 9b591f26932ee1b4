// The parts of drawing statements that several of them take.
#pragma once

#include "face/reader/reader.h"

namespace face_file {

// Appends a drawing that belongs where the reader stands: tag, Compact group, stretch anchor.
qd_face_item& add_item(reader& r, qd_item_kind kind);

// Reads a clause that starts at f[at] with "texture", and leaves `at` behind it.
void texture_clause(qd_texture& texture, fields f, size_t& at);

// How far the drawing reaches. Texts are measured, for they lie around or beside their point.
qd_extent artwork_extent(const qd_face& face, const qd_face_item& item);

// X Y after the word "uniform".
qd_point uniform_point(fields f, size_t at);

// Two axes, each a coordinate or "-" for one that stretches freely.
std::optional<qd_point_anchor> parse_point_anchor(fields two);

}  // namespace face_file
