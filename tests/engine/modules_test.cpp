// Modules in the ports of an HP-41: where their pages go, what they bring, and what refuses them.
#include "engine/modules.h"

#include "engine/hp41_ram.h"
#include "engine/nut/module_pages.h"
#include "module_writer.h"
#include "nut_state.h"

namespace {

// Installs generated module files in a simulated calculator and checks where the pages land, which
// memory and chips come along, and why a module is refused. install() writes the file, loads it
// and hands back the module or the reason. Many tests compare machine_state before and after, so a
// refusal or a removal must leave nothing behind. A module's chip has to be removed before the
// module itself.
plugin_module* install(NutMachine& m, const written_module& module, int port,
                       std::string* why = nullptr, bool without_chip = false) {
    // Counts through all the tests of a run, so no file is written over that of an earlier
    // install.
    static int number = 0;
    std::string error;
    plugin_module* installed =
        sim_install_module(*m.sim, module.write("module" + std::to_string(++number) + ".mod"), port,
                           without_chip, error);
    // Checks at each call that a module and an error text exclude each other.
    EXPECT_EQ(installed == nullptr, !error.empty()) << error;
    if (why) *why = error;
    return installed;
}

written_module pages(const std::string& text, int hardware = 0, const std::string& title = "TEST") {
    written_module module{.title = title, .hardware = hardware};
    return module.with(text);
}

constexpr char no_room[] = "There is no room for the pages of this module.";

// The result is written as places_of gives it, a bank digit and a page digit for each page in file
// order: "1A 2A 1B" is page A in banks 1 and 2, then page B in bank 1. A refusal puts its error
// text there instead.
struct placement_case {
    const char* name;
    int port;
    const char* pages;
    const char* result;  // bank and page of each, or the reason
    int hardware = 0;
    // An empty text means that nothing is installed first.
    const char* before = "";  // pages of a module without a port that is there first
    int before_hardware = 0;
};
void PrintTo(const placement_case& c, std::ostream* out) { *out << c.name; }

class ModulePlacement : public testing::TestWithParam<placement_case> {};

// Ports 1 to 4 begin at pages 8, A, C and E. With port 0 the search begins at 8, so with page 8
// taken a single lower and upper pair must skip 9 and lands on A and B. A sequence may begin on an
// odd page: from port 1 with 9 taken it gets A, B and C. Three pages from port 4 find only E and F
// and are refused. RAM at the address of a ROM page of the same module is expected in bank 5,
// hence "58".
INSTANTIATE_TEST_SUITE_P(
    pages, ModulePlacement,
    testing::Values(
        placement_case{"anywhere without a port", 0, "1F 1F", "18 19"},
        placement_case{"anywhere from the port on", 2, "1F 1Fb2 1F", "1A 2A 1B"},
        placement_case{"a port's two pages", 2, "4Fg1 5Fg1", "1A 1B"},
        placement_case{"a port's pages want an even one", 0, "4Fg1 5Fg1", "1A 1B", 0, "8"},
        placement_case{"a pair begins where it can", 0, "2Fg1 3Fg1", "19 1A", 0, "8"},
        placement_case{"an upper page alone", 3, "3Fg1 3Fg1b2", "1C 2C"},
        placement_case{"a sequence", 1, "6Fg1 6Fg1 6Fg1", "1A 1B 1C", 0, "9"},
        placement_case{"two groups", 1, "4Fg1 4Fg2 5Fg2 5Fg1", "18 1A 1B 19"},
        placement_case{"no room at the end", 4, "6Fg1 6Fg1 6Fg1", no_room},
        placement_case{"no room for a single page", 4, "1F 1F 1F", no_room},
        placement_case{"a group of strangers", 1, "4Fg1 6Fg1",
                       "The pages of this module do not belong together."},
        placement_case{"its own address", 3, "C Db2 6", "1C 2D 16"},
        placement_case{"the address of another port", 3, "E",
                       "This module has fixed addresses: it fits only in port 4."},
        placement_case{"more than a port has", 2, "A B C", "1A 1B 1C"},
        placement_case{"a taken address", 0, "8", "This module needs page 8, which is in use.", 0,
                       "8"},
        placement_case{"RAM behind ROM", 1, "8 8r", "18 58"},
        placement_case{"RAM behind its group's ROM", 1, "2Fg1 2Fg1r 3Fg1r", "18 58 19"},
        placement_case{"RAM on RAM", 1, "8r 8r", "This module needs page 8, which is in use."},
        placement_case{"over a RAMBOX", 3, "1F", "18", 0, "8r 9r", hardware_rambox},
        placement_case{"a fixed page over a RAMBOX", 3, "9", "19", 0, "8r 9r", hardware_rambox},
        placement_case{"a RAMBOX in a port", 4, "8r 9r Fr", "18 19 1F", hardware_rambox},
        placement_case{"HEPAX", 1, "2Fg1 2Fg1b2 2Fg1b3 2Fg1b4 9r 8r", "1A 2A 3A 4A 19 18",
                       hardware_hepax},
        placement_case{"HEPAX with a bank missing", 1, "1F 1Fb2 1Fb3",
                       "This is not a whole HEPAX module.", hardware_hepax},
        placement_case{"HEPAX RAM beyond its port", 2, "Ar Br Cr", "1A 1B 1C", hardware_hepax},
        placement_case{"port 5", 5, "1F", "An HP-41 has ports 1 to 4."}));

TEST_P(ModulePlacement, follows_the_file) {
    const placement_case& c = GetParam();
    NutMachine m("coconut");
    if (*c.before) {
        ASSERT_TRUE(install(m, pages(c.before, c.before_hardware), 0));
    }
    // Taken after the first module is in, so that module belongs to the state that must come back.
    const std::string before = machine_state(m);
    std::string why;
    // Without its chip a module with hardware can be removed again at once, and the case tests the
    // pages alone.
    plugin_module* module = install(m, pages(c.pages, c.hardware), c.port, &why, true);
    EXPECT_EQ(module ? places_of(m, *module) : why, c.result);
    if (module) {
        EXPECT_TRUE(sim_remove_module(*m.sim, *module));
    }
    // Holds for both outcomes: a refused module has changed nothing, and a removed one has left
    // nothing.
    EXPECT_EQ(machine_state(m), before);
}

TEST(modules, pages_hold_what_the_file_says) {
    for (const bool wide : {false, true}) {
        NutMachine m("coconut");
        written_module file = pages("Ak1 Ab2k1 Br Bb2p");
        file.wide = wide;
        const plugin_module& module = *install(m, file, 2);
        // The last word of a page shows that the whole page was unpacked, in the packed layout as
        // in the wide one.
        for (int n = 0; n < 4; ++n)
            EXPECT_EQ(sim_module_page_read(*m.sim, module, n, 4095),
                      written_page::word(static_cast<size_t>(n), 4095));
        // The third page is plain RAM and can be written, while the fourth, marked p, is RAM that
        // starts protected.
        EXPECT_TRUE(sim_module_page_info(*m.sim, module, 2)->write_enable);
        EXPECT_FALSE(sim_module_page_info(*m.sim, module, 3)->write_enable);
        // The instruction is written into the module's own page, at A800, so that word A000,
        // checked afterwards, stays as the file had it. Bank 1 would show 1 there and bank 2 shows
        // 2.
        m.r().pc = 0xA800;
        m.run({0x180});  // ENBANK2
        EXPECT_EQ(m.r().rom_word(0xA000), written_page::word(1, 0));
    }
}

TEST(modules, are_in_sight_whatever_bank_a_rambox_has_switched) {
    NutMachine m("coconut");
    written_module rambox = pages("8rk1 8b2rk1 9rk1 9b2rk1", hardware_rambox);
    rambox.custom = 1;
    ASSERT_TRUE(install(m, rambox, 0));
    // With custom set to 1 the RAMBOX starts with its second bank in sight: the fourth page begins
    // with 4, where the third would show 3.
    EXPECT_EQ(m.r().rom_word(0x9000), written_page::word(3, 0));
    plugin_module* module = install(m, pages("8 9"), 1);
    ASSERT_TRUE(module);
    // The new module's page 9 begins with 2. It must show although the RAMBOX had switched that
    // address to bank 2, and the RAMBOX must be back in the same bank after the removal.
    EXPECT_EQ(m.r().rom_word(0x9000), written_page::word(1, 0));
    EXPECT_TRUE(sim_remove_module(*m.sim, *module));
    EXPECT_EQ(m.r().rom_word(0x9000), written_page::word(3, 0));
}

TEST(modules, a_port_takes_one_module) {
    NutMachine m("coconut");
    std::string error;
    const std::string path = pages("1F").write("first.mod");
    plugin_module* first = sim_install_module(*m.sim, path, 2, false, error);
    ASSERT_TRUE(first);
    // The same file in the same port is no error and gives the module that is already there. A
    // different file for that port is refused, so two modules remain at the end.
    EXPECT_EQ(sim_install_module(*m.sim, path, 2, false, error), first);
    EXPECT_EQ(plugin_module_get_by_port(*m.sim, 2), first);
    EXPECT_FALSE(install(m, pages("1F"), 2));
    EXPECT_TRUE(install(m, pages("1F"), 3));
    EXPECT_EQ(m.sim->modules.size(), 2u);
}

TEST(modules, memory_comes_with_its_port_and_stays) {
    NutMachine m("coconut");
    written_module memory;
    memory.part_number = "82106A";
    memory.mem_modules = 1;
    plugin_module* module = install(m, memory, 3);
    ASSERT_TRUE(module);
    // Bit 2 stands for the third block of main memory, the one that port 3 brings: 64 registers
    // from 384 to 447. The addresses on either side must stay empty.
    EXPECT_EQ(module->ram_blocks, 4u);
    for (const auto& [address, there] :
         {std::pair{383, false}, {384, true}, {447, true}, {448, false}})
        EXPECT_EQ(sim_read_ram(*m.sim, address).has_value(), there) << address;
    // A module that has brought memory cannot be taken out again.
    EXPECT_FALSE(sim_remove_module(*m.sim, *module));
    std::string why;
    memory.part_number = "82170A";
    // Four blocks are asked for, but the third is there already, so the whole module is refused
    // and no part of its memory is added.
    memory.mem_modules = 4;
    const std::string before = machine_state(m);
    EXPECT_FALSE(install(m, memory, 1, &why));
    EXPECT_EQ(why, "The calculator has the memory of this module already.");
    EXPECT_EQ(machine_state(m), before);
}

TEST(modules, functions_go_with_memory_that_came_without_a_module) {
    NutMachine m("coconut");
    // Creates the three blocks of extended memory directly, so no module owns them.
    for (const size_t extended : {4, 5, 6})
        sim_create_ram(*m.sim, hp41_ram_block_table[extended].base,
                       hp41_ram_block_table[extended].size);
    written_module functions = pages("1F");
    functions.xmem_modules = 1;
    // With all extended memory present a module that asks for one more block is refused. The part
    // number 82180A lets the same request through, as its pages are still of use.
    EXPECT_FALSE(install(m, functions, 1));
    functions.part_number = "82180A";
    EXPECT_TRUE(install(m, functions, 1));
}

// Both masks have bits 0 to 3 for main memory and bits 4 to 6 for extended memory. An 82106A takes
// the block of its port, or the first free one without a port, and gets nothing if its port's
// block is present. Other requests are met in full or not at all: two main blocks with 0x03
// present, and one extended, give 0x0C + 0x10 = 0x1C, while two with 0x07 present give 0 because
// one is left.
TEST(modules, memory_blocks_by_module_and_port) {
    struct {
        int mem, xmem;
        const char* part;
        int port;
        unsigned present, blocks;
    } cases[] = {
        {0, 0, "", 1, 0, 0},
        {4, 0, "82170A", 1, 0, 0x0F},
        {4, 0, "82170A", 1, 0x08, 0},
        {1, 0, "82106A", 3, 0, 0x04},
        {1, 0, "82106A", 3, 0x04, 0},
        {1, 0, "82106A", 0, 0x01, 0x02},
        {0, 1, "82181A", 1, 0x10, 0x20},
        {0, 1, "82181A", 4, 0x10, 0x40},
        {0, 1, "82180A", 1, 0, 0x10},
        {0, 2, "", 1, 0x10, 0x60},
        {0, 2, "", 1, 0x30, 0},
        {2, 1, "", 1, 0x03, 0x1C},
        {2, 0, "", 1, 0x07, 0},
    };
    for (const auto& c : cases)
        EXPECT_EQ(sim_hp41_ram_blocks(c.mem, c.xmem, c.part, c.port, c.present), c.blocks)
            << c.mem << ' ' << c.xmem << ' ' << c.part << ' ' << c.port << ' ' << c.present;
}

// Four banks of ROM at one address and RAM pages behind them; with fewer banks the module would be
// refused as incomplete.
constexpr char hepax_pages[] = "8 8b2 8b3 8b4 8r 9r";

// The pages are at addresses that leave F free for the second module of the test.
struct hardware_case {
    int hardware;
    const char* pages;
    const char* chip;  // or the reason
};
void PrintTo(const hardware_case& c, std::ostream* out) { *out << c.chip; }

class ModuleHardware : public testing::TestWithParam<hardware_case> {};

INSTANTIATE_TEST_SUITE_P(chips, ModuleHardware,
                         testing::Values(hardware_case{hardware_printer, "6", "Helios printer"},
                                         hardware_case{hardware_card_reader, "E",
                                                       "Hyster card reader"},
                                         hardware_case{hardware_time, "5", "Phineas clock"},
                                         hardware_case{hardware_hepax, hepax_pages, "HEPAX"}));

// Follows a module with its chip from arrival to removal. The chip keeps a pointer to its module,
// which is why the module cannot go while the chip is there.
TEST_P(ModuleHardware, comes_once_and_goes_without_a_trace) {
    NutMachine m("coconut");
    const std::string before = machine_state(m);
    const written_module file = pages(GetParam().pages, GetParam().hardware);
    plugin_module* module = install(m, file, 0);
    ASSERT_TRUE(module);
    chip* brought = sim_find_chip(*m.sim, GetParam().chip);
    ASSERT_TRUE(brought);
    EXPECT_EQ(brought->module, module);

    const std::string with = machine_state(m);
    std::string why;
    // Page F is free in all the cases, so this refusal must come from the hardware being there
    // already and not from a taken page.
    EXPECT_FALSE(install(m, pages("F", GetParam().hardware), 0, &why));
    EXPECT_NE(why.find("already has"), std::string::npos) << why;
    EXPECT_FALSE(sim_remove_module(*m.sim, *module)) << "its chip is in use";
    EXPECT_EQ(machine_state(m), with);

    // The chip goes first; the same removal that failed above then succeeds.
    sim_remove_chip(*m.sim, *brought);
    EXPECT_TRUE(sim_remove_module(*m.sim, *module));
    EXPECT_EQ(machine_state(m), before);
    // Runs on for a while, since a hook left behind by the chip would be called only when the
    // machine works.
    sim_advance(*m.sim, 200);
}

// Covers two ways to fail: a chip type with no installer, and an installer that returns null. In
// both the pages must be taken out again.
TEST(modules, hardware_that_cannot_be_made_takes_the_module_back) {
    NutMachine m("coconut");
    const std::string before = machine_state(m);
    std::string why;
    const std::pair<int, std::string> devices[] = {
        {hardware_hpil, "82160A HP-IL Module"},
        {hardware_infrared, "82242A Infrared Printer Module"},
        {hardware_mldl2000, "MLDL2000"},
        {hardware_clonix, "CLONIX-41 Module"},
    };
    for (const auto& [hardware, name] : devices) {
        // A device whose chip type has an installer is passed over, as the message belongs to a
        // missing one. HP-IL depends on nut_grapenuts, the other three on nut_blinky.
        if (get_chip_type_info(hardware == hardware_hpil ? chip_type::nut_grapenuts
                                                         : chip_type::nut_blinky)
                .install)
            continue;
        EXPECT_FALSE(install(m, pages("6", hardware), 1, &why));
        EXPECT_EQ(why, "The " + name + " is not supported.");
    }
    // The table of installers is shared by all machines, so the old entry is kept here and put
    // back after the failing one has been used.
    const chip_install_fn infrared = get_chip_type_info(chip_type::nut_blinky).install;
    sim_register_chip_type(
        chip_type::nut_blinky,
        [](sim_handle&, plugin_module*, chip_type, int, int) -> chip* { return nullptr; });
    // A fixed page, a floating one and a RAM page give the failed install something of each kind
    // to undo.
    EXPECT_FALSE(install(m, pages("6 1F 1Fr", hardware_infrared), 1, &why));
    sim_register_chip_type(chip_type::nut_blinky, infrared);
    EXPECT_EQ(why, "The 82242A Infrared Printer Module cannot be plugged in.");
    EXPECT_EQ(machine_state(m), before);
}

// The title decides. Both modules are written for page 5, but the one called FORTH 41 moves to
// page 7 when 5 is taken, while another title is refused.
TEST(modules, forth_lives_beside_the_time_module) {
    NutMachine m("coconut");
    const written_module forth = pages("5", 0, "FORTH 41");
    EXPECT_EQ(places_of(m, *install(m, forth, 1)), "15");
    EXPECT_EQ(places_of(m, *install(m, forth, 2)), "17");
    EXPECT_FALSE(install(m, pages("5"), 3));
}

TEST(modules, only_an_hp41_has_ports) {
    NutMachine m("voyager");
    std::string why;
    EXPECT_FALSE(install(m, pages("1F"), 1, &why));
    EXPECT_EQ(why, "Only an HP-41 has ports for modules.");
}

// The labels stand in a file named after the module with .sym added, and its first line must be
// the digest of the module file. A line holds a page index from 0, a bank from 1, an address of
// three hexadecimal digits and a name. Whatever is wrong with the labels, the module itself is
// still installed.
TEST(modules, take_their_labels_from_a_file_beside_them) {
    const written_module file = pages("8 8b2");
    const std::string path = file.write("labels.mod"),
                      digest = sha_256_text(calc_sha_256(file.bytes())) + "\n";
    // A note, an empty line, mixed case in the address and a carriage return at the end are all
    // accepted. The bank is stored from 0, so "1 2 FfF" is found as 1/1/fff.
    const std::string good = "0 1 123 START\n# a note\n\n1 2 FfF _end.$-9\r\n";
    // One bad line drops the good ones too, so the expected text is then empty. Among the bad
    // lines are a second label for one address, page index 2 in a module of two pages, bank 5 and
    // a name of 64 letters. A byte order mark at the start and a 1A byte at the end do no harm.
    const std::pair<std::string, std::string> files[] = {
        {digest + good, "0/0/123/START 1/1/fff/_end.$-9 "},
        {"\uFEFF" + digest + "0 1 123 LAST\x1A", "0/0/123/LAST "},
        {"0" + digest.substr(1) + good, ""},
        {digest + good + "0 1 123 AGAIN\n", ""},
        {digest + good + "2 1 000 PAGE\n", ""},
        {digest + good + "0 5 000 BANK\n", ""},
        {digest + good + "0 1 00 SHORT\n", ""},
        {digest + good + "0 1 0000 LONG\n", ""},
        {digest + good + "0 1 000 A+B\n", ""},
        {digest + good + "0 1 000\n", ""},
        {digest + good + "0 1 000 TWO WORDS\n", ""},
        {digest + good + "0 1 000 " + std::string(64, 'A') + "\n", ""},
    };
    for (const auto& [text, labels] : files) {
        // Each round replaces the label file while the module file stays the same, and a new
        // machine makes sure that it is read afresh.
        std::ofstream(path + ".sym", std::ios::binary) << text;
        NutMachine m("coconut");
        std::string error;
        const plugin_module* module = sim_install_module(*m.sim, path, 1, false, error);
        ASSERT_TRUE(module) << error;
        std::ostringstream found;
        for (const private_label& label : module->labels)
            found << label.page << '/' << label.bank << '/' << std::hex << label.address << '/'
                  << label.label << ' ';
        EXPECT_EQ(found.str(), labels) << text;
    }
}

}  // namespace
