// A calculator with a printer, from the chip's line to the picture, the file and the text.
#include "core/paper.h"

#include "../models.h"
#include "core/calculator.h"
#include "core/display_text.h"
#include "core/overlays.h"
#include "core/settings.h"
#include "core/sockets.h"
#include "engine/printer_font.h"
#include "mini_calculator.h"

namespace {

// Opens the small calculator as a 41cx with a printer chip and a paper area on its face. print()
// sends lines as the chip would, and the tests look at pixels, the roll, files and chip registers.
// The folder is declared before the calculator, so it is deleted after the calculator is closed.
class Printer : public testing::Test {
protected:
    void SetUp() override {
        // These replace the files written by the fixture's constructor, and must be in place
        // before the calculator is opened.
        mini.write("mini/mini.kml", MiniCalculator::skin("41cx"));
        mini.write("mini/mini.qcf",
                   model_definition("41cx", "<chip id=\"printer\" type=\"nut_helios\"/>"));
        // Half of the dots' size.
        mini.write("mini/mini.face", MiniCalculator::face +
                                         "paper 140 100 56 60 after-print\n"
                                         "paperbutton 150 170 20 20\n");
        std::string error;
        app = qd_open(mini.path(), error);
        ASSERT_TRUE(app) << error;
    }
    // Each character indexes the printer's font directly and adds its dot columns to one line, so
    // the text has to be plain ASCII.
    void print(const std::string& text) {
        printed_line line;
        for (const char c : text)
            for (const uint8_t column : helios_chargen[static_cast<size_t>(c)])
                line.columns.push_back(column);
        ASSERT_TRUE(app->peripherals.printer);
        sim_send_chip_msg_to_gui(*app->peripherals.printer, line);
    }
    // Pixels lie row by row, and 200 is the width that the face declares.
    uint32_t pixel(int x, int y) const {
        return app->view.shown.live_pixels.pixels[static_cast<size_t>(y * 200 + x)];
    }

