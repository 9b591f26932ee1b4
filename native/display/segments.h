// A digit display as it shines on the picture of its face: from the words that the calculator's
// display chip reports to inked pixels. Segments a to q of a digit are bits 0 to 16 of its word;
// bit 17 of word n lights annunciator n.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "engine/sim.h"
#include "face/kml.h"
#include "face/shapes.h"
#include "paint/picture.h"
#include "paint/segment_coverage.h"

class SegmentDisplay {
public:
    SegmentDisplay() = default;
    // `cell` covers one digit cell of the skin; `annunciators` is a picture of the display's size
    // with all of them inked, of which only the alpha counts.
    SegmentDisplay(const kml_t& skin, qd_segment_coverage cell, Picture annunciators);

    // Takes over what the display shows now; the parts of the picture that look different.
    std::vector<qd_rect> show(const segment_words& words);
    // Inks what is lit inside `part` of the picture, over the bare face.
    void paint(const Canvas& picture, const qd_rect& part) const;

private:
    struct Digit {
        qd_rect place;  // of its cell
        uint32_t lit = 0;
        std::vector<uint8_t> mask;
    };
    struct Annunciator {
        size_t number = 0;
        qd_rect place;
        bool lit = false;
    };
    uint32_t lit_segments(size_t digit, uint64_t word) const;

    qd_segment_coverage cell_;
    qd_rect inked_;  // the part of a cell that its segments reach
    Picture annunciator_ink_;
    qd_rect glass_;
    uint32_t ink_ = 0;
    uint32_t sign_ =
        0;  // the segment that shows the minus of the first word, if it is a special one
    std::vector<Digit> digits_;
    std::vector<Annunciator> annunciators_;
};
