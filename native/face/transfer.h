// The road from a laid-out face into the skin record that everything else reads.
#pragma once

#include "face/kml.h"
#include "face/layout.h"

// Fills an empty skin, or moves the controls of one that a compatible face filled. False when the
// skin does not have what the layout shows; it may then be written in part.
bool apply_kml(kml_t& kml, const qd_face_layout& layout);
