// The paper as it creeps out of the printer on the calculator's face. Where the face has a
// printhead, it writes each line from left to right before the paper moves on.
#pragma once

#include <functional>
#include <optional>

#include "display/paper.h"
#include "display/paper_text.h"
#include "face/printer_art.h"

// Draws whole lines with a font in place of dots: how much ink each pixel has, at `scale` pixels a
// dot. Cells that are no characters stay empty.
using paper_band = std::function<bool(unsigned first_line, int lines, int scale, uint8_t* ink)>;

// The ink of the lines that show, fine enough to be scaled to the face.
struct paper_ink {
    int scale = 1;  // pixels a dot
    int first_row = 0, rows = 0;
    std::vector<uint8_t> coverage;
};
paper_ink ink_of_paper(const Paper& paper, const PrinterCharacters& characters, int first_line,
                       int lines, const paper_band& band, int scale);

class FacePaper {
public:
    // For another face or size; lines that are on their way stay so.
    void set_art(std::optional<qd_paper_art> art) { art_ = std::move(art); }

    void line_arrived();
    void reset() { behind_ = 0; }  // the paper stands still
    bool advance(double seconds);  // true when something moved
    bool moving() const { return behind_ > 0; }

    struct View {
        qd_rect slot;
        int rows = 0;      // of dots that fit into the slot
        double first = 0;  // the first of them, from the top of the roll
    };
    // Nothing while the face shows no paper.
    std::optional<View> view(const Paper& paper) const;
    qd_rect area() const;      // all that printing paints again
    int pixels_a_dot() const;  // rounded up

    // Over the face without paper.
    void paint(const Paper& paper, const paper_ink& ink, uint32_t colour, const Canvas& picture,
               const qd_rect& part) const;

private:
    double written() const;  // how much of the newest line, 0 to 1
    double fed() const;      // how far the paper has moved on since, 0 to 1
    void paint_head(const Paper& paper, uint32_t colour, const Canvas& picture,
                    const qd_rect& part) const;

    std::optional<qd_paper_art> art_;
    double behind_ = 0;  // lines that are not out yet
};
