/*
 * Records executed instructions and HP-IL frames into a text file and checks the file against the
 * reported status. Each test starts a trace on its own HP-41, presses a key or passes a frame to
 * make entries, and reads the file back through text(). The tests cover the address range,
 * appending, the size limit and failing writes, and what ends a trace. A trace must be stopped or
 * ended before another can start.
 */
#include "inspection/trace.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>

#include "base/files.h"
#include "core/rebuild.h"
#include "core/sockets.h"
#include "own_hp41.h"

namespace {

class InstructionTrace : public testing::Test {
protected:
    void SetUp() override { path = m.mini.root + "trace.txt"; }
    // The sockets are shared by the whole process; a hook left in them would reach the machines of
    // later tests.
    void TearDown() override { sockets() = {}; }
    // Reads at most 1 MiB. A file that cannot be read gives "none", which no expected ending
    // matches.
    std::string text() const { return read_whole(path, 1 << 20).value_or("none"); }
    OwnHp41 m;
    std::string path;
};

TEST_F(InstructionTrace, HoldsEveryInstructionInItsRange) {
    qd_trace_settings settings;
    settings.first = 0x12;
    // Both ends belong to the range: 12, 13 and 14 give the three instructions counted below.
    settings.last = 0x14;
    ASSERT_TRUE(qd_trace_start(*m.app, path, settings));
    EXPECT_FALSE(qd_trace_start(*m.app, path, settings)) << "one is being written";
    m.press(30);
    const std::string status = qd_trace_status(*m.app);
    EXPECT_EQ(status, "Tracing (3 instructions, " + std::to_string(text().size()) + " bytes)");
    const std::string lines =
        "# Instruction filter 0012-0014, bank any\n"
        "0012  \t\tc=0\tw\n0013  \t\tsel ram\n0014  \t\tc=reg 3\n";
    EXPECT_TRUE(text().ends_with(lines)) << text();
    qd_trace_stop(*m.app);
    const std::string stopped = qd_trace_status(*m.app);
    EXPECT_TRUE(stopped.starts_with("Trace stopped (3 instructions")) << stopped;
    // Stopping twice is harmless and keeps the final counts.
    qd_trace_stop(*m.app);
    EXPECT_EQ(qd_trace_status(*m.app), stopped);
    settings.append = true;
    settings.options = trace_option::cpu_registers | trace_option::octal | trace_option::words;
    ASSERT_TRUE(qd_trace_start(*m.app, path, settings));
    m.press(30);
    qd_trace_stop(*m.app);
    EXPECT_NE(text().find(lines + "# Quenderil instruction trace"), std::string::npos);
    // The address is now octal, 24 for hexadecimal 14, while the instruction word stays
    // hexadecimal.
    EXPECT_NE(text().find("000024  0F8\t\t\tc=reg 3\n  [Nut] a[0]="), std::string::npos) << text();
}

TEST_F(InstructionTrace, EndsAtItsLimitAndWithItsMachine) {
    qd_trace_settings settings;
    // Too small even for the heading, so the start fails and nothing is written.
    settings.limit = 20;
    EXPECT_FALSE(qd_trace_start(*m.app, path, settings));
    EXPECT_EQ(qd_trace_status(*m.app), "Trace size limit reached (0 instructions, 0 bytes)");
    EXPECT_FALSE(qd_trace_start(*m.app, m.mini.root + "nowhere/trace.txt", {}));
    settings = {};
    settings.first = 5;
    settings.last = 4;
    EXPECT_FALSE(qd_trace_start(*m.app, path, settings));

    settings = {};
    settings.limit = 300;
    ASSERT_TRUE(qd_trace_start(*m.app, path, settings));
    for (int n = 0; n < 5; ++n) m.press(30);
    // The trace ends by itself before an entry would take the file past the limit.
    EXPECT_TRUE(qd_trace_status(*m.app).starts_with("Trace size limit reached"));
    EXPECT_LE(text().size(), 300u);

    // This hook ends the trace when a machine is rebuilt. The reconfiguration below changes
    // nothing, yet still replaces the machine.
    sockets().machine_bound.push_back(qd_trace_machine_bound);
    ASSERT_TRUE(qd_trace_start(*m.app, path, {}));
    std::string error;
    ASSERT_TRUE(qd_reconfigure(
        *m.app, [](sim_handle&, std::string&) { return true; }, error));
    m.press(30);
    EXPECT_TRUE(qd_trace_status(*m.app).starts_with("Trace stopped"));
}

TEST_F(InstructionTrace, SaysThatTheDiskIsFull) {
    const auto let_files_have = [](rlim_t bytes) {
        // Only the soft limit is lowered; the hard one stays open so that the limit can be lifted
        // again.
        const rlimit limit{bytes, RLIM_INFINITY};
        setrlimit(RLIMIT_FSIZE, &limit);
    };
    // By default this signal ends the process. Ignored, it leaves the write to fail with an error
    // that the trace can report.
    signal(SIGXFSZ, SIG_IGN);
    // The failure must show both after a stop and when only the status is asked.
    for (const bool stopped : {true, false}) {
        ASSERT_TRUE(qd_trace_start(*m.app, path, {}));
        let_files_have(10);
        m.press(30);
        if (stopped) qd_trace_stop(*m.app);
        const std::string status = qd_trace_status(*m.app);
        let_files_have(RLIM_INFINITY);
        EXPECT_TRUE(status.starts_with("Trace write failed")) << status;
    }
}

TEST_F(InstructionTrace, HasTheFramesOfTheLoop) {
    qd_trace_frame(m.sim(), true, 0x123);
    qd_trace_settings settings;
    settings.options = trace_option::hpil_frames;
    ASSERT_TRUE(qd_trace_start(*m.app, path, settings));
    qd_trace_frame(m.sim(), false, 0x4E0);
    // The trace is still open here, so the status is asked before the file is read, as in the
    // first test.
    qd_trace_status(*m.app);
    EXPECT_TRUE(text().ends_with(" HPIL TX 4E0\n")) << text();
}

}  // namespace
