// The display of skins that show 84 x 16 dots in place of digits, with room for the annunciators.
#include <algorithm>
#include <array>
#include <string_view>

#include "face/fonts.h"
#include "face/layout_steps.h"
#include "face/magnify.h"
#include "face/paint.h"
#include "face/pixel_geometry.h"

namespace {

constexpr int dot_columns = 84;
constexpr int dot_rows = 16;

// Where an annunciator stands: at the left of its row, at 0.45 of the width, or at 0.6.
enum column { at_left, at_middle, at_right };

struct place {
    std::string_view text;
    int row;
    column where;
};

constexpr place places[] = {
    {"f", 0, at_left},    {"g", 0, at_left},      {"C", 0, at_middle},   {"PRGM", 0, at_right},
    {"G", 1, at_left},    {"RAD", 1, at_left},    {"USER", 1, at_right}, {"*", 1, at_middle},
    {"D.MY", 2, at_left}, {"BEGIN", 2, at_right},
};
// The "*" entry: middle column, second row. The index depends on the order of the table.
constexpr place flag_place = places[7];

constexpr double middle = 0.45;       // of the width, the centre of the middle column
constexpr double right_side = 0.6;    // of the width, where the right column starts
constexpr double second_left = 0.16;  // of the width, where "g" follows "f"
constexpr double space = 0.4;         // of the text size, between two texts

// Widths at text size 1: of single texts, and the widest of each row and column.
struct text_widths {
    double f = 0, g = 0, c = 0, grad_g = 0, rad = 0;
    std::array<std::array<double, 3>, 3> widest{};
};

// Gives one place for each annunciator in the same order, so the caller can index both lists
// alike.
std::vector<place> choose_places(const qd_face_layout& layout) {
    std::vector<place> chosen;
    int others = 0;
    for (const qd_layout_annunciator& annunciator : layout.annunciators) {
        const auto* known =
            std::find_if(std::begin(places), std::end(places),
                         [&](const place& place) { return place.text == annunciator.text; });
        // The id comes before the text, so annunciator 1 gets this place whatever it says.
        if (annunciator.id == 1) {
            chosen.push_back(flag_place);
        } else if (known != std::end(places)) {
            chosen.push_back(*known);
        } else {
            // Unknown texts go to the middle column of rows 0, 1, 2, 0 and so on. The empty text
            // keeps them out of the special cases for single texts.
            chosen.push_back({"", others++ % 3, at_middle});
        }
    }
    return chosen;
}

// The largest text size at which nothing touches.
double fitting_size(const text_widths& widths, double w, double h) {
    // Starts from 0.85 of a row, a third of the height: 17 for a height of 60. The rules below can
    // only reduce it.
    double size = h * 0.85 / 3;
    // A width of 0 means that there is no such text, so its limit is ignored.
    const auto keep = [&](double width, double limit) {
        if (width > 0) size = std::min(size, limit);
    };
    const auto& rows = widths.widest;
    // The right column has the 0.4 of the width that remains after right_side: at a width of 100,
    // a text 2.5 wide allows size 16.
    for (const auto& row : rows) keep(row[at_right], w * 0.4 / row[at_right]);
    const auto beside_middle = [&](double left, double centre) {
        // The left text and a space must end before the centred text begins, or before the right
        // column if there is none. At a width of 100, left 2 and centre 1 allow 45 / 2.9, about
        // 15.5; without a centre text it is 60 / 2.4 = 25.
        keep(left, (centre > 0 ? middle : right_side) * w / (0.5 * centre + left + space));
        keep(centre, w * (right_side - middle) / (0.5 * centre + space));
    };
    keep(rows[0][at_middle], w * (right_side - middle) / (space + 0.5 * rows[0][at_middle]));
    // "RAD" follows "G" directly in this row, so their widths are added.
    beside_middle(std::max(widths.grad_g + widths.rad, rows[1][at_left]), rows[1][at_middle]);
    beside_middle(rows[2][at_left], rows[2][at_middle]);
    // "f" and "g" share the left of the first row: "f" must end before "g" starts, and "g" before
    // the centred "C".
    keep(widths.f, w * second_left / (widths.f + space));
    keep(widths.g + widths.c, w * (middle - second_left) / (0.5 * widths.c + widths.g + 2 * space));
    // The floor of 1 comes before the rule that nothing touches.
    return std::max(size, 1.0);
}

}  // namespace

