// The parts of a face that move when it prints: where the paper shows, and the printhead.
#pragma once

#include <optional>

#include "face/layout.h"
#include "paint/picture.h"

struct qd_printhead_art {
    qd_layout_printhead place;
    Picture head;  // of the size of place.rect, transparent around the head
    Picture bare;  // the face without the head, of the size of place.sweep
};

struct qd_paper_art {
    qd_rect slot;
    bool after_print = false;  // no paper shows before the first line
    std::optional<qd_printhead_art> printhead;
};

// Nothing for a face without paper, or one that cannot be painted.
std::optional<qd_paper_art> qd_face_prepare_printer(const qd_face& face,
                                                    const qd_face_layout& layout);
