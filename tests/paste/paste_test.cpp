#include "core/paste.h"

#include "base/text.h"
#include "core/keymap.h"
#include "core/rebuild.h"
#include "core/sockets.h"
#include "digit_machine.h"
#include "display/text.h"

namespace {
constexpr double frame = 0.016;  // between two ticks of a window

std::string shown(qdq_app& app) {
    return std::string(trim(qd_display_text(*app.machine.sim, app.machine.display)));
}
void run(qdq_app& app, double seconds) {
    for (; seconds > 0; seconds -= frame) qd_tick(app, frame);
}
void press(qdq_app& app, std::initializer_list<const char*> names) {
    for (const auto* name : names) {
        qd_hold(app, 1, {qd_keymap(app).find(name).value()});
        run(app, 0.1);
        qd_key_release(app, 1);
        run(app, 0.2);
    }
}
PasteState finish(Paste& paste, qdq_app& app, double& clock, double most = 60) {
    auto state = PasteState::goes_on;
    for (const double end = clock + most * 1000; state == PasteState::goes_on && clock < end;) {
        qd_tick(app, frame);
        clock += frame * 1000;
        state = qd_paste_tick(paste, app, clock);
    }
    return state;
}

class PasteIntoRpn : public testing::Test {
protected:
    void SetUp() override {
        std::string error;
        app = qd_open(RPN_SKIN, error);
        ASSERT_TRUE(app) << error;
        run(*app, 0.3);
    }
    std::string paste(const std::string& text) {
        std::string error;
        const auto job = qd_paste_begin(*app, text, error);
        if (!job) return error;
        double clock = 0;
        if (finish(*job, *app, clock) != PasteState::done) return job->reason;
        EXPECT_TRUE(app->machine.keys_down.empty());
        return shown(*app);
    }
    std::unique_ptr<qdq_app> app;
};

TEST_F(PasteIntoRpn, EntersNumbers) {
    const struct {
        const char* text;
        const char* entry;
        const char* value;  // after ENTER
    } cases[] = {
        {"5", "5", "5.000000000"},
        {" 1,234.50\n", "1,234.5", "1,234.500000"},
        {"-12.5", "-12.5", "-12.50000000"},
        {"−3", "-3", "-3.000000000"},
        {"0.05", "0.05", "0.050000000"},
        {"1.5E3", "1,500", "1,500.000000"},
        {"1234567890", "1,234,567,890", "1,234,567,890."},
        {"6.02E23", "6.02     23", "6.020000 23"},
        {"-1.6e-19", "-1.6     -19", "-1.600000-19"},
        {"1.5      -12", "1.5     -12", "1.500000-12"},  // as the display shows it
        {"0", "0", "0.000000000"},
        {"two", "Enter a number, such as 12.5, -3E-7 or 6.02E23.", ""},
        {"", "Clipboard text is empty, invalid Unicode, or exceeds 4096 UTF-8 bytes.", ""},
        {"1\xff", "Clipboard text is empty, invalid Unicode, or exceeds 4096 UTF-8 bytes.", ""},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(paste(c.text), c.entry) << c.text;
        if (!*c.value) continue;
        press(*app, {"ENTER↑"});
        EXPECT_EQ(shown(*app), c.value) << c.text;
        press(*app, {"CLx"});
    }
}

TEST_F(PasteIntoRpn, HoldsAtEverySpeed) {
    for (const auto& speed : speeds) {
        ASSERT_TRUE(qd_set_speed(*app, speed.factor));
        EXPECT_EQ(paste("12345.67"), "12,345.67") << speed.label;
        ASSERT_TRUE(qd_set_speed(*app, 1));
        press(*app, {"CLx"});
    }
}

TEST_F(PasteIntoRpn, StopsWhenSomethingElseHappens) {
    const struct {
        const char* reason;
        void (*happens)(qdq_app&);
    } cases[] = {
        {"Manual key input interrupted the paste.",
         [](qdq_app& app) {
             qd_key(app, 7, '3');
             qd_key_release(app, 7);
         }},
        {"Calculator paused or reached a breakpoint.", [](qdq_app& app) { qd_pause(app); }},
        {"Calculator state was restored or reset.", [](qdq_app& app) { qd_reset(app); }},
        {"Calculator I/O became busy.", [](qdq_app& app) { app.machine.sim->io_pause = true; }},
        {"Calculator mode or display changed.",
         [](qdq_app& app) { sim_set_switch(*app.machine.sim, 1, 1); }},
    };
    for (const auto& c : cases) {
        SetUp();
        std::string error;
        const auto job = qd_paste_begin(*app, "123456", error);
        ASSERT_TRUE(job) << error;
        EXPECT_FALSE(qd_paste_begin(*app, "1", error));
        EXPECT_EQ(error, "A paste is already in progress.");
        double clock = 0;
        ASSERT_EQ(finish(*job, *app, clock, 0.2), PasteState::goes_on);
        c.happens(*app);
        EXPECT_EQ(finish(*job, *app, clock), PasteState::stopped);
        EXPECT_EQ(job->reason, c.reason);
        EXPECT_EQ(qd_paste_tick(*job, *app, clock), PasteState::over);
        app->machine.sim->io_pause = false;
        sim_start(*app->machine.sim);
        run(*app, 0.2);
        EXPECT_TRUE(app->machine.keys_down.empty()) << c.reason;
        EXPECT_TRUE(qd_paste_begin(*app, "1", error)) << error;
    }
}

TEST_F(PasteIntoRpn, WantsACalculatorThatIsReady) {
    qd_key(*app, 1, '7');
    EXPECT_EQ(paste("1"), "Release keys and finish the card transaction before pasting.");
    qd_key_release(*app, 1);
    run(*app, 0.2);
    press(*app, {"ON"});
    EXPECT_EQ(paste("1"), "The calculator shows nothing. Turn it on, or wait until it is ready.");
    press(*app, {"ON", "STO"});
    EXPECT_EQ(paste("123"), "Calculator mode or display changed.") << "1 went to STO";
    qd_pause(*app);
    EXPECT_EQ(paste("1"), "Open and resume the calculator before pasting.");
}

TEST(Paste, LosesNoDigitOnASlowCalculator) {
    const MiniCalculator place;
    const auto app = digit_machine::open(place);
    ASSERT_TRUE(app);
    run(*app, 0.3);
    ASSERT_EQ(shown(*app), "0");
    std::string typed;
    for (const auto& speed : speeds) {
        ASSERT_TRUE(qd_set_speed(*app, speed.factor));
        std::string error;
        const auto job = qd_paste_begin(*app, "7", error);
        ASSERT_TRUE(job) << error;
        double clock = 0;
        EXPECT_EQ(finish(*job, *app, clock), PasteState::done) << job->reason;
        typed += "7";
        EXPECT_EQ(shown(*app), typed) << speed.label;
    }
    std::string error;
    const auto job = qd_paste_begin(*app, "11223", error);
    ASSERT_TRUE(job) << error;
    double clock = 0;
    EXPECT_EQ(finish(*job, *app, clock), PasteState::done) << job->reason;
    EXPECT_EQ(shown(*app), typed + "11223");
    EXPECT_FALSE(qd_paste_begin(*app, "1.5", error));
    EXPECT_EQ(error, "This calculator has no key \".\".");
}

// A machine with a keyboard for text gets the text itself.
TEST_F(PasteIntoRpn, TypesTextWhereTheMachineTakesIt) {
    static std::u32string typed;
    static int patience;
    typed.clear();
    patience = 3;
    auto& typewriter = sockets().typewriter;
    typewriter = {[](const qdq_app&) { return true; },
                  [](qdq_app&, char32_t c) {
                      if (patience-- <= 0 && c == U'!') return false;
                      typed += c;
                      return true;
                  }};
    std::string error;
    const auto job = qd_paste_begin(*app, "10 A=π!", error);
    ASSERT_TRUE(job) << error;
    double clock = 0;
    EXPECT_EQ(finish(*job, *app, clock), PasteState::stopped);
    typewriter = {};
    EXPECT_EQ(typed, U"10 A=π");
    EXPECT_EQ(job->reason, "The HP-75C stopped accepting text. Press EDIT (F4) and try again.");
    EXPECT_NEAR(clock, 2000, 50);
}
}  // namespace
