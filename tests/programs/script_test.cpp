/*
 * Plays short key scripts on an opened 15c and compares the exit code, the counts of passed and
 * attempted checks and the closing message with a table. The rows share one calculator object. A
 * mismatch in the numbers prints the log of that script.
 */
#include "programs/key_script.h"

#include "keyed_double.h"

namespace {
TEST_F(WithDouble, RunsKeyScripts) {
    open("15c");
    const struct {
        const char* script;
        // In these rows 0 goes with every check passing, even if there are none, 7 with a failed
        // check, 5 with a line that cannot be carried out and 2 with another model.
        int code, passed, checks;
        const char* message;
    } rows[] = {
        {"# nothing\n\n", 0, 0, 0, "0 of 0 checks passed."},
        {"model: 15c\ntitle: T\nkeys: g R/S SIN ENTER^ x<>y => 003-34  # programming", 0, 1, 1,
         "1 of 1 checks passed."},
        {"keys: #23 => 004-23\nkeys: -1.5 => 008-16\nkeys: 7 => 7.00", 7, 2, 3,
         "2 of 3 checks passed."},
        {"wait: 0.5\nwait: 4000\nprint: 5", 7, 0, 1, "0 of 1 checks passed."},
        {"\nkeys: SIN Q", 5, 0, 0, "Line 2: key \"Q\" is not on the 15c."},
        {"alpha: HI", 5, 0, 0, "Line 1: cannot type \"HI\" in ALPHA on the 15c."},
        {"switch: 1 1", 5, 0, 0, "Line 1: no switch \"1 1\" on the 15c."},
        {"model: 41cx", 2, 0, 0, "Line 1: script is for 41cx, calculator is 15c."},
        {"press: SIN", 5, 0, 0,
         "Line 1: expected \"keys:\", \"alpha:\", \"xeq:\", \"print:\", \"stop:\", \"switch:\", "
         "\"wait:\" or a header."},
    };
    for (const auto& row : rows) {
        const auto result = qd_script_run(*app, row.script);
        EXPECT_EQ(result.code, row.code) << result.log;
        EXPECT_EQ(result.passed, row.passed) << result.log;
        EXPECT_EQ(result.checks, row.checks) << result.log;
        EXPECT_EQ(result.message, row.message);
    }
}
}  // namespace
