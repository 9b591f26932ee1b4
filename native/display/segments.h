// A digit display as it shines on the picture of its face: from the words that the calculator's
// display chip reports to inked pixels. Segments a to q of a digit are bits 0 to 16 of its word;
// bit 17 of word n lights annunciator n.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "display/text.h"
#include "engine/sim.h"
#include "face/kml.h"
#include "face/shapes.h"
#include "paint/font.h"
#include "paint/picture.h"
#include "paint/segment_coverage.h"

class SegmentDisplay {
public:
    SegmentDisplay() = default;
    // `cell` covers one digit cell of the skin; `annunciators` is a picture of the display's size
    // with all of them lit.
    SegmentDisplay(const kml_t& skin, qd_segment_coverage cell, Picture annunciators);

    // Draws characters with a font; points and commas stay segments. None: segments alone.
    void set_font(FontRef font);
    bool has_font() const { return font_ != nullptr; }

    // Takes over what the display shows now; the parts of the picture that look different. A font
    // needs the characters too.
    std::vector<qd_rect> show(const segment_words& words,
                              const std::vector<display_place>& characters = {});
    // Inks what is lit inside `part` of the picture, over the bare face.
    void paint(const Canvas& picture, const qd_rect& part) const;

private:
    struct Digit {
        qd_rect place;  // of its cell
        uint32_t lit = 0;
        std::string character;  // drawn with the font
        std::vector<uint8_t> mask;
    };
    struct Annunciator {
        size_t number = 0;
        qd_rect place;
        bool lit = false;
    };
    uint32_t lit_segments(size_t digit, uint64_t word) const;
    const std::vector<uint8_t>& drawn_character(const std::string& character);

    qd_segment_coverage cell_;
    qd_rect inked_;  // the part of a cell that its segments reach
    Picture annunciator_art_;
    qd_rect glass_;
    uint32_t ink_ = 0;
    // The segment that shows the minus of the first word, if it is a special one.
    uint32_t sign_ = 0;
    std::vector<Digit> digits_;
    std::vector<Annunciator> annunciators_;
    FontRef font_;
    std::map<std::string, std::vector<uint8_t>> drawn_characters_;
};
