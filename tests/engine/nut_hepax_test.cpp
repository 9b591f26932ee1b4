// HEPAX: a ROM that moves, and the RAM that makes room for it.
#include "engine/nut/hepax.h"
#include "engine/nut/module_pages.h"
#include "module_writer.h"
#include "nut_state.h"

namespace {

// A coconut with a module of six pages: a ROM of four banks at page 8, and RAM for pages 8 and 9.
// The numbers 0 to 3 mean the banks and 4 and 5 the RAM.
struct HepaxMachine : NutMachine {
    HepaxMachine() : NutMachine("coconut") {
        written_module file{.title = "HEPAX", .hardware = hardware_hepax};
        std::string error;
        module = sim_install_module(
            *sim, file.with("8k1 8b2k1 8b3k1 8b4k1 8r 9r").write("hepax.mod"), 0, false, error);
        // Throws because GoogleTest's fatal assertions cannot be used in a constructor.
        if (!module) throw std::runtime_error(error);
        before = machine_state(*this);
    }
    // Gives bank and page for the six pages in turn. "58" is the RAM of page 8 while the ROM
    // covers it: it waits behind the four banks.
    std::string places() { return places_of(*this, *module); }
    void op(int word, uint64_t c) {
        r().pc = 0x100;
        r().c = c;
        run({word});
    }
    // The index is the page's place in the module file, so it still finds the page after a move.
    bool can_write(int origin) { return sim_module_page_info(*sim, *module, origin)->write_enable; }

