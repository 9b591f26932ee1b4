// Small labels on the keys of a laid-out face, which name the keys of the computer that press them.
#pragma once

#include <string>
#include <vector>

#include "face/layout.h"

struct qd_key_label {
    int code = 0;
    std::string name, second;  // a key with one name has no second
};
constexpr int qd_paper_button_code = 255;  // labels the button that advances the paper

// Labels every key that is on the face, and dims its own legends under the label.
void qd_face_apply_keymap(const std::vector<qd_key_label>& labels, qd_face_layout& layout);
