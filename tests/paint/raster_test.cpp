/*
 * Checks the painter by arithmetic: shapes go onto small pictures and their covered area, single
 * pixels or whole pictures are compared with values worked out by hand. Most tests build an item
 * with the shape helper, change a few fields and paint it with raster_item. Others call the layers
 * below directly, for outlines, stored paths and polygons. Some compare two paintings that must
 * agree to the bit, such as a part painted alone and the same part of the whole.
 */
#include "paint/raster.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

constexpr uint32_t red = 0xffff0000, white = 0xffffffff, black = 0xff000000;

qd_raster_item shape(qd_item_kind kind, double x, double y, double w, double h, uint32_t fill) {
    qd_raster_item item;
    item.kind = kind;
    item.x = x;
    item.y = y;
    item.w = w;
    item.h = h;
    item.fill = fill;
    return item;
}

// The painted area in pixels, from the alpha left on a clear canvas.
double area(const Picture& picture) {
    double sum = 0;
    for (uint32_t pixel : picture.pixels) sum += (pixel >> 24) / 255.0;
    return sum;
}

// The shape must lie inside 64 by 64 pixels, or the part outside is missing from the sum.
double painted_area(const qd_raster_item& item) {
    Picture picture(64, 64);
    EXPECT_TRUE(raster_item(picture, item, {}));
    return area(picture);
}

}  // namespace

TEST(Raster, ShapesCoverTheirArea) {
    qd_raster_item rect = shape(QD_ITEM_RECT, 10.25, 7.5, 20.5, 30.25, red);
    EXPECT_NEAR(painted_area(rect), 20.5 * 30.25, 0.5);
    rect.radius = 6;
    // Each rounded corner loses r² - πr² / 4, which for four corners of radius 6 is (4 - π) * 36,
    // about 31 pixels.
    EXPECT_NEAR(painted_area(rect), 20.5 * 30.25 - (4 - M_PI) * 36, 0.8);
    rect.radius = 1000;  // no more than a half circle at the narrow sides
    // The radius is held to half the width, 10.25. Two half circles and a middle of 20.5 by 30.25
    // - 20.5 = 9.75 remain, about 530 pixels.
    EXPECT_NEAR(painted_area(rect), M_PI * 10.25 * 10.25 + 20.5 * 9.75, 1.5);
    EXPECT_NEAR(painted_area(shape(QD_ITEM_ELLIPSE, 5, 5, 40, 20, red)), M_PI * 200, 1);

    // For a line, w and h are the way to its other end: 30 and 40 give a length of 50, and 50 * 3
    // = 150 means the ends add nothing.
    qd_raster_item line = shape(QD_ITEM_LINE, 10, 10, 30, 40, red);
    line.stroke_width = 3;
    EXPECT_NEAR(painted_area(line), 150, 1);

    qd_raster_item frame = shape(QD_ITEM_RECT, 10.25, 10.5, 20, 30, 0);
    frame.stroke = red;
    frame.stroke_width = 4;  // half outside, half inside
    // The stroke reaches 2 outwards and 2 inwards, so 24 by 34 less 16 by 26 leaves 400.
    EXPECT_NEAR(painted_area(frame), 24 * 34 - 16 * 26, 0.5);
    frame.stroke_width = 40;  // wider than the shape: nothing left in the middle
    frame.x = frame.y = 22;
    frame.w = frame.h = 2;
    // The stroke adds 20 on each side of the 2 by 2 shape, which makes 42. The inner edge would
    // have a negative size and must not cut a hole or be counted twice.
    EXPECT_NEAR(painted_area(frame), 42 * 42, 0.1);
}

TEST(Raster, AlphaZeroPaintsNothingButLetterboxClears) {
    std::vector<qd_path_point> triangle = {
        {QD_PATH_MOVE, 4, 4}, {QD_PATH_LINE, 24, 4}, {QD_PATH_LINE, 4, 24}};
    qd_raster_item path = shape(QD_ITEM_PATH, 0, 0, 0, 0, 0x00123456);
    path.points = triangle;
    Picture picture(32, 32, white);
    ASSERT_TRUE(raster_item(picture, path, {}));
    EXPECT_EQ(picture.pixels, Picture(32, 32, white).pixels);
    // This one colour replaces what is there by clear pixels. The triangle has legs of 20, so 200
    // of the 1024 opaque pixels go.
    path.fill = qd_letterbox;
    ASSERT_TRUE(raster_item(picture, path, {}));
    EXPECT_NEAR(area(picture), 32 * 32 - 200, 0.5);
    EXPECT_EQ(picture.pixels[6 * 32 + 6], 0U);
}

