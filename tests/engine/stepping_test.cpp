// The calculators' own programs, followed step by step.
#include "engine/stepping.h"

#include "engine/debug.h"
#include "engine/memory.h"
#include "engine/modules.h"
#include "engine/record.h"
#include "engine/stepping_firmware.h"
#include "engine/woodstock/woodstock.h"
#include "minimal_definition.h"
#include "module_writer.h"
#include "registers.h"
#include "toy_machine.h"

namespace {

// A calculator whose ROM has only the words by which its firmware is known.
std::unique_ptr<sim_handle> open(const char* platform, const char* model, int arch_variant = 0) {
    // Has to stay in scope until sim_init has read the definition from its path.
    const temporary_file file(
        minimal_definition(minimal_platform_named(platform), model, arch_variant));
    std::string error;
    auto sim = sim_init(file.path, nullptr, error);
    // An exception, because a fatal gtest assertion cannot leave a function that returns a value.
    if (!sim) throw std::runtime_error(error);
    const program_firmware& firmware = *find_program_firmware(model);
    // These words are what the firmware is recognised by; without them the program functions would
    // refuse the machine. An address of 0 marks an unused place in the table.
    for (const auto& [address, word] : firmware.step_hooks)
        if (address) sim_write_rom(*sim, firmware.hook_bank, address, word);
    return sim;
}

// Registers as text, "m1=21000 [61]=62f": those of the processor and, in brackets, of the memory.
void set(sim_handle& sim, const std::string& text) {
    std::istringstream words(text);
    for (std::string word; words >> word;) {
        if (word[0] != '[') {
            set_registers(*sim.chips.front(), word);
            continue;
        }
        // The number in brackets is decimal and the value hexadecimal: in "[61]=62f", stoi stops
        // at the bracket and gives register 61, which receives 0x62f.
        const uint64_t value = std::stoull(word.substr(word.find('=') + 1), nullptr, 16);
        EXPECT_TRUE(sim_write_ram(sim, std::stoi(word.substr(1)), value)) << word;
    }
}

// One row of the table below: the machine to build, the registers to set and the position that
// they should give. Step 0 stands for no valid position.
struct place {
    const char* model;
    const char* platform;
    const char* registers;
    uint32_t step;
    uint32_t program = 0;
    // Differs from step only where the firmware has already moved its pointer when it reaches the
    // hook.
    uint32_t step_at_hook = ~0u;  // the same
    int arch_variant = 0;
};
// gtest finds this by argument lookup and prints the model and registers of a failing row instead
// of its raw bytes.
void PrintTo(const place& p, std::ostream* out) { *out << p.model << ' ' << p.registers; }

class ProgramPosition : public testing::TestWithParam<place> {};
// The 25 keeps decimal digits: 21000 is step 21, and 2a000 is none because a is no decimal digit.
// The 67 keeps a byte and a register and counts down: 62f is 47 * 7 + 6 = 335, and 336 - 335 is
// step 1, while 010 is 16 * 7 = 112 and gives 224. On the 15c, 2ff points into the middle of the
// two-byte first step and gives 0, and 1fe, the eighth byte, is step 7.
INSTANTIATE_TEST_SUITE_P(
    models, ProgramPosition,
    testing::Values(
        place{"25", "woodstock", "m1=21000", 21}, place{"25", "woodstock", "m1=2a000", 0},
        place{"25", "woodstock", "m1=50000", 0},  // beyond the last step
        place{"67", "topcat", "[61]=62f", 1}, place{"67", "topcat", "[61]=010", 224},
        place{"67", "topcat", "[61]=000", 0}, place{"67", "topcat", "[61]=72f", 0},
        place{"95c", "clyde", "[61]=02e [58]=200000062f000", 13, 2},
        place{"95c", "clyde", "[61]=62f [58]=62f000", 0},
        place{"55", "classic", "c=42000", 42, 0, ~0u, 1}, place{"33E", "spice", "[8]=49000", 49},
        place{"29c", "woodstock", "m2=62d", 1}, place{"29c", "woodstock", "m2=62e", 0},
        place{"34c", "spice", "[47]=11e", 1}, place{"34c", "spice", "[47]=01e", 0},
        place{"34c", "spice", "[47]=10f", 0}, place{"34c", "spice", "[47]=70e", 112},
        place{"34c", "spice", "[47]=81e", 0}, place{"11c", "voyager", "[255]=3fc", 3},
        place{"11c", "voyager", "[255]=1fb", 8}, place{"11c", "voyager", "[255]=1fd", 0},
        place{"38e", "spice", "[8]=10", 1}, place{"38e", "spice", "[8]=6e s=1000", 8, 0, 7},
        place{"38c", "spice", "[30]=10", 0}, place{"38c", "spice", "[30]=6f", 1},
        place{"12c", "voyager", "[254]=5f s=1000", 0, 0, 0}, place{"10c", "voyager", "[251]=5c", 1},
        place{"10c", "voyager", "[251]=0c", 0},
        // The first step has two bytes.
        place{"15c", "voyager", "[255]=01221f [23]=1ff", 1},
        place{"15c", "voyager", "[255]=01221f [23]=2ff", 0},
        place{"15c", "voyager", "[255]=01221f [23]=3ff", 2},
        place{"15c", "voyager", "[255]=01221f [23]=1fe", 7},
        place{"65", "classic", "hp65_program[1]=5 hp65_program[2]=6 hp65_program[3]=3d", 2, 0, ~0u,
              2},
        place{"65", "classic",
              "hp65_length=67 hp65_program[1]=3d hp65_program[2]=6 hp65_program[3]=39", 1, 0, ~0u,
              2},
        place{"65", "classic", "hp65_length=2", 0, 0, ~0u, 2}));

TEST_P(ProgramPosition, is_read_from_registers) {
    const place& p = GetParam();
    const auto sim = open(p.platform, p.model, p.arch_variant);
    set(*sim, p.registers);
    const program_position expected{p.program, p.step};
    EXPECT_EQ(sim_program_position_now(*sim), expected);
    // Asks for the position as it is at the hook. The 38e with s=1000 shows the difference: step 8
    // now, but step 7 there.
    EXPECT_EQ(program_position_of(*sim, *find_program_firmware(p.model), true).step,
              p.step_at_hook == ~0u ? p.step : p.step_at_hook);
}

// Returns lie above the program pointer, and the highest one that is not empty sets the depth:
// 12f00062f on the 67 has 62f as pointer, an empty place and 12f, hence 2. The 41c uses four
// digits for each. Registers 12 and 11 hold 28 digits, so without the pointer there is room for 24
// / 4 = 6 returns, the third of them split between the two registers.
TEST(program_depth, counts_pending_returns) {
    const struct {
        const char* model;
        const char* platform;
        const char* registers;
        int depth;
    } cases[] = {
        {"67", "topcat", "[61]=62f", 0},
        {"67", "topcat", "[61]=12f00062f", 2},
        {"29c", "woodstock", "m2=12d12d62d", 2},
        {"33e", "spice", "[8]=1249000", 1},
        {"15c", "voyager", "[22]=10000", 7},
        {"15c", "voyager", "[22]=10000000000 [23]=1111", 5},
        {"34c", "spice", "[47]=11e11e", 1},
        {"11c", "voyager", "[254]=10000000000000", 4},
        {"41c", "coconut", "[12]=c100", 0},
        {"41c", "coconut", "[12]=1234c100", 1},
        {"41c", "coconut", "[12]=11111111111111 [11]=11111111111111", 6},
        {"25", "woodstock", "m1=21000", 0},
    };
    for (const auto& c : cases) {
        const auto sim = open(c.platform, c.model);
        set(*sim, c.registers);
        sim_program_open(*sim);
        EXPECT_EQ(program_depth(*sim, find_program_firmware(c.model)->layout), c.depth)
            << c.model << ' ' << c.registers;
        EXPECT_EQ(sim_program_has_return(*sim), c.depth != 0);
        // Comes last because arming starts the machine. Stepping out is refused when there is
        // nothing to return to.
        EXPECT_EQ(sim_program_arm(*sim, command_step_out), c.depth != 0);
    }
}

TEST(program_storage, has_another_version_after_every_change) {
    const struct {
        const char* model;
        const char* platform;
        const char* setting;
        // Two registers on either side of the border between program and data. Where the border
        // can move, the setting places it: on the 34c, 0x14 makes 20 the first program register,
        // and on the 41cv the digits 0c8 do the same for 200.
        int inside, outside;  // registers
    } cases[] = {
        {"25", "woodstock", "", 15, 16},
        {"67", "topcat", "", 47, 48},
        {"95c", "clyde", "", 57, 58},
        {"29c", "woodstock", "", 45, 46},
        {"34c", "spice", "[31]=14", 20, 19},
        {"38c", "spice", "", 29, 15},
        {"11c", "voyager", "[254]=f0", 240, 239},
        {"12c", "voyager", "", 253, 239},
        {"15c", "voyager", "[22]=f8", 255, 247},
        {"41cv", "coconut", "[13]=1ff0c8", 200, 199},
    };
    for (const auto& c : cases) {
        const auto sim = open(c.platform, c.model);
        // Changes are counted only from sim_program_open on; until then the version stays 0.
        EXPECT_EQ(sim_program_storage_version(*sim), 0u) << "nobody follows it";
        set(*sim, c.setting);
        sim_program_open(*sim);
        const uint64_t before = sim_program_storage_version(*sim);
        // The data register is written first, so that the version which must not move is compared
        // before the write that moves it.
        sim_write_ram(*sim, c.outside, 5);
        EXPECT_EQ(sim_program_storage_version(*sim), before) << c.model;
        sim_write_ram(*sim, c.inside, 5);
        EXPECT_NE(sim_program_storage_version(*sim), before) << c.model;
    }
}

TEST(program_stepping, follows_only_the_firmware_that_it_knows) {
    const auto sim = open("voyager", "15C-CE");
    EXPECT_EQ(sim_debug_user_step_limit(*sim), 672);
    // One changed word at a hook is enough for the firmware to be no longer recognised. Everything
    // after this must then refuse, and arming must not start the machine.
    sim_write_rom(*sim, 0, 06517, 1);
    EXPECT_EQ(sim_debug_user_step_limit(*sim), 0);
    EXPECT_FALSE(sim_program_open(*sim).program.firmware);
    EXPECT_FALSE(sim_debug_user_step_set(*sim, 1, true));
    EXPECT_FALSE(sim_program_cycle(*sim, {0, 1}));
    EXPECT_FALSE(sim_program_arm(*sim, command_step));
    EXPECT_FALSE(sim->running);
}

TEST(program_stepping, ends_with_the_program_when_a_nut_falls_asleep) {
    const auto sim = open("voyager", "12C");
    // The program counter is set below to 215, hexadecimal for octal 1025, so this is the second
    // word of the call at the hook; 0 there makes the upper part of its target 0.
    sim_write_rom(*sim, 0, 01026, 0);     // the step calls 0374,
    sim_write_rom(*sim, 0, 0374, 0x060);  // which is POWOFF
    const sim_record& record = sim_program_open(*sim);
    set(*sim, "[254]=6f pc=215 carry=0");
    EXPECT_TRUE(sim_program_arm(*sim, command_run_to, {0, 2}));
    // Two cycles fetch the two words of the call, which is enough for the step to be noticed.
    sim_advance(*sim, 2);
    EXPECT_TRUE(record.program.step_seen);
    sim_advance(*sim, 5);
    EXPECT_FALSE(record.program.step_seen);
    // Falling asleep ends the run before step 2 is reached. The target must be forgotten, or it
    // would stop some later program.
    EXPECT_EQ(record.program.arm_kind, command_run);
    EXPECT_FALSE(record.timer.running);
}

TEST(program_breakpoints, are_kept_in_order_and_limited) {
    const auto sim = open("coconut", "41cx");
    const auto& breakpoints = sim_program_open(*sim).program.breakpoints;
    // Given out of order on purpose; the list sorts them by program and then by step.
    for (const program_position at : {program_position{3, 5}, {0, 9}, {0, 7}, {0x18000, 8192}})
        EXPECT_TRUE(sim_program_cycle(*sim, at));
    // The longest program depends on where it lies: 8192 steps are the last accepted for program
    // 0x18000, while 2305 are too many for program 3.
    EXPECT_FALSE(sim_program_cycle(*sim, {0x18000, 8193}));
    EXPECT_FALSE(sim_program_cycle(*sim, {3, 2305}));
    EXPECT_TRUE(sim_debug_user_step_set(*sim, 8, true));
    // Setting the same step again succeeds without a second entry, but removing one that is not
    // there fails, as the second removal of step 9 shows.
    EXPECT_TRUE(sim_debug_user_step_set(*sim, 8, true));
    EXPECT_TRUE(sim_debug_user_step_set(*sim, 9, false));
    EXPECT_FALSE(sim_debug_user_step_set(*sim, 9, false));
    EXPECT_FALSE(sim_debug_user_step_set(*sim, 0, true));
    std::vector<program_position> places;
    for (const auto& one : breakpoints) places.push_back(one.at);
    EXPECT_EQ(places, (std::vector<program_position>{{0, 7}, {0, 8}, {3, 5}, {0x18000, 8192}}));

    // Each cycle moves one place on: from enabled to disabled, to none and back to enabled, so the
    // loop ends as it began.
    for (const auto mark : {program_mark::disabled, program_mark::none, program_mark::enabled}) {
        EXPECT_TRUE(sim_program_cycle(*sim, {3, 5}));
        EXPECT_EQ(sim_program_breakpoint(*sim, {3, 5}), mark);
    }
    for (int step = 100; step < 200; ++step) sim_debug_user_step_set(*sim, step, true);
    // Four entries were there already, so only the first 96 of these hundred steps find room.
    EXPECT_EQ(breakpoints.size(), 100u);
    EXPECT_FALSE(sim_program_cycle(*sim, {1, 1}));
}

TEST(program_breakpoints, leave_with_their_module) {
    const auto sim = open("coconut", "41cx");
    std::string error;
    written_module file;
    plugin_module* module =
        sim_install_module(*sim, file.with("9 9b2").write("stepping.mod"), 1, false, error);
    ASSERT_TRUE(module) << error;
    sim_program_open(*sim);
    // 0x19100 and 0x29FFF have a 9 as fourth digit from the right, the page that the module fills,
    // whatever their first digit. Those two go with it; program 0 and page A stay.
    for (const uint32_t program : {0x0u, 0x19100u, 0x29FFFu, 0x1A100u})
        EXPECT_TRUE(sim_program_cycle(*sim, {program, 1}));
    EXPECT_TRUE(sim_remove_module(*sim, *module));
    const auto& left = sim->record->program.breakpoints;
    ASSERT_EQ(left.size(), 2u);
    EXPECT_EQ(left[1].at.program, 0x1A100u);
}

TEST(hp41_position, is_told_by_those_who_read_its_programs) {
    const auto sim = open("coconut", "41cx");
    const program_firmware& firmware = *find_program_firmware("41cx");
    // With no readers registered there is no position to tell.
    EXPECT_EQ(sim_program_position_now(*sim), program_position{});
    // Two readers with different answers, so that each result shows which of them was asked and
    // whether an exact position was wanted.
    sim_register_hp41_steps(
        [](sim_handle&, bool exact) {
            return program_position{2, exact ? 5u : 0u};
        },
        [](sim_handle&, bool exact) {
            return program_position{0x18123, exact ? 3000u : 9000u};
        });
    EXPECT_EQ(program_position_of(*sim, firmware, true), (program_position{2, 5}));
    EXPECT_EQ(sim_program_position_now(*sim).step, 0u) << "beyond the longest program";
    set(*sim, "s=400");
    // Bit 400 of s makes the second reader the one that is asked.
    EXPECT_EQ(program_position_of(*sim, firmware, true), (program_position{0x18123, 3000}));
    // The readers are registered for the whole process and must not outlive this test.
    sim_register_hp41_steps(nullptr, nullptr);
}

// An HP-29C whose firmware only passes by the place where it would execute a step. The program
// moves on by itself: 1, 2, which calls 5 and 6, then 3 and 4.
struct RunningProgram : testing::Test {
    static constexpr int step_hook = 0311, waits_for_key = 0156;
    struct entry {
        uint32_t step;
        int depth;
    };
    // In the order of execution, with the number of pending returns at each step: 5 and 6 run
    // inside the call made by step 2.
    static constexpr entry steps[] = {{1, 0}, {2, 0}, {5, 1}, {6, 1}, {3, 0}, {4, 0}};

