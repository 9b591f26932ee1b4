// Painting the open calculator's face: in the size of a window, and anew when it is to look
// different.
#pragma once

#include <optional>

#include "face/shapes.h"

struct qd_face;
struct qdq_app;

// The face for a window of this size: the one in its orientation, unless the user locked one.
qd_face* face_for(const qdq_app&, int width, int height);

// Paints the face in exactly this size. On failure the picture before stays.
bool qd_set_render_size(qdq_app&, int width, int height);
// Where the face lies in a picture of this size, and its orientation there.
struct FacePlace {
    qd_rect rect;
    char orientation = 0;
};
std::optional<FacePlace> qd_face_rect(const qdq_app&, int width, int height);
// As large as the size allows, in the design's own proportions.
bool qd_set_render_size_fitted(qdq_app&, int width, int height);

// Paints the shown face again, as the user's choices now want it. On failure the picture before
// stays.
bool view_rebuild(qdq_app&);

// Begins to paint the face in a size that is likely to be asked for next; `soon`: very likely.
// False when there is nothing to paint.
bool qd_paint_ahead(qdq_app&, int width, int height, bool soon = false);
enum class kept_size { no, ready, in_work };
kept_size qd_render_size_kept(const qdq_app&, int width, int height);
