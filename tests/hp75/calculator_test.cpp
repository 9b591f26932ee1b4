// The HP-75 as an open calculator: what its user does at the computer, and what the window shows.
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "core/app.h"
#include "core/calculator.h"
#include "core/host_keys.h"
#include "core/input.h"
#include "core/paste.h"
#include "core/peripherals.h"
#include "core/settings.h"
#include "core/sockets.h"
#include "core/state_file.h"
#include "fake_basic.h"
#include "hp75/capricorn.h"
#include "hp75/host_keys.h"
#include "hp75/keyboard.h"
#include "hp75/load.h"
#include "hp75/loop.h"
#include "hp75/loop_settings.h"
#include "hp75/memory.h"
#include "hp75/modules.h"
#include "hp75/plug_in.h"
#include "hp75/power.h"
#include "hp75/screen_view.h"

namespace {

namespace fs = std::filesystem;
const fs::path faces = fs::path(HP75_DEFINITION).parent_path();

// Gives each test a freshly opened HP-75 and moves its time on by calling qd_tick, so that no test
// waits for a real clock. The helpers stand for the user: press and paste also run the time that
// the calculator needs to take the keys, and shown reads the display afterwards.
struct Hp75Calculator : testing::Test {
    std::unique_ptr<qdq_app> app;
    std::string error;

