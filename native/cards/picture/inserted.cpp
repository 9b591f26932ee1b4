// The card in the holder: as long as the keys below it ask for, with its columns above them.
#include <algorithm>
#include <cmath>
#include <optional>

#include "cards/picture/card.h"
#include "cards/picture/proportions.h"
#include "paint/raster.h"

namespace {

// Where the card goes. `height` counts the rows of the painted picture and `rows` those it takes
// in the holder; copy_into converts between them. Without an `opening`, the card is painted with
// no regard to the holder.
struct Placed {
    int width = 0, height = 0;  // of the card's picture
    int x = 0, y = 0;           // of it in the holder
    int rows = 0;               // of the holder that it covers
    int top_limit = 0;          // rows of the card that stay hidden
    bool bottom_aligned = false;
    double column_pitch = 0;
    std::optional<qd_card_polygon> opening;  // in which lettering is placed
};

qd_card_polygon whole_picture(int width, int height) {
    const double right = width, bottom = height;
    return {{{0, 0}, {right, 0}, {right, bottom}, {0, bottom}}};
}

// Where a window is open on all of these rows.
struct Room {
    int left, right;
};
// Narrows the full width by each edge that crosses the rows and rounds the result inwards. The
// right limit may come out below the left one, so callers compare the difference with the length
// they need.
Room open_room(const qd_card_polygon& window, double top, double bottom, int width) {
    const size_t count = window.points.size();
    double turning = 0;  // twice the area; its sign tells which way the points go round
    for (size_t i = 0; i < count; ++i) {
        const qd_point &a = window.points[i], &b = window.points[(i + 1) % count];
        turning += a.x * b.y - b.x * a.y;
    }
    double left = 0, right = width;
    for (size_t i = 0; i < count; ++i) {
        const qd_point &a = window.points[i], &b = window.points[(i + 1) % count];
        const double from = std::max(top, std::min(a.y, b.y));
        const double to = std::min(bottom, std::max(a.y, b.y));
        if (a.y == b.y || from >= to) continue;
        const auto x_at = [&](double y) { return a.x + (b.x - a.x) * (y - a.y) / (b.y - a.y); };
        // The direction of an edge tells its side, whatever the shape of the window. Going round a
        // rectangle from the top left to the top right, `turning` is positive and the left edge
        // runs upwards, so b.y < a.y marks it.
        const bool left_side = (b.y < a.y) == (turning > 0);
        if (left_side)
            left = std::max({left, x_at(from), x_at(to)});
        else
            right = std::min({right, x_at(from), x_at(to)});
    }
    return {static_cast<int>(std::ceil(left)), static_cast<int>(std::floor(right))};
}

// What the keys ask for: `column_a` is a part of the card's width, while `shift` and `key_a` are
// pixels of the holder.
struct Wanted {
    double column_a, shift, key_a;
    int width;  // of the card
};

// A card of the HP-65 lies whole in an HP-97: the largest that the opening holds.
std::optional<Placed> place_whole(const Wanted& wanted, const qd_card_polygon* window, int width,
                                  int height) {
    int top = 0, bottom = height;
    if (window) {
        double first = height, last = 0;
        for (const qd_point& point : window->points) {
            first = std::min(first, point.y);
            last = std::max(last, point.y);
        }
        // The rows between the window's highest and lowest points, rounded inwards and kept within
        // the holder.
        top = std::max(static_cast<int>(std::ceil(first)), 0);
        bottom = std::min(static_cast<int>(std::floor(last)), height);
    }
    const auto fitted = [&](int length) -> std::optional<Placed> {
        Placed card;
        card.width = length;
        card.height = card.rows = whole_pixels(length / card_proportion::length);
        if (card.height < 4 || card.height > bottom - top) return std::nullopt;
        card.y = (top + bottom - card.height) / 2;
        // Measured over all the rows that a card of this length would cover, because a slanted
        // window is narrower on some of them.
        const Room room =
            window ? open_room(*window, card.y, card.y + card.height, width) : Room{0, width};
        if (room.right - room.left < length) return std::nullopt;
        // Column a goes to its key if it can; the room's edges take precedence.
        card.x = std::clamp(whole_pixels(wanted.shift + wanted.key_a - wanted.column_a * length),
                            room.left, room.right - length);
        return card;
    };
    std::optional<Placed> best;
    // Halves the range of lengths: after one that fits it looks for a longer one, otherwise for a
    // shorter one. This relies on shorter cards fitting wherever a longer one does. Below 16
    // nothing is tried and the result is empty.
    for (int low = 16, high = wanted.width; low <= high;) {
        const int middle = (low + high) / 2;
        if (auto card = fitted(middle)) {
            best = card;
            low = middle + 1;
        } else {
            high = middle - 1;
        }
    }
    return best;
}

// The holder shows fewer rows than the card has: each takes its share of the card's.
void squeeze_rows(const Picture& card, const Placed& placed, const Canvas& holder, int row) {
    const int from = placed.x < 0 ? -placed.x : 0;
    const int to = std::min(card.width, holder.width - placed.x);
    // Counts in units in which a holder row is card.height long and a card row placed.rows long,
    // so the shares are whole numbers. For 10 card rows in 4, holder row 1 spans 10 to 20 and
    // takes 2 units of card row 2 and 4 each of rows 3 and 4.
    const int64_t first = int64_t{row} * card.height, last = first + card.height;
    for (int i = from; i < to; ++i) {
        int64_t sum = 0, channels[3] = {};
        for (int64_t j = first / placed.rows; j < card.height && j * placed.rows < last; ++j) {
            // Hidden rows add nothing, yet the division below still counts them, so the row at
            // their edge turns partly transparent.
            if (j < placed.top_limit) continue;
            const uint32_t pixel = card.pixels[size_t(j) * size_t(card.width) + size_t(i)];
            const int64_t overlap =
                std::min(last, (j + 1) * placed.rows) - std::max(first, j * placed.rows);
            // Colours are weighted by alpha as well, or clear pixels would tint the mix.
            const int64_t weight = overlap * (pixel >> 24);
            sum += weight;
            for (int c = 0; c < 3; ++c) channels[c] += weight * (pixel >> 8 * c & 255);
        }
        // Leaves the pixel clear, as copy_into set it, and keeps the sum from being a zero divisor
        // below.
        if (sum == 0) continue;
        uint32_t mixed = static_cast<uint32_t>((sum + card.height / 2) / card.height) << 24;
        for (int c = 0; c < 3; ++c)
            mixed |= static_cast<uint32_t>((channels[c] + sum / 2) / sum) << 8 * c;
        holder.row(placed.y + row)[placed.x + i] = mixed;
    }
}

void copy_into(const Picture& card, const Placed& placed, const Canvas& holder, bool squeezed) {
    // Everything the card does not cover, and its hidden rows, stays transparent.
    std::fill_n(holder.pixels, ptrdiff_t{holder.width} * holder.height, 0U);
    const int from = std::max(-placed.x, 0);
    const int to = std::min(card.width, holder.width - placed.x);
    // A bottom-aligned card starts above the holder, with y below 0, so its first rows are
    // skipped.
    for (int k = std::max(-placed.y, 0); k < placed.rows && placed.y + k < holder.height; ++k) {
        if (squeezed) {
            squeeze_rows(card, placed, holder, k);
            continue;
        }
        // Takes the card row under the middle of the holder row: with 10 rows shown in 4, row 1
        // gives 1.5 * 10 / 4 = 3.75, so 3. With equal counts each row gives itself.
        const int row = static_cast<int>((k + 0.5) * card.height / placed.rows);
        if (row < placed.top_limit || row >= card.height || from >= to) continue;
        const uint32_t* source = card.pixels.data() + ptrdiff_t{row} * card.width;
        std::copy(source + from, source + to, holder.row(placed.y + k) + placed.x + from);
    }
}

// Multiplies the picture's alpha by the window's coverage, rounded, and leaves the colours alone.
// Pixels that end up clear become 0 altogether.
void cut_to_window(const qd_card_polygon& window, const Canvas& holder) {
    Picture mask(holder.width, holder.height);
    qd_path_polygon_alpha(mask, {window.points}, 0, 0, 1, 1);
    for (size_t i = 0; i < mask.pixels.size(); ++i) {
        uint32_t& pixel = holder.pixels[i];
        const uint32_t alpha = ((mask.pixels[i] >> 24) * (pixel >> 24) + 127) / 255;
        pixel = alpha ? (pixel & 0xffffff) | alpha << 24 : 0;
    }
}

}  // namespace

