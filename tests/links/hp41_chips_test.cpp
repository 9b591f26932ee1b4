// The HP-IL interface and the infrared emitter in an HP-41, by the instructions of their modules.
#include <gtest/gtest.h>

#include "engine/nut/nut.h"
#include "links/blinky.h"
#include "links/grapenuts.h"

namespace {

// A bare Nut processor without ROM: the tests call the handlers of single instructions directly
// instead of running code.
struct Hp41 : testing::Test {
    sim_handle sim;

    void SetUp() override {
        sim.arch = arch_nut;
        sim.platform = platform_coconut;
        sim.ops = &nut_processor;
        nut_processor.new_processor(sim);
    }
    // C is loaded first because it is the operand; the word is also the index into the table of
    // handlers.
    void execute(int word, uint64_t c = 0) {
        nut(sim).c = c;
        nut(sim).op_fcn[static_cast<size_t>(word)](sim, nut(sim), word);
    }
};

TEST_F(Hp41, ReachesItsLoop) {
    chip* const installed = grapenuts_install(sim, nullptr, chip_type::nut_grapenuts, 0, 0);
    ASSERT_TRUE(installed);
    // A second interface in the same machine is refused.
    EXPECT_FALSE(grapenuts_install(sim, nullptr, chip_type::nut_grapenuts, 0, 0));
    hpil_interface& loop = grapenuts_interface(*installed);
    uint16_t sent = 0;
    loop.devices.push_back(
        [&](uint16_t frame) { return sent = frame, static_cast<uint16_t>(0x582); });
    // A0 holds the top three bits of the frame, 5, and the next instruction adds the byte 81:
    // together 581.
    execute(0x240, 0xA0);  // HPIL=C 1
    nut(sim).selpf_fcn[2](sim, 0x81 << 2);
    EXPECT_EQ(sent, 0x581);
    EXPECT_EQ(nut(sim).ext_flag >> 6 & 0x1F, 0b11000) << "not as sent, and free again";
    nut(sim).selpf_fcn[2](sim, 0x3A);
    // Register 2 has the byte as the device returned it, not the 81 that was sent.
    EXPECT_EQ(nut(sim).c, 0x82u);
    nut(sim).selpf_fcn[2](sim, 1 << 6 | 0x3B);
    EXPECT_EQ(nut(sim).c, 0xA1u) << "register 1";
}

TEST_F(Hp41, EmitsWhatItWrites) {
    chip* const installed = blinky_install(sim, nullptr, chip_type::nut_blinky, 0, 0);
    ASSERT_TRUE(installed);
    EXPECT_TRUE(nut(sim).ext_flag >> 5 & 1);
    std::string heard;
    ASSERT_TRUE(
        blinky_transport(*installed, [&](uint8_t byte) { heard += static_cast<char>(byte); }));
    // Only a write to register 32 emits, and only its low byte: 41 is "A". The write to register
    // 31 is silent, and RAM keeps the full value.
    nut(sim).ram_addr = 32;
    execute(0x2F0, 0x1234'41);
    nut(sim).ram_addr = 31;
    execute(0x2F0, 0x42);
    EXPECT_EQ(heard, "A");
    EXPECT_EQ(nut(sim).ram[32], 0x123441u);
}

}  // namespace
