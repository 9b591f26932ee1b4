// The Nut's pages, banks, RAM registers and bus.
#include "engine/modules.h"
#include "engine/nut/module_pages.h"
#include "nut_machine.h"

namespace {

// The simulator owns the module through a unique_ptr, so the returned reference stays good when a
// second module is added and the vector grows.
plugin_module& add_module(NutMachine& m, int hardware = hardware_none) {
    m.sim->modules.push_back(std::make_unique<plugin_module>());
    m.sim->modules.back()->header.hardware = static_cast<uint8_t>(hardware);
    return *m.sim->modules.back();
}

// Active banks of pages 8 to 15.
std::string banks(NutMachine& m) {
    std::string text;
    // Character n stands for page 8 + n, and banks count from 0 here: "12000000" means that page 8
    // is in its second bank and page 9 in its third.
    for (size_t page = 8; page < 16; ++page) text += std::to_string(m.r().active_bank[page]);
    return text;
}

// Looked up by bank - 1, because the codes don't rise with the bank: bank 3 is 0x140, below the
// 0x180 of bank 2.
constexpr int enbank[4] = {0x100, 0x180, 0x140, 0x1C0};  // ENBANK1 to ENBANK4

// ENBANK acts on the page it runs from, so pc is first set into that page: page 8 and bank 2 give
// pc 0x8800 and the word 0x180.
void enbank_in_page(NutMachine& m, int page, int bank) {
    m.r().pc = static_cast<uint16_t>(page << 12 | 0x800);
    m.run({enbank[bank - 1]});
}

struct bank_case {
    const char* name;
    // Used only when `module` is true.
    int hardware;
    bool module;
    // Read as hex, so "a" is page 10. Slots count from 0, and group 0 means no group.
    const char* pages;  // page, bank slot, group; a module's own, or the calculator's ROM
    // Banks count from 1 here, as in the instruction names, so "8 2" selects slot 1.
    const char* steps;  // ENBANK in page, bank
    const char* active;
};
void PrintTo(const bank_case& c, std::ostream* out) { *out << c.name; }

class NutBanks : public testing::TestWithParam<bank_case> {};

// In "a module's group", pages 8 and 9 share group 5, but only page 8 has slot 1 and only page 9
// has slot 2. ENBANK2 in page 8 therefore moves page 8 alone, ENBANK3 in page 9 moves page 9
// alone, and the result is "12000000". The RAMBOX splits by odd and even instead: ENBANK2 in page
// 8 puts pages 9 and 11 in their second bank, ENBANK3 in page 9 does so with pages 8 and 10, and
// ENBANK1 brings both halves back.
INSTANTIATE_TEST_SUITE_P(
    machines, NutBanks,
    testing::Values(bank_case{"own ROM, one group", 0, false,
                              "8 0 5  8 1 5  9 0 5  9 1 5  a 0 6  a 1 6", "8 2", "11000000"},
                    bank_case{"own ROM and back", 0, false, "8 0 5  8 1 5  9 0 5  9 1 5", "8 2 9 1",
                              "00000000"},
                    bank_case{"own ROM without a group", 0, false, "8 0 0  8 1 0  9 0 0  9 1 0",
                              "9 2", "01000000"},
                    bank_case{"a bank that is not there", 0, false, "8 0 0", "8 3", "00000000"},
                    bank_case{"a module's group", 0, true,
                              "8 0 5  8 1 5  9 0 5  9 2 5  a 0 6  a 1 6", "8 2 9 3", "12000000"},
                    bank_case{"a module without a group", 0, true, "8 0 0  8 1 0  9 0 0  9 1 0",
                              "8 2", "10000000"},
                    bank_case{"RAMBOX, odd pages", 8, true,
                              "8 0 5  8 1 5  9 0 5  9 1 5  a 0 5  a 1 5  b 0 5  b 1 5", "8 2",
                              "01010000"},
                    bank_case{"RAMBOX, even pages", 8, true,
                              "8 0 5  8 1 5  9 0 5  9 1 5  a 0 5  a 1 5  b 0 5  b 1 5", "9 3",
                              "10100000"},
                    bank_case{"RAMBOX, both and back", 8, true, "8 0 5  8 1 5  9 0 5  9 1 5",
                              "8 2 8 3 9 1", "00000000"}));

TEST_P(NutBanks, switch_what_belongs_together) {
    const bank_case& c = GetParam();
    NutMachine m("coconut");
    // A null module makes the pages the calculator's own, and their group is then set by address
    // instead of by slot and page.
    plugin_module* module = c.module ? &add_module(m, c.hardware) : nullptr;
    std::istringstream pages(c.pages), steps(c.steps);
    pages >> std::hex;
    steps >> std::hex;
    for (int page, bank, group; pages >> page >> bank >> group;) {
        ASSERT_TRUE(sim_create_page(*m.sim, bank, page, false, module));
        if (module)
            sim_set_page_bank_group(*m.sim, bank, page, group);
        else
            sim_set_bank_group(*m.sim, group, page << 12);
    }
    for (int page, bank; steps >> page >> bank;) enbank_in_page(m, page, bank);
    EXPECT_EQ(banks(m), c.active);
}

TEST(nut_banks, powoff_keeps_the_banks_of_a_rambox) {
    NutMachine m("coconut");
    plugin_module& box = add_module(m, hardware_rambox);
    plugin_module& other = add_module(m);
    // Both pages get slots 0 and 1, so each has a second bank to switch to and the two modules
    // differ only in their hardware.
    for (int bank : {0, 1}) {
        sim_create_page(*m.sim, bank, 9, true, &box);
        sim_create_page(*m.sim, bank, 10, false, &other);
        sim_set_page_bank_group(*m.sim, bank, 9, 5);
        sim_set_page_bank_group(*m.sim, bank, 10, 6);
    }
    enbank_in_page(m, 9, 2);
    enbank_in_page(m, 10, 2);
    EXPECT_EQ(banks(m), "01100000");
    // Back to page 0, so that the power-off doesn't run from one of the banked pages under test.
    m.r().pc = 0x100;
    m.run({0x060, 0x000});
    EXPECT_EQ(banks(m), "01000000");
    // Unlike the power-off, a reset takes the RAMBOX back to its first bank as well; the
    // reconfiguration after it selects the second bank of page 9 again.
    sim_reset(*m.sim);
    EXPECT_EQ(banks(m), "00000000");
    sim_rambox_reconfigure(*m.sim);
    EXPECT_EQ(banks(m), "01000000");
}

TEST(nut_pages, lie_on_a_rambox_and_leave_it_as_it_was) {
    NutMachine m("coconut");
    plugin_module& box = add_module(m, hardware_rambox);
    plugin_module& other = add_module(m);
    ASSERT_TRUE(sim_create_page(*m.sim, 0, 8, true, &box));
    ASSERT_TRUE(sim_write_rom(*m.sim, 0, 0x8000, 0x111));
    // The ROM page goes on top of the RAMBOX page at the same place, and reads and writes reach
    // the upper one. The 0x111 below must survive the write of 0x222 and show again once the upper
    // module is gone.
    ASSERT_TRUE(sim_create_page(*m.sim, 0, 8, false, &other));
    ASSERT_TRUE(sim_write_rom(*m.sim, 0, 0x8000, 0x222));
    EXPECT_FALSE(sim_create_page(*m.sim, 0, 8, false, &other)) << "the place is taken";
    EXPECT_EQ(m.r().rom_word(0x8000), 0x222);
    sim_remove_module_pages(*m.sim, other);
    EXPECT_EQ(m.r().rom_word(0x8000), 0x111);
    EXPECT_TRUE(sim_destroy_page(*m.sim, 0, 8));
    EXPECT_FALSE(sim_destroy_page(*m.sim, 0, 8));
    // A missing page reads as nullopt through the simulator's interface but as word 0 for the
    // running calculator.
    EXPECT_EQ(sim_read_rom(*m.sim, 0, 0x8000), std::nullopt);
    EXPECT_EQ(m.r().rom_word(0x8000), 0);
}

TEST(nut_pages, the_bank_of_a_removed_page_gives_way_to_the_first) {
    NutMachine m("coconut");
    plugin_module& module = add_module(m);
    // No page was created in this slot; the write itself provides it, as the last check reads the
    // word back.
    sim_write_rom(*m.sim, 0, 0x8000, 0x111);
    sim_create_page(*m.sim, 1, 8, false, &module);
    set_registers(m.cpu(), "pc=0");
    // Selects slot 1 directly, without an ENBANK. The module's page there is still blank, hence
    // the 0 that is read next.
    sim_write_register(m.cpu(), sim_find_register(m.cpu(), "active_bank"), 8, 1);
    EXPECT_EQ(m.r().rom_word(0x8000), 0);
    // The active bank must go back to 0 along with the page, or page 8 would go on pointing at a
    // slot that holds nothing.
    sim_remove_module_pages(*m.sim, module);
    EXPECT_EQ(banks(m), "00000000");
    EXPECT_EQ(m.r().rom_word(0x8000), 0x111);
}

TEST(nut_pages, take_words_only_as_they_allow) {
    NutMachine m("coconut");
    plugin_module& module = add_module(m);
    sim_create_page(*m.sim, 0, 8, true, &module);
    sim_create_page(*m.sim, 0, 9, false, &module);
    // The origin is the page's number within its module. The sim_module_page calls below find the
    // page by this 3, not by bank and address.
    EXPECT_TRUE(sim_set_rom_page_origin(*m.sim, 0, 8, 3));
    EXPECT_EQ(sim_get_rom_page_origin(*m.sim, 0, 8), 3);
    EXPECT_EQ(sim_get_rom_page_origin(*m.sim, 0, 0), -1) << "the calculator's own";
    const auto wrom = [&](uint64_t address) {
        // The address sits above the lowest three digits and the word in them: 0x8123 gives C =
        // 0x81237AB. Of 0x7AB the low ten bits remain, which is 0x3AB.
        m.r().c = address << 12 | 0x7AB;
        m.run({0x040});
        return m.r().rom_word(static_cast<uint16_t>(address));
    };
    // A RAM page starts out closed to writing, so the first try changes nothing.
    EXPECT_EQ(wrom(0x8123), 0);
    EXPECT_FALSE(sim_set_rom_write_enable(*m.sim, 0, 0x9000, true)) << "it is ROM";
    EXPECT_TRUE(sim_set_rom_write_enable(*m.sim, 0, 0x9000, false));
    EXPECT_TRUE(sim_module_page_write_enable(*m.sim, module, 3, true));
    EXPECT_EQ(wrom(0x8123), 0x3AB) << "words have ten bits";
    EXPECT_EQ(wrom(0x9123), 0);
    EXPECT_EQ(sim_module_page_read(*m.sim, module, 3, 0x123), 0x3AB);
    // A word wider than ten bits is refused here, while sim_write_rom cuts it down: 0xFFF is
    // stored as 0x3FF. The offset 0x1000 is the first one past a page of 4096 words.
    EXPECT_FALSE(sim_module_page_write(*m.sim, module, 3, 0x123, 0x400));
    EXPECT_FALSE(sim_module_page_write(*m.sim, module, 3, 0x1000, 0));
    EXPECT_TRUE(sim_write_rom(*m.sim, 0, 0x8000, 0xFFF));
    EXPECT_EQ(sim_read_rom(*m.sim, 0, 0x8000), 0x3FF);
    for (const auto& [bank, address] : {std::pair{5, 0}, {-1, 0}, {0, 0x10000}, {0, -1}})
        EXPECT_FALSE(sim_write_rom(*m.sim, bank, address, 0));
}

TEST(nut_ram, register_0_of_a_read_and_of_a_write_differ) {
    NutMachine m("coconut");
    // The selected register is 0x45; the 1 in the fourth digit lies above the address and drops
    // out.
    m.r().c = 0x1045;
    m.run({0x270});  // DADD=C
    m.r().c = 0x77;
    // ABC=0 clears C between the write and the read, so the 0x77 can only have come from the
    // register.
    m.run({0x2F0, 0x1A0, 0x038});  // DATA=C, ABC=0, C=DATA
    EXPECT_EQ(m.r().c, 0x77u);
    EXPECT_EQ(sim_read_ram(*m.sim, 0x45), 0x77u);
    // A numbered write replaces the low digit of the address: 0x45 becomes 0x43 and then 0x40. So
    // REGN=C 0 goes to register 0x40, whereas C=DATA above read the selected 0x45.
    m.run({0x0E8, 0x028});  // REGN=C 3, REGN=C 0
    EXPECT_EQ(sim_read_ram(*m.sim, 0x43), 0x77u);
    EXPECT_EQ(sim_read_ram(*m.sim, 0x40), 0x77u);
    EXPECT_EQ(m.r().ram_addr, 0x40);
    m.run({0x178});  // C=REGN 5
    EXPECT_EQ(m.r().ram_addr, 0x45);
}

TEST(nut_ram, nothing_lies_where_no_register_is) {
    NutMachine m("coconut");
    // The register number also serves as the test value: if the read left C alone, C would still
    // be 0x200 and not 0.
    m.r().c = 0x200;
    m.run({0x270, 0x2F0, 0x038});
    EXPECT_EQ(m.r().c, 0u);
    EXPECT_EQ(sim_read_ram(*m.sim, 0x200), std::nullopt);
    for (int address : {-1, 1024}) EXPECT_FALSE(sim_write_ram(*m.sim, address, 1));
    EXPECT_FALSE(sim_write_ram(*m.sim, 7, all_digits + 1)) << "too wide";
    EXPECT_TRUE(sim_write_ram(*m.sim, 7, all_digits));
    EXPECT_EQ(sim_read_ram(*m.sim, 7), all_digits);
    sim_clear_memory(*m.sim);
    EXPECT_EQ(sim_read_ram(*m.sim, 7), 0u);
}

TEST(nut_bus, a_ram_register_wins_over_a_peripheral) {
    NutMachine m("coconut");
    // The answer carries the register number, so 0x903 proves both that the peripheral was asked
    // and that it was asked for register 3.
    m.r().peripheral[0x20].rd_n = [](sim_handle&, nut_reg& r, int n) {
        r.c = static_cast<uint64_t>(0x900 + n);
        return true;
    };
    sim_write_ram(*m.sim, 0x45, 0x77);
    set_registers(m.cpu(), "c=20 pc=0");
    m.run({0x3F0});  // PFAD=C
    set_registers(m.cpu(), "ram_addr=45");
    m.run({0x038});
    EXPECT_EQ(m.r().c, 0x77u);
    // There is no RAM at 0x245, so the selected peripheral answers this time. The texts given to
    // set_registers are hex.
    set_registers(m.cpu(), "ram_addr=245");
    m.run({0x0F8});  // C=REGN 3
    EXPECT_EQ(m.r().c, 0x903u);
}

}  // namespace
