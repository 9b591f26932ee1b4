/*
 * Runs a whole small calculator without a window: input goes in as pointer and host key events,
 * time advances by ticks, and the results are read from painted pixels, the keys held down and the
 * switch positions. Most tests share a fixture that opens the calculator and lets it settle first.
 * Input alone doesn't change the display; the machine has to be ticked and drawn before a pixel is
 * read. The callbacks for rooms are global and have to be cleared by the test that adds them.
 */
#include "core/calculator.h"

#include <gtest/gtest.h>

#include "core/face_size.h"
#include "core/sockets.h"
#include "mini_calculator.h"

namespace {
constexpr uint32_t ink = 0xFF000000, glass = 0xFFFFFFFF;

class OpenCalculator : public testing::Test {
protected:
    void SetUp() override {
        std::string error;
        app = qd_open(mini.path(), error);
        ASSERT_TRUE(app) << error;
        run(0.05);
    }
    // Ticks in steps of 0.016 seconds until the time is used up, so 0.05 seconds become four
    // ticks. It draws once at the end, and changed therefore holds the area of that one drawing.
    void run(double seconds) {
        for (; seconds > 0; seconds -= 0.016) qd_tick(*app, 0.016);
        changed = qd_draw(*app);
    }
    uint32_t pixel(int x, int y) const {
        // Assumes rows of 200 pixels, so it is valid while the picture has the size it was opened
        // with.
        return app->view.shown.live_pixels.pixels[static_cast<size_t>(y * 200 + x)];
    }
    // Which of the segments a, b, c and g of digit 1 are inked.
    std::string segments() const {
        std::string lit;
        // One point inside each segment is enough to tell whether it is lit. The letters come out
        // in the order of this list, whichever key was pressed first.
        for (const auto& [name, x, y] : {std::tuple{'a', 55, 15}, std::tuple{'b', 65, 15},
                                         std::tuple{'c', 55, 25}, std::tuple{'g', 65, 25}})
            if (pixel(x, y) == ink) lit += name;
        return lit;
    }