    plugin_module* module;
    std::string before;
};

// Both instructions take the page from C: 12 means page C.
constexpr int move_rom = 0x030, toggle = 0x1F0;

TEST(nut_hepax, moves_its_rom_and_brings_the_ram_out) {
    HepaxMachine m;
    EXPECT_EQ(m.places(), "18 28 38 48 58 19");
    EXPECT_EQ(hepax_home_page(*m.sim), 8);
    m.op(move_rom, 12);
    EXPECT_EQ(m.places(), "1C 2C 3C 4C 18 19");
    EXPECT_EQ(m.r().rom_word(0x8000), written_page::word(4, 0)) << "the RAM is in sight";
    // Bank switching acts on the page that the instruction runs in, so pc must be inside the moved
    // ROM.
    m.r().pc = 0xC800;
    m.run({0x180});  // ENBANK2 works where the ROM is now
    EXPECT_EQ(m.r().rom_word(0xC000), written_page::word(1, 0));
    // Page 9 already holds RAM, which stays in bank 1 beside the ROM. Page 8's RAM moves up when
    // the ROM leaves and back to 58 when it returns.
    m.op(move_rom, 9);
    EXPECT_EQ(m.places(), "19 29 39 49 18 19") << "only the home page makes room";
    m.op(move_rom, 8);
    EXPECT_EQ(m.places(), "18 28 38 48 58 19");
}

TEST(nut_hepax, returns_home_when_the_calculator_is_switched_off) {
    HepaxMachine m;
    m.op(move_rom, 12);
    m.r().pc = 0x100;
    // DISTOG turns the display on, and sleep with a lit display leaves the ROM where it is. The
    // same words later turn it off first, and then the ROM goes home.
    m.run({0x320, 0x060, 0x000});  // DISTOG, POWOFF: a light sleep
    EXPECT_EQ(m.places().substr(0, 2), "1C");
    m.r().awake = true;
    m.r().pc = 0x100;
    m.run({0x320, 0x060, 0x000});
    EXPECT_EQ(m.places(), "18 28 38 48 58 19");
    m.r().awake = true;
    m.op(move_rom, 12);
    sim_reset(*m.sim);
    EXPECT_EQ(m.places(), "18 28 38 48 58 19");
}

TEST(nut_hepax, protects_its_ram) {
    HepaxMachine m;
    // Tens stand for the RAM of page 8 and units for that of page 9, so 10 means that page 9 is
    // protected.
    const auto both = [&] { return m.can_write(4) * 10 + m.can_write(5); };
    EXPECT_EQ(both(), 11);
    m.op(toggle, 9);
    EXPECT_EQ(both(), 10);
    // Page 8's RAM can be switched while hidden behind the ROM as well as in plain sight later.
    m.op(toggle, 8);
    EXPECT_EQ(both(), 0) << "the RAM behind the ROM";
    m.op(move_rom, 12);
    m.op(toggle, 8);
    EXPECT_EQ(both(), 10);
    m.op(toggle, 12);
    // Neither page C, where the ROM is now, nor page 3 has RAM of this module, so nothing changes.
    m.op(toggle, 3);
    EXPECT_EQ(both(), 10);
}

TEST(nut_hepax, steps_aside_while_modules_are_arranged) {
    HepaxMachine m;
    hepax_rom holder;
    // The holder takes the four banks and remembers their page. Until they are resumed, a second
    // suspend and a move are both refused.
    ASSERT_TRUE(hepax_suspend_rom(*m.sim, holder));
    EXPECT_EQ(holder.page, 8);
    EXPECT_EQ(m.places(), "18 19");
    EXPECT_FALSE(hepax_suspend_rom(*m.sim, holder));
    EXPECT_FALSE(hepax_move_rom_to_page(*m.sim, 12));
    // A reset sends the ROM home, but must cope with its absence.
    sim_reset(*m.sim);
    ASSERT_TRUE(hepax_resume_rom(*m.sim, holder));
    EXPECT_FALSE(hepax_resume_rom(*m.sim, holder));
    EXPECT_EQ(machine_state(m), m.before);
}

TEST(nut_hepax, moves_only_as_a_whole_and_to_real_pages) {
    HepaxMachine m;
    EXPECT_FALSE(hepax_can_move_rom_to_page(*m.sim, 16));
    EXPECT_FALSE(hepax_can_move_rom_to_page(*m.sim, -1));
    EXPECT_TRUE(hepax_can_move_rom_to_page(*m.sim, 15));
    EXPECT_TRUE(hepax_exportable_home(*m.sim));
    // Banks and pages count from 0 and 8 here: bank 3 is index 2. A page laid on top of it means
    // that the ROM could not move as a whole, though staying on page 8 remains possible.
    auto& bank_3 = m.r().rom_page[2][8];
    bank_3.push_back(std::make_unique<nut_page>());
    EXPECT_FALSE(hepax_can_move_rom_to_page(*m.sim, 15));
    EXPECT_TRUE(hepax_can_move_rom_to_page(*m.sim, 8));
    EXPECT_FALSE(hepax_exportable_home(*m.sim));
    bank_3.pop_back();
    EXPECT_EQ(machine_state(m), m.before);
}

TEST(nut_hepax, finds_a_free_page) {
    HepaxMachine m;
    EXPECT_TRUE(hepax_reconfigure(*m.sim, true));
    EXPECT_EQ(machine_state(m), m.before);
    // With 5 to 7 occupied and RAM at 8 and 9, page A is the first one free. When the second loop
    // has filled the rest, the ROM stays where it is.
    for (int page = 5; page < 8; ++page) sim_write_rom(*m.sim, 0, page << 12, 1);
    EXPECT_TRUE(hepax_reconfigure(*m.sim, false));
    EXPECT_EQ(m.places(), "1A 2A 3A 4A 18 19");
    for (int page = 5; page < 16; ++page) sim_write_rom(*m.sim, 0, page << 12, 1);
    EXPECT_TRUE(hepax_reconfigure(*m.sim, false));
    EXPECT_EQ(m.places(), "1A 2A 3A 4A 18 19");
}

TEST(nut_hepax, is_restored_to_its_page_and_leaves_as_it_came) {
    HepaxMachine m;
    chip& hepax = *sim_find_chip(*m.sim, "HEPAX");
    // Writing the register moves the pages too, so a restored state and the memory map agree.
    set_registers(hepax, "rom_page=C");
    EXPECT_EQ(m.places().substr(0, 2), "1C");
    EXPECT_FALSE(sim_write_register(hepax, 0, 0, 16));
    sim_remove_chip(*m.sim, hepax);
    EXPECT_EQ(m.places(), "18 28 38 48 58 19");
    EXPECT_EQ(hepax_home_page(*m.sim), -1);
}

TEST(nut_hepax, may_be_part_of_the_calculator) {
    NutMachine m("coconut");
    // The four banks are written straight into the machine, with no module behind them. No RAM
    // waits for page 8, so it reads as zero after the move.
    for (int bank = 0; bank < 4; ++bank) sim_write_rom(*m.sim, bank, 0x8000, 0x100 + bank);
    ASSERT_TRUE(hepax_install(*m.sim, nullptr, chip_type::nut_hepax, 1, 0));
    EXPECT_EQ(hepax_home_page(*m.sim), 8);
    EXPECT_TRUE(hepax_move_rom_to_page(*m.sim, 13));
    EXPECT_EQ(m.r().rom_word(0xD000), 0x100);
    EXPECT_EQ(m.r().rom_word(0x8000), 0);
}

}  // namespace
