// How the face of an open calculator is shown, and what survives a change.
#include <gtest/gtest.h>

#include <algorithm>

#include "core/appearance.h"
#include "core/calculator.h"
#include "core/face_size.h"
#include "core/orientation.h"
#include "core/proportions.h"
#include "core/skins.h"
#include "core/sockets.h"
#include "display/overlay.h"
#include "display/pixel_boxes.h"
#include "mini_calculator.h"
#include "paint/png.h"

namespace {

// Replaces the first old in a copy of face. If old does not occur, replace throws, so a face that
// has changed its wording is noticed at once.
std::string with(std::string face, const std::string& old, const std::string& now) {
    return face.replace(face.find(old), old.size(), now);
}

// With a second face in portrait; both have a Compact view without the lower quarter.
class View : public testing::Test {
protected:
    void SetUp() override {
        // The view starts at the top left and is 200 wide and 150 high, in the units of the face.
        const std::string compact = "compact 0 0 200 150\n";
        mini.write("mini/mini.face", MiniCalculator::face + compact);
        mini.write("mini/tall.face",
                   with(MiniCalculator::face, "size 200 200", "size 200 300") + compact);
        // The skin names tall.face as its further face, which gives the calculator a second
        // orientation. The files must be in place before open reads them.
        mini.write("mini/mini.kml", MiniCalculator::skin("mini", "face \"tall.face\"\n"));
        app = open();
        ASSERT_TRUE(app);
    }
    std::unique_ptr<qdq_app> open() const {
        std::string error;
        auto opened = qd_open(mini.path(), error);
        EXPECT_EQ(error, "");
        return opened;
    }
    std::pair<int, int> size() const {
        return {app->view.shown.live_pixels.width, app->view.shown.live_pixels.height};
    }
    // Draws first, so that pending changes are in the picture. The result is a reference to the
    // live picture: a test that wants to compare later has to copy it with plain auto, or it would
    // compare the picture with itself.
    const std::vector<uint32_t>& pixels() const {
        qd_draw(*app);
        return app->view.shown.live_pixels.pixels;
    }

