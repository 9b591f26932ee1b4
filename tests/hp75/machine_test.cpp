// The HP-75 at work: keys and frames go in, and its small system shows what it makes of them.
#include "hp75_machine.h"

namespace {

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

// Whatever the program is doing when the next one comes.
TEST_F(Hp75Machine, LosesNoKey) {
    constexpr int letters[] = {67, 49, 55, 71, 91, 79, 65, 73, 85, 69};  // A to J
    for (int pause = 1; pause < 900; pause += 13) {
        capricorn_type(*sim, 128);
        run(0.1);
        for (const int key : letters) {
            capricorn_press(*sim, key, false, false);
            sim_advance(*sim, static_cast<uint64_t>(pause));
        }
        run(0.3);
        EXPECT_EQ(shown(), "ABCDEFGHIJ") << pause;
    }
}

}  // namespace
