// What people are told of a program that was written for another calculator.
#include "programs/translate_listing.h"

#include <gtest/gtest.h>

#include "listing/reader.h"

namespace {

TEST(TranslateListing, SaysHowToStartIt) {
    constexpr const char* EXAMPLES[][3] = {
        {"# model: 34c\nLBL A\nSTO 1\nRTN\nLBL B\nRCL 1\nRTN", "25",
         "Translated HP-34C to HP-25. A: GTO 01, R/S; B: GTO 03, R/S."},
        {"# model: 25\n01 STO 1\n02 GTO 00\n03 RCL 1\n04 GTO 00", "29c",
         "Translated HP-25 to HP-29C. Step 03: GTO 0, R/S."},
        {"# model: 95c\nSTO 1\nGSB B\nRTN\n# slot: B\nRCL 1\nRTN", "33e",
         "Translated HP-95C to HP-33E. Slot A: GTO 01, R/S; Slot B: GTO 06, R/S."},
        // What each of them calls its registers.
        {"# model: 16c\nf FLOAT 4\nRCL A\nSTO .0\ng RTN", "11c",
         "Translated HP-16C to HP-11C. Use R.0 for the original RA. Use R.6 for the original R.0."},
        // The keys are the same.
        {"# model: 34c\nLBL A\nSTO 1\nRTN", "11c", "Translated HP-34C to HP-11C."},
    };
    for (const auto& [listing, target, message] : EXAMPLES) {
        std::string error;
        auto program = qd_program_read_listing(listing, "", false, error);
        ASSERT_TRUE(program) << error;
        translation_report report;
        EXPECT_TRUE(translate_listing(*program, target, report));
        EXPECT_EQ(report.message, message);
    }
}

}  // namespace
