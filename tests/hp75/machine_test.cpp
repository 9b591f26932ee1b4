// The HP-75 at work: keys and frames go in, and its small system shows what it makes of them.
#include <gtest/gtest.h>

#include "engine/memory.h"
#include "engine/tables.h"
#include "hp75/capricorn.h"
#include "hp75/processor.h"

namespace {

struct Hp75Machine : testing::Test {
    std::unique_ptr<sim_handle> sim;
    std::string error;

    void SetUp() override {
        sim_register_processor(arch_capricorn, capricorn_processor);
        sim = fresh();
        ASSERT_TRUE(sim) << error;
        run(0.1);
    }
    std::unique_ptr<sim_handle> fresh() {
        auto made = sim_init(HP75_DEFINITION, nullptr, error);
        if (made) sim_start(*made);
        return made;
    }
    void run(double seconds) { sim_advance(*sim, static_cast<uint64_t>(seconds * 100'000)); }
    void type(std::string_view text) {
        for (const char c : text) capricorn_type(*sim, c);
        run(0.02 * static_cast<double>(text.size()) + 0.1);
    }
    std::string shown() {
        const auto display = capricorn_display(*sim);
        std::string text(display->lcd.begin(), display->lcd.end());
        return text.substr(0, text.find_last_not_of(' ') + 1);
    }
};

TEST_F(Hp75Machine, ShowsWhatIsTyped) {
    type("Hello");
    EXPECT_EQ(shown(), "Hello");
    EXPECT_EQ(capricorn_display(*sim)->cursor, 5);
    type("\b\b");
    EXPECT_EQ(shown(), "Hel");
    capricorn_key(*sim, 65, true);  // G
    run(0.1);
    EXPECT_EQ(shown(), "HelG");
    type(std::string(60, '.') + "end");
    EXPECT_EQ(shown(), std::string(28, '.') + "end") << "the LCD follows the cursor";
    capricorn_type(*sim, 128);
    run(0.1);
    EXPECT_EQ(shown(), "");
}

TEST_F(Hp75Machine, SleepsBetweenKeysAndKeepsItsMemoryWhenOff) {
    run(1);
    const uint64_t before = sim->cycle_count;
    run(10);
    EXPECT_EQ(sim->cycle_count, before);
    type("abc");
    capricorn_type(*sim, 160);
    run(0.1);
    EXPECT_TRUE(capricorn_is_off(*sim));
    EXPECT_EQ(shown(), "");
    capricorn_key(*sim, 50, true);
    run(0.1);
    EXPECT_TRUE(capricorn_is_off(*sim)) << "only ATTN turns it on";
    capricorn_key(*sim, 112, true);
    run(0.1);
    EXPECT_EQ(shown(), "abc");
}

}  // namespace
