/*
 * Decides whether the ink of an element can be seen whole through the holder's opening, and moves
 * the canvas where a shift makes that possible. Ink boxes are in pixels of the card's picture,
 * while the opening is in pixels of the holder, so the tests convert by the card's position and
 * row ratio. ink_fits just tests a box; ink_place tests, shifts by rows, then by columns, and
 * tests again. Both need a canvas whose in_holder is set, with its window and artwork.
 */
#include "cards/picture/holder.h"

#include <algorithm>
#include <cmath>

#include "cards/picture/elements.h"

namespace {

struct PixelRange {
    int left, top, right, bottom;
};

// Rounds the box outwards, so partly covered pixels count as ink. For a card turned over it also
// gives the box half a turn about the picture's centre: in a picture 100 wide, columns 10 to 30
// become 70 to 90.
PixelRange pixels_of(const card_canvas& canvas, const InkBox& ink) {
    const PixelRange box{
        static_cast<int>(std::floor(ink.left)), static_cast<int>(std::floor(ink.top)),
        static_cast<int>(std::ceil(ink.right)), static_cast<int>(std::ceil(ink.bottom))};
    if (!canvas.in_holder->turned_over) return box;
    const int width = canvas.picture.width, height = canvas.picture.height;
    return {width - box.right, height - box.bottom, width - box.left, height - box.top};
}

int code_rows(const card_canvas& canvas) {
    return static_cast<int>(std::ceil(code_height(*canvas.in_holder->artwork, canvas)));
}

// The code squares lie along the top of a card that is not turned.
bool above_code(const card_canvas& canvas, PixelRange box) {
    const qd_card_vector& card = *canvas.in_holder->artwork;
    const int width = canvas.picture.width, height = canvas.picture.height;
    // The squares are listed for the card the right way up, so a turned box is turned back before
    // the comparison.
    if (card.rotated)
        box = {width - box.right, height - box.bottom, width - box.left, height - box.top};
    if (box.top >= code_rows(canvas)) return false;
    const std::vector<int> squares = qd_card_vector_code_squares(card);
    return std::any_of(squares.begin(), squares.end(), [&](int left) {
        // Square positions are in ten-thousandths of the width, and a square is 116 of them wide.
        // With a design width of 1000, a square at 500 takes columns 50 to 62 after rounding
        // outwards.
        const double scale = canvas.design_width / 10000;
        return box.left < std::ceil((left + 116) * scale) && box.right > std::floor(left * scale);
    });
}

struct Edge {
    qd_point from, to;
};
std::vector<Edge> edges_of(const qd_card_polygon& window) {
    std::vector<Edge> edges;
    // The remainder joins the last point to the first, so the outline need not repeat its first
    // point.
    for (size_t i = 0; i < window.points.size(); ++i)
        edges.push_back({window.points[i], window.points[(i + 1) % window.points.size()]});
    return edges;
}

bool box_fits(const card_canvas& canvas, const PixelRange& box) {
    const card_in_holder& place = *canvas.in_holder;
    const int height = canvas.picture.height;
    if (box.top < place.top_limit || box.bottom > height || box.left < 0 ||
        box.right > canvas.picture.width || above_code(canvas, box))
        return false;

    // Rows are scaled from the picture to the holder, columns are not. If 200 picture rows cover
    // 100 holder rows, a box top of 41 becomes floor(20.5) = 20, and one more pixel is kept free
    // on every side.
    const double rows = static_cast<double>(place.card_rows) / height;
    const double left = box.left + place.card_x - 1, right = box.right + place.card_x + 1;
    const double top = std::floor(box.top * rows) + place.card_y - 1;
    const double bottom = std::ceil(box.bottom * rows) + place.card_y + 1;
    if (left < 0 || right > place.holder_width || top < 0 || bottom > place.holder_height)
        return false;

    const qd_point centre{(left + right) / 2, (top + bottom) / 2};
    int winding = 0;
    for (const Edge& edge : edges_of(*place.window)) {
        const double dx = edge.to.x - edge.from.x, dy = edge.to.y - edge.from.y;
        const double side = dx * (centre.y - edge.from.y) - dy * (centre.x - edge.from.x);
        const auto [x0, x1] = std::minmax(edge.from.x, edge.to.x);
        const auto [y0, y1] = std::minmax(edge.from.y, edge.to.y);
        const bool meets = x1 >= left && x0 <= right && y1 >= top && y0 <= bottom;
        // `side` is the centre's distance from the edge's line times the edge's length. The
        // right-hand side is the box's reach towards that line in the same scale, so no square
        // root is needed. Touching counts as meeting.
        if (meets &&
            std::abs(side) <= (right - left) / 2 * std::abs(dy) + (bottom - top) / 2 * std::abs(dx))
            return false;
        // Winding count for the centre, valid whichever way round the points go. As no edge meets
        // the box by then, a centre inside means that the whole box is inside.
        if (edge.from.y <= centre.y && edge.to.y > centre.y && side > 0) ++winding;
        if (edge.from.y > centre.y && edge.to.y <= centre.y && side < 0) --winding;
    }
    return winding != 0;
}

// The columns of the card that are open on these rows of the holder.
std::pair<int, int> open_columns(const card_canvas& canvas, double first_row, double last_row) {
    const card_in_holder& place = *canvas.in_holder;
    double left = 0, right = place.holder_width;
    for (const Edge& edge : edges_of(*place.window)) {
        const double dy = edge.to.y - edge.from.y;
        const auto [top, bottom] = std::minmax(edge.from.y, edge.to.y);
        const double from = std::max(first_row, top), to = std::min(last_row, bottom);
        // Level edges, and edges that miss these rows, set no limit on the columns.
        if (from > to || dy == 0) continue;
        const auto x_at = [&](double y) {
            return edge.from.x + (edge.to.x - edge.from.x) * (y - edge.from.y) / dy;
        };
        const double a = x_at(from), b = x_at(to);
        // An edge counts as a left or right limit by the half of the holder in which the middle of
        // its clipped piece lies.
        if ((a + b) / 2 < place.holder_width / 2.0)
            left = std::max(left, std::max(a, b));
        else
            right = std::min(right, std::min(a, b));
    }
    // Keeps the pixel of margin that box_fits asks for. With a limit of 10 and card_x of 4 the
    // first column is 8, which lies at 11 in the holder once the margin is taken off.
    return {
        std::max(static_cast<int>(std::floor(left + 1 - place.card_x)) + 1, 0),
        std::min(static_cast<int>(std::ceil(right - 1 - place.card_x)) - 1, canvas.picture.width)};
}

// How far a range must move to lie between two limits.
int way_into(int from, int to, int low, int high) {
    // For limits 0 and 10, a range of 5 to 15 moves by -5, one of -3 to 7 by 3, and one of 2 to 8
    // stays. The range must be no longer than the gap; the callers check that first.
    return std::max(std::min(high - to, 0), low - from);
}

}  // namespace

