// What menus and dialogs ask, with and without a calculator.
#include <gtest/gtest.h>

#include "../core/mini_calculator.h"
#include "bridge/qdq.h"

namespace {
TEST(Menus, AskWithoutACalculator) {
    // The functions that take a calculator are called with null here: a window can have its menus
    // open before any calculator runs.
    EXPECT_EQ(qdq_option_label(qdq_window_per_model),
              "Single Instance per Calculator (one window for each model)");
    EXPECT_FALSE(qdq_option_label(qdq_always_resume)) << "it has no check box";
    EXPECT_EQ(qdq_speed_value(qdq_speed_default()), 1);
    EXPECT_EQ(qdq_speed_value(7), 1);
    EXPECT_EQ(qdq_speed_label(-1), "");
    // Finding the text at position 0 means that it starts so; what follows is left free.
    EXPECT_EQ(qdq_about_text().rfind("Quenderil+ 0.106\n\nAn emulator for pre-Saturn HP calc", 0),
              0u);
    EXPECT_TRUE(qdq_dialect_supported(nullptr, 3));
    EXPECT_FALSE(qdq_dialect_supported(nullptr, 4));

    std::string message;
    EXPECT_FALSE(qdq_paste_begin(nullptr, "1", message));
    // Without a calculator a paste is over at once, so a caller that polls it stops.
    EXPECT_EQ(qdq_paste_tick(nullptr, nullptr, 0), qdq_paste_state::over);
    EXPECT_FALSE(qdq_pause(nullptr));
    EXPECT_EQ(qdq_keyboard_help(nullptr), "");
    qdq_audio_pump();
}

TEST(Menus, WorkTheCalculator) {
    const MiniCalculator mini;
    const auto app = qdq_open(mini.path());
    ASSERT_TRUE(app) << qdq_open_error();
    // Each call toggles and returns the new state: true here, false at the second call below.
    EXPECT_TRUE(qdq_pause(app.get()));
    EXPECT_TRUE(qdq_paused(app.get()));
    std::string message;
    EXPECT_FALSE(qdq_paste_begin(app.get(), "7", message));
    EXPECT_EQ(message, "Open and resume the calculator before pasting.");
    EXPECT_FALSE(qdq_pause(app.get()));

    qdq_key(app.get(), 1, '7', true);
    // Time has to pass after the press and after the release, so that the machine sees both before
    // the paste.
    qdq_tick(app.get(), 0.2);
    qdq_key_release(app.get(), 1);
    qdq_tick(app.get(), 0.2);
    // The paste is refused before it starts and names the first character that has no key.
    EXPECT_FALSE(qdq_paste_begin(app.get(), "1.5", message));
    EXPECT_EQ(message, "This calculator has no key \"1\".");
}
}  // namespace
