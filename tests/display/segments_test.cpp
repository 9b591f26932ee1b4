#include "display/segments.h"

#include <gtest/gtest.h>

namespace {
// Cells of 4 x 2 pixels: segment a covers the first pixel, g the second, q (the sign) the third.
qd_segment_coverage cell() {
    return {4,
            2,
            {{1 << 0, {0, 0, 1, 1}, {255}},
             {1 << 6, {1, 0, 1, 1}, {255}},
             {1 << 16, {2, 0, 1, 1}, {128}}}};
}

kml_t skin() {
    kml_t kml;
    kml.lcd_offset = {1, 1};
    kml.lcd_size = {12, 4};
    kml.lcd_colors[2] = kml_rgb_t{0, 0, 0};
    kml.digit_count = 3;
    kml.digit_size = {4, 2};
    kml.digit_pitch = 4;
    kml.annunciators[1] = kml_annunciator_t{{2, 1}, {6, 3}, {}};
    return kml;
}

// What is inked of a white picture: one letter a pixel from black (#) over grey (+) to white (.).
std::string inked_row(const SegmentDisplay& display, int y) {
    Picture picture(14, 6, 0xFFFFFFFF);
    display.paint(picture, {0, 0, 14, 6});
    std::string row;
    for (int x = 0; x < picture.width; ++x) {
        const uint32_t grey = picture.pixels[static_cast<size_t>(y * picture.width + x)] & 0xFF;
        row += grey == 0 ? '#' : grey == 255 ? '.' : '+';
    }
    return row;
}

TEST(Segments, InkWhatTheWordsLight) {
    SegmentDisplay display(skin(), cell(), Picture(12, 4, 0xFF000000));
    EXPECT_EQ(display.show({0x40, 0x20001, 0x41}).size(), 4u);
    EXPECT_EQ(inked_row(display, 1), "..#..#...##...");
    EXPECT_EQ(inked_row(display, 4), ".......##.....");

    const auto changed = display.show({0x40, 0x20040, 0x41});
    ASSERT_EQ(changed.size(), 1u) << "one digit changed";
    EXPECT_EQ(changed[0], (qd_rect{5, 1, 3, 1}));
    EXPECT_EQ(inked_row(display, 1), "..#...#..##...");
    EXPECT_TRUE(display.show({0x40, 0x20040, 0x41}).empty());
}

TEST(Segments, ShowTheMinusInItsOwnShape) {
    auto kml = skin();
    kml.sign_segment = 17;
    kml.digit_span = 9;  // digits closer than their cells are wide, and not evenly
    SegmentDisplay display(kml, cell(), Picture(12, 4));
    display.show({0x40, 0x40, 0x40});
    EXPECT_EQ(inked_row(display, 1), "...+..#....#..");
    display.show({0x41});
    EXPECT_EQ(inked_row(display, 1), ".##...........") << "a character is no minus";
}
}  // namespace
