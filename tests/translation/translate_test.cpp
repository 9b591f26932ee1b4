// Whole programs on other models: each does what it did, or is refused with a sentence.
#include "translation/translate.h"

#include <gtest/gtest.h>

#include "listing/catalogue.h"
#include "proof.h"

namespace {

std::string listing(const qd_program& program) {
    std::string text;
    for (const qd_program_step& step : program.steps)
        text += qd_progmem_mnemonic_label(program.model, step) + " | ";
    return text + program.warning;
}

struct sample {
    const char *model, *targets, *commands;
    friend std::ostream& operator<<(std::ostream& out, const sample& s) {
        return out << s.model << ": " << s.commands;
    }
};

class Translate : public testing::TestWithParam<sample> {};

TEST_P(Translate, ComputesTheSame) {
    const auto& [model, targets, commands] = GetParam();
    const qd_program source = written(model, commands);
    std::string_view rest = targets;
    while (!rest.empty()) {
        const std::string target(rest.substr(0, rest.find(' ')));
        rest.remove_prefix(std::min(rest.size(), target.size() + 1));
        qd_program made = source;
        translation_report report;
        ASSERT_TRUE(qd_program_translate(made, target, report))
            << target << ": " << report.message << report.code;
        const proof same = prove_same(source, made);
        EXPECT_EQ(same.difference, "") << target << ": " << listing(made);
        EXPECT_GT(same.stops, 4);
    }
}

INSTANTIATE_TEST_SUITE_P(
    Samples, Translate,
    testing::Values(
        sample{"67", "97 19c 29c 34c 11c 15c 33e 25",
               "LBLA STO1 ENTER * 3 + RTN LBLB RCL1 X=0? GTOA SQRT RTN"},
        sample{"67", "97 19c 29c 34c 11c 15c 33e", "LBLA STO1 GSB1 RCL1 + RTN LBL1 2 * RTN"},
        sample{"25", "33e 29c 67 34c 11c 15c", "STO1 ENTER * X<0? GTO@8 2 + GTO@0 RCL1 - GTO@0"},
        sample{"34c", "67 97 29c 11c 15c 33e", "LBLA ENTER * LBL0 1 - X>0? GTO0 STO2"},
        sample{"25", "67 97 19c 29c 95c 34c 11c 15c 33e",
               "STO0 X<>Y STO1 X>=Y? GTO@9 RCL0 RCL1 GTO@11 RCL1 RCL0 - X>=0? GTO@0 CHS GTO@0"},
        sample{"67", "97 19c 29c 95c 34c 11c 15c",
               "LBLA SF1 DSP4 RTN LBLB F1? GTO1 2 * RTN LBL1 3 * CF1 RTN LBLC SF2 F2? SIN F2? COS "
               "RTN"}));

}  // namespace
