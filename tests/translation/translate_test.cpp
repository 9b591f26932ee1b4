// Whole programs on other models: each does what it did, or is refused with a sentence.
#include "translation/translate.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "base/words.h"
#include "listing/catalog.h"
#include "listing/reader.h"
#include "proof.h"
#include "samples.h"
#include "translation/notes.h"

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
        if (file.path().extension() != ".txt" || file.path().filename() == "CMakeLists.txt" ||
            has_word("41c 75c", file.path().parent_path().filename().string()))
            continue;
        if (file.path().parent_path().filename().string().starts_with("41")) continue;
        std::string error;
        const auto source = qd_program_read_file(file.path(), "", error);
        ASSERT_TRUE(source) << error;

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

// The HP-41 runs them all, but for business programs.
TEST_P(Samples, RunOnTheHp41) {
    const qd_program source = GetParam().program();
    if (source.model == "12c" || source.model == "38c") return;
    translation_report report;
    const auto made = qd_program_translate_hp41(source, "TRY", {}, report);
    ASSERT_TRUE(made) << report.message;
    EXPECT_EQ(prove_same(source, *made).difference, "") << made->notes;
}

// One sentence says why, and nothing has changed.
TEST(Translate, RefusesWithASentence) {
    constexpr const char* REFUSALS[][4] = {
        {"67", "34c", "LBLA 5 MRG RTN",
         "Step 3 can merge a magnetic card while running. The target cannot merge HP-67/97 cards."},
        {"67", "95c", "LBLA RTN LBLA RTN",
         "Keyboard label A has multiple definitions. The target cannot select the same occurrence "
         "from the current program position."},
        {"67", "97", "LBLA -X- PSE 5 RTN",
         "Step 2 starts a timed display before numeric entry. The HP-97 prints X without the HP-67 "
         "display hold and can take the next key at a different step."},
        {"67", "34c", "LBLA F3? SIN RTN",
         "Step 2 asks whether a number was keyed. The target cannot tell."},
        {"25", "34c", "5 R/S 4 + GTO@0",
         "Step 3 goes on with a number that stands before a stop. No other calculator does that."},
        {"34c", "25", "LBLA E^X SOLVEB YHAT RTN LBLB RTN",
         "Target calculator does not provide f SOLVE B (step 3)."},
        {"38c", "34c", "CASHFLOW0 R/S", "Target calculator does not provide g CF₀ (step 1)."},
        {"15c", "34c", "LBLA SCII RTN", "Target calculator does not provide f SCI I (step 2)."},
        {"67", "12c", "LBLA SIN COS RTN",
         "Target calculator does not provide SIN (step 2); COS (step 3)."},
        {"67", "34c", "LBLA GTO1 RTN", "GTO 1 at step 2 leads to no step of the program."},
        {"67", "95c", "LBLA STOI GTOI LBL1 SIN RTN",
         "Target calculator does not provide GTO i (step 3)."},
        {"67", "34c", "LBLA 3 CHS STOI GTOI",
         "GTO i at step 5 goes back by a number of steps, which differs here."},
        {"16c", "34c", "LBLA 5 + RTN",
         "The program has no FLOAT command, and so the HP-16C may run it with integers."},
        {"16c", "34c", "FIX2 LBLA SF3 RTN", "Flag 3 at step 3 belongs to the calculator itself."},
        {"67", "34c", "LBLA STOI GTOI LBL1 SIN RTN LBL1 COS RTN",
         "GTO i at step 3 selects a label that stands at several steps."},
        // Its user could keep to R9, but not the program.
        {"29c", "95c", "LBL1 19 STO0 0 LBL2 RCL(I) + DSZ GTO2 RTN",
         "The program selects register 16 through I, which is another one here."},
        // Nor can anybody keep this one from counting with a fraction.
        {"67", "34c", "LBLA 4.5 STOI 1 LBL1 RCLI * DSZI GTO1 RTN LBLB STOI RCL(I) RTN",
         "What stands for DSZI at step 10 needs more free registers."},
        {"15c", "34c",
         "LBLA GSB1 RTN LBL1 GSB2 RTN LBL2 GSB3 RTN LBL3 GSB4 RTN LBL4 GSB5 RTN LBL5 GSB6 RTN "
         "LBL6 INTEGRATEB RTN LBLB X^2 RTN",
         "The target supports 6 nested subroutine calls. The subroutine called at step 20 cannot "
         "stand in its place."},
        // The second time it shows two digits.
        {"15c", "34c", "LBLA FIX4 SOLVE1 RTN 0 RTN LBL1 RND - FIX2 RTN",
         "Step 8 rounds to a format that is no FIX, or to different numbers of digits."},
        {"67", "41cx", "LBLA RTN",
         "Keystroke conversion is unavailable for this calculator pair. Switch to the calculator "
         "named "
         "in the listing to load it."},
    };
    for (const auto& [model, target, commands, message] : REFUSALS) {
        const qd_program source = written(model, commands);
        qd_program program = source;
        translation_report report;
        EXPECT_FALSE(qd_program_translate(program, target, report)) << commands;
        EXPECT_EQ(report.message, message);
        EXPECT_NE(report.code, 0);
        EXPECT_EQ(program, source);
    }
}