TEST(Raster, MixesPremultipliedAndLeavesStraightColour) {
    Picture picture(1, 1);
    ASSERT_TRUE(raster_item(picture, shape(QD_ITEM_RECT, 0, 0, 1, 1, 0x80ff8000), {}));
    // At alpha 0x80 the red 0xff is stored as 0x80 and the green 0x80 as 0x40. make_straight
    // divides by alpha again and gets the first colour back.
    EXPECT_EQ(picture.pixels[0], 0x80804000U);
    make_straight(picture);
    EXPECT_EQ(picture.pixels[0], 0x80ff8000U);

    Picture over(1, 1, white);
    ASSERT_TRUE(raster_item(over, shape(QD_ITEM_RECT, 0, 0, 1, 1, 0x80000000), {}));
    // Black of alpha 128 leaves 127 / 255 of the white, which is 0x7f, and the result stays
    // opaque.
    EXPECT_EQ(over.pixels[0], 0xff7f7f7fU);
}

TEST(Raster, GradientRunsFromEdgeToEdge) {
    for (bool horizontal : {false, true}) {
        qd_raster_item item = shape(QD_ITEM_RECT, 0, 0, 100, 100, black);
        item.gradient = true;
        item.gradient_horizontal = horizontal;
        item.fill2 = 0xffc8c8c8;
        Picture picture(100, 100);
        ASSERT_TRUE(raster_item(picture, item, {}));
        for (int i : {0, 25, 50, 99}) {
            uint32_t pixel = picture.pixels[size_t(horizontal ? 40 * 100 + i : i * 100 + 40)];
            // The colour is taken at the middle of the pixel. From 0 to 200 over 100 pixels that
            // is 2 * (i + 0.5): 1 at the first pixel, 199 at the last.
            EXPECT_NEAR(pixel & 255, (i + 0.5) * 2, 1) << horizontal << " at " << i;
        }
    }
}

// Keys and switches are painted alone and put onto the face: nothing may show where they meet.
TEST(Raster, APartPaintedAloneEqualsThatPartOfTheWhole) {
    std::vector<uint8_t> light = {20, 200, 90, 255};
    std::vector<qd_raster_item> items;
    for (uint32_t kind : {QD_TEXTURE_SHEEN, QD_TEXTURE_BRUSHED, QD_TEXTURE_GRAIN}) {
        // The fractions in the position give edges that cover pixels partly, so smoothing is
        // compared too.
        qd_raster_item item = shape(QD_ITEM_RECT, 3.3 + 40 * kind, 5.7, 35, 90, 0xff606060);
        item.radius = 7;
        item.fill2 = 0xff303030;
        item.gradient = true;
        item.texture.kind = kind;
        item.texture.strength = 16;
        item.texture.scale = 5;
        item.texture.seed = 4202;
        item.texture.brush_sin = -2896;
        item.texture.brush_cos = 2896;
        item.texture.signed_sheen = true;
        item.texture.signed_density = 100;
        item.texture.grid_w = item.texture.grid_h = 2;
        item.texture.grid = std::make_shared<std::vector<uint8_t>>(light);
        items.push_back(item);
    }
    Picture whole(180, 110), part(90, 40);
    ASSERT_TRUE(qd_raster_paint(whole, {}, items, black));
    // The canvas begins at 51, 33 of the whole, so pixel 0, 0 of the part is pixel 33 * 180 + 51
    // there. The pixels must be equal, not just close: gradient, texture and light have to depend
    // on the place in the whole, never on the place in the canvas.
    ASSERT_TRUE(qd_raster_paint(Canvas(part, 51, 33), {}, items, black));
    for (int y = 0; y < part.height; ++y)
        for (int x = 0; x < part.width; ++x)
            ASSERT_EQ(part.pixels[size_t(y * 90 + x)],
                      whole.pixels[size_t((y + 33) * 180 + x + 51)])
                << x << ", " << y;
}

// What was moved into a picture may have begun above it.
TEST(Raster, PaintsTheSameAboveRowNull) {
    Outline low, high;
    low.ellipse(5, 5, 30, 30);
    high.ellipse(5, -35, 30, 30);
    Picture below(40, 40), above(40, 40);
    qd_outline_fill(below, low, red, FillRule::non_zero);
    // The canvas starts at row -40, so the ellipse at y = -35 lands in row 5, just like the lower
    // one. Rounding must go the same way on both sides of zero.
    qd_outline_fill(Canvas(above, 0, -40), high, red, FillRule::non_zero);
    EXPECT_EQ(above.pixels, below.pixels);
}

TEST(Raster, TexturesStayWithinTheirStrengthAndDifferBySeed) {
    for (uint32_t kind : {QD_TEXTURE_SHEEN, QD_TEXTURE_BRUSHED, QD_TEXTURE_GRAIN}) {
        std::vector<uint32_t> before;
        for (uint32_t seed : {1U, 2U}) {
            qd_raster_item item = shape(QD_ITEM_RECT, 0, 0, 200, 200, 0xff808080);
            item.texture.kind = kind;
            item.texture.strength = 12;
            item.texture.scale = 4;
            item.texture.seed = seed;
            Picture picture(200, 200);
            ASSERT_TRUE(raster_item(picture, item, {}));
            int low = 255, high = 0;
            for (uint32_t pixel : picture.pixels) {
                low = std::min(low, int(pixel & 255));
                high = std::max(high, int(pixel & 255));
            }
            EXPECT_GE(low, 128 - 12) << kind;
            EXPECT_LE(high, 128 + 12) << kind;
            // A texture must also be visible: staying within the strength would be easy for a
            // plain surface.
            EXPECT_GT(high - low, 8) << kind;
            // For the first seed there is nothing to compare with yet, since before is still
            // empty; the second seed is held against the first.
            EXPECT_NE(picture.pixels, before) << kind;
            before = picture.pixels;
        }
    }
}

