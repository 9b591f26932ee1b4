// The debugger steps through the microcode of every processor in the same way.
#include <gtest/gtest.h>

#include "../engine/minimal_definition.h"
#include "../engine/temporary_file.h"
#include "core/app.h"
#include "engine/memory.h"
#include "inspection/code.h"
#include "inspection/debugger.h"
#include "inspection/history.h"
#include "inspection/machine_report.h"
#include "inspection/registers.h"

namespace {

// 0: NOP; 1: JSB 40; 2: C+1; 3: GO TO 1; 40: S3=0; 41: RETURN
struct family {
    const char* platform;
    // The octal words for C+1, S3=0 and RETURN differ between the platforms; NOP, JSB and GO TO
    // are the same for the three and stand in the program itself.
    int increment, clear_s3, back;
};
// GoogleTest finds this by argument-dependent lookup and names the platform in its messages
// instead of dumping the bytes of the struct.
void PrintTo(const family& f, std::ostream* out) { *out << f.platform; }

class EveryProcessor : public testing::TestWithParam<family> {};

INSTANTIATE_TEST_SUITE_P(processors, EveryProcessor,
                         testing::Values(family{"classic", 00752, 00344, 00060},
                                         family{"woodstock", 00756, 00314, 01020},
                                         family{"cricket", 00112, 00344, 00520}));

TEST_P(EveryProcessor, StepsIntoOverAndOutOfCalls) {
    const family& f = GetParam();
    const temporary_file file(minimal_definition(minimal_platform_named(f.platform)));
    qdq_app app;
    std::string error;
    ASSERT_TRUE(machine_open(app.machine, file.path, error)) << error;
    sim_handle& sim = *app.machine.sim;
    // Addresses and words are octal. A jump holds its address shifted left by two, with the kind
    // in the low bits: 040 << 2 | 1 is 0201 for JSB 40, and 1 << 2 | 3 is 7 for GO TO 1.
    const std::pair<int, int> program[] = {{0, 0},     {1, 00201},        {2, f.increment},
                                           {3, 00007}, {040, f.clear_s3}, {041, f.back}};
    for (const auto& [address, word] : program)
        ASSERT_TRUE(sim_write_rom(sim, 0, address, word)) << address;
    sim_reset(sim);
    sim_start(sim);
    ASSERT_TRUE(qd_debug_action(app, qd_debug_command::stop));
    const auto at = [&] { return qd_debug_status_now(sim, false).place; };
    // Starting at 1 leaves the NOP out, so the next instruction is the JSB.
    ASSERT_TRUE(qd_debug_action(app, qd_debug_command::set_pc, 0, 1));

    // Without a row labelled "c" this gives an empty string both times, and the comparison at the
    // end of the test fails instead of passing by chance.
    const auto c = [&] {
        for (const auto& reg : qd_debug_registers(sim, 0, false, qd_debug_format::raw))
            if (reg.label == "c") return reg.value;
        return std::string();
    };
    const std::string before = c();
    const auto rows = qd_debug_code(sim, 1, 2);
    ASSERT_EQ(rows.size(), 2u);
    EXPECT_TRUE(rows[0].call) << rows[0].text;
    EXPECT_EQ(rows[0].target, 040);
    // Stepping over and out lets the machine run to a place, so simulated time has to pass before
    // the place is read. Single steps below need no such advance.
    ASSERT_TRUE(qd_debug_action(app, qd_debug_command::step_over));
    sim_advance(sim, 100);
    EXPECT_EQ(at(), "1#0002");
    // From 2 the three steps are C+1, GO TO 1 and JSB 40, which end at octal 40, shown as
    // hexadecimal 0020.
    EXPECT_EQ(qd_debug_steps(app, 3), 3);
    EXPECT_EQ(at(), "1#0020") << "inside";
    EXPECT_EQ(qd_debug_returns(sim)[0], "Next   0002");
    ASSERT_TRUE(qd_debug_action(app, qd_debug_command::step_out));
    sim_advance(sim, 100);
    EXPECT_EQ(at(), "1#0002");

    EXPECT_NE(c(), before) << "it has counted";
    EXPECT_NE(qd_debug(app).find("[All registers]"), std::string::npos);
}

// A sleeping watch goes on counting cycles, which are no instructions.
TEST(Watch, CountsNoStepsWhileItSleeps) {
    const temporary_file file(minimal_definition(minimal_platform_named("cricket")));
    qdq_app app;
    std::string error;
    ASSERT_TRUE(machine_open(app.machine, file.path, error)) << error;
    sim_handle& sim = *app.machine.sim;
    sim_stop(sim);
    chip& cpu = *sim.chips.front();
    // With this register set, five requested steps must report none, though the processor still
    // takes its cycles.
    ASSERT_TRUE(sim_write_register(cpu, sim_find_register(cpu, "sleeping"), 0, 1));
    EXPECT_EQ(qd_debug_steps(app, 5), 0);
}

}  // namespace
