// From a face's design units to the pixels of a picture.
#pragma once

#include <optional>

#include "face/face.h"

// A design point (x, y) lies at (x * scale_x + offset_x, y * scale_y + offset_y).
struct qd_face_xform {
    double scale_x = 1, scale_y = 1;
    double scale = 1;  // the smaller one, for what keeps its shape
    double offset_x = 0, offset_y = 0;
    bool stretched = false;  // the scales differ, and anchored controls keep their shape
};

// The face, or its Compact view, centred in a picture of this size.
qd_face_xform resolve_xform(const qd_face& face, double width, double height);

// The same for one control, which its Compact group, the removed bands and its anchor move.
qd_face_xform control_xform(const qd_face& face, const qd_face_xform& whole, int group,
                            const std::optional<qd_stretch_anchor>& anchor, double x, double y);

// The box of all segment outlines in a digit cell; nothing when it has no area.
std::optional<qd_extent> glyph_design_box(const qd_face& face);
