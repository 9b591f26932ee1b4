// A card as it lies in the calculator's card holder: only what its opening shows is lettered, and
// lettering that would meet the opening's edge moves into it.
#pragma once

#include <vector>

#include "cards/picture/artwork.h"
#include "cards/picture/canvas.h"

// The opening through which a card is seen, in pixels of the holder.
struct qd_card_polygon {
    std::vector<qd_point> points;  // none, or 3 to 32
    bool on_stock = false;         // the card covers the whole holder, as on the HP-97
};

struct card_counters {
    int placed = 0;   // elements
    int refused = 0;  // there was no room for them
};

// How it lies there.
struct card_in_holder {
    const qd_card_polygon* window = nullptr;
    const qd_card_vector* artwork = nullptr;
    card_counters* counters = nullptr;
    int card_x = 0, card_y = 0;  // of the card's picture in that of the holder
    int card_rows = 0;           // of the holder that the card covers
    int holder_width = 0, holder_height = 0;
    int top_limit = 0;  // rows of the card that the holder hides
    bool turned_over = false;
    bool handheld = false;  // the window of a handheld calculator
    bool bottom_aligned = false;
};

// Whether ink lies in the opening and off the code squares.
bool ink_fits(const card_canvas& canvas, const InkBox& ink);
// The same, after moving what the canvas draws into the opening where that is possible.
bool ink_place(card_canvas& canvas, const InkBox& ink);

template <class Draw>
InkBox measure_ink(const card_canvas& canvas, const Draw& draw) {
    InkBox ink;
    card_canvas measuring = canvas;
    measuring.ink_box = &ink;
    draw(measuring);
    return ink;
}

// Draws an element, in a holder only where it can be seen whole.
template <class Draw>
void paint_placed(const card_canvas& canvas, const Draw& draw) {
    card_canvas target = canvas;
    if (canvas.in_holder) {
        const InkBox ink = measure_ink(canvas, draw);
        if (ink.empty()) return;
        const bool placed = ink_place(target, ink);
        if (card_counters* counters = canvas.in_holder->counters)
            ++(placed ? counters->placed : counters->refused);
        if (!placed) return;
    }
    draw(target);
}

// The same for marks that do not move.
template <class Draw>
void paint_fitted(const card_canvas& canvas, const Draw& draw) {
    if (!canvas.in_holder || ink_fits(canvas, measure_ink(canvas, draw))) draw(canvas);
}
