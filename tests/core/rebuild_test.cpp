/*
 * Checks what happens to an open calculator when its machine is replaced, reset, given other
 * firmware or copied. The fixture opens the small calculator and presses two keys, so that the
 * display register holds a value to compare before and after. A change that fails must leave the
 * old machine running with its memory and display, and one that succeeds must carry over or clear
 * exactly what the test names. Hooks in the global sockets let the tests watch, and are removed
 * after each test.
 */
#include "core/rebuild.h"

#include <gtest/gtest.h>

#include <new>

#include "base/files.h"
#include "core/calculator.h"
#include "core/copies.h"
#include "core/firmware.h"
#include "core/sockets.h"
#include "core/state_file.h"
#include "engine/beeper.h"
#include "engine/memory.h"
#include "families.h"

namespace {

// The small program writes the key code here, and its digit 1 takes its segments from the same
// register.
constexpr int display_register = 9;

// Fixture with one open calculator, which a test may exchange for another by open(). The folder is
// declared first and so outlives the calculator.
class Rebuild : public testing::Test {
protected:
    void SetUp() override {
        app = open(mini.path());
        // x 30 hits key 17 and x 80 hits key 36. The second code remains in the register, so a
        // later press(30) is sure to change it.
        press(30);
        press(80);
    }
    void TearDown() override { sockets() = {}; }
    std::unique_ptr<qdq_app> open(const std::string& path) {
        auto opened = qd_open(path, error);
        EXPECT_TRUE(opened) << error;
        return opened;
    }
    // The key goes down and up before any time passes, so even this short tap has to reach the
    // program. The 0.2 seconds let it run.
    void press(int x) {
        qd_pointer(*app, x, 120);
        qd_pointer_release(*app);
        qd_tick(*app, 0.2);
    }
    sim_handle& sim() { return *app->machine.sim; }
    // A register that cannot be read counts as 0, which is why tests first make sure that the
    // value is not 0.
    uint64_t shown() { return sim_read_ram(sim(), display_register).value_or(0); }

