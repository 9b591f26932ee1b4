#include "translation/flow.h"

#include <gtest/gtest.h>

#include "proof.h"

namespace {

// "name>next" with ",skip" and "=>destination", for each command.
std::string described(const program_flow& flow) {
    std::string text;
    for (const source_command& c : flow.commands) {
        text += (text.empty() ? "" : " ") + c.name + ">" + std::to_string(c.next);
        if (c.can_skip()) text += "," + std::to_string(c.skip);
        if (c.kind == command_kind::jump || c.kind == command_kind::call)
            text += "=>" + std::to_string(c.destination);
    }
    return text;
}

struct way {
    const char *model, *commands, *flow;
    friend std::ostream& operator<<(std::ostream& out, const way& w) {
        return out << w.model << ": " << w.commands;
    }
};

class Flow : public testing::TestWithParam<way> {};

TEST_P(Flow, KnowsWhereControlGoes) {
    const auto& [model, commands, expected] = GetParam();
    EXPECT_EQ(described(describe_flow(written(model, commands))), expected);
}

INSTANTIATE_TEST_SUITE_P(
    Models, Flow,
    testing::Values(
        // Step 0 and what lies behind the last step stop; R/S then begins at step 1.
        way{"25", "X=0? GTO@0 GTO@1", "X=0?>1,2 GTO@0>2=>3 GTO@1>3=>0 R/S>0"},
        way{"25", "X=0?", "X=0?>1,1 R/S>0"}, way{"25", "GTO@30", "GTO@30>1=>1 R/S>0"},
        way{"55", "X<=Y? GTO@3 SIN", "X<=Y?>1,2 GTO@3>2=>2 SIN>3 R/S>0"},
        // The HP-67 searches on from where it is, and stays behind its last step.
        way{"67", "LBL1 GTO1 LBL1 GSB1 RTN GTO7",
            "LBL1>1 GTO1>2=>2 LBL1>3 GSB1>4=>0 RTN>5 GTO7>6=>-1 R/S>6"},
        way{"67", "GTOI FIX4", "GTOI>1=>-2 FIX4>2 R/S>2"},
        // A test skips only the first half of a pair.
        way{"67", "X=0? FIX4", "X=0?>1,2 FIX>2 DSP4>3 R/S>3"},
        // Its RTN goes on at the top, and so does the one behind the program.
        way{"34c", "LBLA RTN LBLB SIN", "LBLA>1 RTN>0 LBLB>3 SIN>4 RTN>0"},
        // Two steps, whatever commands they are; calls are found from the top.
        way{"65", "X=Y?:SKIP2 SIN GSBA 1 LBLA",
            "X=Y?:SKIP2>1,2 SIN>2 GSBA>3=>4 1>4 LBLA>5 GTO>0=>0"},
        way{"65", "X=Y?:SKIP2 1 SIN LBLA", "X=Y?:SKIP2>1,-3 1>2 SIN>3 LBLA>4 GTO>0=>0"}));

TEST(Flow, KeepsTheSlotsOfTheHp95cApart) {
    qd_program program = written("95c", "LBL1 GTO1 GSB:B RTN LBL1 JUMPA1 GTO1");
    for (size_t i = 4; i < program.steps.size(); i++) program.steps[i].bank = 'B';
    EXPECT_EQ(described(describe_flow(program)),
              "LBL1>1 GTO1>2=>0 GSB:B>3=>5 RTN>4 RTN>0 LBL1>6 JUMPA1>7=>0 GTO1>8=>5 RTN>5");
    EXPECT_EQ(entries(describe_flow(program)), (std::vector<int>{0, 5}));
}

TEST(Flow, FindsRoutinesAndEntries) {
    const program_flow flow =
        describe_flow(written("67", "LBLA GSB1 RTN LBL1 X=0? RTN SIN RTN LBLB"));
    EXPECT_EQ(mark_subroutines(flow),
              (std::vector<bool>{false, false, false, true, true, true, true, true, false, false}));
    EXPECT_EQ(entries(flow), (std::vector<int>{0, 3, 8}));
    // A function that begins with its loop, and one behind it that nothing calls.
    EXPECT_EQ(entries(describe_flow(written("34c", "LBLA 2 LBL1 * GTO1 LBL2 DSEI GTO2 RTN LBL3"))),
              (std::vector<int>{0, 5, 9}));
}

TEST(Flow, SaysWhatTheModelLacks) {
    qd_program program = written("25", "SIN COS");
    program.steps[1].codes = {"99"};
    EXPECT_EQ(first_unnamed(describe_flow(program)), 1);
}

}  // namespace