bool ink_fits(const card_canvas& canvas, const InkBox& ink) {
    return !ink.empty() && box_fits(canvas, pixels_of(canvas, ink));
}

// Adds the shift to the canvas's offsets and returns true, or returns false and leaves the canvas
// as it was. The ink must not be empty.
bool ink_place(card_canvas& canvas, const InkBox& ink) {
    const card_in_holder& place = *canvas.in_holder;
    PixelRange box = pixels_of(canvas, ink);
    if (box_fits(canvas, box)) return true;

    const int height = canvas.picture.height;
    const double per_row = static_cast<double>(height) / place.card_rows;
    double window_top = place.holder_height, window_bottom = 0;
    for (const qd_point& point : place.window->points) {
        window_top = std::min(window_top, point.y);
        window_bottom = std::max(window_bottom, point.y);
    }
    // Stays two holder rows inside the opening's highest and lowest points. With the top at 10,
    // card_y at 4 and two picture rows to a holder row, the first row is (10 + 2 - 4) * 2 = 16.
    int top = static_cast<int>(std::ceil((std::max(window_top, 0.0) + 2 - place.card_y) * per_row));
    int bottom = static_cast<int>(std::floor(
        (std::min<double>(place.holder_height, window_bottom) - 2 - place.card_y) * per_row));
    top = std::max(top, place.top_limit);
    bottom = std::min(bottom, height);
    // Just a box that meets the squares where it stands has to clear their rows; on a rotated card
    // these are at the bottom.
    if (above_code(canvas, box)) {
        const int clear = code_rows(canvas) + static_cast<int>(std::ceil(per_row));
        if (place.artwork->rotated)
            bottom = std::min(bottom, height - clear);
        else
            top = std::max(top, clear);
    }
    if (box.bottom - box.top > bottom - top) return false;
    const int dy = way_into(box.top, box.bottom, top, bottom);
    // On a bottom-aligned card a long way up or down is refused rather than made.
    if (place.bottom_aligned && std::abs(dy) > 2 * place.top_limit) return false;
    box.top += dy;
    box.bottom += dy;

    // The open columns depend on the rows, so they are looked up for the box after its vertical
    // move.
    const auto [left, right] =
        open_columns(canvas, std::floor(box.top / per_row) + place.card_y - 1,
                     std::ceil(box.bottom / per_row) + place.card_y + 1);
    if (box.right - box.left > right - left) return false;
    const int dx = way_into(box.left, box.right, left, right);
    box.left += dx;
    box.right += dx;
    // The limits above are simplified, and the sideways move may have brought the box over a code
    // square, so the full test has the last word.
    if (!box_fits(canvas, box)) return false;
    // The box was turned for the tests, so on a turned card the canvas moves the opposite way.
    canvas.offset_x += place.turned_over ? -dx : dx;
    canvas.offset_y += place.turned_over ? -dy : dy;
    return true;
}
