// The pictures that others ask for, made from one painting of the whole card.
#include <algorithm>
#include <cmath>

#include "cards/picture/card.h"
#include "cards/picture/proportions.h"

namespace {

// The part of the card's height that shows above the keys.
struct Band {
    // Both are shares of the height of the painted card.
    double top, height;
};
Band band_of(const qd_card_vector& card) {
    const double from =
        card.band_from >= 1 && card.band_from <= 8999 ? card.band_from / 10000.0 : 0.46;
    // The design is about 1.042 times as high as the picture, and places below the cut move up by
    // the excess. A start of 0.46 becomes 0.4793, or 0.4373 when it is below the cut.
    const bool below_cut = from > card_cut_line(card);
    const double top =
        card_proportion::design * from - (below_cut ? card_proportion::design - 1 : 0);
    return {top, 0.9687399030694668 - top};
}

}  // namespace

bool qd_card_vector_paint(const qd_card_vector& card, const Canvas& picture, uint32_t outside) {
    if (picture.empty() || picture.width < 16 || picture.height < 4) return false;
    paint_card(card, picture, outside);
    return true;
}

bool qd_card_vector_paint_key(const qd_card_vector& card, int column, const Canvas& picture) {
    if (column < 0 || column > 4 || picture.empty()) return false;
    const uint32_t ground = qd_card_vector_ground(card);
    // The ground is laid before the remaining checks, so the picture is already filled if one of
    // them fails.
    std::fill_n(picture.pixels, ptrdiff_t{picture.width} * picture.height, ground);

    const Band band = band_of(card);
    const double pitch = column_pitch_of(card);
    // This is the card's length in pixels at which both the band's height and one column fit. A
    // picture of 60 by 40 with a pitch of 0.172 and a band of 0.5314 allows about 349 by width and
    // 486 by height, so 349 is taken.
    const double size =
        std::min(picture.height * card_proportion::length / band.height, picture.width / pitch);
    // The negated form also refuses a size that is not a number, and the upper bound limits the
    // painting's memory.
    if (!(size >= 16 && size <= 20000)) return false;
    Picture whole(whole_pixels(size), whole_pixels(size / card_proportion::length));
    if (!qd_card_vector_paint(card, whole, ground)) return false;

    const int left = whole_pixels(((column - 0.5) * pitch + column_a_of(card)) * whole.width);
    const int top = whole_pixels(band.top * whole.height);
    const int columns = whole_pixels(pitch * whole.width);
    const int rows = whole_pixels(band.height * whole.height);
    for (int k = 0; k < rows; ++k)
        for (int i = 0; i < columns; ++i) {
            const int from_x = left + i, from_y = top + k;
            // The cut-out is centred. Rounding can make it larger than the picture, hence the
            // bounds on the target as well as on the source.
            const int to_x = (picture.width - columns) / 2 + i;
            const int to_y = (picture.height - rows) / 2 + k;
            if (from_x >= 0 && from_x < whole.width && from_y >= 0 && from_y < whole.height &&
                to_x >= 0 && to_x < picture.width && to_y >= 0 && to_y < picture.height)
                picture.row(to_y)[to_x] = Canvas(whole).row(from_y)[from_x];
        }
    return true;
}

// `from_a` is where the centre of key A lies in the picture and `pitch` the way from key to key,
// both in pixels. On failure the picture is left untouched.
bool qd_card_vector_paint_strip(const qd_card_vector& card, const Canvas& picture, double from_a,
                                double pitch) {
    if (picture.empty() || !(pitch > 7)) return false;
    const double share = column_pitch_of(card), length = pitch / share;
    if (!(length >= 16 && length <= 20000)) return false;
    const uint32_t ground = qd_card_vector_ground(card);
    const int width = whole_pixels(length);
    Picture whole(width, whole_pixels(width / card_proportion::length));
    if (!qd_card_vector_paint(card, whole, ground)) return false;

    const bool high = card.hp65 || (!card.from_slot && !card.reversible);
    // This row of the card comes to the middle of the picture.
    const double middle = (high ? 0.26017770597738293 : 0.3021809369951534) * whole.height;
    for (int i = 0; i < picture.height; ++i) {
        const double y = std::floor(i + 0.5 - picture.height / 2.0 + middle);
        for (int j = 0; j < picture.width; ++j) {
            // The factor before the bracket makes up for the rounded length: a pitch of 50 at a
            // share of 0.172 gives 291 pixels instead of 290.7, hence a factor of about 1.001.
            const double x = std::floor(share * whole.width / pitch * (j + 0.5 - from_a) +
                                        whole.width * column_a_of(card));
            // The bounds are tested on the floating values, so the casts below see nothing out of
            // range.
            const bool inside = x >= 0 && x < whole.width && y >= 0 && y < whole.height;
            picture.row(i)[j] =
                inside ? Canvas(whole).row(static_cast<int>(y))[static_cast<int>(x)] : ground;
        }
    }
    return true;
}
