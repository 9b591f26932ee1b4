/*
 * Asks for the label on the back of a calculator by its model name and checks which names have
 * one, its size, single pixels and the requests that are refused. The HP-41 label is there from
 * the start, while others are looked up in a global list of artwork that the second test fills and
 * empties again. That test relies on finding the list empty, because it later changes the first
 * entry by its index.
 */
#include "face/back_label.h"

#include <gtest/gtest.h>

namespace {

TEST(BackLabel, OfAnHp41IsItsAlphaKeyboard) {
    EXPECT_TRUE(qd_back_diagram_available("41cv"));
    EXPECT_FALSE(qd_back_diagram_reflowable("41cv"));
    EXPECT_EQ(qd_back_diagram_size("41cx"), (qd_back_size{1200, 2200}));
    EXPECT_FALSE(qd_back_diagram_available("rpn"));
    EXPECT_FALSE(qd_back_diagram_size("rpn"));

    // A quarter of 1200 x 2200 is 300 x 550, so this view is the whole label.
    const auto label = qd_back_diagram_render_view("41c", 0, 0, 300, 550, 0.25);
    ASSERT_TRUE(label);
    const auto at = [&](int x, int y) { return label->pixels[static_cast<size_t>(y * 300 + x)]; };
    EXPECT_EQ(at(45, 243), 0xFFF3AD36) << "the golden shift key";
    EXPECT_EQ(at(150, 20), 0xFF121212);
    // A part of it is the same part of the whole.
    const auto part = qd_back_diagram_render_view("41c", 20, 200, 50, 60, 0.25);
    ASSERT_TRUE(part);
    for (int y = 0; y < 60; ++y)
        for (int x = 0; x < 50; ++x)
            ASSERT_EQ(part->pixels[static_cast<size_t>(y * 50 + x)], at(x + 20, y + 200));
    // The view has a fitting size here, so it is the tiny scale that is refused; in the next call
    // it is the width.
    EXPECT_FALSE(qd_back_diagram_render_view("41c", 0, 0, 300, 550, 1.0 / 128));
    EXPECT_FALSE(qd_back_diagram_render_view("41c", 0, 0, 16385, 1, 1));
}

// The coordinates count 64 to a unit, so 6400 and 3200 are the 100 x 50 of the square.
TEST(BackLabel, OfOtherCalculatorsIsArtwork) {
    // A square of 100 x 50 units in the second colour.
    qd_back_art art{"15c",
                    0,
                    0,
                    100,
                    50,
                    {0xFFFFFF, 0x3AA6D9},
                    {{1, false, 5, 8}},
                    {0, 1, 1, 1, 3},
                    {0, 0, 6400, 0, 6400, 3200, 0, 3200}};
    qd_back_art_labels().push_back(art);
    EXPECT_EQ(qd_back_diagram_id("15c", "HP 15c CE"), "15c-ce");
    EXPECT_TRUE(qd_back_diagram_available("15c-192"));
    EXPECT_EQ(qd_back_diagram_orient("15c-192", true), "15c-192") << "there is no tall one yet";
    // The list holds a copy, so renaming this one adds a second entry and leaves "15c" alone.
    art.name = "15c-portrait";
    qd_back_art_labels().push_back(art);
    EXPECT_EQ(qd_back_diagram_orient("15c-192", true), "15c-192-portrait");
    EXPECT_TRUE(qd_back_diagram_available("15c-192-portrait"));

    const auto label = qd_back_diagram_render("15c");
    ASSERT_TRUE(label);
    // A margin of 8 units on both sides makes 116 x 66 of 100 x 50, and 1365.5 becomes 1366.
    EXPECT_EQ(label->height, 1366) << "2400 / 116 * 66, rounded up";
    const auto at = [&](int x, int y) { return label->pixels[static_cast<size_t>(y * 2400 + x)]; };
    EXPECT_EQ(at(1200, 600), 0xFF3AA6D9);
    EXPECT_EQ(at(100, 100), 0xFF1A1816) << "the margin";

    // The shape has eight coordinates, and an end of 99 must be noticed before they are read.
    qd_back_art_labels()[0].shapes[0].xy_end = 99;
    EXPECT_FALSE(qd_back_diagram_render("15c")) << "coordinates that are not there";
    // The list outlives the test.
    qd_back_art_labels().clear();
}

}  // namespace
