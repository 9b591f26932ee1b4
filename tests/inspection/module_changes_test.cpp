/*
 * Plugs modules into a small HP-41, moves and removes them, and checks that what is announced
 * beforehand is what happens to memory. A test lays out memory with curtain and a few marked
 * registers, reads the preview, makes the change and then looks at registers, ports and
 * breakpoints. The preview and the change both answer through the fixture's one text, so it holds
 * just the latest answer. A change can put another machine into the app, which is why the tests
 * ask m.sim() and the ports anew after it.
 */
#include "inspection/module_changes.h"

#include <gtest/gtest.h>

#include "base/text.h"
#include "core/settings.h"
#include "core/sockets.h"
#include "core/state_file.h"
#include "engine/nut/module_pages.h"
#include "engine/record.h"
#include "own_hp41.h"

namespace {

constexpr auto remove = qd_module_change::remove, move = qd_module_change::move;

// One such module adds 64 registers: 100 to 13F in port 1 and 140 to 17F in port 2.
written_module memory_module() {
    return {.title = "Memory", .part_number = "82106A", .mem_modules = 1};
}

class ModuleChanges : public testing::Test {
protected:
    // Installing copies module files into this folder, so it is set inside the test's own root.
    // The settings are global and are therefore emptied again in TearDown.
    void SetUp() override { settings().user_modules = m.mini.root + "user modules"; }
    void TearDown() override {
        settings().user_modules.clear();
        sockets() = {};
    }
    // A failed ASSERT ends only this helper; the calling test goes on.
    void install(const std::string& path, int port) {
        ASSERT_TRUE(qd_module_install(*m.app, path, port, text)) << text;
    }
    std::string preview(qd_module_change kind, int port, int to = 0, const std::string& path = {}) {
        const bool allowed = qd_module_change_preview(*m.app, kind, port, to, path, text);
        return (allowed ? "" : "refused: ") + text;
    }
    // Names the modules from port 1 to port 4 with a dash for an empty port, such as "Memory - RAM
    // -".
    std::string titles() const {
        std::string all;
        for (int port = 1; port <= 4; ++port) {
            const auto* module = plugin_module_get_by_port(*m.app->machine.sim, port);
            all += (module ? module->name : "-") + (port < 4 ? " " : "");
        }
        return all;
    }

