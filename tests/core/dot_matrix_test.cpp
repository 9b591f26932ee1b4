// A skin that shows dots in place of the calculator's digits.
#include "core/dot_matrix.h"

#include <algorithm>

#include "core/calculator.h"
#include "mini_calculator.h"

namespace {

TEST(DotMatrixSkin, TurnsItsViewsWithAKeyOfItsOwn) {
    MiniCalculator mini;
    std::string face = MiniCalculator::face;
    const std::string digits = "digits 3 10 10 40 40";
    // The search must succeed, since replace throws when the position lies beyond the text. The
    // keys added below are hit at their centres: 160 + 15 and 150 + 15 give the pointer's 175,
    // 165, and the paper button's is 175, 115.
    face.replace(face.find(digits), digits.size(), "digits 11 10 10 10 40");
    mini.write("mini/mini.face", face +
                                     "key 99 160 150 30 30\npaper 60 180 60 18 after-print\n"
                                     "paperbutton 160 100 30 30\n");
    mini.write("mini/mini.kml", MiniCalculator::skin("mini", "dmstyle\n"));
    std::string error;
    const auto app = qd_open(mini.path(), error);
    ASSERT_TRUE(app) << error;
    const auto run = [&] {
        for (int n = 0; n < 10; ++n) qd_tick(*app, 0.016);
        qd_draw(*app);
    };
    // Counts opaque black pixels inside the matrix box. The rows are 200 pixels wide, and the
    // pixels are those of the last qd_draw, so run has to come first.
    const auto dots = [&] {
        int count = 0;
        const qd_rect& box = app->view.shown.build.layout.matrix_box;
        for (int y = box.y; y < box.bottom(); ++y)
            for (int x = box.x; x < box.right(); ++x)
                count += app->view.shown.live_pixels.pixels[static_cast<size_t>(y * 200 + x)] ==
                         0xFF000000;
        return count;
    };
    run();
    EXPECT_EQ(dots(), 0);
    qd_pointer(*app, 30, 120);  // the calculator shows the key's code
    run();
    qd_pointer_release(*app);
    run();
    const int large = dots();
    EXPECT_GT(large, 0);

    qd_pointer(*app, 175, 165);
    run();
    // Nothing is drawn after this release, so the dots counted below come from the run while the
    // key was down: the view turns with the press.
    qd_pointer_release(*app);
    EXPECT_EQ(qd_dm41_views(app->dots.display), dm_two_lines);
    EXPECT_LT(dots(), large) << "small characters";
    EXPECT_GT(dots(), 0);

    qd_pointer(*app, 175, 115);
    run();
    qd_pointer_release(*app);
    EXPECT_EQ(qd_dm41_views(app->dots.display), dm_two_lines) << "this one advances the paper";
}

}  // namespace
