// Typing on the computer's keyboard while the calculator is still busy with the keys before.
#include "base/text.h"
#include "core/app.h"
#include "core/clock.h"
#include "core/input.h"
#include "digit_machine.h"
#include "display/text.h"

namespace {

// How people type: each key for itself, or the next one down before the last one is up.
const struct {
    const char* name;
    int apart, held;  // milliseconds
} hands[] = {{"fast", 50, 25}, {"rolling", 60, 90}, {"slow", 400, 100}};

std::string type(qdq_app& app, const std::string& keys, int apart, int held) {
    for (int n = 0; n < 30; ++n) qd_tick(app, 0.01);  // switching on
    const int count = static_cast<int>(keys.size());
    for (int now = 0; now < count * apart + 3000; now += 5) {
        for (int n = 0; n < count; ++n) {
            if (now == n * apart) qd_key(app, n, keys[static_cast<size_t>(n)]);
            if (now == n * apart + held) qd_key_release(app, n);
        }
        qd_tick(app, 0.005);
    }
    EXPECT_TRUE(app.machine.keys_down.empty());
    return std::string(trim(qd_display_text(*app.machine.sim, app.machine.display)));
}

TEST(Typing, LosesNoKey) {
    const MiniCalculator place;
    for (const auto& [name, apart, held] : hands) {
        std::string error;
        const auto rpn = qd_open(RPN_SKIN, error);
        ASSERT_TRUE(rpn) << error;
        EXPECT_EQ(type(*rpn, "2345\r2*3*4/5+7-8*q2/", apart, held), "83.85105845") << name;
        const auto slow = digit_machine::open(place);
        EXPECT_EQ(type(*slow, "1234567890", apart, held), "1234567890") << name;
    }
}

}  // namespace
