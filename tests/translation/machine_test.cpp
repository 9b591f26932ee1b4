// The interpreter against what the manuals say, before anything is proven with it.
#include "machine.h"

#include <gtest/gtest.h>

#include "proof.h"

namespace {

struct example {
    const char *model, *commands, *x;
    friend std::ostream& operator<<(std::ostream& out, const example& e) {
        return out << e.model << ": " << e.commands;
    }
};

class Machine : public testing::TestWithParam<example> {};

TEST_P(Machine, Computes) {
    const auto& [model, commands, x] = GetParam();
    machine m(written(model, commands));
    m.y = 3;
    m.x = 12;
    const event end = m.run();
    EXPECT_EQ(end.kind, event_kind::stop) << end.why;
    EXPECT_TRUE(nearly_equal(end.shown, decimal::of(std::strtold(x, nullptr))))
        << commands << " gives " << end.shown.text();
}

INSTANTIATE_TEST_SUITE_P(
    Examples, Machine,
    testing::Values(
        example{"25", "2 ENTER 3 + 4 * GTO@0", "20"},
        // After CLX a digit replaces zero; after any other function it begins a new number.
        example{"25", "CLX 5 + GTO@0", "8"}, example{"25", "STO1 5 + GTO@0", "17"},
        example{"25", "1 EEX 2 CHS GTO@0", "0.01"}, example{"25", "ENTER EEX 3 / GTO@0", "0.012"},
        // The test is false and skips the branch.
        example{"25", "X<Y? GTO@5 7 GTO@0 8 GTO@0", "7"},
        example{"25", "X>=Y? GTO@5 7 GTO@0 8 GTO@0", "8"},
        example{"33e", "GSB@4 1 GTO@0 2 * RTN", "1"},
        example{"55", "X<=Y? GTO@5 5 GTO@0 6 GTO@0", "5"},
        example{"55", "STO.3 STO+4 RCL.3 RCL4 + GTO@0", "24"},
        // The HP-65 skips two steps.
        example{"65", "X=Y?:SKIP2 1 2 3 R/S", "3"}, example{"65", "X>Y?:SKIP2 1 2 3 R/S", "123"},
        example{"65", "2 STO8 30 DSZ:SKIP2 SIN R/S", "0.5"},
        example{"65", "1 STO8 30 DSZ:SKIP2 SIN R/S", "30"},
        example{"65", "1.3020 H<-H.MS R/S", "1.505555556"},
        example{"65", "18 DECIMALTOOCTAL R/S", "22"},
        example{"67", "3 STOI 5 STO(I) 2 STO+(I) RCL3 RTN", "7"},
        example{"67", "13 STOI 5 STO(I) P<>S RCL3 RTN", "5"},
        example{"67", "1 STOI 30 DSZI SIN RTN", "30"},
        example{"67", "2 STOI 30 DSZI SIN RTN", "0.5"},
        // A test clears flag 2.
        example{"97", "SF2 30 F2? SIN F2? SIN RTN", "0.5"},
        example{"67", "1.54 ENTER 12.47 H.MS+ RTN", "14.41"},
        example{"67", "GSBA 1 RTN LBLA GSBB RTN LBLB 7 RTN", "1"},
        example{"29c", "2 STO0 9 STO(I) RCL2 R/S", "9"},
        example{"29c", "1 STO0 30 DSZ SIN R/S", "30"},
        example{"34c", "CLSIGMA 2 ENTER 1 SIGMA+ 4 ENTER 3 SIGMA+ MEAN RTN", "2"},
        example{"34c", "5 SIGMA+ LASTX RTN", "5"},
        example{"15c", "2.00402 STOI LBL1 ISGI GTO1 RCLI RTN", "6.00402"},
        example{"15c", "5 STO+3 RCL*3 R/S", "25"},
        example{"12c", "36 N 1 INTEREST 10000 PV PMT GTO@0", "-332.1430981"},
        example{"12c", "100 CHS CASHFLOW0 60 CFJ CFJ IRR GTO@0", "13.06623863"},
        example{"38c", "100 CASHFLOW0 50 CFJ 2 NJ 10 INTEREST NPV GTO@0", "186.7768595"},
        // Y and X are where it searches. Without a root it skips.
        example{"34c", "SOLVE1 GTO2 5 RTN LBL2 2 * RTN LBL1 7.5 - RTN", "15"},
        example{"15c", "SOLVE1 GTO2 5 RTN LBL2 2 * RTN LBL1 X^2 1 + RTN", "5"},
        example{"15c", "INTEGRATE1 RTN LBL1 - + RTN", "67.5"},
        example{"11c", "30 SIN SIN^-1 RTN", "30"}, example{"11c", "1.005 FIX2 RND RTN", "1.01"}));

TEST(Machine, ReadsHp41Bytes) {
    // LBL 01, 5, X>Y?, GTO 02, 2, *, RTN, LBL 02, XEQ 03, +, RTN, LBL 03, RCL 20, RTN, END
    machine m(std::vector<uint8_t>{0x02, 0x15, 0x45, 0xb3, 0x00, 0x12, 0x42, 0x85, 0x03, 0xe0, 0x00,
                                   0x03, 0x40, 0x85, 0x04, 0x90, 0x14, 0x85, 0xc0, 0x00, 0x0d});
    m.memory("20") = 100;
    m.x = 3;
    EXPECT_EQ(m.run().shown, decimal(105));
    m.x = 8;
    m.start_at_label(1);
    EXPECT_EQ(m.run().shown, decimal(2 * 5));
}

TEST(Proof, SeesWhatDiffers) {
    const qd_program source = written("67", "LBLA ENTER * STO1 RTN");
    const proof other = prove_same(source, written("97", "LBLA X^2 STO1 RTN"));
    EXPECT_NE(other.difference.find("T is"), std::string::npos) << other.difference;
    const proof same = prove_same(source, written("97", "LBLA ENTER * STO1 RTN"));
    EXPECT_EQ(same.difference, "");
    EXPECT_GT(same.stops, 20);
}

// A note says what the user may not do. It is the program itself that selects register 12.
TEST(Proof, ExcusesOnlyTheUser) {
    qd_program other = written("97", "LBLA 12 STOI CLX 5 RTN");
    other.warning = "I may select R0 to R9 only.";
    const proof same = prove_same(written("67", "LBLA 12 STOI CLX RCL(I) RTN"), other);
    EXPECT_TRUE(same.unkept_notes);
    EXPECT_NE(same.difference, "");
}

}  // namespace
