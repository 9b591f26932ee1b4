// What people are told of a program that was written for another calculator.
#include "programs/translate_listing.h"

#include <gtest/gtest.h>

#include "listing/reader.h"

namespace {

TEST(TranslateListing, SaysHowToStartIt) {
    // Each row holds a listing, the target model and the whole message. In the first, the HP-25
    // gets no labels and each function takes two steps: A is at 01 and 02, so B starts at 03.
    constexpr const char* EXAMPLES[][3] = {
        {"# model: 34c\nLBL A\nSTO 1\nRTN\nLBL B\nRCL 1\nRTN", "25",
         "Translated HP-34C to HP-25. A: GTO 01, R/S; B: GTO 03, R/S."},
        {"# model: 25\n01 STO 1\n02 GTO 00\n03 RCL 1\n04 GTO 00", "29c",
         "Translated HP-25 to HP-29C. Step 03: GTO 0, R/S."},
        {"# model: 95c\nSTO 1\nGSB B\nRTN\n# slot: B\nRCL 1\nRTN", "33e",
         "Translated HP-95C to HP-33E. Slot A: GTO 01, R/S; Slot B: GTO 06, R/S."},
        // Functions that the slot does not lead to.
        {"# model: 95c\nLBL 0\nSTO 1\nRTN\nGTO 0\nLBL 1\nRCL 1\nRTN\nLBL 0", "25",
         "Translated HP-95C to HP-25. Slot A: GTO 01, R/S; Slot A label 1: GTO 04, R/S."},
        // What each of them calls its registers.
        {"# model: 16c\nf FLOAT 4\nRCL A\nSTO .0\ng RTN", "11c",
         "Translated HP-16C to HP-11C. Use R.0 for the original RA. Use R.6 for the original R.0."},
        {"# model: 67\nLBL A\nRCL 5\nP⇄S\nSTO 5\nP⇄S\nRTN", "11c",
         "Translated HP-67 to HP-11C. Use R0 for the original RS5."},
        {"# model: 34c\nLBL A\nΣ+\nRTN", "97",
         "Translated HP-34C to HP-97. Use RS9 for the original R0. Use RS4–RS8 for the original "
         "R1–R5. When the instructions call for clearing registers, clear both banks."},
        // The HP-65 has no flag 0, and the HP-25 none at all.
        {"# model: 65\nLBL\nA\nf\nSF 2\nRTN\nLBL\nB\nf\nTF 2\n1\nNOP\nRTN", "67",
         "Translated HP-65 to HP-67. Use flag 0 for the original flag 2."},
        {"# model: 65\nLBL\nA\nf\nSF 2\nRTN\nLBL\nB\nf\nTF 2\n1\nNOP\nRTN", "25",
         "Translated HP-65 to HP-25. A: GTO 01, R/S; B: GTO 08, R/S. Keep the flag registers "
         "between runs. Flag 2 uses R0 (0 or 1, at first 0). The translation needs R1 for itself."},
        // The keys are the same.
        {"# model: 34c\nLBL A\nSTO 1\nRTN", "11c", "Translated HP-34C to HP-11C."},
    };
    for (const auto& [listing, target, message] : EXAMPLES) {
        std::string error;
        auto program = qd_program_read_listing(listing, "", false, error);
        ASSERT_TRUE(program) << error;
        translation_report report;
        // The translation changes the program in place and leaves results in two objects: the
        // message in the report, the warning and the entries in the program.
        EXPECT_TRUE(translate_listing(*program, target, report));
        // The rows expect one text, so message and warning are joined here, with a space only if
        // there is a warning.
        EXPECT_EQ(report.message + (program->warning.empty() ? "" : " ") + program->warning,
                  message);
    }
}

// However many there are.
TEST(TranslateListing, NamesAllPlaces) {
    std::string text = "# model: 15c\n", error;
    // Twenty labels, each with two steps once LBL is gone, so the n-th starts at step 2n - 1. The
    // 19th, .3, is at 37 and the 20th, .4, at 39; the last step is 40, which the 49 steps of an
    // HP-25 can hold.
    for (const char* label : {"A", "B", "C", "D", "E", "0",  "1",  "2",  "3",  "4",
                              "5", "6", "7", "8", "9", ".0", ".1", ".2", ".3", ".4"})
        text += std::string("LBL ") + label + "\nSTO 1\nRTN\n";
    auto program = qd_program_read_listing(text, "", false, error);
    ASSERT_TRUE(program) << error;
    translation_report report;
    EXPECT_TRUE(translate_listing(*program, "25", report)) << report.message;
    // The end of the text is what a shortened list would lose. The count below covers the entries
    // before it.
    EXPECT_TRUE(report.message.ends_with("; .3: GTO 37, R/S; .4: GTO 39, R/S.")) << report.message;
    EXPECT_EQ(program->translation.entries.size(), 20u);
}

}  // namespace
