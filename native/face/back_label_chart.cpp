/*
 * Lays out the HP-41's label as a list of rectangles, texts and paths on a sheet of 1200 by 2200;
 * painting is left to the caller. The outer frames and the four top keys come first, then add_key
 * places each key of the grid, taking its legends from tables by row and column. The id decides
 * between two sets of legends and colours. An id that is_hp41_chart does not accept would get the
 * C's label, so callers ask that first.
 */
#include "face/back_label_chart.h"

namespace {

constexpr uint32_t gold = 0xFFF3AD36, white = 0xFFF0F0EB;
constexpr int rows = 8, columns = 5;
using legends = const char* [rows][columns];

// Both models share these letters, with two replaced in add_key. The empty place at the start of
// row 2 is the plain gold key, and the fifth column is not read from row 3 on.
constexpr legends keys = {
    {"A", "B", "C", "D", "E"},       {"F", "G", "H", "I", "J"},
    {nullptr, "K", "L", "M", "SST"}, {"N", "O", "P", "←", nullptr},
    {"Q", "R", "S", "T", nullptr},   {"U", "V", "W", "X", nullptr},
    {"Y", "Z", "=", "?", nullptr},   {":", "space", ",", "R/S", nullptr},
};
// Row 3 has no text over its second key, because the angle sign is drawn there as a path.
constexpr legends above_c = {
    {"a", "b", "c", "d", "e"},
    {"Σ", "%", "≠", "<", ">"},
    {nullptr, "APPEND", "ASTO", "ARCL", "BST"},
    {"↑", nullptr, "$", "CLA", nullptr},
    {"−", "7", "8", "9", nullptr},
    {"+", "4", "5", "6", nullptr},
    {"*", "1", "2", "3", nullptr},
    {"/", "0", ".", "AVIEW", nullptr},
};
constexpr legends above_cx = {
    {"a", "b", "c", "d", "e"},
    {"Σ", "%", "≠", "<", ">"},
    {nullptr, "⊢", "INSERT", "GTO", "REC↑"},
    {"↑", nullptr, "$", "−REC", nullptr},
    {"−", "7", "8", "9", nullptr},
    {"+", "4", "5", "6", nullptr},
    {"*", "1", "2", "3", nullptr},
    {"/", "0", ".", "+REC↑", nullptr},
};
constexpr const char* top_c[] = {"ON", "USER", "PRGM", "ALPHA"};
constexpr const char* top_cx[] = {"EXIT", "←1", "1→", "ALPHA"};
// Only the two middle keys have a second legend.
constexpr const char* above_top_cx[] = {nullptr, "←12", "12→", nullptr};

// The angle sign, which few fonts have.
constexpr qd_path_point vertices[] = {
    {QD_PATH_MOVE, -20, 0, 0, 0, 0, 0},   {QD_PATH_LINE, 19, 0, 0, 0, 0, 0},
    {QD_PATH_LINE, 19, -5, 0, 0, 0, 0},   {QD_PATH_LINE, 8, -5, 0, 0, 0, 0},
    {QD_PATH_QUAD, 1, -18, 7, -12, 0, 0}, {QD_PATH_LINE, 12, -29, 0, 0, 0, 0},
    {QD_PATH_LINE, 8, -33, 0, 0, 0, 0},   {QD_PATH_MOVE, -9, -5, 0, 0, 0, 0},
    {QD_PATH_LINE, -3, -14, 0, 0, 0, 0},  {QD_PATH_QUAD, 3, -5, 2, -10, 0, 0},
};

// Each method appends one item. A caller may still change it through items.back(), but only before
// the next one is added.
struct chart_builder {
    qd_back_chart chart{1200, 2200, 0xFF121212, {}};