    // Members are destroyed in reverse order, so the calculator goes before the mini calculator
    // whose files it was opened from.
    MiniCalculator mini;
    std::unique_ptr<qdq_app> app;
};

// A window of 300 by 450 has the proportions of the tall face, 2 to 3, and turns the view to
// portrait. Once that is locked, a wide window no longer turns it back.
TEST_F(View, TurnsWithTheWindowUnlessItIsLocked) {
    EXPECT_TRUE(qd_has_two_orientations(*app));
    EXPECT_EQ(qd_shown_orientation(app->view), 'L') << "a square face";
    ASSERT_TRUE(qd_set_render_size(*app, 300, 450));
    EXPECT_EQ(qd_shown_orientation(app->view), 'P');
    qd_set_orientation_lock(*app, 'P');
    ASSERT_TRUE(qd_set_render_size(*app, 450, 300));
    EXPECT_EQ(qd_shown_orientation(app->view), 'P');
    qd_set_orientation_lock(*app, 'X');
    EXPECT_FALSE(qd_show_locked_face(*app)) << "there is no such lock";
    ASSERT_TRUE(qd_show_orientation(*app, 'L'));
    EXPECT_EQ(size(), std::pair(200, 200));
}

TEST_F(View, KnowsWhereItsFaceWillLie) {
    EXPECT_EQ(qd_standard_orientation(*app), 'L');
    // The tall face of 200 by 300 grows by 500 / 300 to about 333.3 by 500. Centred in 400, it
    // reaches from 33.3 to 366.7, and the whole pixels that it touches run from 33 to 367, which
    // makes the width 334.
    const auto place = qd_face_rect(*app, 400, 500);  // two wide, three high
    ASSERT_TRUE(place);
    EXPECT_EQ(place->rect, (qd_rect{33, 0, 334, 500}));
    EXPECT_EQ(place->orientation, 'P');
    // A side of 63 pixels is too small for a face, so there is no place to tell.
    EXPECT_FALSE(qd_face_rect(*app, 63, 100));
    qd_set_compact(*app, true);  // without its lower parts
    // The compact view of 200 by 150 doubles to 400 by 300, and the 200 rows left over are shared
    // above and below it.
    EXPECT_EQ(qd_face_rect(*app, 400, 500)->rect, (qd_rect{0, 100, 400, 300}));
}

// The choice for portrait is made while landscape is shown, so the picture must not change yet.
// qd_magnify speaks for the orientation on show, qd_magnify_orientation for the one it is asked
// about.
TEST_F(View, MagnifiesEachOrientationOnItsOwn) {
    const auto plain = pixels();
    qd_set_magnify_orientation(*app, 'P', true);
    EXPECT_EQ(pixels(), plain);
    EXPECT_FALSE(qd_magnify(*app));
    ASSERT_TRUE(qd_show_orientation(*app, 'P'));
    EXPECT_TRUE(qd_magnify(*app));
    EXPECT_TRUE(qd_magnify_orientation(*app, 'P'));
    EXPECT_FALSE(qd_magnify_orientation(*app, 'L'));
}

TEST_F(View, GoesBackToThePictureBefore) {
    const auto before = pixels();
    ASSERT_TRUE(qd_set_render_size(*app, 300, 300));
    // The picture of the size before is kept and can be shown again without being painted.
    EXPECT_EQ(qd_render_size_kept(*app, 200, 200), kept_size::ready);
    ASSERT_TRUE(qd_set_render_size(*app, 200, 200));
    EXPECT_EQ(pixels(), before);
    EXPECT_EQ(qd_render_size_kept(*app, 300, 300), kept_size::ready);
    // A kept picture serves as long as the choices it was painted with still hold; a change of the
    // magnifier makes it useless.
    qd_set_magnify(*app, true);
    EXPECT_EQ(qd_render_size_kept(*app, 300, 300), kept_size::no) << "it shows small digits";
}

// Asks for pictures of sizes that are not shown yet. A request is refused if the size is on show,
// too small or already asked for.
TEST_F(View, TakesWhatWasPaintedAhead) {
    EXPECT_FALSE(qd_paint_ahead(*app, 200, 200)) << "it is there already";
    EXPECT_FALSE(qd_paint_ahead(*app, 200, 63));
    ASSERT_TRUE(qd_paint_ahead(*app, 300, 450));
    EXPECT_FALSE(qd_paint_ahead(*app, 300, 450)) << "it is in work";
    // The picture may be finished or still in work at this moment, so the test asks just that the
    // answer is not no.
    EXPECT_NE(qd_render_size_kept(*app, 300, 450), kept_size::no);
    ASSERT_TRUE(qd_set_render_size(*app, 260, 250));
    EXPECT_NE(qd_render_size_kept(*app, 300, 450), kept_size::no) << "for when the window turns";
    ASSERT_TRUE(qd_set_render_size(*app, 300, 450));
    const auto ahead = pixels();
    // The new calculator is opened before the old one is destroyed, and that happens while this
    // picture may still be in work. Destroying it has to cope with that.
    ASSERT_TRUE(qd_paint_ahead(*app, 500, 500, true));
    app = open();  // with a job in work
    // This calculator painted the size without preparing it, and the result must match the
    // prepared picture pixel by pixel.
    ASSERT_TRUE(qd_set_render_size(*app, 300, 450));
    EXPECT_EQ(pixels(), ahead);
}

// A room's own display: a red spot, here or there.
struct Spot {
    int x = 20;
    bool moved = false;
};

TEST_F(View, ShowsWhatOtherRoomsPaint) {
    // A layer has two functions: the first tells which places need painting, and the second paints
    // its part over the live picture. The second may be called for a part without the spot, so it
    // must check the overlap before it writes.
    sockets().picture_layers.push_back(
        {[](qdq_app& of) {
             const Spot& spot = of.attached.get<Spot>();
             // The bool serves as the number of elements: false makes an empty list, true a list
             // with the one rectangle.
             return std::vector<qd_rect>(of.attached.get<Spot>().moved, {spot.x, 30, 1, 1});
         },
         [](qdq_app& of, const qd_rect& part) {
             auto& live = of.view.shown.live_pixels;
             const qd_rect spot{of.attached.get<Spot>().x, 30, 1, 1};
             if (!overlap(spot, part).empty()) Canvas(live).row(spot.y)[spot.x] = 0xFFFF0000;
         }});
    // Reads the live picture without drawing, unlike pixels, so the test can see what the last
    // draw has done.
    const auto red_at = [&](int x) {
        return PictureView(app->view.shown.live_pixels).row(30)[x] == 0xFFFF0000;
    };
    EXPECT_FALSE(qd_draw(*app)) << "nothing moved";
    EXPECT_FALSE(red_at(20));
    app->attached.get<Spot>() = {25, true};
    EXPECT_EQ(qd_draw(*app), (qd_rect{25, 30, 1, 1}));
    EXPECT_TRUE(red_at(25));
    // Here moved is false again, so the layer asks for nothing by itself. The spot must appear
    // because the whole picture is new.
    app->attached.get<Spot>() = {20};
    ASSERT_TRUE(qd_set_render_size(*app, 300, 300));
    qd_draw(*app);
    EXPECT_TRUE(red_at(20)) << "on every new picture";
    // The layers are global, so they are taken out again for the tests that follow.
    sockets() = {};
}

TEST_F(View, GoesCompactAndBack) {
    const auto whole = pixels();
    qd_set_compact(*app, true);
    EXPECT_TRUE(qd_compact(*app));
    EXPECT_NE(pixels(), whole);
    qd_set_compact(*app, false);
    EXPECT_EQ(pixels(), whole);

    // A view that cannot be painted leaves everything as it was.
    app->view.chosen.overlay = std::make_shared<KeyboardOverlay>();  // of no key: refused
    // The call has no result to check, so the refusal shows in qd_compact and in the unchanged
    // picture.
    qd_set_compact(*app, true);
    EXPECT_FALSE(qd_compact(*app));
    EXPECT_EQ(pixels(), whole);
}

TEST_F(View, LabelsKeysWithTheirHostKeys) {
    const auto plain = pixels();
    ASSERT_TRUE(qd_has_keymap_labels(*app));
    // Key 17 is the 7 of the calculator, and its label names the host key that presses it.
    const auto labels = host_key_labels(*app);
    const auto seven = std::find_if(labels.begin(), labels.end(),
                                    [](const auto& label) { return label.code == 17; });
    ASSERT_NE(seven, labels.end());
    EXPECT_EQ(seven->name, "7");
    qd_set_keymap_labels(*app, true);
    EXPECT_NE(pixels(), plain);
    qd_set_keymap_labels(*app, false);
    EXPECT_EQ(pixels(), plain);
}

TEST_F(View, LeavesNothingBehindWhereASwitchWas) {
    // The scale is 234 / 200 = 1.17, so position 172 falls on 201.24, inside a pixel. Whole-number
    // division gives row 35, and the count below covers the 33 pixels from 201 to the right edge.
    constexpr int side = 234, row = side * 30 / 200;  // the switch ends between two pixels
    ASSERT_TRUE(qd_set_render_size(*app, side, side));
    // Draws the switch in its old position first, so that there is something to be wiped when it
    // moves.
    pixels();
    qd_pointer(*app, side * 160 / 200, row);
    qd_release(*app);
    ASSERT_EQ(app->machine.sim->switch_position[0], 0);
    // The iterator points into the live picture, so pixels is not called again before the count is
    // done.
    const auto line = pixels().begin() + row * side;
    EXPECT_EQ(std::count(line + side * 172 / 200, line + side, 0xFF404040),
              side - side * 172 / 200);
}

TEST_F(View, KeepsTheOverlayBeforeWhenOneIsRefused) {
    const auto plain = pixels();
    std::string message;
    KeyboardOverlay card;
    card.legends = {{17, "GO", KeyboardOverlay::Place::on, {}}};
    // The calculator gets a copy of card, so the change to card below does not reach the overlay
    // in use.
    ASSERT_TRUE(qd_set_overlay(*app, std::make_shared<KeyboardOverlay>(card), message)) << message;
    const auto overlaid = pixels();
    EXPECT_NE(overlaid, plain);
    // There is no key 99 on this face, so the overlay is refused and the one before stays.
    card.legends[0].code = 99;
    EXPECT_FALSE(qd_set_overlay(*app, std::make_shared<KeyboardOverlay>(card), message));
    EXPECT_EQ(message, "This skin's faceplate cannot take an overlay.");
    EXPECT_EQ(pixels(), overlaid);
    ASSERT_TRUE(qd_set_overlay(*app, nullptr, message));
    EXPECT_EQ(pixels(), plain);
}

// Adds a skin made of pictures beside the one with faces, for the same model, so tests can change
// between the two kinds while the machine runs.
class SkinSelection : public View {
protected:
    void SetUp() override {
        View::SetUp();
        const auto write = [&](const char* name, int w, int h, uint32_t colour) {
            mini.write(std::string("mini/") + name, png_encode(Picture(w, h, colour)));
        };
        write("body.png", 120, 90, 0xFF404040);
        write("key.png", 20, 20, 0xFF0000FF);
        mini.write("mini/pictures.kml", pictures("mini", "body.png"));
    }
    // Builds the text of a picture skin: a display at 10, 10 with three digits 20 pixels wide, of
    // which just segments a and c are drawn, and key 17 at 10, 60.
    static std::string pictures(const std::string& model, const std::string& image) {
        return "global model \"" + model + "\" image \"" + image +
               "\" end\n"
               "lcd offset 10 10 size 60 20 color 0 255 255 255 color 1 0 0 0\n"
               " digits 3 size 20 20 offset 0 0 end\n"
               " segment 'a' rect offset 0 0 size 8 8 end segment 'c' rect offset 0 10 size 8 8 "
               "end\n"
               "end\nbutton 17 image \"key.png\" offset 10 60 end\n";
    }
    bool select(const std::string& file) {
        return qd_select_skin(*app, mini.root + "mini/" + file, message);
    }
    // Ten ticks of 0.016 make 0.16 seconds, in which the machine works on the key. The key stays
    // down until the test releases it.
    void press(int x, int y) {
        qd_pointer(*app, x, y);
        for (int i = 0; i < 10; ++i) qd_tick(*app, 0.016);
    }
    uint32_t pixel(int x, int y) {
        return pixels()[static_cast<size_t>(y * app->view.shown.live_pixels.width + x)];
    }
    std::string message;
};

TEST_F(SkinSelection, ShowsTheRunningMachineInPictures) {
    press(30, 120);  // 7 shows segments a and c of digit 1
    // A skin cannot be changed while a key is held, so the same call works after the release.
    EXPECT_FALSE(select("pictures.kml"));
    EXPECT_EQ(message, "Release the calculator key before selecting a skin.");
    qd_release(*app);
    const sim_handle* machine = app->machine.sim.get();
    ASSERT_TRUE(select("pictures.kml")) << message;
    EXPECT_EQ(app->machine.sim.get(), machine);
    EXPECT_EQ(size(), std::pair(120, 90));
    // Digit 1 is the second one and begins at 10 + 20 = 30. Its segment a covers 30 to 37 across
    // and 10 to 17 down, and segment c lies 10 lower, so the first two points are dark. The point
    // at 45 is 15 to the right of the digit's start, past both segments, and shows the background.
    EXPECT_EQ(pixel(33, 13), 0xFF000000) << "what the display showed";
    EXPECT_EQ(pixel(33, 23), 0xFF000000);
    EXPECT_EQ(pixel(45, 15), 0xFFFFFFFF);
    press(15, 65);
    EXPECT_EQ(app->machine.keys_down, std::vector{17});
    // The key's picture covers 10 to 29 across and 60 to 79 down, so this point lies on it and is
    // blue when the key is up.
    EXPECT_NE(pixel(15, 70), 0xFF0000FF) << "the key looks pressed";
    qd_release(*app);
    EXPECT_EQ(pixel(15, 70), 0xFF0000FF);
    qd_set_magnify(*app, true);
    EXPECT_TRUE(qd_magnify(*app));
    // Even taking an overlay away is refused here, because a skin of pictures has none.
    EXPECT_FALSE(qd_set_overlay(*app, nullptr, message));
    EXPECT_EQ(message, "Overlays need an adaptive skin.");

    ASSERT_TRUE(select("mini.kml")) << message;
    EXPECT_TRUE(qd_magnify(*app)) << "the user's choice stays";
    EXPECT_EQ(size(), std::pair(200, 200));
}

// One skin belongs to another model and the other names a picture that does not exist. Both are
// found out before anything on show has changed.
TEST_F(SkinSelection, KeepsTheSkinWhenAnotherIsRefused) {
    mini.write("mini/other.kml", pictures("15c", "body.png"));
    mini.write("mini/broken.kml", pictures("mini", "gone.png"));
    const auto before = pixels();
    const std::pair<const char*, const char*> cases[] = {
        {"other.kml", "The selected skin belongs to a different calculator model."},
        {"broken.kml", "gone.png: A referenced skin image is missing."},
    };
    for (const auto& [file, reason] : cases) {
        EXPECT_FALSE(select(file));
        EXPECT_EQ(message, reason);
        EXPECT_EQ(pixels(), before);
    }
}

// The model is compared without regard to capitals and is kept in small letters, both when a skin
// is selected and when it is the one opened at the start.
TEST_F(SkinSelection, TakesTheModelInCapitals) {
    mini.write("mini/capitals.kml", pictures("MINI", "body.png"));
    ASSERT_TRUE(select("capitals.kml")) << message;
    EXPECT_EQ(app->skin.kml.model, "mini");
    mini.write("mini/mini.kml", pictures("MINI", "body.png"));
    const auto opened = qd_open(mini.path(), message);
    ASSERT_TRUE(opened) << message;
    EXPECT_EQ(opened->skin.kml.model, "mini") << "which has a keyboard";
}

// The picture skin tells the number of key 17 but not that it is the 7. Opened directly, without a
// face skin before it, it must still know this.
TEST_F(SkinSelection, KnowsTheKeysOfPicturesAlsoAtTheNextStart) {
    std::filesystem::copy(mini.root + "mini", mini.root + "mini-blue");
    const auto opened = qd_open(mini.root + "mini-blue/pictures.kml", message);
    ASSERT_TRUE(opened) << message;
    EXPECT_EQ(opened->skin.keys.find("7"), 17);
}

TEST(Proportions, FollowTheEdgeThatIsDragged) {
    // The width has 10 pixels and the height 30 that do not belong to the face. Edge 2 goes by the
    // width: 210 - 10 = 200, so the height is 400 + 30 = 430. Edge 6 goes by the height: 330 - 30
    // = 300, so the width is 150 + 10 = 160. Edge 9 is unknown, and the window stays as it is.
    const struct {
        int edge, width, height;
    } cases[] = {{2, 210, 430}, {6, 160, 330}, {8, 210, 430}, {9, 210, 330}};
    for (const auto& c : cases) {
        // A face twice as high as wide, with a menu of 30 pixels above it.
        WindowShape window{210, 330, 10, 30, 100, 200, 60, 60};
        EXPECT_EQ(fit_to_design(window, c.edge), c.edge != 9);
        EXPECT_EQ(std::pair(window.width, window.height), std::pair(c.width, c.height)) << c.edge;
    }
    // Far below the least size of 60 by 60. The width is raised to 60, which leaves 50 for the
    // face, and the height follows as 100 + 30 = 130.
    WindowShape tiny{12, 31, 10, 30, 100, 200, 60, 60};
    ASSERT_TRUE(fit_to_design(tiny, 8));
    EXPECT_EQ(std::pair(tiny.width, tiny.height), std::pair(60, 130));
}

}  // namespace
