// Programs and dumps of an open HP-41, by hand and by file.
#include <gtest/gtest.h>

#include "../engine/minimal_definition.h"
#include "../engine/module_writer.h"
#include "../engine/registers.h"
#include "../engine/temporary_file.h"
#include "base/files.h"
#include "base/sha256.h"
#include "core/app.h"
#include "engine/memory.h"
#include "engine/modules.h"
#include "made_up_hp41.h"
#include "programs/editor.h"
#include "programs/hp41/files.h"
#include "programs/hp41/memory.h"
#include "programs/hp41/rom_programs.h"
#include "programs/library.h"

namespace {

// A 41CX made from a minimal definition, and the app that the editor, the library and the file
// functions work on. Tests change memory through these and compare the catalog or the whole dump
// afterwards.
struct Hp41Memory : testing::Test {
    void open(const hp41_ram_image& ram = fresh_hp41()) {
        // The definition is needed just while the machine opens; the file is a local of this
        // function. A test may call open() again to go on with a fresh calculator.
        const temporary_file file(minimal_definition(minimal_platform_named("coconut"), "41cx"));
        std::string error;
        ASSERT_TRUE(machine_open(app.machine, file.path, error)) << error;
        sim_stop(sim());
        // Changes to memory are refused while awake is 1, as IsLeftAloneWhileAProgramRuns shows.
        set_registers(*sim().chips.front(), "awake=0");
        // The loop ends below 0x200, so extended memory is not filled from the image. Addresses
        // that the image does not have are left as they are.
        for (int address = 0; address < 0x200; ++address)
            if (ram.has(address)) sim_write_ram(sim(), address, ram[address]);
    }
    // This looks the handle up each time, because open() may have put another machine in its
    // place.
    sim_handle& sim() { return *app.machine.sim; }
    // The sizes count the label and the END. "AREA 13" is 8 bytes for LBL "AREA", two steps of one
    // byte and 3 for the END.
    std::string names() {
        std::string text;
        for (const auto& entry : qd_progmem_catalog(app))
            text += entry.name + " " + std::to_string(entry.bytes) + "; ";
        return text;
    }
    std::string all_memory() { return hp41_dump_text(sim()).value_or("none"); }

    qdq_app app;
    std::string message;
};

}  // namespace

TEST_F(Hp41Memory, IsEditedInTheProgramWindow) {
    open();
    qd_editor editor;
    ASSERT_TRUE(editor.open(app, 0)) << editor.message;
    // Empty memory can be opened as well; it gives a draft without rows, into which a listing can
    // be imported.
    EXPECT_TRUE(editor.draft().rows.empty());
    ASSERT_TRUE(editor.import("LBL \"AREA\"\nX^2\nPI\n*\nEND\nLBL \"TWO\"\n2 ; both\nEND\n"))
        << editor.message;
    ASSERT_TRUE(editor.apply()) << editor.message;
    // One import may bring several programs. AREA is 8 + 3 + 3 bytes, and TWO is 7 + 1 + 3.
    EXPECT_EQ(names(), "AREA 14; TWO 11; ");

    ASSERT_TRUE(editor.open(app, 1));
    EXPECT_NE(editor.text().find("2  # both"), std::string::npos) << editor.text();
    // The position -1 puts the step at the end of the program but before its END, so it becomes
    // row 2 after the label and the digit.
    ASSERT_TRUE(editor.edit("insert", -1, "GTO 05")) << editor.message;
    EXPECT_EQ(names(), "AREA 14; TWO 11; ") << "before Apply";
    ASSERT_TRUE(editor.apply()) << editor.message;
    // GTO 05 takes two bytes, which makes 13 of 11.
    EXPECT_EQ(names(), "AREA 14; TWO 13; ");
    EXPECT_EQ(editor.draft().rows[2].text, "GTO 05");

    ASSERT_TRUE(editor.new_program("NEW")) << editor.message;
    ASSERT_TRUE(editor.apply()) << editor.message;
    // A new program is a label and an END: 7 + 3 bytes.
    EXPECT_EQ(names(), "AREA 14; TWO 13; NEW 10; ");
    EXPECT_EQ(editor.draft().rows[0].text, "LBL \"NEW\"") << "it is the one that is shown";
    ASSERT_TRUE(editor.open(app, 0));
    // Each name breaks another rule: it is taken, it is a local label, it has a character that the
    // HP-41 lacks, or it has 8 characters.
    for (const auto& [name, reason] : {std::pair{"NEW", "That program name is already in use."},
                                       {"A",
                                        "That single letter is reserved for a local HP-41 "
                                        "label."},
                                       {"x", "Use HP-41 Alpha characters in the program name."},
                                       {"TOO LONG",
                                        "Enter an HP-41 program name of 1 to 7 "
                                        "characters."}}) {
        EXPECT_FALSE(editor.new_program(name));
        EXPECT_EQ(editor.message, reason);
    }
}

TEST_F(Hp41Memory, TellsOfPastedLinesThatMayBeNoSteps) {
    open();
    const std::string listing = "01 LBL \"AB\"\n02 SIN\n03 END\n\nXEQ \"AB\"";
    qd_editor editor;
    ASSERT_TRUE(editor.open(app, 0));
    ASSERT_TRUE(editor.import(listing)) << editor.message;
    EXPECT_TRUE(editor.message.ends_with("Line 5 became a step, though it has no number."));
    // With true the text is taken as the editor's own. Steps typed there need no number, so
    // nothing is said about them.
    ASSERT_TRUE(editor.import("# model: 41c\n" + listing, true)) << editor.message;
    EXPECT_EQ(editor.message.find("became"), std::string::npos) << "in the editor's own text";
}

