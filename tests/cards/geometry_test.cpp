// Where a card lies, by the keys below it and by what a face or a skin says.
#include <gtest/gtest.h>

#include "cards/geometry.h"
#include "face/kml.h"
#include "face/layout.h"
#include "face/load.h"

namespace {

// Five keys, 54 apart, with their tops at 400. At a width of 40 the gaps are 14 and the last key
// ends at 100 + 216 + 40 = 356.
CardKeys row(int width = 40) {
    CardKeys keys;
    for (int i = 0; i < 5; ++i) keys[static_cast<size_t>(i)] = {100 + 54 * i, 400, width, 30};
    return keys;
}

TEST(CardGeometry, FollowsTheKeys) {
    const auto card = qd_card_geometry_make("65", 600, 800, row());
    ASSERT_TRUE(card);
    // The card ends at 345 + 51 = 396, 4 above the keys. Each label reaches 6 past its key on both
    // sides: the first goes from 94 to 146 over a key from 100 to 140.
    EXPECT_EQ(card->card_rect, (qd_rect{84, 345, 293, 51}));
    EXPECT_EQ(card->band_rect, (qd_rect{102, 346, 273, 15}));
    EXPECT_EQ(card->label_rects[0], (qd_rect{94, 362, 52, 33}));
    EXPECT_EQ(card->label_rects[4], (qd_rect{310, 362, 52, 33}));

    EXPECT_FALSE(qd_card_geometry_make("41cx", 600, 800, row()));
    EXPECT_FALSE(qd_card_geometry_make("65", 600, 800, row(30))) << "the keys are too narrow";
    EXPECT_FALSE(qd_card_geometry_make("65", 600, 800, row(50))) << "and too wide";
    CardKeys uneven = row();
    uneven[1].h = 31;  // rounded otherwise than the others
    EXPECT_TRUE(qd_card_geometry_make("65", 600, 800, uneven));
    // This key is now 56 from the one before it and 52 from the next. The height of 31 was
    // accepted just above, so it is the uneven spacing that is refused.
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
    // The band keeps clear of the clipped sides: it begins at 90 + 30 + 1 = 121 and ends at 380 -
    // 12 - 2 = 366.
    EXPECT_EQ(card->band_rect, (qd_rect{121, 341, 290 - 31 - 12 - 2, 17}));
    // 340 + 61 = 401, one pixel into the keys at 400; with 55 the card ended at 395.
    skin.card->height = 61;  // over the keys
    EXPECT_FALSE(qd_card_geometry_make_skin("67", 600, 800, skin, row()));
}

// The keys lie at 100 to 356, from 400 on; the display ends at 300.
TEST(CardGeometry, FollowsWhatTheFaceDraws) {
    const std::string face = R"(face 1
size 600 800
font regular "DejaVuSans.ttf"
display 100 200 256 100 #ffffff #000000
digits 3 100 200 40 40
segment a 0 0 10 0 10 10 0 10
key 11 100 400 40 30
color card_stock #101010
color card_slot #202020
color window #303030
color card_clip #404040
)";
    const std::string opening = "path card_clip M 80 340 L 380 340 L 380 390 L 80 390\n";
    // A window sets the card's lower edge, 395 for one that ends at 398, and a tall window does
    // not make the card higher than 51. A slot is taken as it is, but one from 290 is cut to begin
    // at 301, below the display, and still ends at 390. Stock that ends at 410 would cover the
    // keys, so there is no card, and a clip path with nothing drawn gives none either.
    const struct {
        const char *model, *drawn;
        bool clipped;
        qd_rect card;  // empty: there is no place for it
    } cases[] = {
        {"65", "", false, {84, 345, 293, 51}},
        {"67", "rect 90 350 280 48 fill window\n", false, {91, 350, 278, 45}},
        {"67", "rect 90 320 280 78 fill window\n", false, {91, 344, 278, 51}},
        {"67", "rect 120 350 280 48 fill window\n", false, {90, 350, 277, 45}},
        {"97", "rect 80 340 300 50 fill card_slot\n", false, {80, 340, 300, 50}},
        {"97", "rect 80 290 300 100 fill card_slot\n", false, {80, 301, 300, 89}},
        {"97", "rect 80 340 300 50 fill card_stock\n", true, {80, 340, 300, 50}},
        {"97", "rect 80 340 300 70 fill card_stock\n", true, {}},
        {"97", "", true, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.model) + c.drawn);
        std::string message;
        const auto loaded =
            qd_face_load_bytes("test.face", face + c.drawn + (c.clipped ? opening : ""), message);
        ASSERT_TRUE(loaded) << message;
        // Resolved at the face's own size of 600 by 800, so the numbers in its text are also those
        // of the layout.
        const auto layout = qd_face_resolve(*loaded, 600, 800);
        ASSERT_TRUE(layout);
        const auto card = qd_card_geometry_make_face(c.model, *loaded, *layout, row());
        // An empty rectangle in the table stands for no geometry at all, and the checks below are
        // then passed over.
        ASSERT_EQ(card.has_value(), !c.card.empty());
        if (!card) continue;
        EXPECT_EQ(card->card_rect, c.card);
        EXPECT_EQ(card->clip.points.size(), c.clipped ? 4u : 0u);
        EXPECT_EQ(card->clip.on_stock, c.clipped);
    }
}

}  // namespace
