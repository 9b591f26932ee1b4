/*
 * Saves the state of a running calculator into a file, changes or reopens the calculator, and
 * checks what a restore brings back. The helpers make this measurable: one fills the machine with
 * random values, one records its registers, memory and switches, and one names what differs
 * between two such records. The fixture writes small calculators into a folder and opens them
 * there. A refused file must leave the machine as it was, with the reason in qd_state_notice.
 * Tests that change the global settings or sockets put them back at their end, since these outlive
 * a fixture.
 */
#include "core/state_file.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <set>
#include <sstream>

#include "../engine/module_writer.h"
#include "base/files.h"
#include "base/text.h"
#include "core/calculator.h"
#include "core/copies.h"
#include "core/module_files.h"
#include "core/rebuild.h"
#include "core/settings.h"
#include "core/sockets.h"
#include "engine/memory.h"
#include "engine/modules.h"
#include "engine/nut/hepax.h"
#include "engine/nut/module_pages.h"
#include "engine/woodstock/card_reader.h"
#include "families.h"

namespace {

using Contents = std::map<std::string, std::vector<uint64_t>>;

// Every register, flag and memory word that the engine shows, but for some registers.
Contents contents(sim_handle& sim, const std::string& without = "") {
    // The names in without are divided by blanks, and a name is left out in whichever chip it
    // occurs. An empty text leaves out nothing.
    std::istringstream words(without);
    const std::set<std::string> left_out{std::istream_iterator<std::string>(words), {}};
    Contents all;
    // A register is filed under the index of its chip and its own name, such as "0.a", with its
    // elements in order, so equal names in two chips stay apart.
    for (size_t n = 0; n < sim.chips.size(); ++n)
        for (const auto& reg : sim.chips[n]->detail->regs)
            for (int element = 0; element < reg.count && !left_out.contains(reg.name); ++element)
                all[std::to_string(n) + "." + reg.name].push_back(
                    reg.get(sim.chips[n]->data.get(), element));
    // An address without memory gets no entry, so memory that has come or gone changes the number
    // of entries.
    for (int address = 0; address < sim_get_max_ram_addr(sim); ++address)
        if (const auto word = sim_read_ram(sim, address))
            all["memory." + std::to_string(address)] = {*word};
    all["switches"].assign(sim.switch_position.begin(), sim.switch_position.end());
    return all;
}

// Names what a holds and b lacks or holds with other values. An entry found just in b shows as a
// different number of entries or, if the numbers match, through the entry of a that b then lacks.
// So the text is empty exactly when both are equal.
std::string difference(const Contents& a, const Contents& b) {
    std::string text = a.size() == b.size() ? "" : "more or fewer; ";
    for (const auto& [name, values] : a)
        if (const auto other = b.find(name); other == b.end() || other->second != values)
            text += name + " ";
    return text;
}

// Puts values into everything that takes them. The card in a reader, the keys and the way of a
// printer, a stopwatch and the model that a board plays belong to more than a register.
void scramble(sim_handle& sim, unsigned seed) {
    const std::set<std::string> apart{"inserted",  "write_protect", "write_blocked", "dirty",
                                      "word",      "sw_started",    "image",         "type",
                                      "key_head",  "key_tail",      "key_count",     "cr_timer",
                                      "home_timer"};
    // The standard fixes the output of this generator, so a seed gives the same numbers on every
    // platform and a failure can be repeated.
    std::mt19937_64 random(seed);
    for (const auto& one : sim.chips)
        for (size_t reg = 0; reg < one->detail->regs.size(); ++reg) {
            if (apart.contains(one->detail->regs[reg].name)) continue;
            // Elements of a register beyond the first 5000 keep what they held.
            const int count = std::min(one->detail->regs[reg].count, 5000);
            // The width of a register is found by trying: the first number has up to 64 bits, the
            // next up to 63, and so on down to one bit, until a write is accepted. At bits = 4 the
            // shift is 60 and the number lies between 0 and 15. An element that refuses all 64
            // tries keeps its value.
            for (int element = 0; element < count; ++element)
                for (int bits = 64; bits > 0; --bits)
                    if (sim_write_register(*one, static_cast<int>(reg), element,
                                           random() >> (64 - bits)))
                        break;
        }
    // The shift by 8 leaves 56 bits, which are 14 hexadecimal digits. Addresses without memory are
    // passed over.
    for (int address = 0; address < sim_get_max_ram_addr(sim); ++address)
        if (sim_read_ram(sim, address)) sim_write_ram(sim, address, random() >> 8);
}

// The HP-67 has a card in its reader.
void insert_card(sim_handle& sim) {
    chip* reader = sim_find_chip(sim, "CRC");
    // Machines without this chip are left alone, so a caller need not tell the families apart.
    if (!reader) return;
    auto card = std::make_unique<crc_card>();
    card->words[33] = 0x1234567;
    EXPECT_TRUE(crc_insert(*reader, card));
}

class SavedStates : public testing::Test {
protected:
    // Writes the files of the family first, so a test can open the same family again and again.
    std::unique_ptr<qdq_app> open(const Family& family) const {
        family.write(mini);
        return open(family.path(mini));
    }
    // A failed open is recorded with its error text and returns null without ending the test.
    // ASSERT_TRUE would not compile here, as it needs a function that returns void.
    static std::unique_ptr<qdq_app> open(const std::string& path) {
        std::string error;
        auto app = qd_open(path, error);
        EXPECT_TRUE(app) << error;
        return app;
    }
    std::unique_ptr<qdq_app> open_hp41() const { return open(families()[1]); }
    // Reads with a limit of 1 << 26 bytes, which is 64 MiB. If there is nothing to read, the text
    // is "none", and the searches in the tests then fail.
    std::string file() const { return read_whole(path, 1 << 26).value_or("none"); }

