/*
 * Checks how a zoom is chosen, stepped, listed and limited, by numbers alone and without a window.
 * A zoom fits if the face times the zoom, plus what the window adds around it, stays within the
 * room on the screen. The two geometries below are shared by the tests: one leaves room for 1.5 at
 * most among the steps, the other for 3.
 */
#include "zoom.h"

#include <gtest/gtest.h>

namespace {

using qdq::ZoomGeometry;

// In order: the face, what is added to it, the room for both, and the height of the screen. 600 *
// 1.5 + 54 = 954 fits into 1000, and 600 * 2 + 54 does not.
const ZoomGeometry small{{360, 600}, {0, 54}, {1400, 1000}, 1040};
const ZoomGeometry large{{360, 600}, {0, 30}, {3840, 2120}, 2160};

TEST(Zoom, IsHalfTheScreenByDefault) {
    // Half of 2160 is 1080, and 1080 / 600 = 1.8. The small screen would give 520 / 600, which is
    // raised to 1.
    EXPECT_DOUBLE_EQ(large.byDefault(), 1.8);
    EXPECT_DOUBLE_EQ(small.byDefault(), 1) << "never below the natural size";
    const ZoomGeometry tiny{{360, 600}, {0, 30}, {800, 330}, 360};
    EXPECT_LT(tiny.byDefault(), 0.5) << "unless the screen is smaller";
    EXPECT_TRUE(tiny.fits(tiny.byDefault()));
    // A face without a size has nothing to divide by and gets 1.
    EXPECT_EQ((ZoomGeometry{{0, 0}, {0, 30}, {800, 330}, 360}).byDefault(), 1);
}

TEST(Zoom, StepsUntilTheScreenIsFull) {
    // 1.004 counts as 1 and goes on to 1.5, while 0.99 still has 1 before it. No value means that
    // there is no further step.
    const struct {
        double from;
        int direction;
        std::optional<double> to;
    } cases[] = {
        {1, 1, 1.5},     {1.004, 1, 1.5}, {0.99, 1, 1},    {1.5, 1, std::nullopt},
        {1.23, -1, 1.0}, {1, -1, 0.75},   {0.75, -1, 0.5}, {0.5, -1, std::nullopt},
    };
    for (const auto& c : cases) EXPECT_EQ(small.step(c.from, c.direction), c.to) << c.from;
    EXPECT_EQ(large.step(2.5, 1), 3);
    EXPECT_EQ(large.step(3, 1), std::nullopt) << "3.5 needs 2100 + 30 pixels";
}

TEST(Zoom, ShowsTheCurrentOneAmongTheChoices) {
    // A star marks the current zoom and a minus one that does not fit. The star wins: 4x is too
    // large even for the large screen but gets no minus.
    const auto shown = [](const ZoomGeometry& geometry, double current) {
        QString text;
        for (const auto& choice : qdq::zoomChoices(geometry, current))
            text += (choice.current ? "*" : choice.fits ? "" : "-") + choice.label + ' ';
        return text.trimmed().toStdString();
    };
    EXPECT_EQ(shown(small, 1), "0.5x 0.75x *1x 1.5x -2x -2.5x -3x");
    EXPECT_EQ(shown(small, 1.004), "0.5x 0.75x *1x 1.5x -2x -2.5x -3x");
    EXPECT_EQ(shown(small, 1.23), "0.5x 0.75x 1x *1.23x 1.5x -2x -2.5x -3x");
    EXPECT_EQ(shown(small, 1.2), "0.5x 0.75x 1x *1.2x 1.5x -2x -2.5x -3x");
    EXPECT_EQ(shown(large, 4), "0.5x 0.75x 1x 1.5x 2x 2.5x 3x *4x") << "3.5 needs 2100 + 30 pixels";
}

TEST(Zoom, IsCutToAnotherScreen) {
    EXPECT_EQ(small.within(1.25), 1.25);
    // The height decides: (1000 - 54) / 600 is about 1.577.
    EXPECT_LT(small.within(3), 1.6);
}

}  // namespace
