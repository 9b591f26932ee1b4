// A machine can be saved between any two words that it executes. It is restored then, and goes on
// as if nothing had happened.
#include <gtest/gtest.h>

#include <random>
#include <sstream>

#include "base/text.h"
#include "core/state_file.h"
#include "engine/memory.h"
#include "families.h"

namespace {

// Microcode that is noise meets every instruction in every state.
std::unique_ptr<sim_handle> start(const std::string& definition, std::mt19937 noise) {
    std::string error;
    auto sim = sim_init(
        definition, [](int, const segment_words&) {}, error);
    EXPECT_TRUE(sim) << error;
    sim->silent = true;
    // The generator was passed by value, so the caller's own is not advanced, and the same seed
    // fills another machine with the same words. The mask keeps the ten bits of a word.
    for (int address = 0; address < 4096; ++address)
        sim_write_rom(*sim, 0, address, static_cast<int>(noise() & 0x3FF));
    sim_start(*sim);
    return sim;
}

std::string saved(sim_handle& sim, const Family& family) {
    // The two events enclose the snapshot, so the machine can prepare for it and carry on
    // afterwards.
    sim_event(sim, event_save_start);
    const SavedState state{family.model, family.model, "", snapshot_of(sim), {}};
    sim_event(sim, event_save_done);
    return write_xml(write_state(state));
}

// Without registers that are set anew when a state is restored.
std::string compared(std::string state, const Family& family) {
    // Cuts the line of each listed register up to its line break. Both states are treated alike,
    // so the rest can be compared as text.
    std::istringstream renewed(family.renewed);
    for (std::string name; renewed >> name;)
        if (const size_t at = state.find("<register name=\"" + name + '"'); at != state.npos)
            state.erase(at, state.find('\n', at) - at);
    return state;
}

// What went wrong, if anything.
std::string fault_of(const Family& family, const std::string& definition, unsigned seed) {
    std::mt19937 random(seed);
    const auto one = start(definition, random);
    // Even steps press a key and odd ones release it: 0 and 1 are key 10, 6 and 7 are key 13. The
    // random pauses move the moment of saving to any point of the program.
    for (int key = 0; key < 8; ++key) {
        sim_advance(*one, random() % 400);
        sim_key(*one, 10 + key / 2, key % 2 == 0);
    }
    sim_advance(*one, random() % 300);

    std::string error;
    const auto state = read_state(saved(*one, family), error);
    // The same seed gives the same microcode, which the test fills in again rather than taking it
    // from the state.
    const auto other = start(definition, std::mt19937(seed));
    // Switches come first, then modules, then contents, the order in which the tests of old states
    // restore them too.
    if (state) restore_switches(*other, state->machine.switches);
    if (!state || !restore_modules(*other, state->machine, error) ||
        !restore_contents(*other, state->machine, error))
        return error;

    // These two models are compared once, directly after restoring, and the others at twelve
    // points.
    const bool follows_host =
        family.model == std::string("01") || family.model == std::string("27");
    for (int step = 0; step < (follows_host ? 1 : 12); ++step) {
        // Both machines are saved at each step, so any effect of saving itself is the same on both
        // sides.
        if (compared(saved(*one, family), family) != compared(saved(*other, family), family))
            return format_text("They differ after step %d.", step);
        for (const auto* sim : {&one, &other}) sim_advance(**sim, 3);
    }
    return {};
}

TEST(SavedAnywhere, GoesOnTheSame) {
    const MiniCalculator mini;
    for (const Family& family : families()) {
        family.write(mini);
        const std::string definition = mini.root + family.model + "/" + family.model + ".qcf";
        for (unsigned seed = 0; seed < 6; ++seed) {
            // Each capture has to be ended before the next begins, so fault_of returns its message
            // instead of leaving the test.
            testing::internal::CaptureStdout();  // machines complain about noise
            const std::string fault = fault_of(family, definition, seed);
            testing::internal::GetCapturedStdout();
            // The family and the seed are enough to repeat a failing run.
            EXPECT_EQ(fault, "") << family.name << ", seed " << seed;
        }
    }
}

}  // namespace