// What Apply replaced comes back with Undo, also when others have changed meanwhile.
TEST_F(Hp41Memory, KeepsTheShownProgramWhenAnotherIsPasted) {
    open();
    qd_editor editor;
    ASSERT_TRUE(editor.open(app, 0));
    ASSERT_TRUE(editor.import("LBL \"AREA\"\nPI\n*\nEND\nLBL \"TWO\"\n2\nEND\n"));
    ASSERT_TRUE(editor.apply()) << editor.message;
    const std::string first = "AREA 13; TWO 11; ";
    ASSERT_EQ(names(), first);
    ASSERT_TRUE(editor.open(app, 0));

    ASSERT_TRUE(editor.import("LBL \"HYPOT\"\nR-P\nEND\n"));
    EXPECT_EQ(
        editor.message,
        "Pending import listing. 3 steps, 13 bytes. Apply writes the draft to the calculator.");
    // The index -1 says that the draft is a program that memory does not have yet. AREA, which was
    // shown before, is not what Apply will replace.
    EXPECT_EQ(editor.index(), -1);
    EXPECT_EQ(editor.new_name(), "HYPOT");
    ASSERT_TRUE(editor.apply()) << editor.message;
    EXPECT_EQ(names(), first + "HYPOT 13; ");
    EXPECT_EQ(editor.index(), 2);

    // Here a program of that name exists, so the draft replaces TWO wherever it is, and TWO keeps
    // its place in the catalog.
    ASSERT_TRUE(editor.import("LBL \"TWO\"\n2\nSQRT\nEND\n"));
    EXPECT_EQ(editor.message.substr(0, 38), "Pending import listing. Replaces TWO. ");
    ASSERT_TRUE(editor.apply()) << editor.message;
    EXPECT_EQ(names(), "AREA 13; TWO 12; HYPOT 13; ");

    // Somebody deletes AREA on the calculator.
    const auto clear = [&](hp41_ram_image& ram, std::string& reason) {
        // Writing no bytes in place of a program deletes it.
        return edit_program(ram, 0, {}, reason);
    };
    ASSERT_TRUE(change_hp41_memory(app, clear, message)) << message;
    // The editor shows TWO, which has not changed itself. Only its number went from 1 to 0 when
    // AREA was deleted, and the editor has to follow it.
    EXPECT_EQ(editor.changed_meanwhile(), false);
    EXPECT_EQ(editor.index(), 0) << "it is another one in the list now";
    ASSERT_TRUE(editor.open(app, 1)) << "looking at another one loses nothing";
    // false is Undo and true is Redo. The history is not tied to the program that was opened last,
    // so this goes back to TWO while HYPOT is shown.
    ASSERT_TRUE(editor.history(false));
    EXPECT_EQ(editor.message, "Undid import listing. Replaces TWO. 3 steps, 13 bytes.");
    ASSERT_TRUE(editor.apply()) << editor.message;
    EXPECT_EQ(names(), "TWO 11; HYPOT 13; ");
    ASSERT_TRUE(editor.history(false));
    // The step before leads to the draft that showed AREA. Apply refuses it and leaves memory
    // alone, because the program that it would write over is no longer there.
    EXPECT_FALSE(editor.apply()) << "that was AREA, which is gone";
    EXPECT_EQ(editor.message, "Error: Program changed on the calculator. Reload before applying.");
    EXPECT_EQ(names(), "TWO 11; HYPOT 13; ");
}

// Edits that were given up are gone, and those that were applied can still be taken back.
TEST_F(Hp41Memory, CanUndoWhatWasAppliedBeforeItIsReadAgain) {
    open();
    qd_editor editor;
    ASSERT_TRUE(editor.open(app, 0));
    ASSERT_TRUE(editor.import("LBL \"AREA\"\nPI\n*\nEND\n"));
    ASSERT_TRUE(editor.apply()) << editor.message;
    // Rows count from 0 here and steps from 1 in messages, so this is "delete step 2", the PI.
    ASSERT_TRUE(editor.edit("delete", 1, ""));
    ASSERT_TRUE(editor.apply()) << editor.message;
    const std::string applied = editor.text();
    for (const bool undo : {false, true}) {  // first
        // In the first turn && stops before history() is called. In the second turn the applied
        // deletion is undone first, and two edits are made on top of that.
        EXPECT_EQ(undo && editor.history(false), undo);
        ASSERT_TRUE(editor.edit("insert", 1, "SIN")) << editor.message;
        ASSERT_TRUE(editor.edit("insert", 1, "COS")) << editor.message;
        // Opening the program again drops the edits that were not applied. The text has to be that
        // of the calculator, and the next Undo has to be the deletion that was applied, in both
        // turns.
        ASSERT_TRUE(editor.open(app, 0));
        EXPECT_EQ(editor.text(), applied);
        EXPECT_FALSE(editor.pending());
        EXPECT_EQ(editor.action(false), "delete step 2");
        EXPECT_EQ(editor.action(true), "");
    }
    // The history survived both turns, so the PI can still come back: 12 bytes become 13.
    ASSERT_TRUE(editor.history(false));
    ASSERT_TRUE(editor.apply()) << editor.message;
    EXPECT_EQ(names(), "AREA 13; ");
}

// Memory was empty before it, and is not any more.
TEST_F(Hp41Memory, TakesBackTheFirstProgramOfAll) {
    open();
    qd_editor editor;
    ASSERT_TRUE(editor.open(app, 0) && editor.import("LBL \"ONE\"\n1\nEND\n"));
    ASSERT_TRUE(editor.apply()) << editor.message;
    // TWO comes in behind the editor's back. To undo the import of ONE is to delete it, and that
    // must not put back the empty memory of that time.
    ASSERT_TRUE(qd_hp41_import_raw_report(app, assembled("LBL \"TWO\", 2, END"), message));
    ASSERT_TRUE(editor.open(app, 1) && editor.history(false));
    EXPECT_TRUE(editor.apply()) << editor.message;
    EXPECT_EQ(names(), "TWO 11; ");
}

