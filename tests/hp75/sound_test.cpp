// What the HP-75's own sound routines make the host play.
#include <gtest/gtest.h>

#include <algorithm>

#include "engine/beeper.h"
#include "toy.h"

namespace {

// R20 says how fast the routine switches the speaker, R43 to R47 until when.
TEST(Hp75Sound, PlaysTheToneOfTheMailRom) {
    const auto m = toy({});
    std::vector<uint8_t> rom(0x2000);
    rom[0x1DD4] = 0246;  // STBD DR,AR
    hp75_add_module(*m, 0, "MELROM_D.BIN", rom);
    hp75_map_modules(*m);
    hp75_select_slot(*m, 'N');
    m->clock.timer = 0x12'3456'7800;
    set_registers(*m, 020, {48, 0});
    set_registers(*m, 040, {1, 0, 0, 0x00, 0x98, 0x56, 0x34, 0x12});  // half a second from now
    set_registers(*m, 050, {0x80, 0xFF});
    m->cpu.set_drp(040);
    m->cpu.arp = 050;
    m->cpu.set_pc(0x7DD4);
    capricorn_execute(*m, 1);

    std::vector<int16_t> second(44100);
    qd_audio_render(second, 44100);
    int half_waves = 0;
    for (size_t n = 1; n < second.size(); ++n) half_waves += second[n] * second[n - 1] < 0;
    EXPECT_NEAR(half_waves, 436, 1);  // 437 Hz
    EXPECT_EQ(std::ranges::count(second, 0), 22050);
}

}  // namespace
