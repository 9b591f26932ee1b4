// Key labels, and the title of HP-65 cards.
#include <algorithm>
#include <limits>

#include "cards/picture/elements.h"
#include "cards/picture/lettering.h"

namespace {

// Measuring and drawing must use the same tracking, or a fitted label would stand off centre.
constexpr double tracking = 0.02;

bool is_operator(std::string_view text) {
    return text == "+" || text == "−" || text == "×" || text == "÷";
}

// The line must come from a measurement of the same text with the same tracking and lettering
// style, because the text is laid out again here and placed by the width it is given.
void draw_centred(const card_canvas& canvas, std::string_view text, uint32_t colour, double centre,
                  double baseline, const FittedLine& line) {
    Lettering(canvas, text, tracking)
        .draw(canvas, colour, centre - line.width / 2, baseline, line.size);
}

// A label may begin with a text for the boundary to the column on its left.
std::string_view take_divider(std::string_view& text) {
    constexpr std::string_view start = "\\mid{";
    if (!text.starts_with(start)) return {};
    // The caller's view moves on as well: "\mid{a}b" gives "a" and leaves "b". A text without a
    // divider stays as it is.
    text.remove_prefix(start.size());
    const size_t end = end_of_group(text);
    const std::string_view divider = text.substr(0, end);
    // Without a closing brace the end is the size of the text, and one more would be past the
    // view.
    text.remove_prefix(std::min(end + 1, text.size()));
    return divider;
}

bool contains_any(std::string_view text, std::initializer_list<std::string_view> parts) {
    return std::any_of(parts.begin(), parts.end(), [&](std::string_view part) {
        return text.find(part) != std::string_view::npos;
    });
}

// Lines of a label that reach down, or up into the line above them.
bool reaches_down(std::string_view text) {
    return text.find_first_of("gjpqy") != std::string_view::npos || contains_any(text, {"_{"});
}
bool reaches_up(std::string_view text) {
    return contains_any(text, {"^{", "\\dot{", "\\ddot{", "\\bar{", "\\hat{", "\\vec{"});
}

}  // namespace

FittedLine fit_line(const card_canvas& canvas, std::string_view text, double tracking, double size,
                    double room) {
    const double width = Lettering(canvas, text, tracking).ink_width(size);
    room = std::max(room, 0.0);
    if (width <= room) return {size, width};
    // Width grows in proportion to size, so one division is enough: 200 wide at size 20 in a room
    // of 150 gives size 15. The width is above the room here, hence above zero.
    return {size * room / width, room};
}

// The lines are views into the text and must not outlive it. With `most` at least 1 an empty text
// still gives one empty line; what follows the last permitted line is dropped.
std::vector<std::string_view> card_lines(std::string_view text, size_t most, bool line_feeds) {
    std::vector<std::string_view> lines;
    while (lines.size() < most) {
        const size_t mark = text.find("\\\\");
        const size_t feed = line_feeds ? text.find('\n') : std::string_view::npos;
        // npos is the greatest value, so the smaller of the two is the mark that comes first, or
        // npos when there is none.
        const size_t end = std::min(mark, feed);
        lines.push_back(text.substr(0, end));
        if (end == std::string_view::npos) break;
        text.remove_prefix(end + (end == feed ? 1 : 2));
    }
    return lines;
}

// A column may be fractional: column - 0.5 is the boundary on its left. Without a pitch from the
// canvas, column 2 on a width of 1000 lies at (0.341 + 0.147) * 1000 = 488.
double hp65_column(const card_canvas& canvas, double column) {
    if (canvas.column_pitch != 0) return column * canvas.column_pitch + canvas.column_x;
    return (column * 0.1705 + 0.147) * canvas.design_width;
}

// The baseline is in pixels, but `widest` is a share of the design width.
void label(const card_canvas& canvas, std::string_view text, int column, uint32_t colour,
           double baseline, double widest) {
    const double width = canvas.design_width;
    const auto centre = [&](double at) { return (at * 0.172 + 0.142) * width; };
    const double normal = 0.122 * canvas.design_height;
    if (const std::string_view divider = take_divider(text); !divider.empty())
        draw_centred(canvas, divider, colour, centre(column - 0.5), baseline,
                     fit_line(canvas, divider, tracking, normal, width));
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    if (text.empty()) return;
    const double size = is_operator(text) ? 1.6 * normal : normal;
    draw_centred(canvas, text, colour, centre(column), baseline,
                 fit_line(canvas, text, tracking, size, widest * width));
}

