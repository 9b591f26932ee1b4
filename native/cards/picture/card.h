// Pictures of magnetic cards: whole, the part above one key, and as a card lies in a calculator.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "cards/picture/artwork.h"
#include "cards/picture/holder.h"
#include "paint/outline.h"
#include "paint/picture.h"

// A card's outline: rounded corners, and a clipped one for each notch. Bit 0 is side 1's.
qd_ring qd_card_vector_outline(bool hp65, unsigned notches, double width, double height);
// Gives what lies outside of the outline another colour, which may be transparent.
void qd_card_vector_clip(const Canvas& picture, bool hp65, unsigned notches, uint32_t outside);

uint32_t qd_card_vector_ground(const qd_card_vector& card);
// Where a band is cut out of the design, as a part of its height.
double card_cut_line(const qd_card_vector& card);

// The whole card, in colours that are not premultiplied. False for a picture that is too small.
bool qd_card_vector_paint(const qd_card_vector& card, const Canvas& picture, uint32_t outside);
// The part of its band that lies above a key, 0 to 4.
bool qd_card_vector_paint_key(const qd_card_vector& card, int column, const Canvas& picture);
// Rows through the middle of the card's band, so that key A has its centre at column_a and the next
// one lies `pitch` pixels on.
bool qd_card_vector_paint_strip(const qd_card_vector& card, const Canvas& picture, double column_a,
                                double pitch);

// A card in the calculator's card holder.
struct CardHolder {
    bool handheld = true;                     // all but the HP-97
    const qd_card_polygon* window = nullptr;  // none: the whole picture
    double key_a = 0, key_e = 0;              // the centres of the keys below it
};
// The picture shows the holder; what the card leaves free is transparent. False when the keys lie
// so that no card fits.
bool qd_card_vector_inserted_in_holder(const qd_card_vector& card, const Canvas& picture,
                                       const CardHolder& holder, card_counters* counters = nullptr);

// Paints the card for a picture of its size. Without a holder and columns: by itself.
void paint_card(const qd_card_vector& card, const Canvas& picture, uint32_t outside,
                const card_in_holder* place = nullptr, double column_x = 0,
                double column_pitch = 0);