// As their owner would have written them.
TEST(Translate, WritesNoDetours) {
    constexpr const char* EXAMPLES[][4] = {
        {"67", "34c", "LBLA 5 STOI 1 LBL1 RCLI * DSZI GTO1 RTN",
         "h LBL A | 5 | STO I | 1 | h LBL 1 | RCL I | × | g DSE | GTO 1 | h LBL 0 | R/S | GTO 0 "
         "| "},
        {"25", "67", "STO1 RCL1 X^2 X<Y? GTO@2 RCL1 GTO@0",
         "LBL 2 | STO 1 | LBL 0 | RCL 1 | X² | X⇄Y | X≤Y? | GTO 1 | X⇄Y | GTO 0 | LBL 1 | X⇄Y | "
         "RCL 1 | R/S | GTO 2 | "},
        {"65", "29c", "LBLA X<=Y?:SKIP2 CHS NOP RCL1 RTN",
         "g LBL 0 | f x≤y? | CHS | RCL 1 | g RTN | GTO 0 | "},
        // Without a root SOLVE skips the branch.
        {"34c", "15c", "LBLA SOLVE1 GTO2 0 RTN LBL2 2 * RTN LBL1 X^2 RCL1 - RTN",
         "f LBL A | f SOLVE 1 | GTO 2 | 0 | g RTN | f LBL 2 | 2 | × | g RTN | f LBL 1 | g x^2 | "
         "RCL 1 | − | g RTN | "},
        // A function that does not use I leaves it as it is.
        {"67", "34c", "LBLA 12 STOI LBL1 RCL(I) GSB3 DSZI GTO1 RTN LBL3 + RTN",
         "h LBL A | 1 | 2 | STO I | h LBL 1 | RCL (i) | GSB 2 | g DSE | GTO 1 | R/S | h LBL 3 | "
         "GSB 2 | GTO 0 | h LBL 2 | + | h RTN | h LBL 0 | R/S | GTO 0 | "},
        // It says itself how far I counts.
        {"67", "34c", "LBLA 8 STOI 0 LBL1 RCL(I) + ISZI 1 3 RCLI X<=Y? GTO1 RTN",
         "h LBL A | 8 | STO I | 0 | h LBL 1 | RCL (i) | + | g ISG | ENTER ↑ | 1 | 3 | RCL I | "
         "f x≤y? | GTO 1 | h LBL 0 | R/S | GTO 0 | "},
        {"67", "29c", "LBLA 19 STOI 0 LBL1 RCL(I) + DSZI GTO1 RTN",
         "g LBL 0 | 1 | 9 | STO 0 | 0 | g LBL 1 | RCL i | + | g DSZ | GTO 1 | g RTN | "
         "Only R0 selects the registers from R16 on."},
        // Its user may keep to R9, but the program itself selects R.0, which stays within reach.
        {"29c", "67", "LBL1 15 STO0 0 LBL2 RCL(I) + DSZ GTO2 STO.0 RTN",
         "LBL 1 | 1 | 5 | STO I | 0 | LBL 2 | RCL i | + | DSZI | GTO 2 | P⇄S | STO 0 | P⇄S | RTN | "
         "R0 may select R1 to R9 only."},
        // What it recalls can be the sums of what was keyed before.
        {"25", "33e", "RCL5 RCL7 RCL4 * RCL3 / - GTO@0",
         "RCL 5 | RCL 7 | RCL 4 | × | RCL 3 | ÷ | − | GTO 00 | Where Σ+ fills the registers that "
         "the program reads, add the line \"# keyboard-statistics: yes\" to the original listing."},
        // Behind the last element of its matrix it skips, too.
        {"15c-192", "15c", "LBLA LBL1 RCL[A](USER) GTO1 5 RTN",
         "f LBL A | f LBL 1 | RCL A (USER) | GTO 1 | 5 | g RTN | "},
        // The calculators show all steps of their memory.
        {"67", "11c", "LBLA SIN RTN LBLB COS R/S R/S R/S R/S R/S R/S",
         "f LBL A | SIN | R/S | f LBL B | COS | f LBL 0 | R/S | GTO 0 | "},
        {"25", "11c", "SIN GTO@0 COS GTO@0 GTO@0 GTO@0 GTO@0 GTO@0 GTO@0",
         "SIN | g RTN | f LBL 0 | COS | g RTN | "},
        // An HP-29C computes a deviation whatever stands in Y.
        {"29c", "34c", "LBL1 SIGMA+ RTN LBL2 STDDEV RTN",
         "h LBL 1 | f Σ+ | R/S | h LBL 2 | h FRAC | g R↓ | g R↓ | h s | h LBL 0 | R/S | GTO 0 | "
         "Set Y to zero before you enter single values. Else the deviation of Y can stop the "
         "program."},
    };
    for (const auto& [model, target, commands, expected] : EXAMPLES) {
        qd_program program = written(model, commands);
        translation_report report;
        EXPECT_TRUE(qd_program_translate(program, target, report)) << report.message;
        EXPECT_EQ(listing(program), expected);
    }
}

