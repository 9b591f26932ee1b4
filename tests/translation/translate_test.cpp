// Whole programs on other models: each does what it did, or is refused with a sentence.
#include "translation/translate.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "listing/catalogue.h"
#include "listing/reader.h"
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

// The programs that come with the calculators, too.
TEST(Library, RunsOnOtherCalculators) {
    for (const auto& file :
         std::filesystem::recursive_directory_iterator(TEST_DATA "/../../programs")) {
        if (file.path().extension() != ".txt" || file.path().filename() == "CMakeLists.txt")
            continue;
        std::string error;
        const auto source = qd_program_read_file(file.path(), "", error);
        ASSERT_TRUE(source) << error;
        if (source->model == "65") continue;
        const bool business = source->model == "12c" || source->model == "38e";
        for (const std::string_view target : words(business ? "12c 38c" : "67 29c 95c 34c 15c")) {
            if (target == source->model) continue;
            qd_program made = *source;
            translation_report report;
            ASSERT_TRUE(qd_program_translate(made, target, report))
                << file.path() << " for the " << target << ": " << report.message;
            EXPECT_EQ(prove_same(*source, made).difference, "") << file.path() << ": " << target;
        }
    }
}

INSTANTIATE_TEST_SUITE_P(People, Samples, testing::ValuesIn(samples()));

}  // namespace
