// The debugger on an HP-75, with a small system of our own.
#include "inspection/capricorn.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>

#include "core/app.h"
#include "engine/debug.h"
#include "engine/tables.h"
#include "hp75/capricorn.h"
#include "hp75/processor.h"
#include "inspection/debugger.h"
#include "inspection/history.h"
#include "inspection/ram.h"
#include "inspection/registers.h"
#include "inspection/trace.h"

namespace {

class CapricornDebugger : public testing::Test {
protected:
    // The system first runs on its own, then gets a key, and only then is it stopped, so that a
    // test finds the processor at work in its code.
    void SetUp() override {
        sim_register_processor(arch_capricorn, capricorn_processor);
        std::string error;
        ASSERT_TRUE(machine_open(app.machine, HP75_DEFINITION, error)) << error;
        sim_advance(sim(), 100'000);
        capricorn_type(sim(), 'A');
        // Called for its effect alone; the answer is dropped.
        qd_debug_status_now(sim(), false);  // from here on it is recorded
        // Goes on in the smallest steps until light sleep ends, so that the stop comes where there
        // is an instruction to execute. The limit of 100 keeps a machine that does not wake from
        // hanging the test.
        for (int n = 0; n < 100 && cpu().light_sleep; ++n) sim_advance(sim(), 1);
        ASSERT_TRUE(qd_debug_action(app, qd_debug_command::stop));
    }
    sim_handle& sim() { return *app.machine.sim; }
    hp75_machine& cpu() { return *capricorn_machine(sim()); }
    // The + takes answer by reference and reads it after both operands are evaluated, so the text
    // that the call fills in is there.
    std::string watch(const char* text) {
        std::string answer;
        return (qd_capricorn_watch(sim(), text, answer) ? "" : "refused: ") + answer;
    }
    qdq_app app;
};

TEST_F(CapricornDebugger, StepsThroughItsCode) {
    const auto rows = qd_debug_code(sim(), cpu().cpu.pc(), 20);
    ASSERT_EQ(rows.size(), 20u);
    EXPECT_EQ(rows[0].place, qd_debug_status_now(sim(), false).place);
    EXPECT_EQ(qd_debug_steps(app, 1), 1);
    const auto done = qd_debug_history(sim(), qd_debug_ring::instructions);
    // The newest instruction comes first in the history. Of the row's bytes only the first, two
    // hex digits, is compared.
    EXPECT_TRUE(done.front().starts_with(rows[0].place + "  " + rows[0].words.substr(0, 2)))
        << done.front();

    // Over a call, and out of one.
    const auto call = std::ranges::find_if(rows, &qd_debug_row::call);
    if (call == rows.end()) GTEST_SKIP() << "there is none near";
    ASSERT_TRUE(qd_debug_action(app, qd_debug_command::set_pc, 0, call->address));
    // This only sets the run going; the routine itself runs in the advance below, up to the
    // address after the call.
    ASSERT_TRUE(qd_debug_action(app, qd_debug_command::step_over));
    sim_advance(sim(), 100'000);
    EXPECT_EQ(cpu().cpu.pc(), call->continues) << "or the routine never comes back";
}

// The calculator would lose all that it holds when it is opened the next time.
TEST_F(CapricornDebugger, WritesNothingThatNoSavedStateBringsBack) {
    const auto write = [&](const char* name, const char* value) {
        const int index = sim_find_register(*sim().chips.front(), name);
        return qd_debug_edit_write(app, {false, 0, index, true}, value);
    };
    EXPECT_FALSE(write("port_files", "41")) << "no module has that name";
    EXPECT_FALSE(write("pod_kb", "20")) << "its ROM is not there";
    EXPECT_TRUE(write("e", "5"));
    // The refused name has not been stored in part either: its first character is still zero.
    EXPECT_EQ(cpu().port_files[0][0], 0);
    EXPECT_EQ(cpu().cpu.e, 5);
}

TEST_F(CapricornDebugger, ShowsItsRegistersAndItsMemoryAsBytes) {
    const auto registers = qd_debug_registers(sim(), 0, false, qd_debug_format::raw);
    ASSERT_EQ(registers.size(), 17u);
    EXPECT_EQ(registers[0].label, "R00");
    // Eight bytes of two digits with seven spaces between them: 16 + 7 = 23.
    EXPECT_EQ(registers[0].value.size(), 23u);
    EXPECT_EQ(registers[16].value, "awake");
    // Spaces and commas both part the bytes, and one digit is enough for a byte. These sixteen
    // fill the row from 9000 to 900F.
    ASSERT_TRUE(qd_capricorn_write(app, 0x9000, "48 69,7F 00 0 0 0 0 0 0 0 0 0 0 0 0"));
    EXPECT_EQ(qd_capricorn_memory_row(sim(), 0x9003).substr(0, 40),
              "9000     48 69 7F 00 00 00 00 00  00 00 ");
    EXPECT_TRUE(qd_capricorn_memory_row(sim(), 0x9000).ends_with("  Hi.............."));
    EXPECT_EQ(qd_capricorn_memory_row(sim(), 0xFF30),
              "FF30     I/O, not read here: ROM page select (even: in, odd: out)");
    EXPECT_EQ(qd_debug_memory(sim(), 0x8240, qd_debug_format::raw).size(), 16u);
    EXPECT_EQ(qd_capricorn_resolve(sim(), "edfile"), 0x8245);
    EXPECT_EQ(qd_capricorn_resolve(sim(), "82ceh"), 0x82CE);

    // ram_end is the first address after RAM, so one byte fits at end - 1, but the second of two
    // does not.
    const int end = cpu().memory.ram_end();
    EXPECT_FALSE(qd_capricorn_write(app, end - 1, "01 02"));
    EXPECT_TRUE(qd_capricorn_write(app, end - 1, "01"));
    for (const char* bad : {"", "100", "0x1", "G"})
        EXPECT_FALSE(qd_capricorn_write(app, 0x9000, bad));
    EXPECT_FALSE(qd_capricorn_write(app, 0x1000, "01")) << "ROM";
}

TEST_F(CapricornDebugger, StopsWhenSomethingIsWritten) {
    EXPECT_EQ(watch("R40"), "Watching writes to R40-R47 (watched: R40-R47)");
    EXPECT_EQ(watch("clear"), "Write watches cleared (watched: none)");
    // The count is decimal while the address is hex: 256 bytes are 100 in hex, so the last one is
    // 80FF.
    EXPECT_EQ(watch("8000+256"), "Watching writes to 8000-80FF (watched: 8000-80FF)");
    EXPECT_EQ(watch("8000+257"),
              "refused: The count after + is decimal, 1 to 256 (watched: 8000-80FF)");
    EXPECT_EQ(watch("EDFILE"), "Watching writes to 8245 EDFILE (watched: 8000-80FF, 8245)");
    EXPECT_TRUE(watch("100").starts_with("refused: Write watches are on installed RAM (8000 up)"));
    // 8000-80FF and 8245 are still watched. Neighbours are not joined: 9000 and 9001 make four
    // ranges, and 9002 finds no room.
    watch("9000");
    watch("9001");
    EXPECT_TRUE(watch("9002").starts_with(
        "refused: 4 address ranges are watched already: clear them first"));

    watch("clear");
    // 90 bytes are 5A in hex, so this covers 82E6 to 833F.
    watch("82E6+90");  // the line that is typed
    ASSERT_TRUE(qd_debug_action(app, qd_debug_command::run));
    sim_advance(sim(), 1'000'000);
    EXPECT_FALSE(sim().running);
    EXPECT_NE(qd_debug_status_now(sim(), false).reason, "");
}

TEST_F(CapricornDebugger, TracesItsInstructions) {
    const std::string path = testing::TempDir() + "trace75.txt";
    ASSERT_TRUE(qd_trace_start(app, path, {}));
    // Read before the steps, because they move the program counter away from this row.
    const auto rows = qd_debug_code(sim(), cpu().cpu.pc(), 1);
    EXPECT_EQ(qd_debug_steps(app, 3), 3);
    EXPECT_TRUE(qd_trace_status(app).starts_with("Tracing (3 instructions"))
        << qd_trace_status(app);
    std::ifstream file(path);
    std::string line;
    // The first line is passed over; the second one belongs to the first instruction traced.
    std::getline(file, line);
    std::getline(file, line);
    EXPECT_NE(line.find(" " + rows[0].place + " " + rows[0].words), std::string::npos) << line;
}

}  // namespace