// GTO 5 finds the end of the first function, and not the routine.
TEST(Translate, NamesOnlyWhatKeysStart) {
    qd_program program =
        written("34c", "LBLA X=0? GTO5 1 + LBL5 RTN LBLB GSB5 1 + RTN LBL5 2 * RTN");
    translation_report report;
    ASSERT_TRUE(qd_program_translate(program, "15c", report)) << report.message;
    EXPECT_EQ(translation_notes(program, "34c"), "");
}

// They find a root or none, and run their routine with the stack for themselves.
TEST(Translate, KeepsSearches) {
    constexpr const char* EXAMPLES[][3] = {
        {"34c", "15c", "LBLA SOLVE1 GTO2 0 RTN LBL2 2 * RTN LBL1 X^2 RCL1 - RTN"},
        // Only without a root it comes to CLX, and what stands for RCL (i) must replace the zero.
        {"34c", "15c",
         "LBLA 8 STOI X<>Y SOLVE1 GTO2 CLX RCL(I) + RTN LBL2 RTN LBL1 X^2 1 + RTN LBLB SIGMA+ RTN"},
        // Each time the routine finds in I what it left there.
        {"34c", "15c",
         "LBLA 9 STOI X<>Y SOLVE1 RTN 0 RTN LBL1 RCL(I) - DSEI GTO2 LBL2 RTN LBLB SIGMA+ RTN"},
        {"34c", "15c", "LBLA SOLVE0 R->P + RTN LBL0 INTEGRATEB 5 - RTN LBLB R->P LASTX + RTN"},
        {"15c", "34c", "LBLA STO.1 SOLVE.3 STO*.1 RCL.1 RTN LBL.3 X^2 RCL.1 - RTN"},
        {"15c", "34c", "LBLA 1 ENTER RCL2 INTEGRATED RCL/1 RTN LBLD FIX2 RND RCL*2 RTN"},
    };
    for (const auto& [model, target, commands] : EXAMPLES) {
        const qd_program source = written(model, commands);
        qd_program made = source;
        translation_report report;
        ASSERT_TRUE(qd_program_translate(made, target, report)) << report.message;
        const proof same = prove_same(source, made);
        EXPECT_EQ(same.difference, "") << listing(made);
        EXPECT_GT(same.stops, 4) << commands;
    }
}