void qd_face_layout_dm_display(const qd_face& face, qd_face_layout& layout, bool magnify) {
    const qd_rect& display = layout.display_rect;
    const int margin = std::max(static_cast<int>(std::min(display.w, display.h) * 0.0625), 1);
    const int left_part = magnify ? display.w * 7 / 10 : display.w * 2 / 3;

    // The dots keep 84 to 16 within both height and width. A magnified display of 300 by 60 has a
    // margin of 3 and a left part of 210: the height allows 283 and the width 204, so 204 is
    // taken.
    const int dots_w = std::max(
        std::min((display.h - 2 * margin) * dot_columns / dot_rows, left_part - 2 * margin), 1);
    const int dots_h = std::max(to_pixel(static_cast<double>(dots_w) * dot_rows / dot_columns), 1);
    // One more row of dots below leaves room for the comma.
    const int comma = (dots_h + dot_rows - 1) / dot_rows;
    int dots_y = (display.h - dots_h) / 2;
    // The dots are centred without the comma's row, and move up only if that row would pass the
    // bottom.
    if (dots_y + dots_h + comma > display.h) dots_y = std::max(display.h - dots_h - comma, 0);
    layout.matrix_box = {display.x + (left_part - dots_w) / 2, display.y + dots_y, dots_w, dots_h};

    const int left = left_part + margin;
    const int w = std::max(display.w - left_part - 2 * margin, 1);
    const int h = std::max(display.h - 2 * margin, 1);
    const std::vector<place> chosen = choose_places(layout);
    std::vector<double> text_width;
    text_widths widths;
    for (size_t i = 0; i < chosen.size(); i++) {
        // Measured at size 1 and multiplied later, so the size can be chosen once all the widths
        // are known.
        const double width = qd_face_text_width(face, layout.annunciators[i].text, 1);
        text_width.push_back(width);
        const std::string_view text = chosen[i].text;
        if (text == "f") widths.f = width;
        if (text == "g") widths.g = width;
        if (text == "C") widths.c = width;
        if (text == "G") widths.grad_g = width;
        if (text == "RAD") widths.rad = width;
        double& widest = widths.widest[static_cast<size_t>(chosen[i].row)][chosen[i].where];
        widest = std::max(widest, width);
    }
    const double size = fitting_size(widths, w, h);

    for (size_t i = 0; i < chosen.size(); i++) {
        const std::string_view text = chosen[i].text;
        const double width = text_width[i] * size;
        double offset = 0;
        if (chosen[i].where == at_right) offset = right_side * w;
        if (chosen[i].where == at_middle) offset = middle * w - 0.5 * width;
        // "g" and "RAD" share the left column with the text before them, so they replace its
        // offset of 0.
        if (text == "g") offset = second_left * w;
        if (text == "RAD") offset = widths.grad_g * size;

        // Texts get a pixel of room on each side, except where "G" and "RAD" meet: neither is
        // widened towards the other.
        const int start = to_pixel(offset + left) - (text == "RAD" ? 0 : 1);
        const int end = to_pixel(offset + left + width);
        // A row ends where the next begins, since both edges come from the same formula, and the
        // three rows fill h. These rectangles are relative to the display, while matrix_box
        // includes its origin.
        const int top = to_pixel(chosen[i].row * h / 3.0);
        qd_layout_annunciator& annunciator = layout.annunciators[i];
        annunciator.rect = {start, top + margin, std::max(end - start + (text == "G" ? 0 : 1), 1),
                            std::max(to_pixel((chosen[i].row + 1) * h / 3.0) - top, 1)};
        annunciator.text_size = size;
    }
    std::vector<qd_rect> ink;
    for (size_t i = 0; i < layout.annunciators.size(); i++) {
        // Ink is measured only now, when every rectangle and text size is final.
        ink.push_back(qd_face_annunciator_ink(face, layout, i).value_or(qd_rect{}));
    }
    hold_annunciator_ink(layout, ink);
}

void qd_face_layout_dm_line(qd_face_layout& layout) {
    constexpr int rows = dot_rows + 1;  // with the comma's
    const qd_rect& display = layout.display_rect;
    const int margin = std::max(static_cast<int>(std::min(display.w, display.h) * 0.0625), 1);
    int top = margin, bottom = display.h - margin;
    for (const qd_layout_annunciator& annunciator : layout.annunciators) {
        const qd_rect& rect = annunciator.rect;
        // The annunciators stay in place and the dots take the band between them. In a display 60
        // high, one from 2 to 10 moves top to 10, and one from 50 to 58 moves bottom to 50.
        if (rect.y + rect.h / 2 > display.h / 2) {
            bottom = std::min(bottom, rect.y);
        } else {
            top = std::max(top, rect.bottom());
        }
    }
    // Seventeen rows must fit in the band: 40 pixels allow a width of 197, thus 37 rows of pixels
    // and 3 for the comma. The lower limit of 84 keeps a pixel for each dot column, even when the
    // band is too small.
    const int w = std::max(std::min(display.w - 2 * margin, (bottom - top) * dot_columns / rows),
                           dot_columns);
    const int h = w * dot_rows / dot_columns;
    const int comma = (h + dot_rows - 1) / dot_rows;
    // Spare height is split evenly; without any, the dots start at top.
    layout.matrix_box = {display.x + (display.w - w) / 2,
                         display.y + top + std::max(bottom - top - h - comma, 0) / 2, w, h};
}
