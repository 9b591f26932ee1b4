/*
 * Asks loaded faces the questions a program has while it shows them: their size in the current
 * view, the font of a weight, a text by its index, which of two faces suits a window, and whether
 * two faces can serve one calculator. The answers depend on the face's compact state, which also
 * governs whether a recorded source size is kept. Indexes and weights outside the range and null
 * faces are asked about too.
 */
#include "face/queries.h"

#include "face_fixture.h"

TEST(FaceQueries, TheCompactViewIsTheCropLessItsBands) {
    const auto face = load_face_text(small_face +
                                     "compact 0 5 150 190.6\n"
                                     "compact-collapse x 110 20\n"
                                     "compact-collapse y 60 10\n");
    EXPECT_EQ(qd_face_design_width(face.get()), 200);
    qd_face_set_source_size(face.get(), 30, 40);
    qd_face_set_compact(face.get(), false);
    EXPECT_EQ(face->source_width, 30) << "nothing changed";
    qd_face_set_compact(face.get(), true);
    // A real change of view drops the source size, since it belonged to the other view.
    EXPECT_EQ(face->source_width, 0);
    EXPECT_EQ(qd_face_design_width(face.get()), 130);
    // The bands take 20 from 150 and 10 from 190.6; the 180.6 that remains is rounded to 181. The
    // whole height still ignores the view.
    EXPECT_EQ(qd_face_design_height(face.get()), 181);
    EXPECT_EQ(qd_face_whole_height(face.get()), 200);

    const auto plain = load_face_text(small_face);
    // Without a crop there is no compact view to switch to, so the request has no effect.
    qd_face_set_compact(plain.get(), true);
    EXPECT_FALSE(plain->compact);
}

TEST(FaceQueries, FontsFallBackToTheRegularOne) {
    const auto face = load_face_text(small_face + "font bold \"DejaVuSans.ttf\"\n");
    EXPECT_EQ(qd_face_font(face.get(), QD_WEIGHT_MEDIUM), face_folder() + "DejaVuSans.ttf");
    // A weight out of range, such as 7 or -1, gets the regular font instead of failing.
    EXPECT_TRUE(qd_face_font_data(face.get(), 7));
    EXPECT_EQ(qd_face_font_data(face.get(), -1), qd_face_font_data(face.get(), QD_WEIGHT_BOLD))
        << "one file is opened once";
    EXPECT_FALSE(qd_face_font_data(nullptr, 0));
}

TEST(FaceQueries, TextsOfItemsComeBeforeThoseOfAnnunciators) {
    const auto face = load_face_text(small_face +
                                     "annunciator 3 20 55 20 10 8 bold \"USER\"\n"
                                     "rect 1 1 9 9 fill #000000\n"
                                     "text 50 180 10 #000000 left bold \"model\"\n");
    // The index follows the kind, not the order of the lines: the annunciator is declared first
    // but comes last. The rect takes index 0 with an empty text, so item numbers and text numbers
    // agree.
    EXPECT_EQ(qd_face_text(face.get(), 0)->text, "");
    EXPECT_EQ(qd_face_text(face.get(), 1)->weight, QD_WEIGHT_BOLD);
    EXPECT_EQ(qd_face_text(face.get(), 2)->text, "USER");
    EXPECT_EQ(qd_face_text(face.get(), 2)->weight, QD_WEIGHT_REGULAR);
    EXPECT_FALSE(qd_face_text(face.get(), 3));
}

TEST(FaceQueries, TheFaceThatSuitsTheWindowIsPicked) {
    qd_face tall, wide, square;
    tall.width = 10, tall.height = 20;
    wide.width = 20, wide.height = 10;
    square.width = square.height = 10;
    EXPECT_EQ(qd_face_pick(&tall, &wide, 30, 20), &wide);
    EXPECT_EQ(qd_face_pick(&tall, &wide, 20, 30), &tall);
    EXPECT_EQ(qd_face_pick(&tall, &wide, 20, 20), &tall);
    // Both faces count as wide, so the shape of the window decides nothing and the first one is
    // returned.
    EXPECT_EQ(qd_face_pick(&wide, &square, 20, 30), &wide) << "a square face is a wide one";
    EXPECT_EQ(qd_face_pick(&tall, nullptr, 30, 20), &tall);
}

TEST(FaceQueries, OneCalculatorNeedsTheSameControlsOnBothFaces) {
    const std::string base = small_face + "switch 1 150 10 20 10 3 1\n";
    // The two faces list keys 3 and 4 in opposite order, which must not matter, as keys are
    // matched by code.
    const auto face = load_face_text(base + "key 3 110 100 40 40\nkey 4 110 60 9 9\n");
    const auto other = load_face_text(base + "key 4 110 60 9 9\nkey 3 110 100 40 40\n");
    EXPECT_TRUE(qd_face_compatible(face.get(), other.get()));

    const struct {
        const char* lines;
        const char* message;
    } cases[] = {
        {"", "the faces have different numbers of keys"},
        {"key 3 110 60 9 9\nkey 5 110 100 40 40\n", "the faces have different key codes"},
        {"key 3 110 60 9 9\nkey 4 110 100 40 40\npaperbutton key 3\n",
         "one face has a paper button and the other not"},
        {"key 3 110 60 9 9\nkey 4 110 100 40 40\nsegment b 0 0 1 0 1 1\n",
         "the faces have different segments"},
        {"key 3 110 60 9 9\nkey 4 110 100 40 40\nsign a\n", "the faces have different signs"},
        {"key 3 110 60 9 9\nkey 4 110 100 40 40\nswitchlabel 1 2 150 25 9 9\n",
         "one face has switch labels the other lacks"},
    };
    // Apart from the first two cases, the key codes agree, so that the comparison gets as far as
    // the difference meant. The places and sizes of keys 3 and 4 differ as well and raise no
    // complaint. Swapping the faces must not change the verdict, and the message may be left out.
    for (const auto& c : cases) {
        const auto different = load_face_text(base + c.lines);
        std::string message;
        EXPECT_FALSE(qd_face_compatible(face.get(), different.get(), &message));
        EXPECT_EQ(message, c.message);
        EXPECT_FALSE(qd_face_compatible(different.get(), face.get()));
    }
}