// An HP-65 puts what one keys in the place of the number that it shows.
TEST(Translate, SaysHowToAnswerWhereItMatters) {
    constexpr const char* EXAMPLES[][2] = {
        {"LBLA 2 R/S STO1 RTN LBLB STO2 RTN", ""},
        {"LBLA 2 R/S + RTN", "key one number only, without CLX."},
        {"LBLA 2 R/S STO1 RTN LBLB * RTN",
         "press CLX before you key another, unless you go on with R/S: then key one number only, "
         "without CLX."},
    };
    for (const auto& [commands, rule] : EXAMPLES) {
        qd_program program = written("65", commands);
        translation_report report;
        ASSERT_TRUE(qd_program_translate(program, "67", report)) << report.message;
        const std::string all = "Where the program stops behind a number of its own, ";
        EXPECT_EQ(program.warning,
                  (*rule ? all + rule + " " : "") + "The translation needs R0 for itself.");
    }
}

// Behind the last step of a full memory an HP-65 goes on with the first.
TEST(Translate, GoesFromTheLastStepToAStopAtTheTop) {
    std::string commands = "R/S STO1 LBLA RTN LBLB + RTN LBLC RTN LBLD RTN LBLE RTN";
    for (int step = 18; step < 99; step++) commands += " X<>Y";
    const qd_program source = written("65", commands + " 3");
    ASSERT_EQ(source.steps.size(), 100u);
    qd_program made = source;
    translation_report report;
    ASSERT_TRUE(qd_program_translate(made, "67", report)) << report.message;
    EXPECT_EQ(prove_same(source, made).difference, "") << listing(made);
}

struct hp41_example {
    const char *model, *commands;
    std::vector<uint8_t> bytes;  // between the label and the END
    int registers;
};

TEST(Hp41, WritesItsInstructions) {
    const hp41_example EXAMPLES[] = {
        {"34c", "STO1 RCL.6 STO+1", {0x31, 0x90, 0x1a, 0x92, 0x01}, 27},
        // Numbers have their signs in front, and stay apart. Behind its end an HP-67 stops again.
        {"34c", "1 CHS EEX 5 CHS ENTER", {0x1c, 0x11, 0x1b, 0x1c, 0x15, 0x83}, 0},
        {"67",
         "LBLA 3 SPACE:NO-PRINT 4 + RTN",
         {0x0b, 0x13, 0x00, 0x14, 0x40, 0x85, 0x01, 0x84, 0xb1, 0x00},
         0},
        {"67", "LBLe STOI RTN", {0xcf, 0x13, 0x91, 0x23, 0x85, 0x01, 0x84, 0xb1, 0x00}, 36},
        {"29c", "LBL1 SIGMA+ GTO1", {0x02, 0x47, 0xb2, 0x00}, 17},
    };
    for (const auto& [model, commands, bytes, registers] : EXAMPLES) {
        translation_report report;
        const auto made = qd_program_translate_hp41(written(model, commands), "AB", {}, report);
        ASSERT_TRUE(made) << report.message;
        std::vector<uint8_t> whole = {0xc0, 0x00, 0xf3, 0x00, 'A', 'B'};
        whole.insert(whole.end(), bytes.begin(), bytes.end());
        whole.insert(whole.end(), {0xc0, 0x00, 0x0d});
        EXPECT_EQ(made->bytes, whole) << commands;
        EXPECT_EQ(made->registers, registers) << commands;
    }
}

INSTANTIATE_TEST_SUITE_P(People, Samples, testing::ValuesIn(samples()));

}  // namespace
