#include "core/paste.h"

#include "keyed_double.h"

namespace {
// In program mode a digit is a step, and some models show the code of the digit 5 as "05". The
// double has no other mode that takes a number.
TEST_F(WithDouble, IsNotPastedIntoAsLongAsItTakesSteps) {
    for (const char* model : {"25", "29c", "19c", "33e", "34c", "38e", "11c", "15c", "16c", "12c",
                              "10c", "55", "67", "97", "95c"}) {
        open(model);
        const auto& profile = *profile_for(model);
        if (profile.mode_switch >= 0)
            sim_set_switch(*app->machine.sim, profile.mode_switch, profile.prgm_position);
        memory().program = true;
        qd_run(*app, 1000);
        for (const char* number : {"0", "5", "41", "36", "1E5", "-3.2"}) {
            std::string error;
            EXPECT_FALSE(qd_paste_begin(*app, number, error)) << model << " took " << number;
            EXPECT_NE(error.find("leave program mode"), std::string::npos) << model << error;
            EXPECT_EQ(memory().at, 0) << model;
        }
    }
}
}  // namespace