TEST_F(Hp41Memory, AsksAgainWhenAnotherProgramWouldGo) {
    open();
    // Two editors share one calculator, and each keeps its own draft and history.
    qd_editor editor, other;
    ASSERT_TRUE(editor.open(app, 0));
    ASSERT_TRUE(editor.import("LBL \"AREA\"\nPI\nEND\n"));
    ASSERT_TRUE(other.open(app, 0));
    ASSERT_TRUE(other.import("LBL \"AREA\"\nX^2\nPI\nEND\n"));
    ASSERT_TRUE(other.apply()) << other.message;
    // The draft was made when there was no AREA to replace. The first Apply therefore changes
    // nothing and tells what would go, and the second one counts as the answer.
    EXPECT_FALSE(editor.apply());
    EXPECT_EQ(editor.message,
              "Error: The calculator has other programs now. Replaces AREA. Apply again if that is "
              "right.");
    EXPECT_EQ(names(), "AREA 13; ");
    EXPECT_TRUE(editor.apply()) << editor.message;
    EXPECT_EQ(names(), "AREA 12; ");
}

TEST_F(Hp41Memory, DeletesAProgramWithoutSteps) {
    open();
    qd_editor editor;
    ASSERT_TRUE(editor.open(app, 0));
    ASSERT_TRUE(editor.import("LBL \"AREA\"\nPI\nEND\nLBL \"TWO\"\n2\nEND\n"));
    ASSERT_TRUE(editor.apply()) << editor.message;
    for (const char* left : {"TWO 11; ", ""}) {
        ASSERT_TRUE(editor.open(app, 0));
        // Row 0 is deleted three times, because the next row moves up: the label, the step and the
        // END.
        for (int step = 0; step < 3; ++step) ASSERT_TRUE(editor.edit("delete", 0, ""));
        // While something is left it was AREA that went, and in the last turn TWO.
        EXPECT_EQ(editor.message.substr(0, 32),
                  *left ? "Pending delete step 1. Deletes A" : "Pending delete step 1. Deletes T");
        ASSERT_TRUE(editor.apply()) << editor.message;
        EXPECT_EQ(names(), left);
    }
    // Each deletion is a step of its own in the history, so three are needed to bring TWO back
    // from an empty memory.
    for (int step = 0; step < 3; ++step) ASSERT_TRUE(editor.history(false));
    ASSERT_TRUE(editor.apply()) << editor.message;
    EXPECT_EQ(names(), "TWO 11; ");
    // An empty text means "delete this program" when it is the editor's own, but as a pasted
    // listing it is refused below.
    ASSERT_TRUE(editor.import("", true));
    ASSERT_TRUE(editor.apply()) << editor.message;
    EXPECT_EQ(names(), "");
    EXPECT_FALSE(editor.import(""));

    // The last one, which only the permanent END ends.
    ASSERT_TRUE(editor.import("LBL \"ONE\"\nEND\nLBL \"TWO\"\nEND\n"));
    ASSERT_TRUE(editor.apply()) << editor.message;
    ASSERT_TRUE(editor.open(app, 1));
    // Now TWO has no END of its own and shares the permanent one, which has to stay when the
    // program goes.
    ASSERT_TRUE(editor.import("LBL \"TWO\"\n.END.\n", true)) << editor.message;
    ASSERT_TRUE(editor.apply()) << editor.message;
    // This takes the label away and leaves just the .END., which counts as no program at all.
    ASSERT_TRUE(editor.edit("delete", 0, ""));
    EXPECT_TRUE(editor.apply()) << editor.message;
    EXPECT_EQ(names(), "ONE 10; ");

    for (int twice = 0; twice < 2; ++twice) {  // the second time there is nothing to delete
        // A heading without steps is handled like an empty text. The first turn deletes ONE.
        ASSERT_TRUE(editor.import("# model: 41cx\n", true)) << editor.message;
        EXPECT_TRUE(editor.apply()) << editor.message;
        EXPECT_EQ(names(), "");
    }
}

