// The low-power board plays other models than the one that its faceplate was made for. The face
// then keeps its body and takes on the keys of the model that is played.
#pragma once

#include <memory>
#include <string>

#include "face/layout.h"

struct qd_face_guise {
    std::shared_ptr<const qd_face> face;  // of the model that is played; none: only the title
    std::string title;
    // The model has a row of lettered keys on top, which the shown face lacks. Its key codes are
    // ten higher then.
    std::string letters;
};

// False when the model's face cannot be laid out at this size; then nothing changes.
bool qd_face_apply_guise(const qd_face_guise& guise, qd_face_layout& layout);
