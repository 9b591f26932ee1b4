// A calculator of every platform, from its definition through a key press to its display.
#include <gtest/gtest.h>
#include <unistd.h>

#include <fstream>

#include "../engine/minimal_definition.h"
#include "assemble.h"
#include "engine/memory.h"

namespace {

// Each waits for a key in the dark, and then lights the display.
const char* source_for(int arch) {
    // The processors differ in how they learn of a key: two test a status bit in a loop, the
    // Cricket sleeps until one is pressed, and the last case asks with ? kb. That one also fills
    // the display register first, since switching on an empty display would light nothing.
    switch (arch) {
        case arch_classic:
            return R"(
wait:   if s0 = 0
        go to wait
        display toggle
stay:   go to stay)";
        case arch_woodstock:
            return R"(
wait:   if s 15 = 1
          then go to light
        go to wait
light:  display toggle
stay:   go to stay)";
        case arch_cricket:
            return R"(
        sleep
        display on
stay:   go to stay)";
        default:
            return R"(
        c=0     w
        sel ram
        c=c-1   w
        reg=c   9               ; the Voyagers' display
wait:   ? kb
        ?nc goto wait
        disp toggle
stay:   goto    stay)";
    }
}

class Platform : public testing::TestWithParam<minimal_platform> {};
INSTANTIATE_TEST_SUITE_P(all, Platform, testing::ValuesIn(minimal_platforms),
                         [](const auto& info) { return std::string(info.param.name); });

TEST_P(Platform, lights_its_display_when_a_key_is_pressed) {
    // The process number keeps tests that run at the same time in several processes from sharing a
    // file.
    const std::string path = testing::TempDir() + "platform-" + std::to_string(getpid()) + ".qcf";
    std::ofstream(path) << minimal_definition(GetParam());
    std::string error;
    int digits = 0;
    bool lit = false;
    // The function is called with the display's words and notes whether any segment is lit. It
    // refers to digits and lit, which are declared before sim and so outlive it.
    const auto sim = sim_init(
        path,
        [&](int count, const segment_words& words) {
            digits = count;
            lit = words != segment_words{};
        },
        error);
    // Comes before the assertion, so that the file is also removed when the definition does not
    // open.
    unlink(path.c_str());
    ASSERT_TRUE(sim) << error;
    for (const rom_line& line :
         assemble(source_for(sim->arch), *find_instruction_set(sim->arch), error))
        sim_write_rom(*sim, 0, line.address, line.word);
    ASSERT_EQ(error, "");
    // The program was written into the ROM after the simulation was made, so the processor is
    // reset to begin with it.
    sim_reset(*sim);
    sim_start(*sim);

    // The display must stay dark as long as no key is down. Otherwise a program that lights it at
    // once would pass as well.
    sim_advance(*sim, 200);
    EXPECT_FALSE(lit);
    // The key stays down to the end: the program has nothing more to do with it once the display
    // is on.
    sim_key(*sim, 1, true);
    sim_advance(*sim, 200);
    EXPECT_TRUE(lit);
    EXPECT_GE(digits, 9);
}

}  // namespace
