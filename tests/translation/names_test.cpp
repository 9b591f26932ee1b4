/*
 * Checks the command names that all models share. Spellings from single models go through
 * make_name, and whole catalogs are decoded by the test machine to see that one name keeps one
 * meaning. The helpers for tests and register operands are tried on single names.
 */
#include "translation/names.h"

#include <gtest/gtest.h>

#include <map>

#include "listing/catalog.h"
#include "machine.h"
#include "translation/catalog.h"

namespace {

struct spelling {
    const char *model, *mnemonic, *name;
    friend std::ostream& operator<<(std::ostream& out, const spelling& s) {
        return out << s.model << ": " << s.mnemonic;
    }
};

class Names : public testing::TestWithParam<spelling> {};

TEST_P(Names, AreOneForAllModels) {
    const auto& [model, mnemonic, name] = GetParam();
    EXPECT_EQ(make_name(model, mnemonic).value_or("nothing"), name);
}

// One key can need several names: STO A is STO[A] on the 15c, STOA on the 67 and STO.0 on the 16c,
// where A is register 10. A mnemonic without its closing parenthesis must give no name.
INSTANTIATE_TEST_SUITE_P(
    Spellings, Names,
    testing::Values(spelling{"25", "g x≷y", "X<>Y"}, spelling{"15c", "g TEST 0 (x≠0?)", "X!=0?"},
                    spelling{"15c", "g TEST 0 (x≠0?", "nothing"},
                    spelling{"33e", "GTO 05", "GTO@5"}, spelling{"97", "LBL a", "LBLa"},
                    spelling{"97", "LBL A", "LBLA"}, spelling{"95c", "GTO b", "GTO:B"},
                    spelling{"95c", "GTO 3", "GTO3"}, spelling{"67", "DSZi", "DSZ(I)"},
                    spelling{"67", "DSZI", "DSZI"}, spelling{"67", "STO + i", "STO+(I)"},
                    spelling{"15c", "STO + I", "STO+I"}, spelling{"12c", "STO i", "STOINTEREST"},
                    spelling{"12c", "i", "INTEREST"}, spelling{"15c", "STO A", "STO[A]"},
                    spelling{"67", "STO A", "STOA"}, spelling{"16c", "STO A", "STO.0"},
                    spelling{"34c", "h F? 1", "F1?"}, spelling{"38e", "g x̄w", "WEIGHTEDMEAN"},
                    spelling{"38e", "f SCI", "SCI6"}, spelling{"16c", "f FLOAT 3", "FIX3"},
                    spelling{"67", "RCLΣ", "RCLSIGMA+"}));

// A command that means two things has two names: on every model, keys of one name do one thing.
TEST(Names, TellMeaningsApart) {
    // Holds the meaning from the first model that has the name; emplace never overwrites it, so
    // later models are compared with that one.
    std::map<std::string, std::string> meanings;
    for (const char* model : {"25", "33e", "55", "65", "67", "97", "19c", "29c", "95c", "34c",
                              "38e", "10c", "11c", "12c", "15c", "16c"}) {
        const command_catalog& catalog = catalog_of(model);
        // An empty catalog would otherwise pass, with nothing to compare.
        EXPECT_GT(catalog.commands().size(), 170u) << model;
        for (const catalog_command& command : catalog.commands()) {
            qd_program program;
            program.model = model;
            program.steps = command.steps;
            const machine_step does = decode_steps(program).front();
            // Selected through R0 or I, and counted in either, is for the planner to tell.
            if (does.what[0] == '?' || command.name.starts_with("GTO@")) continue;
            if (command.width() == 2 && (does.what == "fix" || does.what == "dsp")) continue;
            // Without storage arithmetic op adds a NUL character, which compares like any other.
            std::string meaning = does.what + " " + std::to_string(does.operand) + does.op +
                                  (does.indirect ? " indirect" : "");
            const auto [known, added] = meanings.emplace(command.name, meaning);
            if (command.name.find("X<=Y?") == 0 || command.name.find("X=Y?") == 0) continue;
            EXPECT_EQ(known->second, meaning) << command.name << " on the " << model;
        }
    }
}

// The opposite negates the result, while swapping exchanges X and Y: X<=Y? becomes X>Y? or X>=Y?.
// Empty text means that there is no such test.
TEST(Names, KnowOppositesAndExchangedTests) {
    EXPECT_EQ(opposite_test("X<=Y?"), "X>Y?");
    EXPECT_EQ(opposite_test("X!=0?"), "X=0?");
    EXPECT_EQ(opposite_test("F1?"), "");
    EXPECT_EQ(swapped_test("X<=Y?"), "X>=Y?");
    EXPECT_EQ(swapped_test("X>0?"), "");
}

// Indexes follow machine_register: .3 is 10 + 3 = 13 and S4 is 26 + 4 = 30. An operand without a
// fixed number gives -1.
TEST(Names, ReadRegisterOperands) {
    EXPECT_EQ(numbered_operand("STO+.3").index, 13);
    EXPECT_EQ(numbered_operand("STO+.3").operation, "STO+");
    EXPECT_EQ(numbered_operand("X<>I").index, 25);
    EXPECT_EQ(numbered_operand("STO+(I)").index, -1);
    EXPECT_EQ(numbered_operand("RCL[A]").index, -1);
    EXPECT_EQ(direct_command("STO", 30), "STOS4");
}

}  // namespace
