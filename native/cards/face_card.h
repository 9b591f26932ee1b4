// The card as it lies on the face of the open calculator: its picture, or its texts on the card's
// dark stock, which the window letters.
#pragma once

#include <functional>
#include <optional>

#include "cards/band.h"
#include "cards/geometry.h"
#include "cards/picture/artwork.h"
#include "paint/picture.h"

struct qdq_app;

// The artwork that a collection has for its card; none: it is made from the band.
using FindCardArtwork = std::function<std::optional<qd_card_vector>(const card_band&)>;

struct FaceCard {
    unsigned revision = 0;  // of the slot that it was made for
    qd_card_vector artwork;
    bool text_side = false;  // shown in place of the picture
};
// Made anew when the card has changed. Only for a calculator with a card.
FaceCard& qd_face_card(qdq_app& app, const FindCardArtwork& find = {});

// Turns it to its other side when that point of the calculator's picture lies on it.
bool qd_face_card_turn(qdq_app& app, int x, int y);

// The part `band` of the face, which fills `face`, both in pixels of the window. The canvas has the
// band's size. False when the card cannot be shown there.
bool qd_face_card_paint(qdq_app& app, const Canvas& canvas, const qd_rect& face,
                        const qd_rect& band);
// Cuts what was painted there to the card's outline. Both are premultiplied.
bool qd_face_card_cut(qdq_app& app, const Canvas& canvas, const qd_rect& face, const qd_rect& band);
