// Programs go into a machine that runs microcode, with all its delays.
#include <gtest/gtest.h>

#include <fstream>

#include "base/text.h"
#include "core/app.h"
#include "core/calculator.h"
#include "core/display_text.h"
#include "listing/catalog.h"
#include "programs/editor.h"
#include "programs/key_script.h"
#include "programs/loader.h"
#include "programs/readback.h"

namespace {
struct Keyed : testing::Test {
    std::unique_ptr<qdq_app> app;
    void SetUp() override {
        std::string error;
        app = qd_open(KEYED_SKIN, error);
        ASSERT_TRUE(app) << error;
        // The microcode needs simulated time after power-on before it can take keys.
        sim_advance(*app->machine.sim, 40000);
    }
    std::string shown() const { return std::string(trim(qd_display_text(*app))); }
};

TEST_F(Keyed, ShowsStepsAsTheyAreKeyed) {
    // Each line presses keys and compares the display after "=>". In program mode that is the step
    // number and the key codes, so GTO 07 at step 03 reads 03 13 07. After f CHS the program is
    // empty, and an empty step holds GTO 00, shown as 13 00.
    const auto result = qd_script_run(*app,
                                      "switch: 1 1\nkeys: 5 => 0.00\nswitch: 1 0\n"
                                      "keys: x≷y => 01 21\nkeys: f SST 2 => 02 14 11 02\n"
                                      "keys: GTO 07 => 03 13 07\nkeys: BST => 02 14 11 02\n"
                                      "keys: STO + 3 => 03 23 51 03\nkeys: f CHS => 00\n"
                                      "keys: SST => 01 13 00");
    EXPECT_EQ(result.code, 0) << result.message << "\n" << result.log;
}

TEST_F(Keyed, HasRoomForTheNameOfAnotherModel) {
    // A copy, so the face of the open calculator is not changed.
    auto layout = app->view.shown.build.layout;
    ASSERT_TRUE(qd_face_apply_guise({nullptr, "HP-29C", {}}, layout));
    for (const auto& item : layout.items) EXPECT_NE(item.text, "25");
    EXPECT_EQ(layout.items.back().text, "HP-29C");
    // The longer name does not fit where the old one was; it has to stand below the last key.
    EXPECT_GT(layout.items.back().y, layout.keys.back().rect.bottom());
}

TEST_F(Keyed, TakesEveryInstructionOfAnHP25) {
    const auto& catalog = qd_progmem_mnemonic_catalog("25");
    // The machine holds 49 steps, so the catalog goes in by groups of that size, the last one
    // perhaps shorter.
    for (size_t first = 0; first < catalog.size(); first += 49) {
        qd_program program;
        program.model = "25";
        program.steps.assign(
            catalog.begin() + static_cast<long>(first),
            catalog.begin() + static_cast<long>(std::min(first + 49, catalog.size())));
        translation_report report;
        ASSERT_EQ(qd_program_load(*app, program, {}, report), 0) << report.message;
        const auto read = qd_program_snapshot_readback(*app, 99);
        ASSERT_TRUE(read);
        // The readback has the whole memory even after a short group; only the steps that were
        // loaded are compared.
        EXPECT_EQ(read->size(), 49u);
        // The index counts from 0 but the step numbers from 1, hence the added one.
        for (size_t i = 0; i < program.steps.size(); ++i)
            EXPECT_TRUE(shows((*read)[i], program.steps[i], 0, static_cast<int>(i) + 1))
                << shown_text((*read)[i]);
    }
}

TEST_F(Keyed, IsEditedAndSteppedThrough) {
    qd_editor editor;
    ASSERT_TRUE(editor.open(*app, 0)) << editor.message;
    // Edits change only the draft, where row 0 is step 01; apply() keys them into the machine.
    EXPECT_TRUE(editor.edit("replace", 0, "x²"));
    ASSERT_TRUE(editor.apply()) << editor.message;
    // After applying, the draft shows the step with its prefix, as the calculator has it.
    EXPECT_EQ(editor.draft().rows[0].text, "g x²");
    EXPECT_EQ(shown(), "0.00");
    // It always has 49 steps: new ones take the place of those without use.
    EXPECT_TRUE(editor.edit("insert", -1, "14 02"));
    EXPECT_EQ(editor.draft().rows[1].text, "f √x");
    // This goes in before row 0 and is deleted again at once, so x² and √x remain in front.
    EXPECT_TRUE(editor.edit("insert", 0, "R/S"));
    EXPECT_TRUE(editor.edit("delete", 0, ""));
    // The two insertions used up idle steps and left 49 rows; the deletion takes one away, and
    // applying fills it up again.
    EXPECT_EQ(editor.draft().rows.size(), 48u);
    ASSERT_TRUE(editor.apply()) << editor.message;
    EXPECT_EQ(editor.draft().rows.size(), 49u);
    EXPECT_EQ(editor.text(),
              "# model: 25\n01 15 02     X^2\n02 14 02     SQRT\n03 13 00     GTO 00\n");
    // Importing the text just exported must count as no change.
    EXPECT_TRUE(editor.import(editor.text(), true));
    EXPECT_FALSE(editor.pending()) << editor.message;
    // Asks the machine itself, by its keys, and not the editor's draft.
    const auto result = qd_script_run(*app, "switch: 1 0\nkeys: SST => 01 15 02");
    EXPECT_EQ(result.code, 0) << result.log;
}
}  // namespace