    // The order of these members matters: the two references below lead into the record that
    // belongs to this machine.
    std::unique_ptr<sim_handle> sim = open("woodstock", "29C");
    sim_record& record = sim_program_open(*sim);
    program_stepping& program = record.program;
    size_t at = 0;

    RunningProgram() {
        // Brings the firmware back to the hook from both places. The jump word holds its target in
        // the upper bits: 0311 * 4 + 3 is 01447. A second copy follows each first one for the case
        // that a carry keeps the first from jumping.
        for (const int address : {step_hook + 1, step_hook + 2, waits_for_key, waits_for_key + 1})
            sim_write_rom(*sim, 0, address, 01447);  // go to the hook, unless there is a carry
        sim->instruction_hook = [this](sim_handle&) {
            // Each pass over the hook counts as one executed step, so the pointer moves on as the
            // real firmware would move it.
            if (woodstock(*sim).prev_pc == step_hook) show(at + 1);
        };
        begin();
    }
    void begin() {
        // Resets only the base part, which describes the current run. Breakpoints, their
        // suspension and the observation flag are in the derived part and survive, and the tests
        // rely on that.
        static_cast<program_run&>(program) = {};
        woodstock(*sim).pc = step_hook;
        show(0);
    }
    void show(size_t next) {
        at = next;
        uint64_t pointer = 0;
        // Beyond the last step the pointer stays 0, which is no position.
        if (at < std::size(steps)) {
            // Steps count down from 322. Step 1 leaves 321 = 45 * 7 + 6, hence 0x62d; step 5
            // leaves 317 = 45 * 7 + 2, hence 0x22d, and its pending return makes that 0x12D22D.
            const uint32_t left = 322 - steps[at].step;
            pointer = (steps[at].depth ? 0x12D000 : 0) | left % 7 << 8 | left / 7;
        }
        woodstock(*sim).m2 = pointer;
    }
    // The step in front of which the machine stops; 0: it goes on.
    uint32_t run(program_command command, uint32_t target = 0) {
        EXPECT_TRUE(sim_program_arm(*sim, command, {0, target}));
        // Enough cycles for all six steps, so a machine that still runs has found no reason to
        // stop.
        sim_advance(*sim, 100);
        return sim->running ? 0 : sim_program_display_position(*sim).step;
    }
};

TEST_F(RunningProgram, stops_where_the_command_says) {
    EXPECT_EQ(run(command_step_over), 2u) << "at a standstill the first step is the one to execute";
    // Step 2 calls 5 and 6, which are deeper and are passed over; the next stop is back at depth
    // 0, at step 3.
    EXPECT_EQ(run(command_step_over), 3u);
    EXPECT_EQ(run(command_step), 4u);
    EXPECT_EQ(run(command_run), 0u);

    begin();
    EXPECT_EQ(run(command_run_to, 5), 5u);
    // Step 5 has one pending return. Leaving it means going on through 6 until the depth is 0
    // again, at step 3, where nothing is left to step out of.
    EXPECT_EQ(run(command_step_out), 3u);
    EXPECT_FALSE(sim_program_arm(*sim, command_step_out));
    // Three stops before begin and two after it; the plain run and the refused command add none.
    EXPECT_EQ(sim->debug.stop_count, 5u);
}

TEST_F(RunningProgram, stops_at_breakpoints_whatever_the_command) {
    EXPECT_TRUE(sim_debug_user_step_set(*sim, 6, true));
    for (const auto command : {command_run, command_step_over, command_run_to}) {
        begin();
        EXPECT_EQ(run(command, 2), command == command_run ? 6u : 2u);
        // From step 2, stepping over or running to 3 would end at 3, but the breakpoint at 6 comes
        // first. The plain run already stands at 6 and goes on to the end.
        EXPECT_EQ(run(command, 3), command == command_run ? 0u : 6u);
    }
    EXPECT_EQ(sim_debug_user_step_hit(*sim, step_hook), 6);
    // Suspending hides the breakpoints without removing them, so the same place no longer reports
    // a hit.
    program.breakpoints_suspended = true;
    EXPECT_EQ(sim_debug_user_step_hit(*sim, step_hook), 0);
    begin();
    EXPECT_EQ(run(command_run), 0u);
}

TEST_F(RunningProgram, is_seen_until_the_firmware_waits_for_a_key) {
    sim_start(*sim);
    sim_advance(*sim, 5);
    EXPECT_FALSE(program.step_seen) << "nobody asked";
    program.observation_flag = true;
    begin();
    sim_advance(*sim, 1);
    EXPECT_TRUE(program.step_seen);
    EXPECT_TRUE(record.timer.running);
    // The instruction hook has already moved the pointer to step 2. While the program runs, the
    // step read at the hook is shown, not the pointer.
    EXPECT_EQ(sim_program_display_position(*sim).step, 1u);
    // The pointer may be anywhere while the program runs.
    woodstock(*sim).m2 = 0;
    EXPECT_EQ(sim_program_display_position(*sim).step, 1u);

    sim_stop(*sim);
    EXPECT_FALSE(record.timer.running);
    // Stopping the machine halts the timer but leaves step_seen set, which is how the start knows
    // that a program is still under way.
    sim_start(*sim);
    EXPECT_TRUE(record.timer.running) << "the program goes on";

    // Entry 4 of the list is step 3. Once the firmware waits for a key the pointer can be relied
    // on again, so that step is displayed.
    show(4);
    woodstock(*sim).pc = waits_for_key;
    sim_advance(*sim, 1);
    EXPECT_FALSE(program.step_seen);
    EXPECT_FALSE(record.timer.running);
    EXPECT_EQ(sim_program_display_position(*sim).step, 3u);
}

TEST_F(RunningProgram, forgets_a_run_that_a_change_from_outside_ended) {
    sim_debug_user_step_set(*sim, 4, true);
    EXPECT_EQ(run(command_run_to, 2), 2u);
    // A write from outside makes the earlier decision to stop meaningless, so the state of the run
    // is dropped. The breakpoint belongs to the user and stays.
    sim_write_ram(*sim, 40, 1);
    EXPECT_FALSE(program.stop_decided);
    EXPECT_FALSE(program.step_seen);
    EXPECT_EQ(program.breakpoints.size(), 1u);
}

}  // namespace