TEST_F(Hp41Memory, LeavesLabelsOnTheirKeys) {
    hp41_ram_image ram = fresh_hp41();
    hp41_bytes code = assembled("LBL \"KEY\", PI");
    // The fourth byte of a global label is the key it is assigned to: C0 00 F4, then the key, then
    // the three letters.
    code[3] = 0x0B;
    ASSERT_TRUE(append_programs(ram, code, message)) << message;
    open(ram);
    qd_editor editor;
    ASSERT_TRUE(editor.open(app, 0));
    // The key does not show in the listing, so it has to be fetched from memory when the text is
    // written back.
    EXPECT_EQ(editor.text(), "# model: 41cx\n01 LBL \"KEY\"\n02 PI\n03 END\n");
    ASSERT_TRUE(editor.import("LBL \"KEY\"\nLBL \"NEW\"\nSIN\nEND\n", true));
    ASSERT_TRUE(editor.apply()) << editor.message;
    // KEY keeps its key although the program was rewritten and got a second label.
    EXPECT_EQ(hp41_labels(qd_hp41_program_bytes(app, 0)).at(0).key, 0x0B);
    // Listings that were written with the bytes.
    ASSERT_TRUE(editor.import("BYTES C0 00 F4 0C 4B 45 59 ; global label\nPI\nEND\n"));
    ASSERT_TRUE(editor.apply()) << editor.message;
    // The listing is pasted, not the editor's own, and replaces KEY by its name. The key in its
    // bytes, 0C, wins over the 0B in memory.
    EXPECT_EQ(names(), "KEY 11; ");
    EXPECT_EQ(hp41_labels(qd_hp41_program_bytes(app, 0)).at(0).key, 0x0C);

    // Undo writes a program anew, and knows nothing of the key that it was given since.
    ASSERT_TRUE(editor.new_program("ABC") && editor.edit("insert", 1, "51") && editor.apply());
    // This stands for an assignment made on the calculator: it changes the key byte in memory and
    // nothing else, and the editor is not told.
    const auto assign = [&](size_t index, uint8_t key) {
        const auto change = [=](hp41_ram_image& memory, std::string& reason) {
            hp41_bytes program = hp41_chain(memory).program(index);
            program[3] = key;
            return edit_program(memory, index, program, reason);
        };
        return change_hp41_memory(app, change, message);
    };
    ASSERT_TRUE(assign(1, 0x0D)) << message;
    // The undone draft dates from before the assignment. Apply has to take the key from memory and
    // not from the history, or ABC would lose 0D.
    ASSERT_TRUE(editor.history(false) && editor.edit("insert", 1, "52") && editor.apply());
    EXPECT_EQ(keys_of(*hp41_memory(app)),
              (std::map<int, std::string>{{0x0C, "KEY"}, {0x0D, "ABC"}}));
    ASSERT_TRUE(editor.open(app, 0) && editor.edit("insert", 1, "51") && editor.apply());
    ASSERT_TRUE(assign(0, 0x0E)) << message;
    // The same without a further edit: Undo alone writes KEY anew, and it has to keep 0E.
    ASSERT_TRUE(editor.history(false) && editor.apply()) << editor.message;
    EXPECT_EQ(keys_of(*hp41_memory(app)),
              (std::map<int, std::string>{{0x0D, "ABC"}, {0x0E, "KEY"}}));
}

TEST_F(Hp41Memory, IsWrittenForTheHP41UCCompiler) {
    open();
    qd_editor editor;
    ASSERT_TRUE(editor.open(app, 0)) << editor.message;
    ASSERT_TRUE(editor.import("LBL \"AREA\"\nST+ 05\n12\n34\nX<>F\nRCLFLAG\nSF 1\n|-\"A↑\"\nR↓\n"))
        << editor.message;
    // The compiler gets lines without numbers that end in CR LF, with plain characters for arrows
    // and the append sign. The END is added, since the listing had none.
    EXPECT_EQ(editor.export_as("hp41uc"),
              "LBL \"AREA\"\r\nST+ 05\r\n12\r\n34\r\nX<>F\r\nRCLFLAG\r\nSF 01\r\n"
              ">\"A^\"\r\nRDN\r\nEND\r\n");
}

TEST_F(Hp41Memory, TakesListingsOfOtherCalculators) {
    open(fresh_hp41(40));
    qd_editor editor;
    ASSERT_TRUE(editor.open(app, 0));
    const char* text = "# model: 25\n# Squares x\n01 ENTER\n02 *  # by itself\n03 GTO 00\n";
    ASSERT_TRUE(editor.import(text)) << editor.message;
    // The heading comment has to stay above the first step, and that step is now the label that
    // the translation added.
    EXPECT_NE(editor.text().find("\n# Squares x\n01 LBL"), std::string::npos) << editor.text();
    EXPECT_NE(editor.text().find(" *  # by itself\n"), std::string::npos) << editor.text();
    // The HP-25 program has no label. It gets one so that XEQ can start it, and the message has to
    // name it.
    EXPECT_NE(editor.message.find("Translated HP-25 to HP-41. Run with XEQ \"LIBAAAA\"."),
              std::string::npos)
        << editor.message;
    ASSERT_TRUE(editor.apply()) << editor.message;
    EXPECT_EQ(names().substr(0, 8), "LIBAAAA ");
    ASSERT_TRUE(editor.import(text));
    ASSERT_TRUE(editor.apply()) << editor.message;
    // The generated name avoids those in use. With the same name the second import would have
    // replaced the first program.
    EXPECT_NE(names().find("LIBAAAB "), std::string::npos) << "the first one stays";

    // The model may be given with or without # and under either spelling.
    for (const std::string header : {"title: Dozens\nmodel: 67\n", "# Model: HP-67/97\n"}) {
        ASSERT_TRUE(editor.import(header + "01 LBL A  # starts\n02 1\n03 2\n04 *\n05 RTN\n"));
        // The HP-67 keys digits as single steps, so 1 and 2 become the one number 12, and the
        // comment moves along with the label.
        EXPECT_NE(editor.text().find("LBL 10  # starts\n03 12\n"), std::string::npos)
            << header << editor.text();
    }
    EXPECT_TRUE(editor.import("# Model: HP-67/97/41C\n01 LBL \"AREA\"\n02 X^2\n03 END\n"))
        << editor.message;
}

