/*
 * Builds short command sequences, lays them out for several calculators and compares keycodes,
 * reported gaps or computed results. Places come from new_place(), and lay_out() turns them into
 * step numbers or labels, as the model needs. Where only the effect matters, the tests run the
 * listing instead of comparing its codes.
 */
#include "translation/sequence.h"

#include <gtest/gtest.h>

#include "proof.h"
#include "translation/layout.h"

namespace {

std::string keycodes(const std::vector<qd_program_step>& steps) {
    std::string text;
    for (const qd_program_step& step : steps) {
        if (!text.empty()) text += ", ";
        // Compares addresses and not text, so a code equal to the first still gets its space.
        for (const std::string& code : step.codes)
            text += (&code == &step.codes[0] ? "" : " ") + code;
    }
    return text;
}

// X>0? on calculators that can only ask for the opposite, or through jumps.
TEST(Sequence, BranchesWithTheTestThatIsThere) {
    const qd_program source = written("67", "X>0? SIN 1 + LBL1 R/S GTO1");
    for (const char* model : {"67", "97", "19c", "34c", "11c", "15c"}) {
        command_sequence test(catalog_of(model));
        test.jump_unless("X>0?", command_sequence::exit);
        ASSERT_TRUE(test.complete()) << test.missing();
        const qd_program made = laid_out_behind(model, test, "SIN", "1 + LBL1 R/S GTO1");
        EXPECT_EQ(prove_same(source, made).difference, "") << model << ": " << keycodes(made.steps);
    }
}

TEST(Sequence, KnowsWhatIsMissing) {
    command_sequence sequence(catalog_of("12c"));
    sequence.add("CLX SIN").add("STO", 3).add("COS");
    EXPECT_FALSE(sequence.complete());
    // The HP-12C has no COS either: only the first gap is named.
    EXPECT_EQ(sequence.missing(), "SIN");
}

TEST(Layout, NumbersStepsAndLabels) {
    // The same jump is GTO 04 on the HP-25, by step number, and GTO 0 on the HP-29C, where LBL 0
    // takes a step of its own.
    for (const auto& [model, expected] : {std::pair{"25", "31, 13 04, 33, 14 41"},
                                          std::pair{"29c", "31, 13 00, 33, 15 13 00, 14 73"}}) {
        command_sequence program(catalog_of(model));
        const int place = program.new_place();
        program.add("ENTER").jump(place).add("EEX").mark(place);
        program.add(model == std::string("25") ? "X<Y?" : "LASTX");
        translation_report report;
        const auto made = lay_out(program, model, report);
        ASSERT_TRUE(made) << report.message;
        EXPECT_EQ(keycodes(made->steps), expected);
    }
}

// Each branch finds the next one.
TEST(Layout, UsesLabelsAgain) {
    command_sequence program(catalog_of("29c"));
    // Twelve places exceed the labels 0 to 9, so some must repeat. X is never zero, each jump
    // skips 1 +, and twelve doublings of 1 give 4096.
    for (int i = 0; i < 12; i++) {
        const int place = program.new_place();
        program.add("X!=0?").jump(place).add("1 +").mark(place).add("2 *");
    }
    translation_report report;
    const auto made = lay_out(program, "29c", report);
    ASSERT_TRUE(made) << report.message;
    qd_program listing;
    listing.model = "29c";
    listing.steps = made->steps;
    machine m(listing);
    m.x = 1;
    EXPECT_EQ(m.run().shown, decimal(1 << 12));
}

TEST(Layout, RunsOutOfLabels) {
    command_sequence program(catalog_of("29c"));
    for (int i = 0; i < 11; i++) program.mark(program.new_place()).add("SIN");
    // These jumps stand behind all the marks, so no label can serve twice and eleven are needed at
    // once.
    for (int i = 0; i < 11; i++) program.jump(i);
    translation_report report;
    EXPECT_FALSE(lay_out(program, "29c", report));
    EXPECT_EQ(report.reason, refusal::no_free_label);
}

}  // namespace
