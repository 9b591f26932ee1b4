// A calculator on the low-power board that begins to play another model.
#include "core/guise.h"

#include "core/appearance.h"
#include "core/calculator.h"
#include "core/face_size.h"
#include "core/input.h"
#include "engine/lowpower/calculator.h"
#include "families.h"

namespace {

// The parameter is how the folders of calculators are called behind the model.
class Guises : public testing::TestWithParam<const char*> {
protected:
    void SetUp() override {
        const Family& board = families().back();
        const std::string own = folder("27");
        mini.add(own, "27", MiniCalculator::skin("27"));
        mini.write(own + "/27.qcf", board.definition);
        mini.write(own + "/lp-woodstock.bin", std::string(65536, '\0'));
        mini.write(own + "/lp-woodstock-flash.bin", std::string(5000, '\x12'));
        std::string error;
        app = qd_open(mini.root + own + "/27.kml", error);
        ASSERT_TRUE(app) << error;
    }
    void TearDown() override { qd_lp_set_guise(true); }
    static std::string folder(const std::string& model) { return model + GetParam(); }
    // As the firmware notes it, once interrupts are allowed.
    void play(int model) {
        auto& memory = lp_calc_of(*app->machine.sim)->board.pic.mem;
        memory[sfr::intcon] |= pic_bit::peie;
        memory[0x4D3] = static_cast<uint8_t>(model);
    }
    bool says(const std::string& text) const {
        for (const auto& item : app->view.shown.build.layout.items)
            if (item.text == text) return true;
        return false;
    }

    MiniCalculator mini;
    std::unique_ptr<qdq_app> app;
};

TEST_P(Guises, FollowTheModelThatIsPlayed) {
    constexpr int hp27 = 3, hp25 = 2;
    play(hp27);
    EXPECT_FALSE(qd_lp_guise_update(*app)) << "its own model";

    play(hp25);
    EXPECT_TRUE(qd_lp_guise_update(*app));
    EXPECT_EQ(app->view.guise.missing, "25") << "there is no such face yet";
    EXPECT_TRUE(says("CLx"));

    std::string other = MiniCalculator::face;
    other.replace(other.find("CLx"), 3, "R/S");
    mini.add(folder("25"), "25", MiniCalculator::skin("25"));
    mini.write(folder("25") + "/25.face", other);
    EXPECT_FALSE(qd_lp_guise_update(*app));
    qd_lp_guise_retry(*app);
    EXPECT_TRUE(qd_lp_guise_update(*app));
    EXPECT_EQ(app->view.guise.missing, "");
    EXPECT_TRUE(says("R/S"));
    ASSERT_TRUE(qd_set_render_size(*app, 300, 300));
    EXPECT_TRUE(says("R/S")) << "at every size";

    qd_lp_set_guise(false);
    EXPECT_TRUE(qd_lp_guise_update(*app));
    EXPECT_TRUE(says("CLx"));
}

// Its printer is across the room, and what the diode says is seen on paper all the same.
TEST_P(Guises, PrintOnPaperOf24Places) {
    lp_calc_of(*app->machine.sim)->board.on.infrared_line("1.2 ENTER^              R/S");
    EXPECT_EQ(qd_paper_characters(*app).text(app->paper.roll), "1.2 ENTER↑\nR/S");
}

// The letters of an HP-67 are two keys on this board.
TEST_P(Guises, TakeTwoKeysTogether) {
    for (const int key : {21, 11}) {
        qd_hold(*app, key, {key});
        qd_finish_input(*app);
    }
    EXPECT_EQ(app->machine.keys_down, (std::vector{21, 11}));
}

INSTANTIATE_TEST_SUITE_P(Folders, Guises, testing::Values("", "-adaptive"));

}  // namespace
