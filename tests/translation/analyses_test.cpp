// What the translator finds out about a program before it changes anything.
#include <gtest/gtest.h>

#include "../enter_locale.h"
#include "proof.h"
#include "translation/banks.h"
#include "translation/counting.h"
#include "translation/display_states.h"
#include "translation/flags.h"
#include "translation/hp65/flow.h"
#include "translation/inlining.h"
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
    EXPECT_TRUE(usage.indirect && usage.indirect_counters);
    free_registers free(catalog_of("12c"), 1, 20);
    EXPECT_EQ(free.take(), 1);
    EXPECT_EQ(free.take(register_access::store_plus), 2);
    EXPECT_EQ(free.take(register_access::exchange), -1);
}

TEST(Counting, KnowsWhatALoopCounts) {
    enter_locale("de_DE");  // its decimal comma is nothing to a program
    const auto before = [](const char* model, const char* commands, int index) {
        const counter_value value = counter_values(flow_of(model, commands))[index];
        return value.known() ? std::to_string(value.low) + " to " + std::to_string(value.high) +
                                   (value.fraction ? " and " + std::to_string(value.fraction) : "")
                             : std::string("anything");
    };
    EXPECT_EQ(before("67", "LBLA 9 STOI LBL1 RCL(I) DSZI GTO1 RTN", 4), "1 to 9");
    EXPECT_EQ(before("67", "LBLA 9 STOI LBL1 RCL(I) DSZI GTO1 RTN", 7), "0 to 0");
    EXPECT_EQ(before("34c", "LBLA 1.010 STOI LBL1 RCL(I) ISGI GTO1 RTN", 8), "1 to 10 and 1000");
    EXPECT_EQ(before("67", "LBLA STOI LBL1 RCL(I) DSZI GTO1 RTN", 3), "anything");
    // Without lettered labels the user may start at the loop.
    EXPECT_EQ(before("29c", "LBL1 9 STO0 LBL2 RCL(I) DSZ GTO2 RTN", 4), "anything");
    std::setlocale(LC_ALL, "C");
}

TEST(Banks, GetRegistersOfTheirOwn) {
    const auto apart =
        separate_banks(flow_of("67", "LBLA STO1 P<>S GSB1 P<>S GSB1 RTN LBL1 RCL2 RTN"));
    ASSERT_TRUE(apart);
    std::vector<int> registers;  // of each RCL2; the routine runs with either bank
    for (const source_command& command : apart->commands)
        if (command.name == "RCL2") registers.push_back(register_used(command).index);
    EXPECT_EQ(registers, (std::vector<int>{2, register_index::secondary + 2}));
    EXPECT_FALSE(separate_banks(flow_of("67", "LBLA P<>S RTN LBLB RCL1 RTN")));
}

TEST(DisplayStates, JoinTheFormatAndTheDigits) {
    const program_flow flow = flow_of("67", "LBLA SCI DSP3 X=0? FIX DSP5 RTN");
    const auto states = display_states(flow);
    EXPECT_EQ(topcat_display_operand("DSP3", states[2]), "SCI3");
    EXPECT_EQ(topcat_display_operand("DSP5", states[5]), "");  // in either format
    // Another format keeps the digits that a new calculator shows.
    const auto later = display_states(flow_of("67", "LBLA SCI RND DSP5 RND RTN"));
    EXPECT_TRUE(later[2] & first_digits_shown);
    EXPECT_FALSE(later[4] & first_digits_shown);
}

TEST(Flags, AreSetBeforeTheyAreTested) {
    EXPECT_TRUE(
        topcat_sets_flag(flow_of("67", "LBLA CF1 GSB1 F1? SIN RTN LBL1 SF1 RTN"), 1, false));
    EXPECT_FALSE(topcat_sets_flag(flow_of("67", "LBLA X=0? CF1 F1? SIN RTN"), 1, false));
    // Who keys a number at the stop sets flag 3.
    EXPECT_FALSE(topcat_sets_flag(flow_of("67", "LBLA CF3 R/S F3? SIN RTN"), 3, false));
}

TEST(Inlining, RefusesWhatNeverReturns) {
    translation_report report;
    EXPECT_TRUE(
        inline_calls(flow_of("67", "LBLA GSB1 GSB1 RTN LBL1 GSB2 RTN LBL2 SIN RTN"), report));
    EXPECT_FALSE(inline_calls(flow_of("67", "LBLA GSB1 RTN LBL1 X=0? GSB1 RTN"), report));
    EXPECT_EQ(report.message,
              "The call path at step 6 can exceed even the source's 3 nested calls.");
}

TEST(Hp65Flow, FollowsTheCircle) {
    translation_report report;
    const auto names = [&](const char* commands) {
        std::string all;
        const auto flow = hp65_flow(written("65", commands), {}, report);
        for (const source_command& command : flow->commands) all += command.name + " ";
        return all;
    };
    // The false test skips the first key of the sine.
    EXPECT_EQ(names("LBLA X=Y?:SKIP2 1 SIN R/S"), "LBLA X=Y? 1 SIN R/S 4 GTO ");
    // A comparison leaves X in R9, and a call within a call is a branch.
    EXPECT_EQ(
        names("LBLA RCL9 X=Y?:SKIP2 GTO1 GSBB RTN LBL1 RTN LBLB GSBC RTN LBLC RTN").substr(0, 20),
        "LBLA RCL9 STO9 X=Y? ");
    hp65_flow(written("65", "LBLA SIN RCL9 RTN"), {}, report);
    EXPECT_EQ(report.message, "Step 5 reads R9, which a function before it overwrites.");
}

}  // namespace
