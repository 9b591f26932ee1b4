// Paints one card, layer by layer. Lengths are parts of the design's width, heights of its height.
#include "cards/picture/card.h"

#include <algorithm>
#include <cmath>

#include "cards/picture/elements.h"
#include "cards/picture/lettering.h"
#include "cards/picture/proportions.h"

namespace {

// A part of the width, about 0.0589. qd_card_vector_outline clips by the same ratio; if the two
// part ways, the lines drawn on intact corners no longer lie where a clip would run.
constexpr double corner = 0.066 / 1.121;  // sides of a clipped corner

void turn(const Canvas& picture) {
    // Reversing the order of the pixels is half a turn, and a second call undoes it. The rows have
    // to lie without gaps between them.
    std::reverse(picture.pixels, picture.pixels + ptrdiff_t{picture.width} * picture.height);
}

// Paints with the card upside down. The holder then sees it the other way, too.
template <class Paint>
void paint_turned(const card_canvas& canvas, const Paint& paint) {
    card_canvas turned = canvas;
    // Seen from the other end the cut lies elsewhere. With a design 110 high, a picture 100 high
    // and the cut at 33, it is at 77 here: a centre at 80 moves up to 70, and the turn back puts
    // that at 30, just where an upright centre at 30 stays.
    turned.cut_y = canvas.design_height - canvas.cut_y;
    card_in_holder place;
    if (canvas.in_holder) {
        place = *canvas.in_holder;
        place.turned_over = !place.turned_over;
        turned.in_holder = &place;
    }
    turn(canvas.picture);
    paint(turned);
    turn(canvas.picture);
}

card_canvas without_cut(card_canvas canvas) {
    canvas.cut_height = 0;
    return canvas;
}

// --- HP-65 ---

void paint_stock65(const qd_card_vector& card, const card_canvas& canvas, unsigned notches) {
    const double width = canvas.design_width, height = canvas.design_height;
    const card_canvas whole = without_cut(canvas);
    qd_ring face = qd_card_vector_outline(true, notches, width, canvas.picture.height);
    // Flattens the outline into the strip above the label fields. The strip is painted without the
    // cut, so its lower edge takes off the cut height by hand.
    for (qd_point& point : face) point.y = std::min(point.y, height * 0.435 - canvas.cut_height);
    fill_poly(whole, face, card_colour::stock);
    for (int column = 0; column < 5; ++column)
        paint_fitted(canvas, [&](const card_canvas& target) {
            rounded(target, hp65_column(target, column) - width * 0.078, height * 0.46,
                    width * 0.156, height * 0.47, height * 0.06);
        });
    if (card.tab1_intact) {
        // A strip along the diagonal where the corner would be clipped, between the lines x + y =
        // inner and x + y = s.
        const double s = width * corner, inner = s - height * 0.025;
        fill_poly(whole, {{0, inner}, {inner, 0}, {s, 0}, {0, s}}, card_colour::hp65_slot);
    }
    if (!canvas.in_holder)
        fill_poly(canvas,
                  {{width * 0.021, height * 0.7},
                   {width * 0.05, height * 0.54},
                   {width * 0.05, height * 0.86}},
                  card_colour::stock);
}

// Across the card's right end, from top to bottom.
void paint_edge(const qd_card_vector& card, const card_canvas& canvas, uint32_t ink) {
    const double width = canvas.design_width, height = canvas.design_height;
    const bool second = card.lettering_ee2;
    card_canvas styled = canvas;
    if (second) styled.lettering.squeeze = 0.94;
    const Lettering text(styled, card.edge, second ? 0.035 : 0.06);
    double size = height * (second ? 0.144 : 0.15);
    const double room = height * (second ? 0.75 : 0.82);
    // Shrinks a text that is too long: at height 200 in the first style, 205 pixels of ink at size
    // 30 have room for 164 and come down to size 24. The lower bound keeps a text without ink from
    // dividing by zero.
    size *= std::min(1.0, room / std::max(text.ink_width(size), 1e-9));
    const double length = text.ink_width(size);
    const double top = second || card.edge_center ? (height - length) / 2 : height * 0.1;
    const double left = width * 0.957 + (height * 0.15 - size) / 2;

    const int columns = static_cast<int>(std::ceil(length)) + 4;
    const int rows = static_cast<int>(std::ceil(1.5 * size)) + 4;
    if (columns < 1 || columns > 8192 || rows > 2048) return;
    Picture lying(columns, rows, 0xff000000);
    card_canvas off = without_cut(styled);
    off.picture = lying;
    // White on black makes each colour byte of the scratch picture the ink's coverage; the loop
    // below reads the lowest. The 2 pixels added to the place leave a margin for smoothed edges.
    text.draw(off, 0xffffffff, 2, 1.2 * size + 2, size);

    const Canvas& picture = canvas.picture;
    const int x0 = static_cast<int>(std::lround(left));
    // The centre of the whole text decides about the cut, as in fill_outline, since these pixels
    // do not pass through it.
    const int y0 = static_cast<int>(std::lround(top - canvas.cut_of(top + columns / 2.0)));
    for (int j = 0; j < rows; ++j)
        for (int i = 0; i < columns; ++i) {
            // A quarter turn clockwise: the text runs down, and the tops of its letters point
            // right. With 30 rows, row 0 lands at x0 + 29 and row 29 at x0.
            const int x = x0 + rows - 1 - j, y = y0 + i;
            const uint32_t part = lying.pixels[size_t(j) * size_t(columns) + size_t(i)] & 255;
            if (part == 0 || x < 0 || y < 0 || x >= picture.width || y >= picture.height) continue;
            uint32_t& pixel = picture.row(y)[x];
            uint32_t mixed = 0xff000000;
            for (int shift = 0; shift < 24; shift += 8)
                mixed |=
                    (part * (ink >> shift & 255) + (255 - part) * (pixel >> shift & 255) + 127) /
                        255
                    << shift;
            pixel = mixed;
        }
}

// A star before the first label says that the card starts there.
void paint_star(const qd_card_vector& card, const card_canvas& canvas, uint32_t ink, double room) {
    const double width = canvas.design_width, height = canvas.design_height;
    // Two backslashes part the lines of a label; then the first line is measured at 0.14 of the
    // height instead of 0.15.
    const bool cut = card.n_labels[0].find("\\\\") != std::string::npos;
    const std::string_view text = card_lines(card.n_labels[0], 1, false)[0];
    const double label = Lettering(canvas, text, 0.02).ink_width(height * (cut ? 0.14 : 0.15));
    const double column = canvas.column_pitch != 0 ? canvas.column_x : width * 0.147;
    const double size = height * 0.125;
    // Left of the label with a gap, but not too near the card's end. At width 1000 and height 200,
    // a column at 147 and a label 100 wide give 147 - 50 - 23 = 74, so 75 counts, and less 0.46 of
    // size 25 the star starts at 63.5.
    const double left =
        std::max(width * 0.075, column - std::min(label, room) / 2 - width * 0.023) - 0.46 * size;
    paint_placed(canvas, [&](const card_canvas& target) {
        Lettering(target, "*", 0).draw(target, ink, left, height * 0.495 + size, size);
    });
}

void paint65(const qd_card_vector& card, card_canvas canvas, unsigned notches) {
    const double width = canvas.design_width, height = canvas.design_height;
    const uint32_t ink = card.from_slot ? card_colour::black : card_colour::light;
    canvas.lettering.second = card.lettering_ee2;
    if (card.from_slot) paint_stock65(card, canvas, notches);
    paint_code(card, canvas);

    card_canvas heading = canvas;
    if (card.lettering_ee2) {
        heading.lettering.squeeze = 1.015;
        heading.lettering.word_space = 1.34;
    }
    const double right = card.id_right ? card.id_right / 10000.0 * width : 0.88 * width;
    const double size = height * 0.175 * (card.lettering_ee2 ? 1.125 : 1);
    // The id is set from its right end, so it is measured first, in the same lettering that draws
    // it. At width 1000 an id_right of 9200 ends it at 920, but in a holder at 880.
    const double id_width = Lettering(heading, card.id, 0).width(size);
    const double id_left = (canvas.in_holder ? std::min(right, 0.88 * width) : right) - id_width;
    paint_placed(heading, [&](const card_canvas& target) {
        Lettering(target, card.id, 0)
            .draw(target, ink, id_left, (card.id_shift / 10000.0 + 0.4) * height, size);
    });
    if (card.lettering_ee2) {
        heading.lettering.squeeze = 1.055;
        heading.lettering.word_space = 1.12;
    }
    // title65 gets a point a little left of the id, so the id has to be laid out before it.
    paint_placed(heading, [&](const card_canvas& target) {
        title65(target, card, ink, id_left - width * 0.025);
    });

    // Labels on the user's own card get 0.144 by default, which stays inside the 0.156 of a label
    // field.
    const double room = width * (card.label_room >= 1 ? card.label_room / 10000.0
                                 : card.from_slot     ? 0.144
                                                      : 0.16);
    if (card.star && !card.n_labels[0].empty()) paint_star(card, canvas, ink, room);
    if (!canvas.in_holder && !card.edge.empty()) paint_edge(card, canvas, ink);
    card_canvas labels = canvas;
    labels.lettering.hp65_labels = true;
    for (int column = 0; column < 5; ++column)
        paint_placed(labels, [&](const card_canvas& target) {
            label65(target, card.n_labels[size_t(column)], column, ink, card.label_shift / 10000.0,
                    room);
        });
    paint_diagrams(card, canvas, ink, ink);
}

// --- HP-67 and HP-97 ---

// The writable sides, and the lines that guide the pen.
void paint_stock(const qd_card_vector& card, const card_canvas& canvas) {
    const double width = canvas.design_width, height = canvas.design_height;
    writable_end(canvas, "1", card.tab2_intact, width * corner);
    // Side 2 is painted upside down by turning the picture under it, with the cut mirrored as in
    // paint_turned. The second turn has to come before the bars, which are placed on the upright
    // card.
    turn(canvas.picture);
    card_canvas turned = canvas;
    turned.cut_y = height - canvas.cut_y;
    writable_end(turned, "2", card.tab1_intact, width * corner);
    turn(canvas.picture);

    const bool handheld = canvas.in_holder && canvas.in_holder->handheld;
    const auto bar = [&](double left, double top, double right, double bottom) {
        const auto draw = [&](const card_canvas& target) {
            fill_bar(target, left * width, top * height, right * width, bottom * height,
                     card_colour::black);
        };
        if (handheld)
            paint_fitted(canvas, draw);
        else
            draw(canvas);
    };
    if (handheld) {
        bar(0.067, 0.065, 0.902, 0.127);
        bar(0.067, 0.95, 0.902, 0.975);
    } else {
        bar(0.057, 0, 0.925, 0.091);
        bar(0.052, 0.95, 0.927, 1);
    }
    for (int k = 0; k <= 5; ++k) {
        // Six lines stand between and beside the five columns, 0.172 apart from 0.056 to 0.916. In
        // a handheld the last one moves in to 0.893, so that its right side, 0.9015, stays within
        // the long bars' end at 0.902.
        double x = (k - 0.5) * 0.172 + 0.142;
        if (handheld) x = std::min(x, 0.893);
        bar(x - 0.0085, 0.865, x + 0.0085, handheld ? 0.975 : 1);
    }
}

// Lines across corners that are not clipped.
void paint_tabs(const qd_card_vector& card, const card_canvas& canvas) {
    const card_canvas whole = without_cut(canvas);
    const double width = canvas.design_width, height = canvas.picture.height;
    const double s = width * corner, t = canvas.design_height * 0.024;
    if (card.tab1_intact)
        fill_poly(whole,
                  {{width - s, height},
                   {width - s + t, height},
                   {width, height - s + t},
                   {width, height - s}},
                  card_colour::tab_line);
    if (card.tab2_intact)
        fill_poly(whole, {{s, 0}, {s - t, 0}, {0, s - t}, {0, s}}, card_colour::tab_line);
}

void paint_title(const qd_card_vector& card, const card_canvas& canvas, uint32_t colour) {
    const double width = canvas.design_width, height = canvas.design_height;
    const std::vector<std::string_view> lines = card_lines(card.title, 2, false);
    const bool two = lines.size() == 2;
    const double tracking = two ? 0.02 : 0.08, size = height * 0.122 * (two ? 0.95 : 1);
    constexpr double baselines[2][2] = {{0.372}, {0.29, 0.43}};
    for (size_t i = 0; i < lines.size(); ++i)
        paint_placed(canvas, [&](const card_canvas& target) {
            const FittedLine line = fit_line(target, lines[i], tracking, size, width * 0.68);
            const double centre = (card.reversible ? 0.4 : 0.36) * width;
            // The span from 0.075 to 0.755 is the 0.68 given to fit_line. At width 1000 a line of
            // 600 would start at 360 - 300 = 60 and moves to 75; if both limits clash, the right
            // one wins.
            const double left = std::min(std::max(width * 0.075, centre - line.width / 2),
                                         width * 0.755 - line.width);
            const double baseline = card.reversible ? 0.6 : baselines[lines.size() - 1][i];
            Lettering(target, lines[i], tracking)
                .draw(target, colour, left, baseline * height, line.size);
        });
}

void paint_id(const qd_card_vector& card, const card_canvas& canvas, uint32_t colour) {
    const double width = canvas.design_width, height = canvas.design_height;
    paint_placed(canvas, [&](const card_canvas& target) {
        const Lettering text(target, card.id, 0.06);
        const double size = height * 0.122;
        double left = width * (card.reversible ? 0.85 : 0.769);
        if (canvas.in_holder && canvas.in_holder->handheld)
            left = std::min(left, width * 0.9 - text.ink_width(size));
        text.draw(target, colour, left, height * (card.reversible ? 0.6 : 0.366), size);
    });
}

void paint_turned_text(const qd_card_vector& card, const card_canvas& canvas) {
    const double width = canvas.design_width, height = canvas.design_height;
    paint_placed(canvas, [&](const card_canvas& target) {
        const FittedLine line = fit_line(target, card.turned, 0.08, height * 0.122, width * 0.68);
        Lettering(target, card.turned, 0.08)
            .draw(target, card_colour::light, std::max(width * 0.075, width * 0.4 - line.width / 2),
                  height * 0.232, line.size);
    });
}

void paint_labels(const card_canvas& canvas, const std::array<std::string, 5>& texts,
                  uint32_t colour, double baseline) {
    for (int column = 0; column < 5; ++column)
        paint_placed(canvas, [&](const card_canvas& target) {
            label(target, texts[size_t(column)], column, colour, baseline * canvas.design_height,
                  0.165);
        });
}

void paint67(const qd_card_vector& card, const card_canvas& canvas) {
    const uint32_t ink = card.from_slot ? card_colour::black : card_colour::light;
    const uint32_t accent = card.from_slot ? card_colour::black : card_colour::gold;
    if (!card.from_slot) paint_tabs(card, canvas);
    paint_code(card, canvas);
    if (card.from_slot) paint_stock(card, canvas);
    if (!card.title.empty()) paint_title(card, canvas, card.title_gold ? accent : ink);
    paint_id(card, canvas, accent);
    if (!card.turned.empty())
        paint_turned(canvas, [&](const card_canvas& turned) { paint_turned_text(card, turned); });

    std::array<std::string, 5> upper, lower = card.n_labels;
    if (card.reversible) {
        // On a reversible card the f labels are read with the card turned, so they take the lower
        // baseline there instead of the row at 0.64.
        paint_turned(canvas, [&](const card_canvas& turned) {
            paint_labels(turned, card.f_labels, card_colour::light, 0.89);
        });
    } else {
        paint_labels(canvas, card.f_labels, accent, 0.64);
        // A printed label of two parts is split at its first pair of backslashes: the part before
        // goes to the upper row, the part after stays in the lower one. On the user's own card the
        // label is passed on whole.
        if (!card.from_slot)
            for (size_t column = 0; column < 5; ++column)
                if (const size_t end = lower[column].find("\\\\"); end != std::string::npos) {
                    upper[column] = lower[column].substr(0, end);
                    lower[column].erase(0, end + 2);
                }
        paint_labels(canvas, upper, ink, 0.64);
    }
    // On the user's own card the labels stand higher, above the guide lines of paint_stock, which
    // start at 0.865.
    paint_labels(canvas, lower, ink, card.from_slot ? 0.82 : 0.89);
    paint_diagrams(card, canvas, card_colour::light, card_colour::gold);
}

}  // namespace