    void frame(double x, double y, double w, double h, uint32_t colour, double radius = 0) {
        qd_raster_item item;
        item.kind = QD_ITEM_RECT;
        item.x = x;
        item.y = y;
        item.w = w;
        item.h = h;
        item.radius = radius;
        item.stroke_width = 8;
        item.stroke = colour;
        chart.items.push_back(item);
    }
    void bar(double x, double y, double w, double h, uint32_t colour, double radius = 0) {
        // Borrows the frame's geometry, then removes the outline and fills the shape instead.
        frame(x, y, w, h, 0, radius);
        chart.items.back().stroke_width = 0;
        chart.items.back().fill = colour;
    }
    void text(const char* words, double x, double y, double size, uint32_t colour) {
        qd_raster_item item;
        item.kind = QD_ITEM_TEXT;
        item.text = words;
        item.x = x;
        item.y = y;
        item.text_size = size;
        item.fill = colour;
        item.align = QD_ALIGN_CENTER;
        item.weight = QD_WEIGHT_BOLD;
        item.baseline = true;
        chart.items.push_back(item);
    }
    // The sign's origin is on its baseline. At 1.5 times its size it reaches from 30 left to 28.5
    // right of x, and 49.5 up.
    void angle(double x, double y) {
        qd_raster_item item;
        item.kind = QD_ITEM_PATH;
        item.points = vertices;
        item.path_offset_x = x;
        item.path_offset_y = y;
        item.path_scale_x = item.path_scale_y = 1.5;
        item.fill = gold;
        chart.items.push_back(item);
    }
};

struct place {
    double centre;
    int width;
};
// Keys of the first three rows are 211 apart. The wide key of row 3 covers two such places: its
// centre 283.5 lies midway between 178 and 389, and its width 383 reaches from 92 to 475. The
// other keys of that row move one place right. Below, four keys are 275 apart, and two in the last
// row are wider for their longer legends.
place place_of(int row, int column, bool cx) {
    constexpr int usual = 172;
    if (row < 3) return {178.0 + 211 * column, row == 2 && column == 4 && cx ? 208 : usual};
    if (row == 3) return column ? place{178.0 + 211 * (column + 1), usual} : place{283.5, 383};
    return {178.0 + 275 * column, row == 7 && (column == 1 || column == 3) ? 246 : usual};
}

// On the C and CV some keys work as they do outside of ALPHA.
bool keeps_function(int row, int column) {
    // SST, ← and R/S.
    return (row == 2 && column == 4) || ((row == 3 || row == 7) && column == 3);
}

void add_key(chart_builder& b, int row, int column, bool cx, uint32_t colour) {
    const auto [x, width] = place_of(row, column, cx);
    // The top edge of the key, from 487 in row 0 to 2020 in row 7.
    const double y = 487 + 219.0 * row;
    const char* shifted = (cx ? above_cx : above_c)[row][column];
    // Legends that name a function are smaller and white on the C and CV; on the CX all of them
    // are large and gold.
    const bool function = !cx && ((row == 2 && column > 0) || keeps_function(row, column));
    if (shifted) b.text(shifted, x, y - 17, function ? 36 : 54, function ? white : gold);
    if (row == 3 && column == 1) b.angle(x, y - 17);
    // Returns before the letter is looked up, as this key has none and text needs one.
    if (row == 2 && column == 0) return b.bar(x - width / 2.0, y, width, 94, gold, 21);
    // The frame lies 4 outside the key on each side, half its line width, so a key of 172 by 94
    // gets a frame of 180 by 102.
    b.frame(x - width / 2.0 - 4, y - 4, width + 8, 102, colour, 21);
    const char* letter = keys[row][column];
    if (cx && row == 2 && column == 4) letter = "REC↓";
    if (cx && row == 7 && column == 3) letter = "+REC↓";
    b.text(letter, x, y + 71, 66, !cx && keeps_function(row, column) ? white : colour);
}

}  // namespace

bool is_hp41_chart(std::string_view id) { return id == "41c" || id == "41cv" || id == "41cx"; }

qd_back_chart hp41_chart(std::string_view id) {
    const bool cx = id == "41cx";
    const uint32_t colour = cx ? white : gold;
    chart_builder b;
    b.frame(36, 36, 1128, 2128, colour);
    b.frame(86, 36, 1028, 206, colour);
    b.text("ALPHA", 1095, 222, 48, colour);
    // Changes the text just added, so that 1095 is its right end and not its centre.
    b.chart.items.back().align = QD_ALIGN_RIGHT;
    b.chart.items.back().weight = QD_WEIGHT_REGULAR;
    // Two double keys with a divider. The left one runs from 90 to 560 with its divider from 312
    // to 331, so its legends are centred at 201 and 445.
    for (int half = 0; half < 2; ++half) {
        const double left = half ? 640 : 90;
        b.frame(left - 4, 292, 478, 100, colour);
        b.bar(left + 222, 296, 19, 92, colour);
        for (int n = 0; n < 2; ++n) {
            const int index = 2 * half + n;
            const double x = left + (n ? 355 : 111);
            b.text((cx ? top_cx : top_c)[index], x, 364, 63, colour);
            if (cx && above_top_cx[index]) b.text(above_top_cx[index], x, 285, 54, gold);
        }
    }
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < (row < 3 ? 5 : 4); ++column)
            add_key(b, row, column, cx, colour);
    // A member of a local object is not moved by itself on return; without the move, the items
    // would be copied.
    return std::move(b.chart);
}
