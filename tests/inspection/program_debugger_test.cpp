/*
 * Drives the program debugger on machines whose state is written by hand instead of being reached
 * by running real firmware. open() builds a machine from a minimal definition and looks up the
 * firmware by model, and it has to come first, because the other helpers go through what it sets.
 * reach_step() then puts the processor on a hook word with chosen registers, which the debugger
 * takes for a program step. The listing tests fill program registers, RAM or a module page
 * instead, and read back rows and catalog entries.
 */
#include "inspection/program_debugger.h"

#include <gtest/gtest.h>

#include "../engine/minimal_definition.h"
#include "../engine/module_writer.h"
#include "../engine/registers.h"
#include "../engine/temporary_file.h"
#include "core/app.h"
#include "engine/debug.h"
#include "engine/memory.h"
#include "engine/modules.h"
#include "engine/stepping_firmware.h"
#include "programs/registers/edit.h"

namespace {

using command = qd_debug_command;

// A calculator whose ROM has only the words by which its firmware is known.
class ProgramDebugger : public testing::Test {
protected:
    void open(const char* platform, const char* model, int arch_variant = 0) {
        const temporary_file file(
            minimal_definition(minimal_platform_named(platform), model, arch_variant));
        std::string error;
        ASSERT_TRUE(machine_open(app.machine, file.path, error)) << error;
        // An unknown model leaves this null; the machine stays open, but has no hook words and
        // must not be given to reach_step().
        firmware = find_program_firmware(model);
        if (!firmware) return;
        // A hook with address 0 stands for no place in the ROM and is passed over.
        for (const auto& [address, word] : firmware->step_hooks)
            if (address) sim_write_rom(sim(), firmware->hook_bank, address, word);
    }
    sim_handle& sim() { return *app.machine.sim; }
    // The firmware goes on to a step: it executes the word that every step begins with.
    void reach_step(const char* registers) {
        // The machine is halted while registers and program counter change, so it cannot execute
        // anything between the two, and it is started again only if it ran before.
        const bool ran = sim().running;
        sim_stop(sim());
        set_registers(*sim().chips.front(), registers);
        ASSERT_TRUE(sim_debug_set_pc(sim(), firmware->hook_bank, firmware->step_hooks[0].address));
        if (ran) sim_start(sim());
    }
    qd_program_status now() { return qd_program_status_now(app, true, true); }

    qdq_app app;
    const program_firmware* firmware = nullptr;
};

TEST_F(ProgramDebugger, StopsAtAStepAndGoesOn) {
    open("woodstock", "25");
    ASSERT_TRUE(qd_program_debug_supported(app));
    ASSERT_TRUE(qd_program_debug_action(app, command::breakpoint, {0, 21}));
    EXPECT_EQ(qd_program_debug_mark(app, {0, 21}), '*');
    sim_start(sim());
    // The leading 21 of this register value is what the debugger reports as step 21 of program 0,
    // where the breakpoint waits.
    reach_step("m1=21000");
    sim_advance(sim(), 10);
    EXPECT_FALSE(sim().running);
    EXPECT_EQ(now().at, (program_position{0, 21}));
    EXPECT_EQ(now().reason, "Breakpoint hit");
    std::string error;
    // Changing a stack register while stopped must not wipe out the reason for the stop.
    ASSERT_TRUE(qd_register_set(app, row_kind::value, "T", "5", error)) << error;
    EXPECT_EQ(now().reason, "Breakpoint hit") << "the program still stands there";
    ASSERT_TRUE(qd_program_debug_action(app, command::run, {}));
    EXPECT_TRUE(sim().running);
    EXPECT_TRUE(now().running);
    EXPECT_FALSE(qd_program_debug_action(app, command::step, {})) << "it runs";
    sim_advance(sim(), 6);
    ASSERT_TRUE(qd_program_debug_action(app, command::stop, {}));
    // A cycle takes 0.28 ms here, so six make 1.680 ms. The count begins with the run command: the
    // time before the breakpoint is not in it.
    EXPECT_EQ(now().elapsed, "1.680 ms (6 cycles)") << "of the machine";

    // The same command on a step marked '*' turns the mark into '-'. The switch for all
    // breakpoints is separate and stays on until its own command turns it off.
    ASSERT_TRUE(qd_program_debug_action(app, command::breakpoint, {0, 21}));
    EXPECT_EQ(qd_program_debug_mark(app, {0, 21}), '-');
    EXPECT_TRUE(now().breakpoints_on);
    ASSERT_TRUE(qd_program_debug_action(app, command::all_breakpoints, {}, false));
    EXPECT_FALSE(now().breakpoints_on);
}

TEST_F(ProgramDebugger, ShowsTheStepsOfAnHp65) {
    open("classic", "65", 2);
    set_registers(*sim().chips.front(), "hp65_program[1]=5 hp65_program[2]=6 hp65_program[3]=3d");
    const auto rows = qd_program_debug_rows(app, 0);
    ASSERT_TRUE(rows);
    ASSERT_GE(rows->size(), 2u);
    // Steps count from 1, like the index of the first program register set above.
    EXPECT_EQ(rows->front().step, 1u);
    EXPECT_NE(rows->front().text, "");
    EXPECT_TRUE(qd_program_debug_catalog(app).empty());
}

TEST_F(ProgramDebugger, ShowsProgramsInTheHp41sMemoryAndModules) {
    open("coconut", "41cx");
    sim_write_ram(sim(), 13, 0x1F01EF);                   // R00 at 1F0, the .END. below
    sim_write_ram(sim(), 0x1EF, 0x72'C0'00'0D'C6'00'2D);  // PI, END
    written_module file;
    written_page page;
    page.page = 0xA;
    page.empty = true;
    // The label is placed from offset 0x100, and port 2 of an HP-41 begins at page A, hence A100
    // in the catalog.
    page.words = {{0, 9},        {1, 1},       {2, 0x201},    {3, 0},        {0x100, 0x1C0},
                  {0x102, 0xF2}, {0x104, 'G'}, {0x105, 0x71}, {0x106, 0xC0}, {0x108, 0x2F}};
    file.pages.push_back(page);
    std::string error;
    ASSERT_TRUE(sim_install_module(sim(), file.write("debugged.mod"), 2, false, error)) << error;
    const auto programs = qd_program_debug_catalog(app);
    ASSERT_EQ(programs.size(), 2u);
    EXPECT_EQ(programs[1].name, "G (ROM 1#A100)");
    // The catalog gives the handle by which rows are asked for: first the program in RAM, then the
    // one in the module.
    for (const auto& [program, step] : {std::pair{0, "PI"}, {1, "LBL \"G\""}}) {
        const auto rows =
            qd_program_debug_rows(app, programs[static_cast<size_t>(program)].program);
        ASSERT_TRUE(rows);
        EXPECT_EQ(rows->front().text, step);
    }
}

TEST_F(ProgramDebugger, NeedsAFirmwareThatItKnows) {
    // Opening succeeds without a known firmware, so the refusal below is about the model and not
    // about a missing machine.
    open("woodstock", "21");
    EXPECT_FALSE(qd_program_debug_supported(app));
}

}  // namespace