double card_cut_line(const qd_card_vector& card) {
    // On a reversible card 0.3 becomes 0.7 while the picture is turned, so there the turned text
    // near 0.232 stays and the f labels near 0.89 move up.
    return card.hp65 ? 0.08 : card.from_slot ? 0.5 : card.reversible ? 0.3 : 0.12;
}

uint32_t qd_card_vector_ground(const qd_card_vector& card) {
    return card.from_slot ? card_colour::stock : card_colour::dark;
}

void paint_card(const qd_card_vector& card, const Canvas& picture, uint32_t outside,
                const card_in_holder* place, double column_x, double column_pitch) {
    if (card.rotated) {
        qd_card_vector upright = card;
        upright.rotated = false;
        // Key A and key E change places in the turn. With width 1000, column_x 150 and pitch 170,
        // key E is at 830, so the upright card puts its first column at 170 and the turn brings it
        // to 830. A pitch of 0 stands for the places of the design and needs no mirroring.
        const double mirrored = column_pitch != 0 ? picture.width - column_x - 4 * column_pitch : 0;
        paint_card(upright, picture, outside, place, mirrored, column_pitch);
        return turn(picture);
    }
    card_canvas canvas;
    canvas.picture = picture;
    canvas.design_width = picture.width;
    canvas.design_height = picture.height * card_proportion::design;
    canvas.in_holder = place;
    canvas.cut_height = canvas.design_height - picture.height;
    canvas.cut_y = canvas.design_height * card_cut_line(card);
    canvas.column_x = column_x;
    canvas.column_pitch = column_pitch;

    // The ground shows between the strip and the label fields that paint_stock65 fills in the
    // stock's colour, so it has to differ from that colour.
    const uint32_t ground =
        card.hp65 && card.from_slot ? card_colour::hp65_slot : qd_card_vector_ground(card);
    std::fill_n(picture.pixels, ptrdiff_t{picture.width} * picture.height, ground);
    const unsigned notches = (card.tab1_intact ? 0 : 1) | (card.tab2_intact ? 0 : 2);
    if (card.hp65)
        paint65(card, canvas, notches);
    else
        paint67(card, canvas);
    // Last, since it overwrites the corners and sets the alpha that outside asks for; painting
    // after it would fill them again.
    qd_card_vector_clip(picture, card.hp65, notches, outside);
}