TEST(Raster, StopsWhenAskedAndSurvivesWildNumbers) {
    std::atomic<bool> stop = true;
    Picture picture(16, 16);
    // The flag is already set at the call, so false comes back and the picture stays clear.
    EXPECT_FALSE(raster_item(picture, shape(QD_ITEM_RECT, 0, 0, 16, 16, red), {}, &stop));
    EXPECT_EQ(area(picture), 0);
    for (double wild : {1e300, -1e300, double(INFINITY), double(NAN)})
        for (qd_item_kind kind : {QD_ITEM_RECT, QD_ITEM_ELLIPSE, QD_ITEM_LINE}) {
            // The wild number is used for x, height and radius at once. No pixel is checked:
            // painting has to come to an end and report success.
            qd_raster_item item = shape(kind, wild, 3, 5, wild, red);
            item.radius = wild;
            item.stroke_width = 2;
            item.stroke = red;
            item.texture.kind = QD_TEXTURE_SHEEN;
            item.texture.strength = 3;
            EXPECT_TRUE(raster_item(picture, item, {}));
        }
}

TEST(Raster, StoredPathsFollowTheirFillRule) {
    // Two squares of 40 and 20 units around the same centre, both clockwise; 64 units are a pixel.
    std::vector<uint8_t> ops = {0, 1, 1, 1, 3, 0, 1, 1, 1, 3};
    // Ops 0 and 1 take one point each and op 3 takes none, so the ten ops use eight points, or 16
    // numbers.
    std::vector<int16_t> xy;
    for (int side : {40, 20})
        for (auto [x, y] : {std::pair{-1, -1}, {1, -1}, {1, 1}, {-1, 1}}) {
            // Corners lie half a side from the centre: 40 * 32 = 1280 units are 20 pixels.
            xy.push_back(int16_t(x * side * 32));
            xy.push_back(int16_t(y * side * 32));
        }
    for (bool even_odd : {false, true}) {
        Picture picture(50, 50);
        ASSERT_TRUE(qd_path_fill(picture, ops, xy, 1, 25, 25, 0xff2050a0, even_odd));
        // Both squares turn the same way. By the even-odd rule the inner one is a hole, 1600 -
        // 400; by the non-zero rule it only adds to the winding.
        EXPECT_EQ(area(picture), even_odd ? 1200 : 1600);
    }
    // Half a pixel of colour over an old one makes an opaque mixture.
    Picture one(1, 1, 0x00640000);
    std::vector<uint8_t> square = {0, 1, 1, 1};
    std::vector<int16_t> half = {0, 0, 32, 0, 32, 64, 0, 64};
    ASSERT_TRUE(qd_path_fill(one, square, half, 1, 0, 0, 0xffc80064, false));
    // Red is the mean of 0xc8 and 0x64, which is 0x96, and blue the mean of 0x64 and 0, which is
    // 0x32. The old pixel counts in full although its alpha byte is 0.
    EXPECT_EQ(one.pixels[0], 0xff960032U);

    half.pop_back();
    // The last point has lost its y, so the numbers run out before the ops do. An op of 4 is
    // refused as well.
    EXPECT_FALSE(qd_path_fill(one, square, half, 1, 0, 0, red, false));
    EXPECT_FALSE(qd_path_fill(one, std::vector<uint8_t>{4}, {}, 1, 0, 0, red, false));
}

TEST(Raster, PolygonsWithHolesSmoothAndSolid) {
    qd_polygon ring = {{{1, 1}, {9, 1}, {9, 9}, {1, 9}}, {{3, 3}, {7, 3}, {7, 7}, {3, 7}}};
    Picture mask(20, 30);
    // The origin 1, 1 moves the ring's corner to pixel 0, 0, and each unit becomes 2 by 3 pixels:
    // 48 units of area make 288. Only alpha is written, the colour bits stay 0.
    qd_path_polygon_alpha(mask, ring, 1, 1, 2, 3);
    EXPECT_NEAR(area(mask), (64 - 16) * 6, 0.01);
    EXPECT_EQ(mask.pixels[0], 0xff000000U);

    Picture chart(20, 20);
    qd_path_polygon_solid(chart, {{{0, 0}, {10, 0}, {0, 10}}}, 0, 0, 1.5, 1.5, red);
    // Solid painting takes or leaves whole pixels, with no mixtures at the edge. The area, 15 * 15
    // / 2 = 112.5, is therefore met only roughly.
    for (uint32_t pixel : chart.pixels) EXPECT_TRUE(pixel == 0 || pixel == red);
    EXPECT_NEAR(area(chart), 112.5, 8);
}