TEST_F(Hp41Memory, TakesProgramsOfTheLibrary) {
    open(fresh_hp41(40));
    const std::string listing = "# About it\nLBL \"AREA\"\nX^2 ; squared\nPI\n*\n";
    // The stream is a temporary and closes at the end of the statement, so the whole text is on
    // disk before the library reads it.
    std::ofstream(testing::TempDir() + "area.txt") << listing;
    qd_program_library library{testing::TempDir(), {}, {{}, {}}};
    library.programs[0].title = "Area";
    library.programs[0].model = "41c";
    library.programs[0].format = program_format::hp41;
    library.programs[0].file = "area.txt";
    // The checksum is taken from the same string that was written to the file, so the two agree.
    library.programs[0].sha256 = sha_256_text(calc_sha_256(listing));
    const std::string other = "# model: 25\n01 ENTER\n02 *  # by itself\n03 GTO 00\n";
    std::ofstream(testing::TempDir() + "square.txt") << other;
    // The copy takes over the title, so both entries are called Area. The second one differs in
    // its model, its format and its file.
    library.programs[1] = library.programs[0];
    library.programs[1].model = "25";
    library.programs[1].format = program_format::listing;
    library.programs[1].file = "square.txt";
    library.programs[1].sha256 = sha_256_text(calc_sha_256(other));

    translation_report report;
    // The plan says what would happen and what to ask; it is the load that changes memory.
    auto plan = qd_program_library_plan(app, library, 0);
    EXPECT_EQ(plan.kind, qd_program_plan::adds);
    EXPECT_EQ(plan.text,
              "Import \"Area\" into program memory?\n\nSIZE none; the program is appended to the "
              "catalog.");
    // The fourth argument says whether a program of the same name is to be replaced. Here there is
    // none yet. 0 means success.
    ASSERT_EQ(qd_program_library_load(app, library, 0, true, report), 0) << report.message;
    EXPECT_EQ(report.message, "Loaded into program memory.");
    plan = qd_program_library_plan(app, library, 0);
    EXPECT_EQ(plan.kind, qd_program_plan::may_clear);
    EXPECT_EQ(plan.text,
              "\"AREA\" already in program memory.\n\nThe HP-41 runs only one of two programs with "
              "the same name.\n\nYes: replace it with \"Area\".  No: keep both.");
    // A key is assigned between the two loads, so that the replacement has something to lose.
    const auto assign = [](hp41_ram_image& ram, std::string& reason) {
        hp41_bytes code = hp41_chain(ram).program(0);
        code[3] = 0x0B;
        return edit_program(ram, 0, code, reason);
    };
    ASSERT_TRUE(change_hp41_memory(app, assign, message)) << message;
    ASSERT_EQ(qd_program_library_load(app, library, 0, true, report), 0) << report.message;
    EXPECT_EQ(report.message,
              "Loaded into program memory; the program with the same name was replaced.");
    // One program remains, of 8 + 3 + 3 bytes, and not two of the same name.
    EXPECT_EQ(names(), "AREA 14; ");
    EXPECT_EQ(keys_of(*hp41_memory(app)), (std::map<int, std::string>{{0x0B, "AREA"}}));
    qd_editor editor;
    ASSERT_TRUE(editor.open(app, 0));
    EXPECT_NE(editor.text().find("X^2  # squared"), std::string::npos) << editor.text();

    ASSERT_EQ(qd_program_library_load(app, library, 1, true, report), 0) << report.message;
    EXPECT_NE(report.message.find("Run with XEQ \"LIB"), std::string::npos) << report.message;
    EXPECT_EQ(qd_progmem_catalog(app).size(), 2u);
    ASSERT_TRUE(editor.open(app, 1));
    EXPECT_NE(editor.text().find("*  # by itself"), std::string::npos) << editor.text();

    open();
    ASSERT_TRUE(qd_hp41_import_raw_report(
        app, assembled("LBL \"MAIN\", XEQ \"AREA\", RTN, LBL \"AREA\", X^2, END"), message));
    // AREA is now a label inside MAIN. To replace it means to delete the whole program around it,
    // and the question has to say so.
    plan = qd_program_library_plan(app, library, 0);
    EXPECT_NE(plan.text.find("which deletes all of \"MAIN\".  No"), std::string::npos) << plan.text;
    open(fresh_hp41(40));

    // Only the reader knows what some functions of the HP-67 are on this calculator.
    const std::string cards = "# model: 67\n001 LBL A\n002 MERGE\n003 RTN\n";
    std::ofstream(testing::TempDir() + "merge.txt") << cards;
    library.programs.push_back(library.programs[1]);
    // This entry has the listing format of the one it was copied from, so it is translated as
    // well.
    library.programs[2].model = "67";
    library.programs[2].file = "merge.txt";
    library.programs[2].sha256 = sha_256_text(calc_sha_256(cards));
    plan = qd_program_library_plan(app, library, 2);
    // MERGE needs a function of the card reader, and none is plugged in. The plan refuses already,
    // before anything is loaded.
    EXPECT_EQ(plan.kind, qd_program_plan::refused);
    EXPECT_TRUE(
        plan.text.ends_with(" Install the 82104A Card Reader for this listing. Use the "
                            "listing on an HP-67 or load HP-41 RAW code."))
        << plan.text;
    // Of the 320 registers from 0xC0 to 0x1FF all but two hold data. One of these has the .END.,
    // and the other is free. AREA with 14 bytes needs two, so one more is asked for.
    open(fresh_hp41(0x200 - 0xC0 - 2));  // a register is free
    ASSERT_FALSE(qd_program_library_load(app, library, 0, true, report) == 0);
    EXPECT_EQ(report.message,
              "Not enough program memory: 1 more register(s) needed. Set a smaller SIZE and load "
              "again.");
    // A load that does not fit leaves no part of the program behind.
    EXPECT_EQ(names(), "");
}