    // Members are built in the order in which they stand, and path takes its folder from mini, so
    // mini has to come first.
    const MiniCalculator mini;
    const std::string path = mini.root + "state.qsv";
    std::string error;
};

// Two random fillings stand against each other: the first is saved, the second overwrites it, and
// the restore must bring the first back. The registers named in family.renewed are not compared.
TEST_F(SavedStates, BringBackEverything) {
    for (const Family& family : families()) {
        SCOPED_TRACE(family.name);
        const auto app = open(family);
        ASSERT_TRUE(app);
        sim_set_switch(*app->machine.sim, 3, 1);
        insert_card(*app->machine.sim);
        scramble(*app->machine.sim, 1);
        ASSERT_TRUE(qd_state_save(*app, path));
        // Taken after the save, because saving can itself change the machine: it lets go of held
        // keys, as the next test shows.
        const Contents saved = contents(*app->machine.sim, family.renewed);

        sim_set_switch(*app->machine.sim, 3, 0);
        scramble(*app->machine.sim, 2);
        // Without this check, a scramble that wrote nothing would let the test pass. The 100
        // counts characters of the text, not registers.
        ASSERT_GT(difference(saved, contents(*app->machine.sim, family.renewed)).size(), 100u);
        ASSERT_TRUE(qd_state_restore(*app, path)) << qd_state_notice();
        EXPECT_EQ(difference(saved, contents(*app->machine.sim, family.renewed)), "");
        EXPECT_TRUE(app->machine.sim->running);
        // The restored machine must also run on, not just hold the right values.
        qd_tick(*app, 0.05);
    }
}

TEST_F(SavedStates, ContinueWhereTheCalculatorStood) {
    const auto app = open(mini.path());
    // Holds the key at x for one tick, lets it go for another and returns a copy of the display,
    // so a later key does not change an earlier result.
    const auto press = [&](int x) {
        qd_pointer(*app, x, 120);
        qd_tick(*app, 0.1);
        qd_pointer_release(*app);
        qd_tick(*app, 0.1);
        return app->machine.display;
    };
    const auto shown = press(30);
    // This press is held over the save. It makes qd_save_ready false, yet qd_state_save still
    // works and lets the key go.
    qd_pointer(*app, 30, 120);
    EXPECT_FALSE(qd_save_ready(*app)) << "a key is held";
    ASSERT_TRUE(qd_state_save(*app, path));
    EXPECT_TRUE(app->machine.keys_down.empty());
    // The display has to change here, or the restore would have nothing to undo.
    ASSERT_NE(press(80), shown);
    ASSERT_TRUE(qd_state_restore(*app, path)) << qd_state_notice();
    EXPECT_EQ(app->machine.display, shown);
    EXPECT_TRUE(qd_draw(*app)) << "and the window shows it";
    EXPECT_NE(press(80), shown) << "its keys work on";
    EXPECT_TRUE(qd_save_ready(*app));
}

// Saves a machine with a clock, moves the wall clock while it is away and checks how far its own
// clock has come after the restore. Replacing settings().wall_clock spares the test a real wait.
TEST_F(SavedStates, LetTheClockGoOnMeanwhile) {
    families()[1].write(mini);
    // Static, so that the lambda below can read it without a capture.
    static int64_t now;
    settings().wall_clock = [] { return now; };
    constexpr int64_t hour = 3'600'000'000, start = 500'000 * hour;
    // The register holds decimal digits in hexadecimal places: an hour is 360,000 hundredths of a
    // second, which reads 0x360000. A wall clock that went back by an hour gives 0, and so does an
    // absence of 400,000 hours, more than 45 years.
    const struct {
        int64_t away;
        uint64_t shown;  // in hundredths of a second
    } cases[] = {{hour, 0x360000}, {-hour, 0}, {400'000 * hour, 0}};
    for (const auto& [away, shown] : cases) {
        now = start;
        const auto before = open(families()[1].path(mini));
        chip* clock = sim_find_chip(*before->machine.sim, "Phineas clock");
        // Has to come before the save, since the machine opened afterwards gets its status from
        // the file.
        ASSERT_TRUE(sim_write_register(*clock, sim_find_register(*clock, "status"), 0, 1 << 6));
        qd_tick(*before, 0.01);
        ASSERT_TRUE(qd_state_save(*before, path));

        now += away;
        const auto after = open(families()[1].path(mini));
        ASSERT_TRUE(qd_state_restore(*after, path)) << qd_state_notice();
        qd_tick(*after, 0.01);
        // The pointer still leads to the machine from before, so the clock is looked up again in
        // the new one.
        clock = sim_find_chip(*after->machine.sim, "Phineas clock");
        EXPECT_EQ(sim_register(*clock, "clock"), shown) << away;
    }
    // The settings outlive this test, so the real clock goes back in for the tests that follow.
    settings().wall_clock = get_wall_clock_us;
}

// The second folder has another name but a skin of the same model. A state belongs to the model,
// not to the folder it was saved from.
TEST_F(SavedStates, GoOnInAnotherFolderOfTheirModel) {
    mini.add("blue", "mini-blue", MiniCalculator::skin("mini"));
    const auto app = open(mini.path());
    scramble(*app->machine.sim, 1);
    const Contents before = contents(*app->machine.sim);
    ASSERT_TRUE(qd_state_save(*app, path));
    const auto other = open(mini.root + "blue/mini-blue.kml");
    ASSERT_TRUE(qd_state_restore(*other, path)) << qd_state_notice();
    EXPECT_EQ(difference(before, contents(*other->machine.sim)), "");
}

// Three places that cannot become a file: no name at all, a folder, and a file in a folder that
// does not exist.
TEST_F(SavedStates, KeepTheOldFileWhenTheyCannotBeWritten) {
    const auto app = open(mini.path());
    for (const std::string& place : {std::string(), mini.root, mini.root + "no/where.qsv"})
        EXPECT_FALSE(qd_state_save(*app, place)) << place;
}

// Damages a good file in one place at a time and expects the restore to refuse it and to say why.
TEST_F(SavedStates, AreRefusedWithAReasonWhenSomethingIsWrong) {
    const auto app = open_hp41();
    ASSERT_TRUE(qd_state_save(*app, path));
    const std::string good = file();
    // Now the machine holds other values than the file. A restore that gave up halfway would leave
    // some of the file's values behind, and the comparison with before would find them.
    scramble(*app->machine.sim, 3);
    const Contents before = contents(*app->machine.sim);
    const sim_handle* machine = app->machine.sim.get();

    // The first place where from stands is replaced by to, and reason must be part of the notice.
    // Register values are hexadecimal, which shows two kinds of excess: 1 with 14 zeros is 2 to
    // the 56th, a readable number that the register refuses, while 1 with 16 zeros is 2 to the
    // 64th, does not fit in 64 bits and counts as damage. Addresses behave likewise: 16777216 is
    // read and then refused by name, but the long row of nines cannot be read.
    const struct {
        const char *from, *to, *reason;
    } cases[] = {
        {"<state version=\"1.0\"", "<state version=\"2.0\"", "another version"},
        {"<state ", "<estate ", "damaged"},
        {"</state>", "", "cut short"},
        {"<?xml", "<!DOCTYPE state [<!ENTITY a 'b'>]><?xml", "damaged"},
        {"model=\"41c\"", "model=\"15c\"", "another calculator, the \"15c\""},
        {"firmware=\"41c\"", "firmware=\"15c-ce\"", "needs the firmware \"15c-ce\""},
        {"model=\"41c\"", "", "damaged"},
        {"<switch number=\"0\"", "<switch number=\"4\"", "damaged"},
        {"<state ", "<state clock=\"noon\" ", "damaged"},
        {"position=\"0\"", "position=\"3\"", "damaged"},
        {"position=\"0\"", "position=\"-1\"", "damaged"},
        {"<chip type=\"nut_cpu\"", "<chip type=\"classic_ctc\"", "a part of the calculator"},
        {"<chip type=\"nut_phineas\"", "<chip type=\"nut_helios\"", "a chip that"},
        {"nth=\"0\"", "nth=\"1\"", "a part of the calculator"},
        {"name=\"a\"", "name=\"aa\"", "the register \"aa\""},
        {"name=\"a\">0", "name=\"a\">100000000000000", "the register \"a\""},
        {"name=\"a\">0", "name=\"a\">10000000000000000", "damaged"},
        {"name=\"a\">0", "name=\"a\">0 0", "the register \"a\""},
        {"name=\"a\">0", "name=\"a\">", "damaged"},
        {"name=\"a\">0", "name=\"a\">-1", "damaged"},
        {"name=\"a\">0", "name=\"a\">0x1", "damaged"},
        {"name=\"a\">0", "name=\"a\" first=\"1\">0", "the register \"a\""},
        {"name=\"p\">0", "name=\"p\">e", "the register \"p\""},
        {"<run first=\"0\">0", "<run first=\"0\">100000000000000", "address 0"},
        {"<run first=\"192\">", "<run first=\"191\">", "address 191"},
        {"<run first=\"192\">", "<run first=\"16777216\">", "address 16777216"},
        {"<run first=\"192\">", "<run first=\"99999999999999999999\">", "damaged"},
        {"<memory>", "<ram first=\"0\" count=\"1024\"/><memory>", "damaged"},
        {"<memory>", "<page port=\"1\" slot=\"0\" writable=\"1\">0</page><memory>", "port 1"},
        {"<memory>", "<module port=\"1\" file=\"x.mod\" digest=\"\" rambox=\"0\"/><memory>",
         "\"x.mod\", is not among"},
        {"<memory>", "<module port=\"1\" file=\"../x.mod\" digest=\"\" rambox=\"0\"/><memory>",
         "damaged"},
        {"<memory>", "<module port=\"1\" file=\"..\" digest=\"\" rambox=\"0\"/><memory>",
         "damaged"},
        {"<memory>", "<memories/><memory>", "does not know: \"memories\""},
    };
    for (const auto& [from, to, reason] : cases) {
        // Each case starts from the good text, so the damages do not add up.
        std::string bad = good;
        // Guards the replace below, which would throw on a text that does not occur, and tells
        // which case has lost its spot in the file.
        ASSERT_NE(bad.find(from), std::string::npos) << from;
        mini.write("state.qsv", bad.replace(bad.find(from), std::string_view(from).size(), to));
        EXPECT_FALSE(qd_state_restore(*app, path)) << to;
        EXPECT_NE(qd_state_notice().find(reason), std::string::npos)
            << to << ": " << qd_state_notice();
        // A refused file must not even swap the machine for an equal one, since others may hold
        // pointers to it.
        ASSERT_EQ(app->machine.sim.get(), machine);
        ASSERT_TRUE(machine->running);
    }
    // Without its memory, and cut anywhere.
    std::string bad = good;
    // The 9 is the length of "</memory>", so the closing tag goes as well and the rest is still
    // well-formed.
    bad.erase(bad.find("<memory>"), bad.find("</memory>") + 9 - bad.find("<memory>"));
    std::vector<std::string> damaged{bad, ""};
    // Takes the first 1, 398, 795 and so on characters. At least 11 are cut off, so no piece lacks
    // merely a line end and is still a good file.
    for (size_t end = 1; end < good.size() - 10; end += 397) damaged.push_back(good.substr(0, end));
    for (const auto& text : damaged) {
        mini.write("state.qsv", text);
        EXPECT_FALSE(qd_state_restore(*app, path)) << text.size();
        EXPECT_FALSE(qd_state_notice().empty());
    }
    EXPECT_FALSE(qd_state_restore(*app, mini.root + "nowhere.qsv"));
    EXPECT_EQ(qd_state_notice(), "The saved state cannot be read.");
    // One comparison stands for all the refusals above.
    EXPECT_EQ(difference(before, contents(*app->machine.sim)), "");

    // The good file still works after so many refusals, and a success empties the notice.
    mini.write("state.qsv", good);
    EXPECT_TRUE(qd_state_restore(*app, path));
    EXPECT_EQ(qd_state_notice(), "");
}

// A register can hold a value that is fine by itself and yet does not fit the others. Here
// key_tail alone is changed, and the refusal must name the printer, not the register.
TEST_F(SavedStates, HaveAPrinterWhoseKeysBelongTogether) {
    const Family& family = *std::ranges::find(families(), std::string_view("HP-97"), &Family::name);
    const auto app = open(family);
    ASSERT_TRUE(qd_state_save(*app, path));
    std::string bad = file();
    const std::string_view tail = "name=\"key_tail\">0";
    ASSERT_NE(bad.find(tail), std::string::npos);
    // The searched text ends in the 0, so its size less one leads to that digit, and one character
    // is exchanged.
    mini.write("state.qsv", bad.replace(bad.find(tail) + tail.size() - 1, 1, "3"));
    EXPECT_FALSE(qd_state_restore(*app, path));
    EXPECT_NE(qd_state_notice().find("printer"), std::string::npos) << qd_state_notice();
}

// Follows a ROM in port 2 and a memory module in port 4 while their files are renamed, removed,
// found in another folder and put back. The steps build on each other, so their order matters.
TEST_F(SavedStates, BringTheirModules) {
    std::filesystem::create_directories(mini.root + "modules");
    const std::string rom = mini.root + "modules/rom.mod", box = mini.root + "modules/box.mod";
    // The stream is a temporary and closes at the end of the statement, so the file is complete
    // when the lambda returns.
    const auto write = [](const std::string& to, written_module module) {
        std::ofstream(to, std::ios::binary) << module.bytes();
    };
    write(rom, written_module{}.with("1F"));
    written_module memory;
    memory.title = "MEMORY";
    memory.mem_modules = 1;
    write(box, memory.with("1Fr"));
    const auto app = open_hp41();
    auto* sim = app->machine.sim.get();
    ASSERT_TRUE(sim_install_module(*sim, rom, 2, false, error)) << error;
    const auto* second = sim_install_module(*sim, box, 4, false, error);
    ASSERT_TRUE(second) << error;
    // The 64 words reach from 0x140 to 0x17F, so address 0x141, which is used below, is one of
    // them.
    sim_create_ram(*sim, 0x140, 64);  // memory without a module
    // This word lies in a page of the module, which scramble does not touch, so its exact value
    // can be asked for after the restore.
    ASSERT_TRUE(sim_module_page_write(*sim, *second, 0, 17, 0x155));
    sim_write_ram(*sim, 0x141, 0x1234);
    scramble(*sim, 4);
    const Contents saved = contents(*sim, families()[1].renewed);
    ASSERT_TRUE(qd_state_save(*app, path));

    // Another day: one file has another name, and the other is gone.
    const auto again = open(families()[1].path(mini));
    // The state notes a module with its file name and a digest, so the file is found under its new
    // name, even with the extension in capitals.
    std::filesystem::rename(rom, mini.root + "modules/renamed.MOD");
    ASSERT_TRUE(qd_state_restore(*again, path)) << qd_state_notice();
    // From here on sim and second belong to the reopened calculator, not to the one that was
    // saved.
    sim = again->machine.sim.get();
    EXPECT_EQ(difference(saved, contents(*sim, families()[1].renewed)), "");
    ASSERT_TRUE(plugin_module_get_by_port(*sim, 2));
    EXPECT_EQ(plugin_module_get_by_port(*sim, 2)->path, mini.root + "modules/renamed.MOD");
    second = plugin_module_get_by_port(*sim, 4);
    ASSERT_TRUE(second);
    EXPECT_EQ(sim_module_page_read(*sim, *second, 0, 17), 0x155);

    // Without the file the whole restore is refused, and the notice names the port and the file
    // that the user has to bring back.
    std::filesystem::remove(box);
    const auto without = open(families()[1].path(mini));
    EXPECT_FALSE(qd_state_restore(*without, path));
    EXPECT_EQ(qd_state_notice(),
              "The module in port 4, \"box.mod\", is not among the module files.");
    // The same restore succeeds once the setting names a folder that has the file. The setting is
    // global and is cleared right afterwards.
    settings().user_modules = mini.root + "own";
    std::filesystem::create_directories(mini.root + "own");
    write(mini.root + "own/box.mod", memory);
    EXPECT_TRUE(qd_state_restore(*without, path)) << "from the user's folder";
    settings().user_modules.clear();

    // The module in port 4 was loaded from this place, so the file returns there before the
    // machine is made anew.
    std::filesystem::rename(mini.root + "own/box.mod", box);
    // With false the new machine keeps its modules; with true, further down, it has none.
    ASSERT_TRUE(qd_hp41_new(*again, false, error)) << error;
    EXPECT_EQ(again->machine.sim->modules.size(), 2u);
    // A word that is not there would be an empty result and not equal to 0, so this checks both
    // that the memory exists and that it is clear.
    EXPECT_EQ(sim_read_ram(*again->machine.sim, 0x141), 0u) << "its memory stays, and is clear";
    // This is a calculator of its own, and it has the same modules and the same extra memory.
    const auto copy = qd_open_hp41_preflight(*again, error);
    ASSERT_TRUE(copy) << error;
    EXPECT_EQ(copy->machine.sim->modules.size(), 2u);
    EXPECT_TRUE(sim_read_ram(*copy->machine.sim, 0x141));
    ASSERT_TRUE(qd_hp41_new(*again, true, error)) << error;
    EXPECT_TRUE(again->machine.sim->modules.empty());
    // The mini calculator is no HP-41, so the call is refused.
    EXPECT_FALSE(qd_hp41_new(*open(mini.path()), true, error));
}

// Its ROM moves through the memory, and its RAM with it.
TEST_F(SavedStates, BringAHepaxAsItLies) {
    written_module file;
    file.title = "HEPAX";
    file.hardware = hardware_hepax;
    std::filesystem::create_directories(mini.root + "modules");
    std::ofstream(mini.root + "modules/hepax.mod", std::ios::binary)
        << file.with("8k1 8b2k1 8b3k1 8b4k1 8r 9r").bytes();
    const auto app = open_hp41();
    // Looks the module up at each call, since a restore may replace both it and the machine it
    // belongs to.
    const auto module = [&]() -> plugin_module& {
        return *plugin_module_get_by_port(*app->machine.sim, 1);
    };
    // Writes the place of the six slots as text: the bank counted from 1, the page in hexadecimal,
    // and a p for RAM that cannot be written. Protected RAM in the first bank of page 12 gives
    // "1Cp ".
    const auto places = [&] {
        std::string text;
        for (int slot = 0; slot < 6; ++slot) {
            const auto page = sim_module_page_info(*app->machine.sim, module(), slot).value();
            text += format_text("%d%X%s ", page.bank + 1, static_cast<unsigned>(page.page),
                                page.ram && !page.write_enable ? "p" : "");
        }
        return text;
    };
    ASSERT_TRUE(
        sim_install_module(*app->machine.sim, mini.root + "modules/hepax.mod", 1, false, error))
        << error;
    const std::string at_home = places();
    ASSERT_TRUE(hepax_move_rom_to_page(*app->machine.sim, 12));
    ASSERT_TRUE(sim_module_page_write_enable(*app->machine.sim, module(), 5, false));
    const std::string moved = places();
    ASSERT_TRUE(qd_state_save(*app, path));
    // Undoes both changes after the save, so the restore has to move the ROM and protect the RAM
    // again.
    ASSERT_TRUE(hepax_move_rom_to_page(*app->machine.sim, 8));
    ASSERT_TRUE(sim_module_page_write_enable(*app->machine.sim, module(), 5, true));
    EXPECT_EQ(places(), at_home);
    ASSERT_TRUE(qd_state_restore(*app, path)) << qd_state_notice();
    EXPECT_EQ(places(), moved);
}

// Two folders hold the same model, and the state comes from 41c-adaptive. With the catalog the
// answer is that folder; with an empty one it is the model. A file that is no saved state gives no
// answer.
TEST_F(SavedStates, TellTheirCalculator) {
    families()[1].write(mini);
    mini.add("41c-adaptive", "41c", MiniCalculator::skin("41c"));
    mini.write("41c-adaptive/41c.qcf", families()[1].definition);
    settings().catalog = catalog_scan(mini.root);
    ASSERT_TRUE(qd_state_save(*open(mini.root + "41c-adaptive/41c.kml"), path));
    EXPECT_EQ(qd_state_model(path), "41c-adaptive");
    settings().catalog.clear();
    EXPECT_EQ(qd_state_model(path), "41c");
    EXPECT_EQ(qd_state_model(mini.path()), std::nullopt);
}

// Another room's part of the state: notes that the tests keep with the calculator.
struct Notes {
    std::vector<std::string> texts;
};

TEST_F(SavedStates, HoldWhatOtherRoomsKeep) {
    // A section has a name, a function that gives the elements to save and one that reads them.
    // The reader changes nothing itself: it returns a function that does, or null with a reason,
    // so a state can be refused before the calculator is touched.
    sockets().state_sections.push_back(
        {"note",
         [](const qdq_app& of, const sim_handle& saved) {
             std::vector<xml_element> all;
             // Another machine than the calculator's own is being saved, and the notes do not
             // belong to it.
             if (&saved != of.machine.sim.get()) return all;
             for (const auto& text : of.attached.get<Notes>().texts)
                 all.push_back({"note", {}, text, {}});
             // Gives the last note twenty empty attributes, a0 to a19, so an element with many of
             // them goes through the file too.
             for (int n = 0; n < 20 && !all.empty(); ++n)
                 all.back().attributes.emplace_back(format_text("a%d", n), "");
             return all;
         },
         [](std::span<const xml_element> saved,
            std::string& reason) -> std::function<void(qdq_app&)> {
             Notes notes;
             for (const auto& one : saved) notes.texts.push_back(one.text);
             reason = "A bad note.";
             if (std::ranges::count(notes.texts, "bad")) return nullptr;
             // Assigns into the attached object instead of replacing it, so the reference texts in
             // the test below stays valid.
             return [notes](qdq_app& of) { of.attached.get<Notes>() = notes; };
         }});
    const auto app = open(mini.path());
    auto& texts = app->attached.get<Notes>().texts;
    // An empty list must replace the notes that are there, "<one>" has characters that XML must
    // escape, and "bad" can be saved but is refused when read.
    const std::vector<std::string> another{"another"}, kept[] = {{}, {"<one>", "two"}, {"bad"}};
    for (const auto& notes : kept) {
        texts = notes;
        ASSERT_TRUE(qd_state_save(*app, path));
        // Changed after the save, so a restore that did nothing would be noticed, and so would a
        // refused one that did something.
        texts = another;
        const bool good = notes != std::vector<std::string>{"bad"};
        EXPECT_EQ(qd_state_restore(*app, path), good);
        EXPECT_EQ(texts, good ? notes : another);
    }
    EXPECT_EQ(qd_state_notice(), "A bad note.");

    // The fresh machine of a factory reset is saved without them.
    std::string error;
    // The reset writes its state to path, over the one that the loop left there.
    ASSERT_TRUE(qd_factory_reset(*app, path, error)) << error;
    ASSERT_TRUE(qd_state_restore(*app, path)) << qd_state_notice();
    EXPECT_TRUE(texts.empty());
    // The sections are global and would otherwise add notes to the states of later tests.
    sockets().state_sections.clear();
}

}  // namespace
