/*
 * Dresses the resolved layout of one calculator face as another model and checks the texts that
 * come out. Each test loads two faces that portrait() builds, resolves the first to a layout, puts
 * the second into a qd_face_guise and applies it, which changes the layout in place. Legends are
 * matched by key code, not by place, so the codes given to portrait() decide which of them are
 * replaced.
 */
#include "face/guise.h"

#include <algorithm>

#include "face_fixture.h"

namespace {

// A portrait face with two keys and the name of its model between them and its lower frame.
std::string portrait(const std::string& model, int first_code, const std::string& legends) {
    return "face 1\n"
           "size 100 200\n"
           "font regular \"DejaVuSans.ttf\"\n"
           "display 10 10 80 30 #101010 #ff0000\n"
           "digits 2 10 10 20 30\n"
           "segment a 0 0 10 0 10 10\n"
           "key " +
           std::to_string(first_code) + " 10 60 30 20\nkey " + std::to_string(first_code + 1) +
           " 60 60 30 20\n" + legends + "text 50 140 8 #ffcc00 center \"" + model +
           "\"\n"
           "tag frame\nrect 0 180 100 20 fill #cccccc\n";
}
const std::string own_legends =
    "text 25 70 8 #ffffff center \"SIN\"\ntext 75 70 8 #ffffff center \"COS\"\n";

std::vector<std::string> texts_of(const qd_face_layout& layout) {
    std::vector<std::string> texts;
    for (const auto& item : layout.items)
        if (item.kind == QD_ITEM_TEXT) texts.push_back(item.text);
    // Sorted, so that the tests do not depend on the order of the items.
    std::sort(texts.begin(), texts.end());
    return texts;
}
// The text has to be in the layout: the iterator is dereferenced as it comes.
const qd_layout_item& text_in(const qd_face_layout& layout, std::string_view text) {
    return *std::find_if(layout.items.begin(), layout.items.end(),
                         [&](const auto& item) { return item.text == text; });
}

TEST(Guise, TakesOnTheKeysAndTheNameOfTheModelPlayed) {
    const auto face = load_face_text(portrait("21", 11, own_legends));
    // The face is 100 by 200, so this doubles it. The legend at x 75 belongs at 150, and the name
    // has to lie between the keys' lower edge, (60 + 20) * 2 = 160, and the frame's upper edge,
    // 180 * 2 = 360.
    auto layout = qd_face_resolve(*face, 200, 400).value();
    qd_face_guise guise;
    guise.title = "Rezirorev HP-25";
    guise.face = load_face_text(portrait("25", 11,
                                         "text 25 70 8 #00ff00 center \"R/S\"\n"
                                         "text 75 70 8 #00ff00 center \"SST\"\n"));
    ASSERT_TRUE(qd_face_apply_guise(guise, layout));
    EXPECT_EQ(texts_of(layout), (std::vector<std::string>{"R/S", "Rezirorev HP-25", "SST"}));
    EXPECT_NEAR(text_in(layout, "SST").x, 150, 1);
    EXPECT_TRUE(text_in(layout, "SST").font);
    const auto& title = text_in(layout, "Rezirorev HP-25");
    EXPECT_EQ(title.fill, 0xFFFFCC00) << "as the name before";
    EXPECT_GT(title.y, 160);
    EXPECT_LT(title.y, 360);
}

TEST(Guise, KeepsTheLegendsOfKeysThatTheOtherModelLacks) {
    const auto face = load_face_text(portrait("21", 11, own_legends));
    auto layout = qd_face_resolve(*face, 100, 200).value();
    qd_face_guise guise;
    // Only code 12 is on both faces, so R/S replaces COS while key 11 keeps SIN. With no title
    // set, the old name 21 goes without a new one.
    guise.face = load_face_text(portrait("31", 12, "text 25 70 8 #00ff00 center \"R/S\"\n"));
    ASSERT_TRUE(qd_face_apply_guise(guise, layout));
    EXPECT_EQ(texts_of(layout), (std::vector<std::string>{"R/S", "SIN"}));
}

TEST(Guise, LettersTheTopRow) {
    const auto face = load_face_text(portrait("21", 11, own_legends));
    auto layout = qd_face_resolve(*face, 100, 200).value();
    qd_face_guise guise;
    // The letter goes to the key at x 25, and 1/x, the legend of the other face's key 11, is not
    // used. LBL and GTO come from keys 21 and 22.
    guise.letters = "A";
    // Its legends stand below the keys, whose codes are ten higher.
    guise.face = load_face_text(portrait("67", 21,
                                         "key 11 10 100 30 20\n"
                                         "text 25 124 4 #00ff00 center \"1/x\"\n"
                                         "text 25 84 4 #00ff00 center \"LBL\"\n"
                                         "text 75 84 4 #00ff00 center \"GTO\"\n"));
    ASSERT_TRUE(qd_face_apply_guise(guise, layout));
    EXPECT_EQ(texts_of(layout), (std::vector<std::string>{"A", "GTO", "LBL"}));
    EXPECT_NEAR(text_in(layout, "A").x, 25, 1);
    EXPECT_GT(text_in(layout, "GTO").y, 80) << "below its key";
}

}  // namespace