// The shift is a share of the design height, while the room is in pixels.
void label65(const card_canvas& canvas, std::string_view text, int column, uint32_t colour,
             double shift, double room) {
    const double height = canvas.design_height, centre = hp65_column(canvas, column);
    if (const std::string_view divider = take_divider(text); !divider.empty())
        draw_centred(canvas, divider, colour, hp65_column(canvas, column - 0.5),
                     (shift + 0.655) * height,
                     fit_line(canvas, divider, tracking, 0.14 * height, canvas.design_width));
    if (text.empty()) return;

    constexpr std::string_view frame = "\\boxall{";
    const bool framed = text.starts_with(frame);
    // One frame surrounds all lines, so its markup has to be off before the text is split.
    if (framed) {
        text.remove_prefix(frame.size());
        if (text.ends_with('}')) text.remove_suffix(1);
    }
    const std::vector<std::string_view> lines = card_lines(text, 3, true);
    // The indices are framed, number of lines less one, and line. card_lines gives at least one
    // line here, so the middle index is not negative.
    constexpr double baselines[2][3][3] = {{{0.71}, {0.655, 0.835}, {0.585, 0.73, 0.875}},
                                           {{0.72}, {0.58, 0.75}, {0.565, 0.715, 0.865}}};
    constexpr double sizes[] = {0.15, 0.14, 0.108};
    const double normal =
        sizes[lines.size() - 1] * height * (lines.size() == 1 && is_operator(text) ? 1.6 : 1);

    double widest = 0, top = std::numeric_limits<double>::infinity(), bottom = -top;
    for (size_t i = 0; i < lines.size(); ++i) {
        card_canvas squeezed = canvas;
        double width = Lettering(canvas, lines[i], tracking).ink_width(normal), size = normal;
        if (width > room) {
            // Letters are narrowed first, to 0.8 at the least, and then made smaller: a width of
            // 90 in a room of 60 becomes 72, and the size is multiplied by 60 / 72.
            squeezed.lettering.squeeze = std::max(0.8, room / width);
            width *= squeezed.lettering.squeeze;
            if (width > room) {
                size *= room / width;
                width = room;
            }
        }
        double baseline = (shift + baselines[framed][lines.size() - 1][i]) * height;
        const bool last = i + 1 == lines.size();
        // Of two lines the upper one gives way when either reaches into the gap between them;
        // three lines keep their places.
        if (!last && lines.size() < 3 && (reaches_down(lines[i]) || reaches_up(lines[i + 1])))
            baseline -= 0.035 * height;
        draw_centred(squeezed, lines[i], colour, centre, baseline, {size, width});
        widest = std::max(widest, width);
        top = std::min(top, baseline - size);
        bottom = std::max(bottom, baseline);
    }
    // Empty lines have an ink width below zero and leave `widest` at 0, so a frame round nothing
    // is not drawn.
    if (!framed || widest <= 0) return;

    const double line = 0.042 * height;
    // The bars lie inside these edges, so 0.072 - 0.042 = 0.03 of the height stays free on either
    // side of the widest line.
    const double left = centre - widest / 2 - 0.072 * height, right = 2 * centre - left;
    top -= 0.088 * height;
    bottom += 0.088 * height;
    fill_bar(canvas, left, top, right, top + line, colour);
    fill_bar(canvas, left, bottom - line, right, bottom, colour);
    fill_bar(canvas, left, top, left + line, bottom, colour);
    fill_bar(canvas, right - line, top, right, bottom, colour);
}

void title65(const card_canvas& canvas, const qd_card_vector& card, uint32_t colour, double limit) {
    const double height = canvas.design_height, margin = 0.07 * canvas.design_width;
    const double normal = 0.128 * height * (card.lettering_ee2 ? 1.035 : 1);
    const double centre =
        (card.title_center ? card.title_center / 10000.0 : 0.36) * canvas.design_width;
    const std::vector<std::string_view> lines = card_lines(card.title, 2, false);
    constexpr double baselines[2][2] = {{0.365}, {0.275, 0.43}};
    for (size_t i = 0; i < lines.size(); ++i) {
        if (lines[i].empty()) continue;
        const FittedLine line = fit_line(canvas, lines[i], 0, normal, limit - margin);
        // The fitted width is at most limit - margin, so holding the right end at the limit does
        // not push the title back over the left margin.
        const double left = std::min(std::max(margin, centre - line.width / 2), limit - line.width);
        Lettering(canvas, lines[i], 0)
            .draw(canvas, colour, left,
                  (card.title_shift / 10000.0 + baselines[lines.size() - 1][i]) * height,
                  line.size);
    }
}