// Checks the sizes, chooses a place for the card, paints it into a picture of its own and copies
// that into the holder. Every false return comes before the copy, so the caller's picture is then
// unchanged, though the counters have been reset.
bool qd_card_vector_inserted_in_holder(const qd_card_vector& card, const Canvas& picture,
                                       const CardHolder& holder, card_counters* counters) {
    if (counters) *counters = {};
    const int width = picture.width, height = picture.height;
    if (picture.empty() || height < 4 || height > 16384 || width < 16 || width > 16384)
        return false;
    const qd_card_polygon* window = holder.window;
    if (window && (window->points.size() < 3 || window->points.size() > 32)) return false;

    // A card of the HP-65 takes on the columns of the HP-67 that it lies in.
    const bool forced = holder.handheld && card.source_hp65;
    double pitch = column_pitch_of(card);
    double column_a = column_a_of(card);
    if (forced) {
        pitch = 0.172;
        column_a = 0.142;
    }
    if (!(0 <= holder.key_a && holder.key_a < holder.key_e && holder.key_e <= width) ||
        column_a >= 1)
        return false;
    // Keys a to e are four columns apart, so this is the card width at which the columns meet the
    // keys. A span of 172 with a pitch of 0.172 gives 172 / 0.688 = 250.
    const double span = holder.key_e - holder.key_a, natural = span / (4 * pitch);
    // Written as a negated range so that a result that is not a number is refused, too.
    if (!(natural >= 16 && natural <= 32768)) return false;
    // A scale of 0 stands for the natural size.
    const int scale = card.scale_percent ? card.scale_percent : 100;
    if (scale < 1 || scale > 400) return false;
    // The shift is half of what scaling takes from the span, which keeps the columns centred
    // between the keys: at 80 percent they start 0.1 of the span after key a.
    const Wanted wanted{column_a, (100 - scale) * span / 200, holder.key_a,
                        whole_pixels(natural * scale / 100)};
    // Columns that lie absurdly close would make a card of gigabytes.
    if (wanted.width < 16 || wanted.width > 8 * width) return false;

    Placed placed;
    // The card fills the holder, its rows stretched or thinned to the holder's height. Lettering
    // may use the whole picture here; the window is cut out after copying.
    if (window && window->on_stock) {
        placed.width = width;
        placed.height = whole_pixels(width / card_proportion::length);
        placed.rows = height;
        placed.column_pitch = card.source_hp65 ? span / 4 : 0;
        placed.opening = whole_picture(width, height);
    } else if (card.source_hp65 && !holder.handheld) {
        const auto whole = place_whole(wanted, window, width, height);
        if (!whole) return false;
        // Has no opening and a column_pitch of 0, so the lettering is not moved to suit a window.
        placed = *whole;
    } else {
        // In a handheld the card may be wider than the holder and is cut off at the sides;
        // elsewhere it is limited to the holder's width and kept inside.
        placed.width = holder.handheld ? wanted.width : std::min(wanted.width, width);
        placed.height = whole_pixels(placed.width / card_proportion::length);
        placed.x = whole_pixels(wanted.shift + holder.key_a - placed.width * column_a);
        if (holder.handheld)
            placed.top_limit = whole_pixels(0.035 * placed.height);
        else
            placed.x = std::clamp(placed.x, 0, width - placed.width);
        placed.column_pitch = card.hp65 && (scale != 100 || forced) ? span / 4 : 0;
        placed.bottom_aligned = holder.handheld && (forced || !card.hp65) && height < placed.height;
        if (placed.bottom_aligned) {
            // All rows keep their size and the lowest ones meet the holder's lower edge, so y is
            // negative and the top of the card is lost.
            placed.rows = placed.height;
            placed.y = height - placed.height;
            placed.opening = window ? *window : whole_picture(width, height);
        } else {
            placed.rows = std::min(height, placed.height);
            // An odd spare row goes above the card: 8 rows in 11 leave 2 above and 1 below.
            placed.y = (height - placed.rows + 1) / 2;
            if (window || (holder.handheld && !card.hp65))
                placed.opening = window ? *window : whole_picture(width, height);
        }
    }
    if (placed.width < 16 || placed.height < 4) return false;

    card_in_holder place;
    // Points into `placed`, which must stay alive and unchanged until paint_card is done.
    place.window = placed.opening ? &*placed.opening : nullptr;
    place.artwork = &card;
    place.counters = counters;
    place.card_x = placed.x;
    place.card_y = placed.y;
    place.card_rows = placed.rows;
    place.holder_width = width;
    place.holder_height = height;
    place.top_limit = placed.top_limit;
    place.turned_over = card.rotated;
    place.handheld = holder.handheld;
    place.bottom_aligned = placed.bottom_aligned;

    Picture whole(placed.width, placed.height);
    // Key a is given in columns of the card's picture, hence without the card's own x.
    paint_card(card, whole, 0, placed.opening ? &place : nullptr, holder.key_a - placed.x,
               placed.column_pitch);
    // Handheld cards with too few rows have them averaged; in the other cases copy_into picks
    // single rows.
    const bool squeezed = holder.handheld && placed.rows < placed.height;
    copy_into(whole, placed, picture, squeezed);
    if (window && window->on_stock) cut_to_window(*window, picture);
    return true;
}
