// The steps of laying out a face, in the order in which qd_face_resolve takes them.
#pragma once

#include "face/layout.h"

int to_pixel(double position);

// Rounds edges, never sizes, so that areas that touch in the design touch in the picture.
qd_rect map_box(const qd_box& box, const qd_face_xform& xform);

// The digit cells and annunciators. False when a window could not show them.
bool place_display_contents(const qd_face& face, bool preview, qd_face_layout& layout);

void place_items(const qd_face& face, qd_face_layout& layout);
