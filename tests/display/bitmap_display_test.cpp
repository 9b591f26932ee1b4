/*
 * Builds small displays from a hand-made skin and checks them by the pixels they paint. Each test
 * fills a kml_t, hands it with an atlas or an annunciator picture to qd_bitmap_display, gives the
 * result one word a digit through show() and paints it into a Picture. The counts are small enough
 * to work out by hand: a lit segment is two or three pixels of one digit. The last test does the
 * same for DmDisplay, but reads its dot columns as bit patterns and paints nothing.
 */
#include "display/bitmap_display.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "display/dot_matrix.h"

namespace {

// Two digits of 4 x 4 pixels in a display of 20 x 12 at (1, 1).
kml_t skin() {
    kml_t kml;
    kml.lcd_offset = {1, 1};
    kml.lcd_size = {20, 12};
    kml.lcd_colors[0] = kml_rgb_t{255, 255, 255};
    kml.lcd_colors[2] = kml_rgb_t{0, 0, 0};
    kml.digit_count = 2;
    kml.digit_size = {4, 4};
    kml.digit_offset = {2, 2};
    return kml;
}

// Counts only pixels of exactly opaque black, which is lcd_colors[2] of skin(), on a white ground.
// Pixels blended at an edge are not counted. The picture is larger than the 20 x 12 display at (1,
// 1), so ink that strays past its edge is still counted.
int inked(const SegmentDisplay& display) {
    Picture picture(24, 16, 0xFFFFFFFF);
    display.paint(picture, {0, 0, 24, 16});
    return static_cast<int>(std::count(picture.pixels.begin(), picture.pixels.end(), 0xFF000000));
}

TEST(BitmapDisplay, TakesItsSegmentsFromTheSkin) {
    struct {
        const char* name;
        kml_t kml;
        Picture atlas;
    } cases[] = {{"colours", skin(), Picture(8, 4)},
                 {"alpha", skin(), Picture(4, 8)},
                 {"rectangles", skin(), {}}};
    // The names are references into the array, so what is set through them below is what the loop
    // over cases sees.
    auto& [colours, alpha, rectangles] = cases;
    colours.kml.segments[0] = kml_segment_t{{255, 0, 0}, {}, {}, {}};
    colours.kml.segments_offset = kml_xy_t{4, 0};  // the right half of the atlas
    colours.kml.segments_size = kml_wh_t{4, 4};
    // The atlas is 8 pixels wide and the segments start at x = 4, so these are the first three
    // pixels of a digit's top row.
    for (const size_t x : {4u, 5u, 6u}) colours.atlas.pixels[x] = 0xFFFF0000;
    alpha.kml.segments_alpha = true;
    // Two segments and a picture of 4 x 8 leave one 4 x 4 cell for each. Ink goes only into the
    // top one, which bit 0 lights.
    alpha.kml.segments[0] = alpha.kml.segments[1] = kml_segment_t{};
    for (const size_t x : {0u, 1u, 2u}) alpha.atlas.pixels[x] = 0xFF000000;
    rectangles.kml.segments[0] = kml_segment_t{{}, kml_segment_kind::rect, {0, 0}, {3, 1}};
    for (auto& one : cases) {
        auto display = qd_bitmap_display(one.kml, one.atlas, {}, false);
        ASSERT_TRUE(display) << one.name;
        // skin() sets no pitch. The call writes into the kml it is given, and must leave the width
        // of a digit there.
        EXPECT_EQ(one.kml.digit_pitch, 4);
        display->show({1, 1});
        // Three pixels for bit 0 in each of the two digits.
        EXPECT_EQ(inked(*display), 6) << one.name;
        display = qd_bitmap_display(one.kml, one.atlas, {}, true);
        ASSERT_TRUE(display);
        display->show({1, 1});
        EXPECT_GT(inked(*display), 12) << one.name << ", magnified";
    }
    // A skin that describes no segment gives no display.
    kml_t without = skin();
    EXPECT_FALSE(qd_bitmap_display(without, {}, {}, false));
}

TEST(BitmapDisplay, DrawsTheSegmentsThatItsPictureLacks) {
    kml_t kml = skin();
    kml.segments[0] = kml_segment_t{{255, 0, 0}, {}, {}, {}};
    kml.segments[1] = kml_segment_t{{}, kml_segment_kind::rect, {0, 3}, {3, 1}};
    kml.segments[2] = kml_segment_t{{}, kml_segment_kind::line, {0, 2}, {2, 0}};
    // Only three pixels have the colour of segment 0. Segments 1 and 2 name no colour, so their
    // ink has to come from their own shapes.
    Picture atlas(4, 4, 0xFF000000);
    for (const size_t x : {0u, 1u, 2u}) atlas.pixels[x] = 0xFFFF0000;
    auto display = qd_bitmap_display(kml, atlas, {}, false);
    ASSERT_TRUE(display);
    // The first digit lights bit 0 and the second bits 1 and 2: three pixels from the atlas, three
    // from the rectangle and two from the line.
    display->show({1, 2 | 4});
    EXPECT_EQ(inked(*display), 3 + 3 + 2);
}

TEST(BitmapDisplay, CutsItsAnnunciatorsOutOfTheirPicture) {
    // Two ways to hold the same annunciator. The strip is smaller than the display, and the mark
    // is taken from (1, 0) in it; the other picture is as large as the display, and the mark lies
    // at its own place, (10, 8).
    Picture strip(3, 1), whole(20, 12);
    strip.pixels = {0xFFFFFFFF, 0xFF112233, 0xFF112233};
    whole.pixels[8 * 20 + 10] = whole.pixels[8 * 20 + 11] = 0xFF112233;
    for (const Picture& annunciators : {strip, whole}) {
        kml_t kml = skin();
        kml.segments[0] = kml_segment_t{{}, kml_segment_kind::rect, {0, 0}, {3, 1}};
        kml.annunciators[0] = kml_annunciator_t{{3, 2}, {-2, -1}, {-1, 0}};  // lies half outside
        kml.annunciators[1] = kml_annunciator_t{{2, 1}, {10, 8}, {1, 0}};
        auto display = qd_bitmap_display(kml, {}, annunciators, false);
        ASSERT_TRUE(display);
        // Bit 17 of the second word lights annunciators[1].
        display->show({0, 1 << 17});
        Picture picture(24, 16);
        display->paint(picture, {0, 0, 24, 16});
        // The display starts at (1, 1), so the mark at (10, 8) lands on (11, 9) and (12, 9). The
        // pixel at (13, 9) is just past it and stays as it was.
        EXPECT_EQ(picture.pixels[9 * 24 + 11], 0xFF112233u);
        EXPECT_EQ(picture.pixels[9 * 24 + 13], 0u);
    }
}

TEST(DotMatrix, ShowsOneLineOrTwo) {
    DmDisplay display({0, 0, 84, 16}, 0);
    // Places are seven columns wide and end at column 83: the minus has columns 77 to 83 and the 1
    // has 70 to 76. On a single line each row is doubled, so the minus in row 3 sets bits 6 and 7,
    // and the point in row 7 sets bits 14 and 15.
    const std::vector<display_place> one = {{"1", '.'}, {"-", 0}}, above = {{"7", 0}};
    EXPECT_FALSE(display.show(one, above).empty());
    EXPECT_TRUE(display.show(one, above).empty()) << "nothing new";
    const auto dots = [&](int column) { return display.dots()[static_cast<size_t>(column)]; };
    // Ends at the right: the minus is in the last seven columns, twice as tall.
    EXPECT_EQ(dots(77), 0xC0u);
    EXPECT_EQ(dots(75), 0xC000u) << "the point";
    // Of the bits in 7 only dm_two_lines is kept. Rows are then no longer doubled: the minus moves
    // to row 8 + 3, bit 11, and the top bar of the 7 above it is bit 0.
    display.set_views(7);
    EXPECT_EQ(display.views(), dm_two_lines);
    display.show(one, above);
    EXPECT_EQ(dots(77), 0x0800u | 0x01u);
}

}  // namespace
