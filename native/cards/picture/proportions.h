// What all pictures of cards share: their shape, and where the keys' columns lie on a card.
#pragma once

#include <cmath>

#include "cards/picture/artwork.h"

namespace card_proportion {
constexpr double length = 6.45;           // of a card, to its height
constexpr double design = length / 6.19;  // the design's height, to that of a picture
}  // namespace card_proportion

inline int whole_pixels(double value) { return static_cast<int>(std::lround(value)); }

// Parts of the card's length: the way from key to key, and the centre of key A.
inline double column_pitch_of(const qd_card_vector& card) {
    return card.column_pitch > 0 ? card.column_pitch / 10000.0 : card.hp65 ? 0.1705 : 0.172;
}
inline double column_a_of(const qd_card_vector& card) {
    return card.column_a > 0 ? card.column_a / 10000.0 : card.hp65 ? 0.147 : 0.142;
}