TEST_F(Hp41Memory, TakesANewVersionWhereOnlyOneFits) {
    const auto listing = [](size_t steps) {
        std::string text = "LBL \"AREA\"\n";
        for (size_t i = 0; i < steps; ++i) text += "PI\n";
        return text;
    };
    qd_program_library library{testing::TempDir(), {}, {{}, {}}};
    for (const size_t steps : {20u, 40u}) {
        // The steps also choose the entry: 20 / 40 is 0 and 40 / 40 is 1.
        auto& entry = library.programs[steps / 40];
        entry.title = "Area";
        entry.model = "41c";
        entry.format = program_format::hp41;
        entry.file = "area" + std::to_string(steps) + ".txt";
        entry.sha256 = sha_256_text(calc_sha_256(listing(steps)));
        entry.bytes = static_cast<int>(steps) + 11;  // with its label and END
        std::ofstream(testing::TempDir() + entry.file) << listing(steps);
    }
    // Six registers are left for programs. One has the .END., and the other five of 7 bytes make
    // the 35.
    open(fresh_hp41(0x200 - 0xC0 - 6));  // 35 bytes are free
    translation_report report;
    ASSERT_EQ(qd_program_library_load(app, library, 0, false, report), 0) << report.message;
    const std::string before = all_memory();

    EXPECT_EQ(qd_program_library_plan(app, library, 0).kind, qd_program_plan::may_clear)
        << "what it replaces makes room";
    // With false both programs would have to stay. The first took 31 of the 35 bytes, so there is
    // no room for another 31.
    ASSERT_FALSE(qd_program_library_load(app, library, 0, false, report) == 0);
    EXPECT_EQ(report.message.substr(0, 37), "Not enough program memory: 31 bytes, ");
    // The long version has 51 bytes and needs 8 registers. The replaced program gives back its
    // own, but that makes 5, so 3 more are needed.
    ASSERT_FALSE(qd_program_library_load(app, library, 1, true, report) == 0);
    EXPECT_EQ(report.message,
              "Not enough program memory: 3 more register(s) needed even with the program of the "
              "same name replaced. Set a smaller SIZE and load again.");
    // Neither refusal may have removed the old program in order to make room.
    EXPECT_EQ(all_memory(), before);
    // This is the case that depends on the order: the new version fits only if the old one is
    // taken out first.
    ASSERT_EQ(qd_program_library_load(app, library, 0, true, report), 0) << report.message;
    EXPECT_EQ(names(), "AREA 31; ");
}

TEST_F(Hp41Memory, IsLeftAloneWhileAProgramRuns) {
    open();
    // The second state sets s back to 0, so that awake alone is the reason for the other message.
    for (const auto& [state, reason] :
         {std::pair{"s=2000", "Stop the HP-41 user program"}, {"s=0 awake=1", "Resume the"}}) {
        set_registers(*sim().chips.front(), state);
        const std::string before = all_memory();
        EXPECT_FALSE(qd_hp41_import_raw_report(app, assembled("LBL \"AB\""), message));
        EXPECT_NE(message.find(reason), std::string::npos) << message;
        EXPECT_EQ(all_memory(), before);
    }
}

TEST_F(Hp41Memory, GoesToRawFilesAndComesBack) {
    open();
    ASSERT_TRUE(qd_hp41_import_raw_report(
        app, assembled("LBL \"AB\", 12, +, END\nLBL \"CD\", GTO 01, END"), message));
    EXPECT_EQ(message, "Imported 2 programs.");
    const std::string path = testing::TempDir() + "programs.raw";
    ASSERT_TRUE(qd_hp41_export_raw(app, path));
    // The file has to bring everything back into a calculator that knows nothing of the programs.
    open();
    ASSERT_TRUE(qd_hp41_import_raw_file_report(app, path, message)) << message;
    // AB is 6 + 2 + 1 + 3 bytes and CD is 6 + 2 + 3.
    EXPECT_EQ(names(), "AB 12; CD 11; ");

    // The files go into the same calculator one after the other. What follows the last END is left
    // out, and it is reported if it looks like the beginning of a program. In "long.raw" the text
    // after the @ signs ends at its zero byte, so just C0 is added and there is no END.
    // "large.raw" gives the length 3 and has a whole one.
    const struct {
        const char* name;
        std::string bytes;
        const char* message;
    } files[]{
        {"listing.TXT", "01 LBL \"EF\"\n02 PI\n", "Imported 1 program."},
        {"filled.raw", std::string("@\xC0\0\x0D\x77\0\0\0\0", 9), "Imported 1 program."},
        {"cut.raw", std::string("@\xC0\0\x0D\xC0\0\xF5\0AREA@", 13),
         "Imported 1 program. The last program has no END and was left out: the file is not "
         "whole."},
        {"none.raw", "@@@", "The file contains no usable HP-41 program."},
        {"long.raw", std::string(2000, '@') + "\xC0\x00\x0D" + std::string(),
         "The file contains no usable HP-41 program."},
        {"large.raw", std::string(2500, '@') + std::string("\xC0\x00\x0D", 3),
         "Not enough program memory: 62 more register(s) needed."},
    };
    for (const auto& file : files) {
        const std::string at = testing::TempDir() + file.name;
        std::ofstream(at, std::ios::binary) << file.bytes;
        // The result is not looked at, since the message tells success and refusal apart.
        qd_hp41_import_raw_file_report(app, at, message);
        EXPECT_EQ(message, file.message) << file.name;
    }
}

