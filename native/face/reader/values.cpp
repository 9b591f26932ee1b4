/*
 * Turns the words of a face statement into checked values. A reader returns nothing for a word it
 * refuses and leaves the message to its caller, while fail() raises the fault that ends the
 * reading. number() carries the limits for coordinates, whole numbers, points and boxes; digits()
 * and hex_color() go through their characters themselves. The box tests at the end compare
 * finished rectangles.
 */
#include "face/reader/values.h"

#include <algorithm>
#include <cmath>

#include "base/text.h"

namespace face_file {

void fail(std::string message, std::optional<int> line) { throw fault{std::move(message), line}; }

std::optional<double> number(const token& field, double least, double most) {
    const auto value = parse_number(field.text);
    // NaN compares false with both limits, so without isfinite() it would pass as being in range.
    if (!value || !std::isfinite(*value) || *value < least || *value > most) return std::nullopt;
    return value;
}

std::optional<double> coordinate(const token& field) { return number(field, -farthest, farthest); }

std::optional<int> whole(const token& field, int least, int most) {
    const auto value = number(field, least, most);
    // 2.5 truncates to 2 and is refused. The cast cannot overflow, since both limits are ints.
    if (!value || *value != std::trunc(*value)) return std::nullopt;
    return static_cast<int>(*value);
}

std::optional<uint32_t> digits(const token& field, uint32_t least, uint32_t most) {
    uint64_t value = 0;
    for (const char c : field.text) {
        if (c < '0' || c > '9') return std::nullopt;
        value = value * 10 + static_cast<uint64_t>(c - '0');
        // Testing after each digit keeps value at or below most, so the next step fits into 64
        // bits however long the text is.
        if (value > most) return std::nullopt;
    }
    if (field.text.empty() || value < least) return std::nullopt;
    return static_cast<uint32_t>(value);
}

std::optional<qd_point> point(fields two) {
    const auto x = coordinate(two[0]), y = coordinate(two[1]);
    if (!x || !y) return std::nullopt;
    return qd_point{*x, *y};
}

std::optional<qd_box> box4(fields four, double least) {
    // point() looks at the first two fields only. Corner and sides are limited separately, so a
    // right edge may reach 4096 + 4096 = 8192.
    const auto origin = point(four);
    const auto w = number(four[2], least, farthest), h = number(four[3], least, farthest);
    if (!origin || !w || !h) return std::nullopt;
    return qd_box{origin->x, origin->y, *w, *h};
}

std::optional<int> key_code(const token& field) { return whole(field, -999999, 999999); }

std::optional<uint32_t> hex_color(const token& field) {
    const std::string_view text = field.text;
    if ((text.size() != 7 && text.size() != 9) || text[0] != '#' ||
        text.find_first_not_of("0123456789abcdefABCDEF", 1) != text.npos)
        return std::nullopt;
    const auto value = static_cast<uint32_t>(std::stoul(std::string(text.substr(1)), nullptr, 16));
    // Alpha is written last but kept in the top byte: #11223380 becomes 0x80112233. Six digits get
    // alpha FF.
    return text.size() == 7 ? 0xFF000000 | value : value << 24 | value >> 8;
}

std::optional<uint32_t> color(const qd_face& face, const token& field) {
    if (const auto value = hex_color(field)) return value;
    for (const auto& entry : face.palette)
        if (entry.name == field.text) return entry.colour;
    return std::nullopt;
}

std::optional<qd_weight> weight(const token& field) {
    if (field.text == "regular") return QD_WEIGHT_REGULAR;
    if (field.text == "bold") return QD_WEIGHT_BOLD;
    if (field.text == "medium") return QD_WEIGHT_MEDIUM;
    if (field.text == "book") return QD_WEIGHT_BOOK;
    return std::nullopt;
}

std::optional<int> segment_letter(const token& field) {
    if (field.text.size() != 1 || field.text[0] < 'a' || field.text[0] > 'q') return std::nullopt;
    return field.text[0] - 'a';
}

// The tolerance grows with the coordinates and is at least 2^-50, about 9e-16. 0.1 + 0.2 lies
// about 6e-17 beyond 0.3 and so does not exceed it.
bool edge_exceeds(double a, double b) { return a - b > std::max({a, b, 1.0}) * 0x1p-50; }

bool contains(const qd_box& outer, const qd_extent& inner) {
    // Right and bottom edges are sums that carry rounding, hence their tolerance; left and top are
    // compared exactly.
    return inner.left >= outer.x && inner.top >= outer.y &&
           !edge_exceeds(inner.right, outer.right()) && !edge_exceeds(inner.bottom, outer.bottom());
}

bool contains(const qd_box& outer, const qd_box& inner) {
    return contains(outer, qd_extent{inner.x, inner.y, inner.right(), inner.bottom()});
}

bool overlap(const qd_box& a, const qd_box& b) {
    return a.x < b.right() && b.x < a.right() && a.y < b.bottom() && b.y < a.bottom();
}

qd_box canvas_of(const qd_face& face) { return {0, 0, face.width, face.height}; }

}  // namespace face_file
