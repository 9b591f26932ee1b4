// Whole programs on other models: each does what it did, or is refused with a sentence.
#include "translation/translate.h"

#include <gtest/gtest.h>

#include "listing/catalogue.h"
#include "listing/words.h"
#include "proof.h"
#include "samples.h"

namespace {

std::string listing(const qd_program& program) {
    std::string text;
    for (const qd_program_step& step : program.steps)
        text += qd_progmem_mnemonic_label(program.model, step) + " | ";
    return text + program.warning;
}

class Samples : public testing::TestWithParam<sample> {};

TEST_P(Samples, ComputeTheSame) {
    const qd_program source = GetParam().program();
    for (const std::string_view target : words(GetParam().targets)) {
        if (target == source.model) continue;
        qd_program made = source;
        translation_report report;
        if (!qd_program_translate(made, target, report)) {
            ADD_FAILURE() << target << ": " << report.message;
            continue;
        }
        const proof same = prove_same(source, made);
        EXPECT_EQ(same.difference, "") << target << ": " << listing(made);
        EXPECT_GT(same.stops, 4);
    }
}

INSTANTIATE_TEST_SUITE_P(People, Samples, testing::ValuesIn(samples()));

}  // namespace