    OwnHp41 m;
    std::string text;
};

TEST_F(ModuleChanges, TheCalculatorIsSwitchedByItsOnKey) {
    const auto before = m.app->machine.display;
    m.press(80);
    EXPECT_NE(m.app->machine.display, before);
    // On waking, the microcode finds register 13 filled, takes memory as kept and only switches
    // the display on again. X would be cleared otherwise.
    m.press(80);
    EXPECT_EQ(m.app->machine.display, before);
    EXPECT_EQ(m.ram(register_x), 0u);
    m.press(30);
    EXPECT_EQ(m.ram(register_x), 1u);
}

TEST_F(ModuleChanges, KeepWhatTheModuleDoesNotTakeAlong) {
    written_module box{.title = "RAM"};
    install(m.module("ram.mod", box.with("Cr D")), 3);
    install(m.module("mem1.mod", memory_module()), 1);
    install(m.module("mem2.mod", memory_module()), 2);
    // With both memory modules the registers end at 17F. Data from 0E0 on makes 180 - 0E0 = A0 in
    // hex, so SIZE is 160.
    m.curtain(0x0E0, 0x0D0);
    // Each register gets a value made from its own address, so one that ended up in another place
    // would show. 140 is the first register of the module in port 2.
    for (const int at : {0x0C0, 0x0E0, 0x100, 0x140}) m.ram(at, static_cast<uint64_t>(0x1000 + at));
    m.press(30);
    const plugin_module* ram = plugin_module_get_by_port(m.sim(), 3);
    EXPECT_EQ(preview(remove, 3), "Nothing in memory is lost.");
    // A module's RAM counts as a loss only after something was written into it.
    ASSERT_TRUE(sim_module_page_write(m.sim(), *ram, 0, 7, 0x155));
    EXPECT_EQ(preview(remove, 3), "What was written into the RAM of RAM in port 3 is lost.");
    // The same module in the place of itself is no other one.
    EXPECT_EQ(preview(qd_module_change::install, 3, 0, ram->path), "Nothing in memory is lost.");
    // Unlike a removal, this keeps the written word: 155 is still read near the end of the test.
    install(ram->path, 3);
    EXPECT_EQ(preview(move, 1, 2), "Nothing in memory is lost.");
    // The pointer from before the install is not used again; the port is asked for its module
    // anew.
    ram = plugin_module_get_by_port(m.sim(), 3);
    // The write switch is turned off so that the test can tell whether it, too, is carried over.
    ASSERT_TRUE(sim_module_page_write_enable(m.sim(), *ram, 0, false));
    const auto display = m.app->machine.display;

    // The module in port 2 begins at 140, and 140 - 0E0 = 60 in hex: R96 is the first register in
    // it, and 96 registers are left.
    EXPECT_EQ(preview(remove, 2),
              "Data registers R96 to R159, held by the 82106A in port 2, are lost: SIZE becomes "
              "096. Programs and the other registers are kept.");
    ASSERT_TRUE(qd_module_remove(*m.app, 2, text)) << text;
    EXPECT_EQ(titles(), "Memory - RAM -");
    for (const int at : {0x0C0, 0x0E0, 0x100}) EXPECT_EQ(m.ram(at), 0x1000u + at);
    // There is no register at 140 any more, and for that m.ram answers with all bits set.
    EXPECT_EQ(m.ram(0x140), ~uint64_t{0}) << "it went with the module";
    EXPECT_EQ(m.ram(register_x), 1u);
    ram = plugin_module_get_by_port(m.sim(), 3);
    EXPECT_EQ(sim_module_page_read(m.sim(), *ram, 0, 7), 0x155);
    EXPECT_FALSE(sim_module_page_info(m.sim(), *ram, 0)->write_enable);
    qd_tick(*m.app, 0.1);
    EXPECT_EQ(m.app->machine.display, display) << "it is on again";
    m.press(30);
    EXPECT_EQ(m.ram(register_x), 2u) << "and it works";

    // The same module again has lost what was in it.
    install(m.mini.root + "modules/mem2.mod", 2);
    EXPECT_EQ(m.ram(0x140), 0u);
}

TEST_F(ModuleChanges, LoseTheMemoryWithTheModuleThatHoldsThePrograms) {
    install(m.module("mem1.mod", memory_module()), 1);
    install(m.module("mem2.mod", memory_module()), 2);
    // Data begins at 150, within the module in port 2 (140 to 17F), so SIZE is 180 - 150 = 30 in
    // hex, or 48. With SIZE 064 the data would begin at 140, and the module would hold data
    // registers only.
    m.curtain(0x150, 0x120);
    m.press(30);
    EXPECT_EQ(preview(remove, 2),
              "The program/data partition is in the 82106A in port 2: removing it gives MEMORY "
              "LOST. Unplugging it clears all of Continuous Memory (HP-41C/41CV Operating Manual "
              "p. 23). To keep memory, execute SIZE 064 or more first.");
    ASSERT_TRUE(qd_module_remove(*m.app, 2, text)) << text;
    // X was 1 before. At its start the microcode finds register 13 empty, clears X and writes 1
    // into register 13 as its new pointer.
    EXPECT_EQ(m.ram(register_x), 0u) << "the calculator noticed";
    EXPECT_EQ(m.ram(register_c), 1u);
}

TEST_F(ModuleChanges, KeepBreakpointsOfProgramsThatStay) {
    install(m.module("games.mod", written_module{.title = "GAMES"}.with("C")), 3);
    install(m.module("math.mod", written_module{.title = "MATH"}.with("E")), 4);
    install(m.module("memory.mod", memory_module()), 1);
    m.curtain(0x0E0, 0x0D0);
    // Of a program in RAM, and of one in each module.
    auto& breakpoints = sim_record_open(m.sim()).program.breakpoints;
    // Program 0 stands for the one in RAM; 1C010 lies in page C, in port 3, and 1E010 in page E,
    // in port 4. The first breakpoint is switched off, so the test also sees that this is kept.
    breakpoints = {{{0, 5}, false}, {{0x1C010, 1}}, {{0x1E010, 2}}};
    const auto programs = [&] {
        std::string all;
        for (const auto& one : sim_record_open(m.sim()).program.breakpoints)
            all += format_text("%x%c ", one.at.program, one.enabled ? '*' : '-');
        return all;
    };
    ASSERT_TRUE(qd_module_remove(*m.app, 3, text)) << text;
    EXPECT_EQ(programs(), "0- 1e010* ");
    // Data now begins within the memory module in port 1 (100 to 13F). Removing it loses memory
    // and the breakpoint in RAM with it, while the one in MATH stays.
    m.curtain(0x120, 0x0D0);
    ASSERT_TRUE(qd_module_remove(*m.app, 1, text)) << text;
    EXPECT_EQ(programs(), "1e010* ") << "the programs are lost";
}

TEST_F(ModuleChanges, TellWhatTheyCost) {
    const auto module = [&](const char* part, int extended) {
        return m.module(std::string(part) + ".mod",
                        {.title = part, .part_number = part, .xmem_modules = extended});
    };
    EXPECT_EQ(preview(qd_module_change::install, 1, 0, module("82180A", 1)),
              "Nothing in memory is lost.");
    install(module("82180A", 1), 1);
    install(module("82181A", 1), 2);
    install(module("82182A", 0), 3);
    EXPECT_EQ(preview(remove, 1),
              "All extended memory is lost (82181A instructions 82181-90001 p. 1: removing the "
              "82180A loses all information in extended memory).");
    // A file in the first block that goes on in the module.
    m.ram(0x040, 0x301'040);
    m.ram(0x301, 0x301);
    m.ram(0x0BF, 0x41'4200'0000'0000);
    // The name AB is in 0BF and the length in 0BE. From 0BD down to 041 there are 125 registers;
    // the file is 130 long, so its last 5 lie in the module in port 2.
    m.ram(0x0BE, 0x20'0000'0000'0000 | (0x0BD - 0x040 + 5));
    EXPECT_EQ(preview(move, 2, 4),
              "The 238 extended-memory registers of the 82181A in port 2 are lost, and with them "
              "the file AB, which reaches into it or follows one that does (82180A manual p. 20).");
    EXPECT_EQ(preview(move, 3, 4),
              "The time module's clock and settings reset (82182A manual p. 7).");
    // The moves to port 4 were only previewed, so nothing is in it yet.
    EXPECT_EQ(preview(remove, 4), "refused: Port 4 is empty.");
    EXPECT_EQ(preview(move, 4, 1),
              "refused: Choose an occupied port and a different port to move it to.");
    EXPECT_EQ(preview(qd_module_change::install, 4, 0, m.mini.root + "mini/mini.qcf"),
              "refused: This file is not an HP-41 module (MOD1 or MOD2).");
}

TEST_F(ModuleChanges, SwapPorts) {
    written_module one{.title = "ONE"}, two{.title = "TWO"};
    install(m.module("one.mod", one.with("1F")), 1);
    install(m.module("two.mod", two.with("1F")), 4);
    // Both ports are occupied, so the modules change places. Port 2 is empty in the next move, and
    // port 4 is left empty.
    ASSERT_TRUE(qd_module_move_to(*m.app, 1, 4, text)) << text;
    EXPECT_EQ(titles(), "TWO - - ONE");
    ASSERT_TRUE(qd_module_move_to(*m.app, 4, 2, text)) << text;
    EXPECT_EQ(titles(), "TWO ONE - -");
}

TEST_F(ModuleChanges, ChangeNothingWhenTheyAreRefused) {
    written_module one{.title = "ONE"}, inside{.title = "INSIDE"}, other{.title = "OTHER"};
    install(m.module("one.mod", one.with("1F")), 1);
    m.curtain(0x0E0, 0x0D0);
    m.press(30);
    // The text shows that the contents stayed the same; the address of the machine shows that no
    // other one was put in its place.
    const std::string before = state_text(*m.app, m.sim());
    const sim_handle* machine = &m.sim();

    const std::string taken = m.module("inside.mod", inside.with("0"));
    EXPECT_FALSE(qd_module_install(*m.app, taken, 2, text));
    EXPECT_EQ(text,
              "INSIDE needs page 00 inside the calculator, and this calculator's own ROM "
              "uses it. Nothing changed.");
    // A module file that is gone cannot be plugged in again.
    std::filesystem::remove(m.mini.root + "modules/one.mod");
    // OTHER itself could be installed. The change fails because ONE, which is already in port 1,
    // has to be plugged in again from its file.
    EXPECT_FALSE(qd_module_install(*m.app, m.module("other.mod", other.with("1F")), 2, text));
    EXPECT_TRUE(text.ends_with("Nothing changed.")) << text;
    // A key that is down is enough to refuse a change. It is taken away again before the state is
    // compared.
    m.app->machine.keys_down = {17};
    EXPECT_FALSE(qd_module_remove(*m.app, 1, text));
    EXPECT_EQ(text, "Release every key, and finish any card transaction first.");
    m.app->machine.keys_down.clear();

    EXPECT_EQ(&m.sim(), machine);
    EXPECT_EQ(state_text(*m.app, m.sim()), before);
}

TEST_F(ModuleChanges, KeepDevicesApartThatDoNotGoTogetherAlsoInSavedStates) {
    written_module printer{.title = "PRINTER", .part_number = "82143A"};
    written_module loop{.title = "LOOP", .part_number = "82160A"};
    install(m.module("printer.mod", printer.with("1F")), 1);
    const std::string hpil = m.module("hpil.mod", loop.with("1F"));
    EXPECT_FALSE(qd_module_install(*m.app, hpil, 2, text));
    // The engine's own install does not check which devices go together. It makes the pair that
    // qd_module_install has just refused, so that there is a saved state for the restore to turn
    // down.
    ASSERT_TRUE(sim_install_module(m.sim(), hpil, 2, true, text)) << text;
    const std::string state = m.mini.root + "both.qsv";
    ASSERT_TRUE(qd_state_save(*m.app, state));
    EXPECT_FALSE(qd_state_restore(*m.app, state));
    EXPECT_EQ(qd_state_notice(),
              "The HP 82160A HP-IL Module and HP 82143A Printer cannot be installed together.");
}

TEST_F(ModuleChanges, KeepTheFileWhereSavedStatesFindIt) {
    written_module one{.title = "ONE"};
    const std::string elsewhere = one.with("1F").write("elsewhere.mod");
    // The stream is a temporary and closes at the end of this line, so the labels are on disk
    // before the module is installed.
    std::ofstream(elsewhere + ".sym") << "labels";
    install(elsewhere, 1);
    // With the first file gone, the restore can succeed only from the copy that the install made.
    std::filesystem::remove(elsewhere);
    const std::string state = m.mini.root + "one.qsv";
    ASSERT_TRUE(qd_state_save(*m.app, state));
    // The new calculator starts with empty ports, so what is in them afterwards comes from the
    // saved state.
    m.app = m.open();
    EXPECT_EQ(titles(), "- - - -");
    ASSERT_TRUE(qd_state_restore(*m.app, state)) << qd_state_notice();
    EXPECT_EQ(titles(), "ONE - - -");
    EXPECT_TRUE(std::filesystem::exists(settings().user_modules + "/elsewhere.mod.sym"));
}

}  // namespace