TEST_F(Hp41Memory, GoesToADumpAndComesBack) {
    open();
    // The processor's registers get values of their own, so that the dump has to carry more than
    // memory.
    set_registers(*sim().chips.front(), "a=123 g=5 s=21");
    const std::string before = all_memory();
    EXPECT_EQ(before.substr(0, 5), "DM41\n");
    // Another SIZE makes this calculator differ from the dump; otherwise an import that does
    // nothing would pass too.
    open(fresh_hp41(100));
    ASSERT_NE(all_memory(), before);
    ASSERT_TRUE(qd_hp41_import_dump(app, before, message)) << message;
    EXPECT_EQ(all_memory(), before);
    // The calculator is asleep after the import, so its memory can be changed right away.
    EXPECT_EQ(sim_register(*sim().chips.front(), "awake"), 0u);

    const std::string cpu = before.substr(before.find("A: "));
    // Each text breaks one thing: the heading, a register that is cut off or given twice, the rows
    // with the pointers or those with the programs, a row of three registers, one from 3fd that
    // would reach 400, and an x among the digits.
    for (const std::string& damaged : {
             std::string("DM42\n") + cpu,
             "DM41\n" + cpu.substr(0, cpu.find("G: ")),
             "DM41\n" + cpu + "A: 00000000000000\n",
             "DM41\n" + before.substr(before.find("1ec ")),  // without pointers
             before.substr(0, before.find("1ec ")) + cpu,    // without programs
             "DM41\n0c0  00000000000000  00000000000000  00000000000000\n" + cpu,
             "DM41\n3fd  00000000000000  00000000000000  00000000000000  00000000000000\n" + cpu,
             "DM41\n0c0  0x000000000000  00000000000000  00000000000000  00000000000000\n" + cpu,
         }) {
        message.clear();
        EXPECT_FALSE(qd_hp41_import_dump(app, damaged, message)) << damaged;
        EXPECT_NE(message, "");
        // A dump is taken as a whole or not at all, also when the damage comes late in the text.
        EXPECT_EQ(all_memory(), before);
    }
}

TEST_F(Hp41Memory, TellsTheLineAtThePointer) {
    open();
    ASSERT_TRUE(
        qd_hp41_import_raw_report(app, assembled("LBL \"AB\", END\n12, RCL 55, +, END"), message));
    // The image works out how a position in program memory is written in register 12, and just
    // this register goes back to the calculator.
    const auto at = [&](int position, bool exact) {
        auto ram = *hp41_memory(app);
        ram.set_pointer(position);
        sim_write_ram(sim(), 12, ram[12]);
        return qd_hp41_pointer_step(sim(), exact);
    };
    constexpr int second = 9;  // begins there
    // Programs count from 0 and steps from 1. The first program has 6 + 3 bytes, so the second one
    // begins at 9 with the number 12.
    EXPECT_EQ(at(second, true), (program_position{1, 1}));
    EXPECT_EQ(at(second + 2, true), (program_position{1, 2}));
    // The number takes bytes 9 and 10 and RCL 55 takes 11 and 12. Position 12 is inside a step:
    // the exact search gives nothing, and the other one gives the step around it.
    EXPECT_EQ(at(second + 3, true), program_position{});
    EXPECT_EQ(at(second + 3, false), (program_position{1, 2}));
}

TEST_F(Hp41Memory, HasProgramsInModules) {
    open();
    written_module file;
    file.with("A");
    auto& page = file.pages[0];
    page.empty = true;
    // Word 1 says that there are two functions, and each has two words from word 2 on. The second
    // entry, 0x201 and 0x00, leads to 0x100, where the program is put below. The first one is no
    // user program and must not appear in the catalog.
    page.words = {{0, 9}, {1, 2}, {2, 0x000}, {3, 0x90}, {4, 0x201}, {5, 0x00}};
    size_t address = 0x100;
    // The first word of each step has 0x100 added, so 0x172 is PI and 0x111, 0x12 are the two
    // digits of one number. The listing shows the codes without that mark.
    for (const int word : {0x1C0, 0x00, 0xF4, 0x00, 0x47, 0x4F, 0x4F, 0x172, 0x111, 0x12, 0x190,
                           0x37, 0x1C0, 0x00, 0x2F})
        page.words[address++] = word;
    std::string error;
    ASSERT_TRUE(sim_install_module(sim(), file.write("rom-programs.mod"), 2, false, error))
        << error;
    const auto programs = qd_hp41_rom_catalog(sim());
    ASSERT_EQ(programs.size(), 1u);
    EXPECT_EQ(programs[0].name, "GOO");
    // The module is in port 2, which begins at A000, and the program starts 0x100 words further
    // on. The id ends in this address, A100.
    EXPECT_EQ(programs[0].id, 0x1A100u);
    std::string text;
    const auto lines = qd_hp41_rom_listing(sim(), programs[0].id);
    ASSERT_TRUE(lines);
    for (const auto& line : *lines) text += line.text + " | " + line.codes + "\n";
    EXPECT_EQ(text,
              "LBL \"GOO\" | C0 00 F4 00 47 4F 4F\nPI | 72\n12 | 11 12\nRCL 55 | 90 37\n"
              ".END. | C0 00 2F\n");
    // An id has to name the start of a program; one word further on there is none.
    EXPECT_FALSE(qd_hp41_rom_listing(sim(), 0x1A101));

    sim_write_ram(sim(), 12, 0xA10A);
    // A10A is where RCL 55 begins, the fourth line after the label, PI and 12. A10B below is its
    // second word, so the exact search finds nothing there.
    EXPECT_EQ(qd_hp41_rom_step(sim(), true), (program_position{0x1A100, 4}));
    sim_write_ram(sim(), 12, 0xA10B);
    EXPECT_EQ(qd_hp41_rom_step(sim(), true), program_position{});
    EXPECT_EQ(qd_hp41_rom_step(sim(), false), (program_position{0x1A100, 4}));
}