    MiniCalculator mini;
    std::unique_ptr<qdq_app> app;
};

TEST_F(Printer, ShowsItsPaperOnTheFace) {
    // The bare colour is the face's background, #404040, with full opacity in the top byte.
    constexpr uint32_t bare = 0xFF404040, blank = 0xFFFFFFF8;
    // The paper area spans x 140 to 196 and y 100 to 160, so this point is just above its lower
    // edge, where the paper comes out.
    EXPECT_EQ(pixel(190, 158), bare);
    print("HELLO");
    EXPECT_FALSE(qd_idle(*app)) << "the paper is on its way";
    // About one second in steps of 16 ms, enough for the line to finish moving.
    for (int n = 0; n < 60; ++n) {
        qd_tick(*app, 0.016);
        qd_draw(*app);
    }
    EXPECT_FALSE(app->paper.on_face.moving());
    EXPECT_EQ(pixel(190, 158), blank);
    EXPECT_NE(pixel(143, 158), blank) << "the ink";
    EXPECT_EQ(pixel(190, 110), bare) << "a short strip so far";
    EXPECT_FALSE(qd_draw(*app));

    qd_paper_clear(*app);
    qd_draw(*app);
    EXPECT_EQ(pixel(190, 158), bare);
}

TEST_F(Printer, KeepsItsPaperInAFile) {
    const std::string path = mini.root + "paper";
    // The last argument is false to read the file and true to write it.
    EXPECT_TRUE(qd_paper_file(*app, path, false)) << "no file, no paper";
    print("A");
    print("B");
    EXPECT_TRUE(qd_paper_file(*app, path, true));
    // Two lines take 336 bytes, so each line takes 168.
    EXPECT_EQ(std::filesystem::file_size(path), 336u);
    const auto lines = app->paper.roll.lines();
    const unsigned revision = qd_paper_revision(*app);
    qd_paper_clear(*app);
    EXPECT_TRUE(qd_paper_file(*app, path, false));
    EXPECT_EQ(app->paper.roll.lines(), lines);
    // The same lines are back, yet the revision differs, so a viewer that compares revisions knows
    // to draw again.
    EXPECT_NE(qd_paper_revision(*app), revision);

    // 170 bytes are one line of 168 and two left over. The file is refused and the roll keeps its
    // lines.
    std::ofstream(path) << std::string(170, 'x');
    EXPECT_FALSE(qd_paper_file(*app, path, false));
    EXPECT_EQ(app->paper.roll.lines(), lines);
    qd_paper_clear(*app);
    // Saving an empty roll removes the file that was there, or the old contents would remain to be
    // read later.
    EXPECT_TRUE(qd_paper_file(*app, path, true));
    EXPECT_FALSE(std::filesystem::exists(path)) << "no paper, no file";
    EXPECT_FALSE(qd_paper_save_png(*app, path, true));
}

TEST_F(Printer, HasAKeyForItsPaper) {
    const auto key_down = [&] {
        // Bit 12 of the printer's status register is set while the paper key is down.
        return *sim_register(*app->peripherals.printer, "status") >> 12 & 1;
    };
    // The button covers x 150 to 170 and y 170 to 190; the move to x 100 leaves it without a
    // release.
    qd_pointer(*app, 160, 180);
    EXPECT_EQ(key_down(), 1u);
    qd_pointer_move(*app, 100, 180);
    for (int n = 0; n < 10; ++n) qd_tick(*app, 0.016);
    EXPECT_EQ(key_down(), 0u) << "the pointer slid off";
}

TEST_F(Printer, HasAModeSwitch) {
    // -1 asks for the mode without changing it, whereas as a result it means that the mode was
    // refused, as for 3.
    EXPECT_EQ(qd_printer_mode(*app, -1), 0);
    for (const int mode : {2, 1, 0}) EXPECT_EQ(qd_printer_mode(*app, mode), mode);
    EXPECT_EQ(qd_printer_mode(*app, 3), -1);
}

TEST_F(Printer, TakesOverlaysWithItsModules) {
    mini.write("overlays.xml",
               "<overlays><overlay name='Plain' models='41cx' file='plain.qvl'/>"
               "<overlay name='Clock' models='41cx' file='clock.qvl'/></overlays>");
    for (const char* file : {"plain.qvl", "clock.qvl"})
        mini.write(file, "<overlay><key code='17' text='ALARM'/></overlay>");
    std::string error;
    ASSERT_TRUE(qd_overlay_open_library(mini.root + "overlays.xml", error)) << error;
    // Static, because the function kept in the global socket reads it without a capture.
    static std::vector<std::string> plugged;
    sockets().module_overlays = {[](const qdq_app&) { return plugged; }};

    EXPECT_EQ(qd_overlay_choice(*app), no_overlay);
    plugged = {"clock.qvl"};
    qd_overlay_modules_changed(*app);
    EXPECT_EQ(qd_overlay_choice(*app), 1);
    plugged.clear();
    qd_overlay_modules_changed(*app);
    EXPECT_EQ(qd_overlay_choice(*app), no_overlay);

    // Choices are positions in the library: 0 is Plain and 1 is Clock.
    EXPECT_TRUE(qd_overlay_choose(*app, 0, error)) << error;
    const auto with_card = app->view.shown.build.face_pixels.pixels;
    EXPECT_FALSE(qd_overlay_choose_text(*app, "<overlay/>", error));
    EXPECT_EQ(qd_overlay_choice(*app), 0) << "the one before stays";
    // Choosing none is remembered as the user's wish, so plugging the module in again must not
    // bring its overlay back.
    EXPECT_TRUE(qd_overlay_choose(*app, -1, error));
    EXPECT_NE(app->view.shown.build.face_pixels.pixels, with_card);
    plugged = {"clock.qvl"};
    qd_overlay_modules_changed(*app);
    EXPECT_EQ(qd_overlay_choice(*app), no_overlay) << "the user wants none";
    // Sockets and settings outlive the fixture, so they are emptied for the tests that follow.
    sockets().module_overlays.clear();
    settings().overlays = {};
}

}  // namespace
