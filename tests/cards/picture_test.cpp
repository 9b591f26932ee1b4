// Cards as they are painted: what artwork files say, how lettering is measured, where things lie.
#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "cards/picture/card.h"
#include "cards/picture/elements.h"
#include "cards/picture/lettering.h"

namespace {

// Good lines are mixed with faulty ones, and with both kinds of line ending. The reader has to
// drop a faulty line and carry on, so the good lines after it show that it did.
constexpr char sidecar[] =
    "title: before the section\n"
    "[SD-03A]\r\n"
    "title: MOVING AVERAGE \r\n"
    "id: SD-03A\n"
    "badge: right\n"
    "rotate: 180\n"
    "track: 1 \n"
    "f: RUN | |x²\n"
    "n:a|b\\\\c|d|e|f|g\n"
    "legend: graphic ink 10 20 5 too early\n"
    "graphic: area B gold winding M0 0 L10 0 10 10 Z\n"
    "graphic: title ink M0 0 L10 0 10 10 Z\n"
    "legend: graphic gold 10 20 5 \\var{x}\n"
    "legend: ink 10 20 21 higher than its baseline\n"
    "col-pitch: 1700 and more\n"
    "[next]\n"
    "id: next\n";

// Without a section name the first section is read; what stands before it and what follows in the
// next one must not leak in.
TEST(CardArtwork, IsReadFromOneSection) {
    const auto card = qd_card_vector_read(sidecar);
    ASSERT_TRUE(card);
    EXPECT_EQ(card->title, "MOVING AVERAGE");
    EXPECT_EQ(card->id, "SD-03A");
    EXPECT_TRUE(card->rotated);
    EXPECT_EQ(card->track, 0);  // the line has a blank too many
    // The number at the start of the value is taken and the words after it are ignored, unlike the
    // track, where a trailing blank spoils the line.
    EXPECT_EQ(card->column_pitch, 1700);
    // Three fields are given for five columns. Blanks around each are trimmed, so the middle one
    // is empty, and the last two columns stay empty as well.
    EXPECT_EQ(card->f_labels, (std::array<std::string, 5>{"RUN", "", "x²"}));
    // Seven fields are given and the first five are kept. Both backslashes remain, because the
    // reader leaves markup to the lettering.
    EXPECT_EQ(card->n_labels, (std::array<std::string, 5>{"a", "b\\\\c", "d", "e", "f"}));
    ASSERT_EQ(card->graphics.size(), 2u);
    // Columns count from 0, so area B is 1, and a graphic for the title has -1.
    EXPECT_EQ(card->graphics[0].column, 1);
    EXPECT_TRUE(card->graphics[0].gold && card->graphics[0].winding);
    EXPECT_EQ(card->graphics[0].path, "M0 0 L10 0 10 10 Z");
    EXPECT_EQ(card->graphics[1].column, -1);
    // One of three legend lines survives. The first asks for a graphic before there is one, and
    // the last has a size of 21 above a baseline at 20.
    ASSERT_EQ(card->legends.size(), 1u);
    // Two graphics had been read when this legend came, and the number counts from 1.
    EXPECT_EQ(card->legends[0].graphic, 2);
    EXPECT_TRUE(card->legends[0].gold);

    EXPECT_EQ(qd_card_vector_read(sidecar, "next")->id, "next");
    EXPECT_FALSE(qd_card_vector_read(sidecar, "other"));
    EXPECT_FALSE(qd_card_vector_read("id: without a section\n"));
    // A section that exists but holds nothing except a code does not make a card.
    EXPECT_FALSE(qd_card_vector_read("[empty]\ncode: 5\n"));
}

// Measures at a size of 100, so a factor such as 0.72 in the expected widths is a share of that
// size and tracking of 0.1 is 10 units.
double width(const char* text, double tracking = 0, const LetteringStyle& style = {}) {
    card_canvas canvas;
    canvas.lettering = style;
    return Lettering(canvas, text, tracking).width(100);
}

TEST(CardLettering, IsMeasuredByItsMarkup) {
    // The expected widths are built from measured letters, so they don't depend on the metrics of
    // a particular font.
    const double one = width("1"), x = width("\\var{x}"), big_e = width("\\var{E}");
    // A fraction is as wide as its wider part at 0.72 of the size, plus 10. In "1^{1}_{1}" the
    // scripts stand side by side at 0.74 each, which gives 1 + 2 * 0.74 = 2.48 digits. Bars and
    // hats add no width, and unknown markup is measured as plain text.
    const std::pair<const char*, double> cases[] = {
        {"\\frac{1}{22}", 2 * 0.72 * one + 10},
        {"\\frac{11} 1", 2 * 0.72 * one + 10 + width(" 1")},  // nothing below the line
        {"\\key{1}", 0.52 * one + 44},
        {"\\key{1", 0.52 * one + 44},  // the brace is missing
        {"\\box{}", 210},
        {"1^{1}_{1}", one * 2.48},
        {"\\bar{\\var{x}}\\hat{\\var{E}}", x + big_e},
        {"\\other", width("\\") + width("other")},
        {"^1", width("^") + one},
        {"\U0010FFFD", 0},  // in no font
    };
    for (const auto& [text, expected] : cases) EXPECT_NEAR(width(text), expected, 1e-6) << text;
    // Tracking is added after each of the three characters, the blank and the last one included: 3
    // * 0.1 * 100 = 30.
    EXPECT_NEAR(width("1 1", 0.1), width("1 1") + 30, 1e-6);
    LetteringStyle spaced;
    spaced.word_space = 1.5;
    EXPECT_NEAR(width("1 1", 0, spaced), 2 * one + 1.5 * width(" "), 1e-6);
}

TEST(CardLettering, DeepNestingCostsNoMoreThanAFlatText) {
    std::string text;
    // None of the 60 braces is closed. At 0.74 per level the innermost letter shrinks to about
    // 1.4e-8 of the full size, so the total stays close to zero.
    for (int i = 0; i < 60; ++i) text += "^{";
    EXPECT_LT(width((text + "x").c_str()), 0.001);  // would take longer than anybody waits
}

TEST(CardPicture, HasSquaresForItsNumber) {
    const auto squares = [](bool hp65, int code, int pac, int card) {
        qd_card_vector artwork;
        artwork.hp65 = hp65;
        artwork.code = code;
        artwork.pac = pac;
        artwork.card = card;
        std::vector<int> places;
        // Turns the left edges back into place numbers by removing the offset and dividing by the
        // pitch. The added 0.5 makes the cast round to the nearest place.
        for (const int left : qd_card_vector_code_squares(artwork))
            places.push_back(
                static_cast<int>(hp65 ? (left - 912) / 429.2 + 0.5 : (left - 897) / 427.2 + 0.5));
        return places;
    };
    using places = std::vector<int>;
    EXPECT_EQ(squares(true, 799, 0, 0), (places{0, 1, 4, 5, 8, 9, 10, 11}));
    // 800 is one above the highest code that has squares. Below, pac 25 and card 40 are each one
    // too high as well, and each alone is enough to leave the card without squares.
    EXPECT_EQ(squares(true, 800, 0, 0), places());
    EXPECT_EQ(squares(false, 0, 24, 39), (places{0, 1, 4, 5, 8, 9, 12}));
    EXPECT_EQ(squares(false, 0, 0, 1), (places{0, 1}));
    EXPECT_EQ(squares(false, 0, 25, 1), places());
    EXPECT_EQ(squares(false, 0, 0, 40), places());
}

qd_card_vector own_card() {
    qd_card_vector card;
    card.from_slot = true;
    card.title = "Biorhythms";
    card.id = "B-1";
    card.n_labels = {"birth", "date", "days", "cycle", "−"};
    card.f_labels[0] = "\\big{M}";
    return card;
}

// Paints on a ground of 0, so a pixel that is still 0 afterwards was not covered by the card.
Picture painted(const qd_card_vector& card) {
    Picture picture(903, 140);
    EXPECT_TRUE(qd_card_vector_paint(card, picture, 0));
    return picture;
}

TEST(CardPicture, ShowsClippedCornersAndTurnsWhole) {
    qd_card_vector card = own_card();
    EXPECT_EQ(painted(card).pixels[0], 0u);
    EXPECT_EQ(painted(card).pixels[20], 0u);  // side 2 is clipped here
    card.tab2_intact = true;
    EXPECT_NE(painted(card).pixels[20], 0u);
    const Picture upright = painted(card);
    card.rotated = true;
    const std::vector<uint32_t> turned = painted(card).pixels;
    // Rows are stored one after another, so half a turn is the same as reading all pixels
    // backwards.
    EXPECT_TRUE(std::equal(turned.rbegin(), turned.rend(), upright.pixels.begin()));

    uint32_t untouched = 7;
    // The canvas claims 15 by 4 pixels but a single one stands behind it, so a size that is too
    // small must be refused before anything is written.
    EXPECT_FALSE(qd_card_vector_paint(card, Canvas(&untouched, 15, 4), 0));
    EXPECT_EQ(untouched, 7u);
}

TEST(CardPicture, EveryTextShows) {
    for (const bool slot : {true, false})
        for (const bool hp65 : {true, false}) {
            qd_card_vector card = own_card();
            card.from_slot = slot;
            card.hp65 = hp65;
            const Picture full = painted(card);
            for (std::string* text :
                 {&card.title, &card.id, &card.n_labels[0], &card.n_labels[4]}) {
                // Blanks one text, paints again and expects a different picture, then puts the
                // text back so that the next round again differs from the full card in one text.
                const std::string kept = std::exchange(*text, "");
                EXPECT_NE(painted(card).pixels, full.pixels) << kept << slot << hp65;
                *text = kept;
            }
        }
}

TEST(CardPicture, IsCutForTheKeysBelow) {
    qd_card_vector card = own_card();
    // Holds the card by reference, so it paints whatever labels the card has at the time of the
    // call.
    const auto above = [&](int column) {
        Picture key(300, 60);
        EXPECT_TRUE(qd_card_vector_paint_key(card, column, key));
        EXPECT_EQ(key.pixels.front(), qd_card_vector_ground(card));  // beside the piece
        return key.pixels;
    };
    for (int column = 0; column < 5; ++column) {
        const auto before = above(column);
        const std::string label = std::exchange(card.n_labels[2], "");
        // The label of column 2 may show above its own key and nowhere else, so the other four
        // pieces must stay the same to the pixel.
        EXPECT_EQ(above(column) != before, column == 2) << column;
        card.n_labels[2] = label;
    }
    Picture key(300, 60);
    EXPECT_FALSE(qd_card_vector_paint_key(card, 5, key));

    // As wide as the card itself, a strip is one of its rows.
    Picture whole(903, 140), strip(903, 1);
    ASSERT_TRUE(qd_card_vector_paint(card, whole, qd_card_vector_ground(card)));
    ASSERT_TRUE(qd_card_vector_paint_strip(card, strip, 0.142 * 903, 0.172 * 903));
    EXPECT_TRUE(
        std::equal(strip.pixels.begin(), strip.pixels.end(), whole.pixels.begin() + 42 * 903));
}

// The columns in which a picture has letters of this colour.
std::pair<int, int> inked(const Picture& picture, uint32_t colour) {
    // These starting values leave left greater than right when no pixel matches. The colour must
    // match exactly, so softened edges of letters are not counted.
    int left = picture.width, right = -1;
    for (int y = 0; y < picture.height; ++y)
        for (int x = 0; x < picture.width; ++x)
            if (picture.pixels[size_t(y) * size_t(picture.width) + size_t(x)] == colour) {
                left = std::min(left, x);
                right = std::max(right, x);
            }
    return {left, right};
}

TEST(CardPicture, LiesAboveTheKeysAndInTheOpening) {
    qd_card_vector card = own_card();
    // Everything but the middle label is emptied, so the black pixels that are measured can come
    // from that label alone.
    card.title = card.id = card.f_labels[0] = "";
    card.n_labels = {"", "", "days", "", ""};
    card.tab1_intact = card.tab2_intact = false;
    const qd_card_polygon window{{{10, 4}, {690, 4}, {690, 96}, {10, 96}}};
    // The outer keys lie 240 to either side, which puts the five keys 120 apart. The picture's own
    // middle is 350, so a label that ignored the keys would miss both positions.
    for (const double key_c : {330.0, 360.0}) {
        Picture holder(700, 100);
        card_counters counted;
        ASSERT_TRUE(qd_card_vector_inserted_in_holder(
            card, holder, {true, &window, key_c - 240, key_c + 240}, &counted));
        EXPECT_EQ(counted.placed, 1);
        const auto [left, right] = inked(holder, card_colour::black);
        EXPECT_NEAR((left + right) / 2.0, key_c, 1.5);
    }

    // A title at the top edge of the opening moves into it; one that is too high stays away.
    card.n_labels = {};
    card.title = "Title";
    // An opening from 24 to 96 leaves room to move the title down. From 90 to 96 there are 6
    // pixels, too few for it.
    for (const auto& [top, placed] : {std::pair(24.0, 1), std::pair(90.0, 0)}) {
        const qd_card_polygon low{{{10, top}, {690, top}, {690, 96}, {10, 96}}};
        Picture holder(700, 100);
        card_counters counted;
        ASSERT_TRUE(
            qd_card_vector_inserted_in_holder(card, holder, {true, &low, 90, 570}, &counted));
        EXPECT_EQ(counted.placed, placed);
        EXPECT_EQ(counted.refused, 1 - placed);
    }
    Picture holder(700, 100);
    EXPECT_FALSE(qd_card_vector_inserted_in_holder(card, holder, {true, nullptr, 570, 90}));
}

}  // namespace
