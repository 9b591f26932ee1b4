// What the translator finds out about a program before it changes anything.
#include <gtest/gtest.h>

#include "proof.h"
#include "translation/lift.h"
#include "translation/liveness.h"
#include "translation/registers.h"

namespace {

program_flow flow_of(const char* model, const char* commands) {
    return describe_flow(written(model, commands));
}

TEST(Liveness, FollowsEveryPath) {
    using namespace stack_mask;
    // Behind X=0? the sine needs X, and + needs X and Y on the way that skips it.
    EXPECT_EQ(math_liveness(flow_of("95c", "X=0? SIN + CLSTK RTN"))[0], x | y);
    EXPECT_EQ(math_liveness(flow_of("95c", "STO1 CLX GTO1 SIN LBL1 CLSTK"))[0], last_x);
    EXPECT_EQ(math_liveness(flow_of("25", "STO1 CLX R/S CLSTK"))[0], all & ~x);
    EXPECT_EQ(live_before("RDOWN", x | t), x | y);
    EXPECT_EQ(live_before("ENTER", y), x);
}

TEST(Lift, KnowsHowACommandIsReached) {
    using namespace entry_state;
    const std::vector<unsigned> states =
        entry_states(flow_of("67", "LBLA 5 ENTER LBL1 3 X=0? GTO1 CLX GTO1"));
    EXPECT_EQ(states[2], goes_on);
    EXPECT_EQ(states[3], pushes | replaces);  // from the test, and from ENTER and CLX
    EXPECT_EQ(states[4], states[3]);
    EXPECT_EQ(states[6], pushes);
}

TEST(Lift, IsDeadWhereNothingPushes) {
    EXPECT_FALSE(lift_is_dead(flow_of("97", "PRTX LBL1 5 RTN"), 1));
    EXPECT_TRUE(lift_is_dead(flow_of("97", "PRTX STO1 + RTN"), 1));
    EXPECT_FALSE(lift_is_dead(flow_of("97", "PRTX"), 1));
}

TEST(Registers, AreUsedAndFree) {
    const register_usage usage =
        inspect_registers(flow_of("67", "RCL1 STO2 STO+2 STO(I) DSZI STOA"));
    EXPECT_EQ(usage.used(), (1u << 1) | (1u << 2) | (1u << 20) | (1u << 25));
    EXPECT_EQ(usage.read_first, (1u << 1) | (1u << 25));
    EXPECT_TRUE(usage.indirect && usage.indirect_counters && !usage.indirect_arithmetic);
    free_registers free(catalog_of("12c"), 1, 20);
    EXPECT_EQ(free.take(), 1);
    EXPECT_EQ(free.take(register_access::store_plus), 2);
    EXPECT_EQ(free.take(register_access::exchange), -1);
}

}  // namespace
