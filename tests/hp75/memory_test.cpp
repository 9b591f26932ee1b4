// What the HP-75's processor finds in its 64 KB.
#include "hp75/memory.h"

#include <gtest/gtest.h>

#include "hp75/bus.h"
#include "hp75/pod.h"
#include "hp75/symbols.h"
#include "toy.h"

namespace {

// Stores and loads at the processor's addresses and checks what the memory map makes of them: RAM,
// ROM, the window at 6000, the I/O page and the Pod. Each test has a toy machine of its own.
// Modules are added first, then put in place by hp75_map_modules(), and after that a store in the
// I/O page or hp75_select_slot() chooses the bank that shows. Values of several bytes go low byte
// first.
std::vector<uint8_t> rom(size_t kb, uint8_t fill) { return std::vector<uint8_t>(kb * 1024, fill); }

TEST(Hp75Memory, EndsWhereTheRamModuleIsMissing) {
    const auto m = toy({});
    // The low byte 11 goes to BFFF; the high byte falls on C000, where there is no RAM yet, and is
    // lost.
    hp75_write(*m, 0xBFFF, 0x2211, 2);
    EXPECT_EQ(hp75_read(*m, 0xBFFF, 2), 0xFF11u);
    EXPECT_EQ(hp75_read(*m, 0xC000, 1), 0xFFu);
    hp75_set_ram_module(*m, true);
    hp75_write(*m, 0xDFFF, 0x4433, 2);
    EXPECT_EQ(hp75_read(*m, 0xDFFE, 3), 0xFF3320u);
    hp75_write(*m, 0x1000, 1, 1);
    EXPECT_EQ(hp75_read(*m, 0x1000, 1), 0u) << "ROM";
}

TEST(Hp75Memory, ShowsOneBankInItsWindow) {
    const auto m = toy({});
    EXPECT_EQ(hp75_add_module(*m, 0, "ALTROM1D.BIN", rom(8, 1)), "");
    EXPECT_EQ(hp75_add_module(*m, 0, "MELROM_D.BIN", rom(8, 2)), "");
    EXPECT_EQ(hp75_add_module(*m, 1, "MATH.BIN", rom(16, 3)), "");
    EXPECT_EQ(hp75_add_module(*m, 2, "IOROM.BIN", rom(8, 4)), "");
    EXPECT_NE(hp75_add_module(*m, 3, "ODD.BIN", std::vector<uint8_t>(12000)), "");
    hp75_map_modules(*m);
    EXPECT_EQ(*hp75_peek(*m, 0x6000), 1) << "the alternate ROM";
    // The address selects the bank by its low byte; the value stored is 0 each time. MATH has 16
    // KB and takes banks 30 and 32, which puts IOROM at 34. An empty window counts as -1.
    const std::pair<uint16_t, int> selected[] = {{0xFF30, 3}, {0xFF32, 3}, {0xFF34, 4},
                                                 {0xFF4E, 2}, {0xFF46, 1}, {0xFF47, -1},
                                                 {0xFF3E, -1}};
    for (const auto& [address, shown] : selected) {
        hp75_write(*m, address, 0, 1);
        EXPECT_EQ(hp75_peek(*m, 0x6000) ? *hp75_peek(*m, 0x6000) : -1, shown)
            << std::hex << address;
    }
    hp75_write(*m, 0xFF34, 0, 1);
    hp75_write(*m, 0xFF3F, 0, 1);
    EXPECT_EQ(*hp75_peek(*m, 0x6000), 4) << "FF3F selects nothing else";
}

TEST(Hp75Memory, FetchesFromTheBankThatIsSelectedNow) {
    // The instruction after the store comes out of the new bank.
    const auto m = toy({}, 0);
    auto first = rom(8, 0), second = rom(8, 0);
    // DRP R42 and a store to FF32, four bytes in all, so the third instruction is at 6004. Taken
    // from the old bank it would be a 0 there, and DRP would not become 77 octal.
    const uint8_t select[] = {0142, 0262, 0x32, 0xFF};
    std::ranges::copy(select, first.begin());
    second[4] = 0177;  // DRP R77
    hp75_add_module(*m, 1, "ONE.BIN", first);
    hp75_add_module(*m, 2, "TWO.BIN", second);
    hp75_map_modules(*m);
    hp75_select_slot(*m, 0x30);
    m->cpu.set_pc(0x6000);
    capricorn_execute(*m, 3);
    EXPECT_EQ(m->cpu.drp, 077);
}

TEST(Hp75Memory, KeepsItsRegistersInTheIoPage) {
    const auto m = toy({});
    // A5 goes to FF80, and 01 02 03 04 go to the comparator from FF81 on. FF80 reads back as A1,
    // so bit 2 does not come back as it was written.
    hp75_write(*m, 0xFF80, 0x00'0403'0201'A5, 6);
    EXPECT_EQ(m->clock.comparator, 0x00'0403'0201u);
    EXPECT_EQ(hp75_read(*m, 0xFF80, 6), 0x00'0403'0201'A1u);
    hp75_write(*m, 0xFF81, 0x10, 1);
    EXPECT_EQ(m->clock.timer, 0u);
    // The low byte is the position and the high byte the character. Position 0 is the first column
    // and 79 the second, so they run backwards.
    hp75_write(*m, 0xFFFC, 'A' << 8, 2);
    hp75_write(*m, 0xFFFC, 'B' << 8 | 79, 2);
    EXPECT_EQ(m->lcd[0], 'A');
    EXPECT_EQ(m->lcd[1], 'B');
    hp75_write(*m, 0xFF82, 0x40, 1);
    EXPECT_TRUE(m->deep_sleep);
}

TEST(Hp75Memory, SaysWhichRomsAreDamaged) {
    const auto m = toy({});
    auto good = rom(8, 0);
    good[0] = 0xFF;
    hp75_add_module(*m, 1, "GOOD.BIN", good);
    hp75_map_modules(*m);
    const auto report = hp75_check_roms(*m);
    EXPECT_EQ(report.text, "00 SYSROM  1B 2B 3B 4B\n30 GOOD.BIN 1G\n");
    EXPECT_EQ(report.bad, 4);
}

TEST(Hp75Pod, IsReachedThroughPointers) {
    const auto m = toy({});
    hp75_set_pod(*m, 64);
    const auto point = [&](int pointer, uint64_t to) {
        // The three bytes are one access to one register, although the next pointer's address is
        // only two further on.
        hp75_write(*m, static_cast<uint16_t>(0xFF60 + 2 * pointer), to, 3);
    };
    const auto control = [&](uint64_t bits) { hp75_write(*m, 0xFF6B, bits | 0x10'0000, 3); };
    control(0x08);  // pointer 0 moves on by itself
    point(0, 0x4'0000);
    hp75_write(*m, 0xFF61, 0x332211, 3);
    EXPECT_EQ(hp75_read(*m, 0xFF60, 3), 0x4'0003u);
    point(0, 0x4'0001);
    EXPECT_EQ(hp75_read(*m, 0xFF61, 2), 0x3322u);

    // The read has moved pointer 0 on, so it is set again. Pointer 0 is the source, 2 the
    // destination and 3 the count, and all must be set before the control write starts the move.
    point(0, 0x4'0001);
    point(2, 0x4'0101);
    point(3, 3);
    control(0x02);  // moves downwards, as far as there is memory
    // Of the three bytes, 22 and 11 arrive. The third would come from below 4'0000, where there is
    // no memory, so FF stays 0.
    EXPECT_EQ(m->pod.memory[0x101], 0x22);
    EXPECT_EQ(m->pod.memory[0x100], 0x11);
    EXPECT_EQ(m->pod.memory[0xFF], 0);

    point(1, 0x5'FFFF);
    EXPECT_EQ(hp75_read(*m, 0xFF63, 2), 0u) << "64 KB end at bank 4";
}

// A module with the keywords "PLOT" at 6100 and "ON " at 2000.
TEST(Hp75Symbols, NameKeywordsWhileTheirBankIsSelected) {
    const auto m = toy({});
    auto module = rom(8, 0);
    const auto word = [&](size_t at, unsigned value) {
        module[at] = static_cast<uint8_t>(value);
        module[at + 1] = static_cast<uint8_t>(value >> 8);
    };
    // The module shows at 6000, so the word at 18 points to the addresses at offset 40 and the one
    // at 1A to the texts at offset 60. PLOT belongs to the second address, not the first. The last
    // character of a text has its top bit set, and FF ends the list.
    word(0x18, 0x6040);
    word(0x1A, 0x6060);
    word(0x42, 0x6100);
    word(0x44, 0x2000);
    const std::string texts = std::string("PLO\xD4") + "ON\xA0" + "\xFF";
    std::ranges::copy(texts, module.begin() + 0x60);
    hp75_add_module(*m, 1, "PLOTTER.BIN", module);
    hp75_map_modules(*m);
    EXPECT_EQ(hp75_symbol(*m, 0x4694), "ROMJSB");
    EXPECT_EQ(hp75_symbol(*m, 0x2000), "ON.") << "outside the window";
    EXPECT_EQ(hp75_symbol(*m, 0x6100), std::nullopt);
    hp75_select_slot(*m, 0x30);
    EXPECT_EQ(hp75_symbol(*m, 0x6100), "PLOT.");
    EXPECT_EQ(hp75_symbol_find(*m, "plot")->bank, 0x30);
    EXPECT_EQ(hp75_symbol_find(*m, "inpbuf")->address, 0x8180);
    EXPECT_FALSE(hp75_symbol_find(*m, "PLOTS"));
}

}  // namespace
