// The lettering of cards: a small markup with fractions, key caps, accents, raised and lowered
// text. A size is the height of capitals in pixels, y the baseline.
//
//   \frac{A}{B}  \stack{A}{B}  \key{A}  \box{A}  \big{A}  \large{A}  \small{A}  \raise{A}
//   \dot{A}  \ddot{A}  \bar{A}  \vec{A}  \hat{A}  A^{B}  A_{B}  \var{x}
#pragma once

#include <string_view>
#include <vector>

#include "cards/picture/canvas.h"

struct LetteringPart;

// A text laid out for a canvas. Everything in it grows with the size.
class Lettering {
public:
    // `tracking` is the room after every character, in sizes.
    Lettering(const card_canvas& canvas, std::string_view markup, double tracking);
    ~Lettering();
    Lettering(Lettering&&) noexcept;
    Lettering& operator=(Lettering&&) noexcept;

    // Without the room after the last character.
    double ink_width(double size) const { return (width_ - tracking_) * size; }
    double width(double size) const { return width_ * size; }
    void draw(const card_canvas& canvas, uint32_t colour, double x, double y, double size) const;

private:
    std::vector<LetteringPart> parts_;
    LetteringStyle style_;
    double tracking_;
    double width_ = 0;
};

// Where the group ends whose text begins here: at its closing brace, or at the end of the text.
size_t end_of_group(std::string_view text);