    MiniCalculator mini;
    std::unique_ptr<qdq_app> app;
    std::optional<qd_rect> changed;
};

TEST_F(OpenCalculator, ShowsWhatItsKeysDo) {
    EXPECT_EQ(qd_active_model(*app), "mini");
    EXPECT_EQ(segments(), "");
    const auto untouched = app->view.shown.live_pixels.pixels;

    qd_pointer(*app, 30, 120);
    run(0.1);
    EXPECT_EQ(segments(), "ac");
    EXPECT_EQ(pixel(12, 102), 0xFF00FF00) << "the key looks pressed";
    ASSERT_TRUE(changed);
    EXPECT_LT(changed->w * changed->h, 200 * 200) << "only a part was painted again";

    qd_pointer_release(*app);
    run(0.1);
    EXPECT_EQ(pixel(12, 102), 0xFF0000FF) << "the key is up again";
    EXPECT_EQ(segments(), "ac");
    run(0.1);
    EXPECT_FALSE(changed) << "nothing moves any more";

    // Press and release come without a tick between them, so the key must be kept down until the
    // machine has had time to notice it.
    qd_pointer(*app, 80, 120);
    qd_pointer_release(*app);
    run(0.3);
    EXPECT_EQ(segments(), "bg") << "the shortest click is a key press";
    // Both clicks are over before the next tick, so the second has to wait its turn instead of
    // replacing the first.
    qd_pointer(*app, 30, 120);
    qd_pointer_release(*app);
    qd_pointer(*app, 130, 120);
    qd_pointer_release(*app);
    run(0.5);
    EXPECT_EQ(segments(), "abcg") << "and so is each of two clicks";
    EXPECT_NE(app->view.shown.live_pixels.pixels, untouched);
}

TEST_F(OpenCalculator, LightsAnnunciators) {
    const auto dark = [&] {
        int count = 0;
        // Counts whatever isn't plain glass, softened edges included, since the exact shape of the
        // annunciator doesn't matter.
        for (int y = 50; y < 66; ++y)
            for (int x = 90; x < 120; ++x) count += pixel(x, y) != glass;
        return count;
    };
    EXPECT_EQ(dark(), 0);
    qd_pointer(*app, 30, 120);
    run(0.1);
    EXPECT_GT(dark(), 20);
}

TEST_F(OpenCalculator, TakesHostKeys) {
    // The first number identifies the host key that is held, and its release is given by the same
    // number. The second says what the key means.
    qd_key(*app, 1, '7');
    run(0.1);
    EXPECT_EQ(segments(), "ac") << "the key with the largest 7";
    qd_key(*app, 2, 13);
    qd_key_release(*app, 1);
    run(0.3);
    EXPECT_EQ(segments(), "bg") << "Enter takes over when 7 is released";
    EXPECT_EQ(app->machine.keys_down, std::vector{36});
    qd_release(*app);
    EXPECT_TRUE(app->machine.keys_down.empty());
    qd_key(*app, 3, 'z');
    EXPECT_TRUE(app->machine.keys_down.empty()) << "a key that means nothing here";
}

// What a room above the core hears, and takes: Shift, and the key 17 while the machine stands
// still.
struct Heard {
    std::string text;
    void add(const char* what, int key) { text += what + std::to_string(key) + ' '; }
};

TEST_F(OpenCalculator, LetsRoomsTakeKeysFirst) {
    sockets().host_keys.push_back([](qdq_app& of, int key, bool down) {
        of.attached.get<Heard>().add(down ? "+" : "-", key);
        // Returning true takes the key, so the calculator's own keys never see this one.
        return key == 0x1300;
    });
    sockets().pressed_keys.push_back([](qdq_app& of, int key) {
        of.attached.get<Heard>().add("", key);
        // Takes the key 17 just while the simulation is stopped; when it runs, the press is heard
        // and goes on to the machine.
        return key == 17 && !of.machine.sim->running;
    });
    std::string& heard = app->attached.get<Heard>().text;
    qd_key(*app, 1, 0x1300);
    qd_key(*app, 2, '7');
    EXPECT_EQ(app->machine.keys_down, std::vector{17});
    qd_key_release(*app, 2);
    qd_key_release(*app, 1);
    qd_key(*app, 1, 0x1300);
    EXPECT_TRUE(qd_pause(*app)) << "lets go of all keys";
    // 0x1300 is 4864 and '7' is 55, which presses the key 17. There is no -55, because the room is
    // told of the release of a key that it took and 55 was not taken. The last -4864 comes from
    // the pause.
    EXPECT_EQ(heard, "+4864 +55 17 -4864 +4864 -4864 ");

    qd_pointer(*app, 30, 120);
    qd_pointer(*app, 80, 120);
    EXPECT_TRUE(heard.ends_with("17 36 ")) << heard;
    // 17 was taken by the room and 36 was not, yet neither is held, since the machine is paused.
    EXPECT_TRUE(app->machine.keys_down.empty()) << "the machine would see them when it goes on";
    sockets().host_key_meanings.push_back(
        [](const qdq_app&, int key) { return key == 0x1300 ? std::optional(17) : std::nullopt; });
    EXPECT_EQ(qd_key_bindings(*app, 17), (std::vector{'7', 0x1300})) << "hints know both";
    // The callbacks outlive this test's calculator, and without this line they would act on the
    // ones opened later.
    sockets() = {};
}

TEST(HostKeys, FollowTheRulesOfTheSkin) {
    const MiniCalculator mini;
    // The first rule gives the host key 7 the key 35 in place of the one with a 7 on it. The
    // second depends on whether 35 is held: 65 means 36 while it is up and 17 while it is down.
    mini.write("mini/mini.kml", MiniCalculator::skin("mini") +
                                    "scancode 55 map 55 35 end\n"  // the host key 7
                                    "scancode 65 ifpressed 35 map 65 17 else map 65 36 end end\n");
    std::string error;
    const auto app = qd_open(mini.path(), error);
    ASSERT_TRUE(app) << error;
    EXPECT_EQ(keys_for_host_key(*app, 65), std::vector{36});
    qd_key(*app, 1, '7');
    EXPECT_EQ(app->machine.keys_down, std::vector{35});
    EXPECT_EQ(keys_for_host_key(*app, 65), std::vector{17}) << "while the other one is held";
    EXPECT_EQ(keys_for_host_key(*app, 13), std::vector{36}) << "no rule: by its legend";
}

TEST_F(OpenCalculator, LetsGoOfAKeyThatThePointerLeaves) {
    qd_pointer(*app, 30, 120);
    // A small move within the same key must not let go of it; the move to -1 leaves the face and
    // does.
    qd_pointer_move(*app, 32, 121);
    run(0.1);
    EXPECT_EQ(app->machine.keys_down, std::vector{17});
    qd_pointer_move(*app, -1, 0);
    run(0.1);
    EXPECT_TRUE(app->machine.keys_down.empty());
}

TEST_F(OpenCalculator, MovesSwitches) {
    constexpr uint32_t knob = 0xFFFF0000;
    const auto position = [&] { return sim_get_switch(*app->machine.sim, 0).value(); };
    EXPECT_EQ(position(), 1) << "as the face has it at first";
    EXPECT_EQ(pixel(180, 30), knob);
    qd_pointer(*app, 160, 30);
    run(0.02);
    EXPECT_EQ(position(), 0);
    EXPECT_EQ(pixel(160, 30), knob);
    EXPECT_NE(pixel(180, 30), knob);
    qd_pointer_move(*app, 185, 30);
    // The pointer is still down from the press at 160, so moving it to the other end takes the
    // switch along at once, without a tick.
    EXPECT_EQ(position(), 1) << "dragged";
    qd_pointer_release(*app);
    qd_pointer(*app, 185, 30);
    EXPECT_EQ(position(), 0) << "a click on the knob";
}

// The words for its positions may stand the other way round, as on the HP-65.
TEST_F(OpenCalculator, MovesSwitchesByTheirWords) {
    // The new face is written over the old one and the calculator opened again, because the words
    // are read on opening. Position 0 now has its word on the right and 1 on the left.
    mini.write("mini/mini.face",
               MiniCalculator::face + "switchlabel 0 0 170 50 20 9\nswitchlabel 0 1 140 50 20 9\n");
    std::string error;
    app = qd_open(mini.path(), error);
    ASSERT_TRUE(app) << error;
    struct click {
        int x, y, position;
    };
    // A word sets its own position, so clicking it twice changes nothing. On the switch itself,
    // 185 moves the knob right to 0 and 160 moves it left to 1; the last click meets the knob
    // where it already is and sends it back to 0.
    for (const click& c : {click{180, 54, 0},
                           {180, 54, 0},
                           {150, 54, 1},
                           {150, 54, 1},
                           {185, 30, 0},
                           {160, 30, 1},
                           {160, 30, 0}}) {
        qd_pointer(*app, c.x, c.y);
        qd_pointer_release(*app);
        EXPECT_EQ(sim_get_switch(*app->machine.sim, 0), c.position) << c.x << ", " << c.y;
    }
}

TEST_F(OpenCalculator, FitsAWindow) {
    const auto size = [&] {
        return std::pair(app->view.shown.live_pixels.width, app->view.shown.live_pixels.height);
    };
    const int serial = app->view.shown.layout_serial;
    EXPECT_TRUE(qd_set_render_size_fitted(*app, 403, 400));
    // Three spare pixels are taken up by stretching the picture, while the ten of the next call
    // are left over and it stays square.
    EXPECT_EQ(size(), std::pair(403, 400)) << "a thin border is filled";
    EXPECT_NE(app->view.shown.layout_serial, serial);
    EXPECT_TRUE(qd_set_render_size_fitted(*app, 410, 400));
    EXPECT_EQ(size(), std::pair(400, 400));
    EXPECT_FALSE(qd_set_render_size(*app, 20, 20));
    EXPECT_EQ(size(), std::pair(400, 400)) << "what cannot be painted changes nothing";
    // At twice the size this is the point 30, 120 of the unscaled face.
    qd_pointer(*app, 60, 240);  // the first key lies elsewhere now
    run(0.1);
    EXPECT_EQ(app->machine.keys_down, std::vector{17});
}

TEST_F(OpenCalculator, RunsAtItsOwnSpeed) {
    EXPECT_FALSE(qd_idle(*app));
    const uint64_t start = app->clock.cycles;
    for (int i = 0; i < 1000; ++i) qd_tick(*app, 0.001);
    // One second in 1000 ticks has to give 220000 / 56, about 3928.6 cycles. Each tick is worth
    // 3.93 cycles, so the fraction must be carried over; dropping it would end at 3000.
    EXPECT_NEAR(static_cast<double>(app->clock.cycles - start), 220000.0 / 56, 1);
    EXPECT_TRUE(qd_idle(*app)) << "it sleeps";
    qd_pointer(*app, 30, 120);
    EXPECT_FALSE(qd_idle(*app));
}

TEST(Calculator, SaysWhyItCannotBeOpened) {
    const MiniCalculator mini;
    const std::string skin = MiniCalculator::skin("mini"), face = MiniCalculator::face,
                      definition = MiniCalculator::definition;
    const struct {
        const char* what;
        std::string skin, face, definition, reason;
    } cases[] = {
        {"a faulty skin", "global\n modle \"mini\"\nend\n", face, definition, "unknown keyword"},
        {"no model", "global\n face \"mini.face\"\nend\n", face, definition,
         "does not say which calculator model"},
        {"no face", "global\n model \"mini\"\nend\n", face, definition, "names no face"},
        {"a faulty face", skin, "face 1\nsize 200 200\nkee 1 2 3\n", definition, "mini.face:3"},
        {"a faulty definition", skin, face, "<calcdef version=\"1.0\"/>", "arch"},
        {"an empty definition", skin, face, "", "mini.qcf"},
    };
    // All three files are written for each case, so the fault of the previous one is gone and its
    // own is the only one left.
    for (const auto& c : cases) {
        mini.write("mini/mini.kml", c.skin);
        mini.write("mini/mini.face", c.face);
        mini.write("mini/mini.qcf", c.definition);
        std::string error;
        EXPECT_FALSE(qd_open(mini.path(), error)) << c.what;
        EXPECT_NE(error.find(c.reason), std::string::npos) << c.what << ": " << error;
    }
    // The last case left a good skin and face behind, so the missing definition is now the one
    // thing wrong.
    std::filesystem::remove(mini.root + "mini/mini.qcf");
    std::string error;
    EXPECT_FALSE(qd_open(mini.path(), error));
    EXPECT_EQ(error, "The calculator's definition, mini.qcf, is missing beside its skin.");
}
}  // namespace
