// Where a card lies, by the keys below it and by what a face or a skin says.
#include <gtest/gtest.h>

#include "cards/geometry.h"
#include "face/kml.h"

namespace {

CardKeys row(int width = 40) {
    CardKeys keys;
    for (int i = 0; i < 5; ++i) keys[static_cast<size_t>(i)] = {100 + 54 * i, 400, width, 30};
    return keys;
}

TEST(CardGeometry, FollowsTheKeys) {
    const auto card = qd_card_geometry_make("65", 600, 800, row());
    ASSERT_TRUE(card);
    EXPECT_EQ(card->card_rect, (qd_rect{84, 345, 293, 51}));
    EXPECT_EQ(card->band_rect, (qd_rect{102, 346, 273, 15}));
    EXPECT_EQ(card->label_rects[0], (qd_rect{94, 362, 52, 33}));
    EXPECT_EQ(card->label_rects[4], (qd_rect{310, 362, 52, 33}));

    EXPECT_FALSE(qd_card_geometry_make("41cx", 600, 800, row()));
    EXPECT_FALSE(qd_card_geometry_make("65", 600, 800, row(30))) << "the keys are too narrow";
    EXPECT_FALSE(qd_card_geometry_make("65", 600, 800, row(50))) << "and too wide";
    CardKeys uneven = row();
    uneven[2].x += 2;
    EXPECT_FALSE(qd_card_geometry_make("65", 600, 800, uneven));
}

TEST(CardGeometry, TakesTheRectangleOfASkin) {
    kml_t skin;
    skin.card = kml_rect_t{90, 340, 290, 55};
    skin.card_clip = {30, 10, 12, 0};
    const auto card = qd_card_geometry_make_skin("67", 600, 800, skin, row());
    ASSERT_TRUE(card);
    EXPECT_EQ(card->card_rect, (qd_rect{90, 340, 290, 55}));
    EXPECT_EQ(card->band_rect, (qd_rect{121, 341, 290 - 31 - 12 - 2, 17}));
    skin.card->height = 61;  // over the keys
    EXPECT_FALSE(qd_card_geometry_make_skin("67", 600, 800, skin, row()));
}

}  // namespace