    const MiniCalculator mini;
    std::unique_ptr<qdq_app> app;
    std::string error;
};

TEST_F(Rebuild, LeavesTheCalculatorAsItWasWhenAnythingFails) {
    const uint64_t before = shown();
    ASSERT_NE(before, 0u);
    const sim_handle* machine = &sim();
    const auto display = app->machine.display;
    // 0x3000 would light segments a and b, so anything that leaks from the abandoned machine shows
    // up in the comparisons below.
    const auto spoil = [](sim_handle& fresh) { sim_write_ram(fresh, display_register, 0x3000); };
    const std::pair<const char*, MachineFill> faults[] = {
        {"No module.",
         [&](sim_handle& fresh, std::string& reason) {
             spoil(fresh);
             // The new machine runs for a while before the failure, so it has the chance to send a
             // display of its own.
             sim_advance(fresh, 1000);
             reason = "No module.";
             return false;
         }},
        {"Out of memory.",
         [&](sim_handle& fresh, std::string&) -> bool {
             spoil(fresh);
             // The exception must not escape, but end as an ordinary failure with its own message.
             throw std::bad_alloc();
         }},
    };
    for (const auto& [reason, fill] : faults) {
        EXPECT_FALSE(qd_reconfigure(*app, fill, error));
        EXPECT_EQ(error, reason);
    }
    EXPECT_FALSE(qd_reconfigure(*app, mini.root + "gone.qcf", faults[0].second, error));
    EXPECT_NE(error.find("gone.qcf"), std::string::npos) << error;

    // The very same object has to be there, not an equal copy.
    EXPECT_EQ(&sim(), machine);
    EXPECT_EQ(shown(), before);
    EXPECT_EQ(app->machine.display, display);
    press(30);
    EXPECT_NE(shown(), before) << "and it runs on";
}

sim_handle* bound_before = nullptr;
TEST_F(Rebuild, ReplacesTheMachineWithAllThatBelongsToIt) {
    // The hook runs when the new machine is already in place and the old one is not yet destroyed.
    // Reading the old one's chips relies on that order.
    sockets().machine_bound.push_back([](qdq_app& bound, sim_handle* before) {
        bound_before = before;
        EXPECT_NE(bound.machine.sim.get(), before);
        EXPECT_TRUE(!before || !before->chips.empty()) << "it still exists";
    });
    // Used later only as an address to compare, since the old machine is gone by then.
    const sim_handle* old = &sim();
    const unsigned restarts = app->machine.restarts;
    // The new machine never saw this key go down, so the list of held keys has to be empty
    // afterwards, and the late release must do no harm.
    qd_pointer(*app, 30, 120);  // held meanwhile
    ASSERT_TRUE(qd_reconfigure(
        *app, [](sim_handle&, std::string&) { return true; }, error));
    EXPECT_EQ(bound_before, old);
    EXPECT_TRUE(app->machine.keys_down.empty());
    EXPECT_NE(app->machine.restarts, restarts);
    qd_pointer_release(*app);
    press(80);
    const auto display = app->machine.display;
    press(30);
    EXPECT_NE(app->machine.display, display) << "the new one shows what it does";

    sim_stop(sim());
    ASSERT_TRUE(qd_reconfigure(
        *app, [](sim_handle&, std::string&) { return true; }, error));
    EXPECT_FALSE(sim().running) << "a calculator that stood still does so afterwards";
}

TEST_F(Rebuild, ResetsTheProcessorAndKeepsTheMemory) {
    const uint64_t before = shown();
    sim_write_ram(sim(), 10, 0x12340);
    qd_reset(*app);
    EXPECT_EQ(sim_register(*sim().chips.front(), "pc"), 0u);
    EXPECT_EQ(shown(), before);
    EXPECT_EQ(sim_get_switch(sim(), 0), 1) << "slides stay where they are";
}

TEST_F(Rebuild, GoesBackToTheFactory) {
    const std::string path = mini.root + "fresh.qsv";
    const uint64_t before = shown();
    // The fresh state cannot be written into a folder that does not exist, and the calculator must
    // then stay as it was.
    EXPECT_FALSE(qd_factory_reset(*app, mini.root + "no/where", error));
    EXPECT_EQ(shown(), before);
    qd_pointer(*app, 30, 120);
    EXPECT_FALSE(qd_factory_reset(*app, path, error)) << "a key is held";
    EXPECT_FALSE(file_exists(path));
    qd_pointer_release(*app);
    qd_tick(*app, 0.2);
    // Moved from 1, so that the check below can tell a slide left alone from one put back.
    sim_set_switch(sim(), 0, 0);
    ASSERT_TRUE(qd_factory_reset(*app, path, error)) << error;
    EXPECT_EQ(shown(), 0u);
    EXPECT_EQ(sim_get_switch(sim(), 0), 0);
    // Puts a value into the register again, so that the 0 after restoring can only come from the
    // saved file.
    press(30);
    EXPECT_TRUE(qd_state_restore(*app, path)) << qd_state_notice();
    EXPECT_EQ(shown(), 0u) << "the saved state is the fresh one";
}

TEST_F(Rebuild, ChangesTheFirmware) {
    families()[0].write(mini);
    const std::string folder = mini.root + "15c/";
    // All have the same valid contents, so only the name decides: 15c-192 is offered, while 12c
    // and 15c-other are not.
    for (const char* name : {"15c-192", "12c", "15c-other"})
        mini.write(std::string("15c/") + name + ".qcf", families()[0].definition);
    // Listed by its name although it has nothing usable in it; the failure comes only when it is
    // selected.
    mini.write("15c/15c-ce.qcf", "<calcdef/>");
    app = open(folder + "15c.kml");
    EXPECT_EQ(qd_firmware_names(*app), (std::vector<std::string>{"15c", "15c-ce", "15c-192"}));
    EXPECT_EQ(qd_firmware_label("15c-ce"), "15C CE (99 registers)");
    EXPECT_EQ(qd_firmware_label("34c-lp"), "Rezirorev LP");
    EXPECT_EQ(qd_firmware_label("15c-other"), "15c-other");

    // A mark that every refused change must leave alone and an accepted one must clear.
    sim_write_ram(sim(), 64, 7);
    // In turn: an unusable definition, another model, an unknown variant, a path out of the folder
    // and an empty name.
    for (const char* refused : {"15c-ce", "12c", "15c-other", "../mini/mini", ""}) {
        EXPECT_FALSE(qd_firmware_select(*app, refused, error)) << refused;
        EXPECT_EQ(sim_read_ram(sim(), 64), 7u);
    }
    const std::string before = mini.root + "before.qsv";
    ASSERT_TRUE(qd_state_save(*app, before));
    ASSERT_TRUE(qd_firmware_select(*app, "15c-192", error)) << error;
    EXPECT_EQ(sim_read_ram(sim(), 64), 0u) << "as by a change of batteries";
    EXPECT_EQ(qd_firmware_current(*app), "15c-192");
    EXPECT_EQ(qd_firmware_listing_model(*app), "15c-192");
    // The firmware changes, but the model stays, so the two must not be used for one another.
    EXPECT_EQ(qd_active_model(*app), "15c");
    ASSERT_TRUE(qd_state_restore(*app, before)) << qd_state_notice();
    EXPECT_EQ(qd_firmware_current(*app), "15c") << "a state brings its firmware";
    EXPECT_EQ(sim_read_ram(sim(), 64), 7u);

    const auto other = open(mini.path());
    EXPECT_EQ(qd_firmware_names(*other), std::vector<std::string>{"mini"});
}

TEST_F(Rebuild, TellsWhatCalculatorsHave) {
    const std::pair<const char*, unsigned> expected[] = {
        {"15c", 0},
        {"41c", capability::hp41},
        {"67", capability::card_reader},
        {"97", capability::card_reader | capability::printer},
        {"65", capability::card_reader},
        {"27", capability::printer | capability::infrared},  // on a low-power board
    };
    // The inner loop finds the family by name, so a model in the table is tested only if
    // families() has it too.
    for (const auto& [model, bits] : expected)
        for (const Family& family : families())
            if (std::string_view(family.model) == model) {
                family.write(mini);
                // The opened calculator is a temporary that lives until its capabilities have been
                // read.
                EXPECT_EQ(qd_capabilities(*open(family.path(mini))), bits) << model;
            }
}

bool card_returned = false;
TEST_F(Rebuild, HearsWhatChipsReport) {
    // The hook receives ownership of the card, which is destroyed when the hook returns.
    sockets().card_returned = [](qdq_app&, std::unique_ptr<crc_card> card) {
        card_returned = card != nullptr;
    };
    // The card is reported by a machine put in later, so a rebuild has to connect the new chips to
    // the hooks as well.
    ASSERT_TRUE(qd_reconfigure(
        *app, [](sim_handle&, std::string&) { return true; }, error));
    sim_send_chip_msg_to_gui(*sim().chips.front(), std::make_unique<crc_card>());
    EXPECT_TRUE(card_returned);
}

TEST_F(Rebuild, CopiesCalculatorsForTrials) {
    const uint64_t before = shown();
    const auto copy = qd_open_copy(*app, error);
    const auto keyboard = qd_open_for_keyboard(mini.path(), error);
    ASSERT_TRUE(copy && keyboard) << error;
    // Each copy gets a key on its own machine and must show something, silently, while the
    // register of the original keeps its value.
    for (const auto& one : {copy.get(), keyboard.get()}) {
        qd_tick(*one, 0.2);
        sim_key(*one->machine.sim, 17, true);
        qd_tick(*one, 0.2);
        EXPECT_NE(one->machine.display, segment_words{});
        EXPECT_TRUE(one->machine.sim->silent);
    }
    EXPECT_EQ(shown(), before);
    EXPECT_FALSE(qd_open_for_keyboard(mini.root + "none.kml", error));
}

}  // namespace