    void SetUp() override {
        // The sockets are shared by the whole program, so they are emptied before the HP-75 is
        // plugged in, and that comes before a skin is opened.
        sockets() = {};
        hp75_plug_in();
        open("75c.kml");
    }
    void TearDown() override {
        // The calculator goes first, while the sockets are still filled; then what outlives it is
        // put back for the next test.
        app.reset();
        hp75_set_device_defaults({});
        sockets() = {};
    }
    void open(const char* skin) {
        app = qd_open(faces / skin, error);
        // In SetUp a failure here keeps the test from running; in a later call it ends open alone,
        // and the test goes on.
        ASSERT_TRUE(app) << error;
        run(0.2);
    }
    void run(double seconds) {
        // Time goes in whole steps of 16 ms and is rounded up: 0.05 seconds make four steps, 0.2
        // make thirteen.
        for (; seconds > 0; seconds -= 0.016) qd_tick(*app, 0.016);
    }
    void press(int host_key) {
        // The 1 tells this key apart from others held at the same time: a test holds Shift as 2
        // while it presses through here. The time after the release keeps two presses of one key
        // apart.
        qd_key(*app, 1, host_key);
        run(0.05);
        qd_key_release(*app, 1);
        run(0.05);
    }
    void paste(const char* text) {
        const auto paste = qd_paste_begin(*app, text, error);
        ASSERT_TRUE(paste) << error;
        PasteState state = PasteState::goes_on;
        // The limit of 200 steps, 3.2 seconds, ends a paste that does not finish; its state is
        // then still goes_on and the check below fails.
        for (int n = 0; n < 200 && state == PasteState::goes_on; ++n) {
            qd_tick(*app, 0.016);
            state = qd_paste_tick(*paste, *app, 16.0 * n);
        }
        EXPECT_EQ(state, PasteState::done) << paste->reason;
        run(0.5);
    }
    std::string shown() {
        const std::string text = hp75_shown_text(*app);
        // For a blank display find_last_not_of gives npos, and adding 1 makes it 0, so the result
        // is empty.
        return text.substr(0, text.find_last_not_of(' ') + 1);
    }
};

TEST_F(Hp75Calculator, TakesTheComputersKeys) {
    for (const char key : std::string("hi 7%x\b")) press(key);
    EXPECT_EQ(shown(), "HI 7%");
    press(host_key::escape);
    EXPECT_EQ(shown(), "");
    qd_key(*app, 2, host_key::shift);
    EXPECT_TRUE(capricorn_modifier_down(*app->machine.sim, 128));
    qd_draw(*app);
    EXPECT_TRUE(std::ranges::count(app->view.keys_down, 128)) << "the face shows it";
    press(host_key::escape);  // shifted: off
    EXPECT_TRUE(capricorn_is_off(*app->machine.sim));
    qd_key_release(*app, 2);
    EXPECT_FALSE(capricorn_modifier_down(*app->machine.sim, 128));
    press(host_key::escape);
    EXPECT_FALSE(capricorn_is_off(*app->machine.sim));
    press('a');
    press(host_key::del);  // no key is labelled so
    press('b');
    EXPECT_EQ(shown(), "AB");
    EXPECT_EQ(qd_key_bindings(*app, hp75_key_of('i')), std::vector<int>{'i'});
}

TEST_F(Hp75Calculator, TakesPastedText) {
    std::string why;
    EXPECT_FALSE(qd_paste_begin(*app, "10 DISP 'π'", why));
    paste("10 PRINT 2+3");
    EXPECT_EQ(shown(), "10 PRINT 2+3");
}

TEST_F(Hp75Calculator, PaintsWhatChanges) {
    qd_draw(*app);
    // A copy, so that the drawing below cannot change it too.
    const auto before = app->view.shown.live_pixels.pixels;
    press('a');
    const auto changed = qd_draw(*app);
    ASSERT_TRUE(changed);
    EXPECT_LT(changed->w, app->view.shown.live_pixels.width / 8);
    EXPECT_NE(app->view.shown.live_pixels.pixels, before);
    run(5);
    int resting = 0;
    // Each round runs two steps of 16 ms, so the 50 rounds cover 1.6 seconds of the calculator's
    // time.
    for (int n = 0; n < 50; ++n, run(0.02)) resting += qd_idle(*app);
    EXPECT_GT(resting, 20);
    EXPECT_LT(resting, 30) << "the cursor blinks in time";
}

TEST_F(Hp75Calculator, HasALargeScreen) {
    EXPECT_FALSE(qd_capabilities(*app) & capability::hp75_screen);
    EXPECT_FALSE(hp75_set_size(*app, {80, 43}));
    open("../75c-screen/75c.kml");
    EXPECT_TRUE(qd_capabilities(*app) & capability::hp75_screen);
    qd_draw(*app);
    // Taken after open, which replaces the whole app; a reference from before would point to a
    // machine that is gone.
    const hp75_machine& m = *capricorn_machine(*app->machine.sim);
    ASSERT_TRUE(m.video);
    EXPECT_EQ(m.video->rows(), 24);
    EXPECT_TRUE(hp75_set_size(*app, {80, 43}));
    EXPECT_FALSE(hp75_set_size(*app, {81, 43}));
    hp75_set_key_hints(*app, true);
    qd_draw(*app);
    EXPECT_EQ(m.video->rows(), 40) << "two rows of hints, and the line";
}

TEST_F(Hp75Calculator, LoadsFilesAsItsUserWould) {
    using Lines = std::vector<std::string>;
    // The two ways to load: this file has bytes and is copied from a drive that is there only
    // while loading; the other has lines, which are typed.
    const hp75_file disc{
        .name = "GAMES", .kind = 'B', .lif_type = 0xE088, .data = {1, 2}, .loadable = true};
    const hp75_file listing{.name = "GAMES", .lines = {"10 END"}, .loadable = true};
    for (const char key : std::string("10 PRI")) press(key);  // which must not get into a command
    {
        FakeBasic basic(*app, {"NOTES"});
        const std::string own = testing::TempDir();
        // Loading must work without a temporary folder, so TMPDIR names one that is not there; it
        // is set back at once for the tests that write files.
        setenv("TMPDIR", "/gone", 1);
        EXPECT_EQ(hp75_load(*app, {disc}).text, "In the HP-75's memory: GAMES.");
        setenv("TMPDIR", own.c_str(), 1);
        EXPECT_EQ(basic.commands,
                  (Lines{"ASSIGN IO ':PR,:LD'", "COPY 'GAMES:LD' TO 'GAMES'", "ASSIGN IO ':PR'"}));
    }
    {
        FakeBasic basic(*app, {"NOTES", "GAMES"});
        EXPECT_EQ(hp75_load(*app, {listing}).loaded, 1);
        // The old file is put aside under another name and purged after the last line has been
        // typed, so until then it can still be brought back.
        EXPECT_EQ(basic.commands, (Lines{"RENAME 'GAMES' TO 'OLDFILE'", "EDIT 'GAMES',BASIC",
                                         "10 END", "PURGE 'OLDFILE'"}));
    }
    // OLDFILE is taken too, so GAMES cannot be put aside under that name, and both must survive
    // the copy that fails.
    FakeBasic basic(*app, {"GAMES", "OLDFILE"});
    basic.copies = false;
    const auto report = hp75_load(*app, {disc});
    EXPECT_EQ(report.loaded, 0);
    EXPECT_TRUE(report.text.starts_with("GAMES was not loaded. The HP-75 shows:")) << report.text;
    EXPECT_EQ(basic.files, (Lines{"OLDFILE", "GAMES"})) << "what it had is still there";
    EXPECT_FALSE(basic.m.devices.loader) << "the drive is gone again";
}

TEST_F(Hp75Calculator, TakesPastedLinesFromAnySystem) {
    FakeBasic basic(*app, {});
    // The tab becomes a blank, and both CR LF and a bare LF end a line.
    paste("10\tBEEP\r\n20 END\n");
    EXPECT_EQ(basic.commands, (std::vector<std::string>{"10 BEEP", "20 END"}));
}

// Lines would spoil another program if the listing's own has not begun.
TEST_F(Hp75Calculator, TypesNoLineWithoutAFile) {
    // No FakeBasic stands in here to answer the commands, so the file does not begin and loading
    // has to give up.
    const auto report = hp75_load(*app, {{.name = "GAME", .lines = {"10 END"}, .loadable = true}});
    EXPECT_EQ(report.loaded, 0);
    EXPECT_TRUE(report.text.starts_with("GAME was not loaded. The HP-75 shows:")) << report.text;
}

// A blank that does not break ends in the code of the OFF key.
TEST_F(Hp75Calculator, TypesOnlyWhatFits) {
    FakeBasic basic(*app, {"GAME"});
    const auto load = [&](const char* line) {
        return hp75_load(*app, {{.name = "GAME", .lines = {line}, .loadable = true}}).text;
    };
    EXPECT_EQ(load("10 PRINT\xC2\xA0X"),
              "GAME was not loaded: line 10 has characters that cannot be typed on the HP-75.");
    // Four characters and 93 dashes make 97, one too many.
    EXPECT_EQ(load(("20 !" + std::string(93, '-')).c_str()),
              "GAME was not loaded: line 20 is longer than 96 characters, the most that the HP-75 "
              "takes.");
    EXPECT_TRUE(basic.commands.empty());
    EXPECT_EQ(load("10\tEND"), "In the HP-75's memory: GAME.");
    // The renaming of the old file and the EDIT come first, as 0 and 1, so the first typed line
    // has index 2.
    EXPECT_EQ(basic.commands[2], "10 END");
}

TEST_F(Hp75Calculator, ChangesItsModulesWhilePaused) {
    press('a');
    sim_stop(*app->machine.sim);
    EXPECT_EQ(qd_hp75_ram_change(*app, true), "");
    EXPECT_TRUE(qd_hp75_ram_module(*app));
    // The change has to turn the calculator off, yet afterwards it is paused, on and showing its
    // line as before.
    EXPECT_FALSE(app->machine.sim->running);
    EXPECT_FALSE(capricorn_is_off(*app->machine.sim));
    EXPECT_EQ(shown(), "A");
    EXPECT_EQ(qd_hp75_port_label(*app, 1), "Empty");
    EXPECT_EQ(qd_hp75_port_change(*app, 1, "NONE.BIN"), "The module file cannot be read.");
    EXPECT_EQ(qd_hp75_ram_change(*app, false), "");
    EXPECT_EQ(shown(), "") << "its memory went with a part of it";
}

// The key that was to turn it off is pressed in vain, and does nothing later either.
TEST_F(Hp75Calculator, StaysOnWhenAProgramKeepsItFromAChange) {
    constexpr uint16_t program = 0x9000;
    hp75_machine& m = *capricorn_machine(*app->machine.sim);
    for (const bool takes_keys : {false, true}) {
        hp75_poke(m, program, 0xF0);  // a jump to itself
        // F0 is the jump and FE its distance, -2, counted from the byte after it: 9002 less 2 is
        // 9000.
        hp75_poke(m, program + 1, 0xFE);
        m.cpu.set_pc(program);
        m.light_sleep = false;
        // The loop goes on in both rounds, whether interrupts are let in or not, so the change has
        // to give up and say so.
        m.interrupts = takes_keys;
        m.clock.comparator_status = 0;
        EXPECT_EQ(qd_hp75_ram_change(*app, true),
                  "The HP-75 did not turn off. Stop what it is doing (ATTN) and try again.");
        hp75_wake(m);  // the program ends
        run(0.2);
        EXPECT_FALSE(capricorn_is_off(*app->machine.sim)) << takes_keys;
    }
}

// Two files of one name: both can be plugged in, and a saved state finds each again.
TEST_F(Hp75Calculator, KeepsModulesFromElsewhere) {
    const fs::path elsewhere = fs::path(testing::TempDir()) / "hp75_elsewhere";
    settings().user_modules = elsewhere / "modules";
    for (const char byte : {'a', 'b'}) {
        const fs::path folder = elsewhere / std::string(1, byte);
        fs::create_directories(folder);
        std::ofstream(folder / "Übung.bin") << std::string(8192, byte);
    }
    // 20000 lies between 16384 and 24576, the sizes of two and three blocks of 8 KB.
    std::ofstream(elsewhere / "ODD.BIN") << std::string(20000, 'x');
    EXPECT_EQ(qd_hp75_port_change(*app, 1, elsewhere / "ODD.BIN"),
              "An HP-75 ROM module is 8, 16, 24 or 32 KB; this file is 20000 bytes.");
    EXPECT_FALSE(fs::exists(settings().user_modules)) << "nothing is kept of what is no module";
    EXPECT_EQ(qd_hp75_port_change(*app, 1, elsewhere / "a" / "Übung.bin"), "");
    EXPECT_EQ(qd_hp75_port_change(*app, 2, elsewhere / "b" / "Übung.bin"), "");
    EXPECT_EQ(qd_hp75_port_label(*app, 2), "Übung-2.bin");
    const std::string state = elsewhere / "hp75.qsv";
    ASSERT_TRUE(qd_state_save(*app, state));
    open("75c.kml");
    EXPECT_EQ(qd_hp75_port_label(*app, 2), "Empty");
    ASSERT_TRUE(qd_state_restore(*app, state)) << qd_state_notice();
    const auto& modules = capricorn_machine(*app->machine.sim)->memory.modules;
    // The first byte tells the two files apart: port 2 must hold the one from folder b, not the
    // other of the same name.
    EXPECT_TRUE(std::ranges::any_of(modules, [](const hp75_module& module) {
        return module.port == 2 && module.image[0] == 'b';
    }));
    // The settings outlive this test, so the folder is forgotten before it is removed.
    settings().user_modules.clear();
    fs::remove_all(elsewhere);
}

TEST_F(Hp75Calculator, ComesBackFromItsSavedState) {
    const std::string state = fs::path(testing::TempDir()) / "hp75.qsv";
    hp75_device_settings devices;
    // One printer and one drive make the two devices counted after the state is restored.
    devices.printer = devices.drives[0].on = true;
    hp75_set_devices(*app, devices);
    press('a');
    press('b');
    ASSERT_TRUE(qd_state_save(*app, state));
    press('c');
    ASSERT_TRUE(qd_state_restore(*app, state)) << qd_state_notice();
    EXPECT_EQ(shown(), "AB");
    EXPECT_EQ(capricorn_machine(*app->machine.sim)->hpil.devices.size(), 2u);
    press('d');
    // The D after AB shows that the calculator runs on from the saved state and does not merely
    // show it.
    EXPECT_EQ(shown(), "ABD");
    fs::remove(state);
}

// Its owner has found another one of its ROMs. Switching it off and on would clear its files.
TEST_F(Hp75Calculator, GoesOnWithMoreRomsThanBefore) {
    const fs::path folder = fs::path(testing::TempDir()) / "hp75_more_roms";
    // A copy, so that the added ROM does not stay among the files that other tests use.
    fs::copy(faces, folder, fs::copy_options::recursive);
    press('a');
    ASSERT_TRUE(qd_state_save(*app, folder / "hp75.qsv"));
    std::ofstream(folder / "roms" / "ALTROM1D.BIN") << std::string(8192, 'x');
    app = qd_open(folder / "75c.kml", error);
    ASSERT_TRUE(app) << error;
    ASSERT_TRUE(qd_state_restore(*app, folder / "hp75.qsv")) << qd_state_notice();
    EXPECT_EQ(qd_state_notice(), "");
    EXPECT_EQ(shown(), "A");
    fs::remove_all(folder);
}

TEST_F(Hp75Calculator, WithoutRomsShowsWhatIsMissing) {
    const fs::path folder = fs::path(testing::TempDir()) / "hp75_no_roms" / "75";
    fs::create_directories(folder);
    // These three files, with no roms folder beside them, are enough to open the calculator, so
    // the lack is told on its display and is no error of qd_open.
    for (const char* file : {"75c.kml", "75c.face", "75c.qcf"})
        fs::copy(fs::path(faces) / file, folder, fs::copy_options::overwrite_existing);
    app = qd_open(folder / "75c.kml", error);
    ASSERT_TRUE(app) << error;
    run(0.2);
    EXPECT_EQ(shown(), "HP-75 ROMs missing (75c/roms)");
    EXPECT_FALSE(qd_save_ready(*app)) << "nothing may take the place of the real state";
    fs::remove_all(folder.parent_path());
}

}  // namespace