TEST_F(Hp41Memory, KeepsCommentsOfProgramsThatGetOtherNumbers) {
    open();
    qd_editor editor;
    ASSERT_TRUE(editor.open(app, 0));
    ASSERT_TRUE(editor.import("LBL \"AA\" # first\nEND\nLBL \"BB\" # second\nEND\n"));
    ASSERT_TRUE(editor.apply()) << editor.message;
    // AA is deleted, and BB moves from number 1 to 0. Its comment has to move with it and must not
    // end up at CC, which gets number 1 next.
    ASSERT_TRUE(editor.open(app, 0) && editor.import("", true) && editor.apply());
    ASSERT_TRUE(editor.import("LBL \"CC\" # third\nEND\n") && editor.apply()) << editor.message;
    EXPECT_EQ(names(), "BB 9; CC 9; ");
    EXPECT_EQ(editor.text(), "# model: 41cx\n01 LBL \"CC\"  # third\n02 END\n");
    ASSERT_TRUE(editor.open(app, 0));
    EXPECT_EQ(editor.text(), "# model: 41cx\n01 LBL \"BB\"  # second\n02 END\n");

    // Undo brings back more than the program that it shows.
    ASSERT_TRUE(editor.import("LBL \"CC\"\nSIN\nEND\n") && editor.apply()) << editor.message;
    ASSERT_TRUE(editor.history(false) && editor.apply()) << editor.message;
    ASSERT_TRUE(editor.open(app, 1));
    EXPECT_EQ(editor.text(), "# model: 41cx\n01 LBL \"CC\"  # third\n02 END\n");
}

TEST_F(Hp41Memory, KeepsCommentsWhereAStepHasSeveralNames) {
    open();
    qd_editor editor;
    ASSERT_TRUE(editor.open(app, 0));
    ASSERT_TRUE(editor.import("# title: Area\nLBL \"AA\"  # entry\nEND\n") && editor.apply());
    for (const auto& choice : editor.choices())
        if (choice.text.ends_with("?")) editor.edit("insert", 1, codes_of(choice));
    ASSERT_TRUE(editor.edit("insert", 1, "F2 0D 41"));  // characters that a listing has not
    // With = in front this is the number 50; without it 50 would be taken as a code, as 59 below
    // gives SIN.
    ASSERT_TRUE(editor.edit("insert", 1, "=50"));
    EXPECT_FALSE(editor.edit("insert", 1, "=zzz9"));
    EXPECT_EQ(editor.message, "This calculator has no instruction \"zzz9\".");
    const std::string shown = editor.text();
    ASSERT_TRUE(editor.apply()) << editor.message;
    // The text has to be the same after it was written and read back, although bytes alone do not
    // tell which of several names was chosen.
    EXPECT_EQ(editor.text(), shown);
    EXPECT_TRUE(
        shown.starts_with("# model: 41cx\n# title: Area\n01 LBL \"AA\"  # entry\n02 50\n"
                          "03 BYTES F2 0D 41\n04 X"))
        << shown;

    // A label that has no text is written as bytes, which tell how far the one before is.
    ASSERT_TRUE(editor.import("LBL \"BB\"  # entry\nBYTES C0 00 F3 00 42 0C\nEND\n") &&
                editor.apply() && editor.edit("insert", 1, "59") && editor.apply())
        << editor.message;
    // SIN was inserted between the labels. The 6 bytes of LBL "BB" and this one make 7, a whole
    // register, so the distance in the second label is now C0 01. The listing has to show the new
    // bytes.
    const std::string text = editor.text();
    EXPECT_EQ(text,
              "# model: 41cx\n01 LBL \"BB\"  # entry\n02 SIN\n"
              "03 BYTES C0 01 F3 00 42 0C ; global label\n04 END\n");
    // The second text adds a comment to the line with bytes, behind the note that the editor puts
    // there itself. Both have to come back unchanged, with the note not doubled and not taken for
    // part of the comment.
    for (const std::string& typed :
         {text, text.substr(0, text.find("\n04")) + "  # mine\n04 END\n"}) {
        ASSERT_TRUE(editor.import(typed, true)) << editor.message;
        EXPECT_EQ(editor.text(), typed);
    }
}

TEST_F(Hp41Memory, TakesNoTypedNumberForThatOfAStep) {
    open();
    qd_editor editor;
    ASSERT_TRUE(editor.open(app, 0));
    ASSERT_TRUE(editor.import("LBL \"AA\"\nSIN\nCOS\nEND\n")) << editor.message;
    // This types a row into the editor's text just before step 03. A refused row leaves the draft
    // as it was, while an accepted one stays, and the next row goes above it.
    const auto typed = [&](const std::string& row) {
        std::string text = editor.text();
        return editor.import(text.insert(text.find("03 "), row + "\n"), true);
    };
    EXPECT_FALSE(typed("100 *"));
    EXPECT_EQ(editor.message,
              "Line 4: is 100 the number of the step, or keyed in? Write 0100 for the number, or "
              "each step in a line of its own.");
    for (const char* row : {"3 .5", "2 CHS"}) EXPECT_FALSE(typed(row)) << row;
    // The first are steps of another program.
    for (const char* row : {"41 STO 05\n42 +", "100  # percent", "03 *", "2 E3", "RCL 05"})
        EXPECT_TRUE(typed(row)) << row << ": " << editor.message;
    // The rows stand in reverse order, because each was put before the step that was 03 at that
    // time. The pasted 41 and 42 are gone, and the steps are numbered anew.
    EXPECT_NE(editor.text().find("03 RCL 05\n04 2 E3\n05 *\n06 100  # percent\n07 STO 05\n08 +\n"),
              std::string::npos)
        << editor.text();
    // A whole listing below the heading.
    EXPECT_TRUE(editor.import("# model: 41cx\n1 LBL \"BB\"\n2 SIN\n3 END\n", true))
        << editor.message;
    // Where the numbers go on, this is no -10.
    EXPECT_TRUE(
        editor.import("# model: 41cx\n01 LBL \"BB\"\n02 1\n03 2\n04 3\n05 4\n06 5\n07 6\n08 7\n"
                      "09 SIN\n10 CHS\n11 END\n"))
        << editor.message;
    // Here 10 follows 09, so it is the number of the step, and CHS stands alone.
    EXPECT_NE(editor.text().find("09 SIN\n10 CHS\n11 END\n"), std::string::npos);
}
