// What is printed on a card in the calculator, made from its band.
#pragma once

#include "cards/band.h"
#include "cards/picture/artwork.h"

// The user's own cards are white; those of a collection are printed, dark with gold. `hp65` is the
// layout of the card. The skin's scale stays to be set.
qd_card_vector qd_card_vector_slot(const card_band& band, bool hp65);
