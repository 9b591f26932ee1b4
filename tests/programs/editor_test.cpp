/*
 * Takes programs through the whole path of the editor, against a calculator whose program memory
 * the tests can clear or make busy. Opening reads a slot into a draft, imports and edits change
 * that draft, the history moves between drafts, and Apply writes to the calculator and refuses if
 * its program has changed since it was read. A model has to be opened before the editor is, and a
 * second editor on the same app plays the person who keys in something else meanwhile. Two tests
 * with random edits compare the result with what the edited lines or the draft said before.
 */
#include "programs/editor.h"

#include <random>
#include <sstream>

#include "keyed_double.h"
#include "programs/editor_commands.h"
#include "programs/stored_notes.h"

namespace {
// Each test gets its own editor, but the loops over models inside a test go on with the same one,
// so its history has to cope with the calculator being exchanged.
struct Editor : WithDouble {
    qd_editor editor;
    // Without the steps that only fill the memory.
    std::string rows() const {
        std::string text;
        const auto& draft = editor.draft();
        // The draft has a row for the filling too. With 98 rows of which 95 are unused, n runs
        // from 0 to 2. Adding to n, not subtracting from the size, keeps the unsigned numbers from
        // wrapping.
        for (size_t n = 0; n + static_cast<size_t>(draft.unused) < draft.rows.size(); ++n)
            text += draft.rows[n].text + "; ";
        return text;
    }
    // Leaves the listing applied, so nothing is pending. A failed ASSERT ends just this function:
    // the test that called it runs on with the failure noted.
    void start(const std::string& model, const std::string& listing) {
        open(model);
        ASSERT_TRUE(editor.open(*app, 0)) << editor.message;
        ASSERT_TRUE(editor.import(listing)) << editor.message;
        ASSERT_TRUE(editor.apply()) << editor.message;
    }
};

TEST_F(Editor, EditsWithUndoAndAppliesToTheCalculator) {
    start("29c", "LBL 1\nSIN\nR/S");
    EXPECT_EQ(editor.message, "Loaded and verified 3 steps.");
    EXPECT_FALSE(editor.pending());
    EXPECT_TRUE(editor.edit("insert", 1, "x²"));
    EXPECT_EQ(editor.message,
              "Pending insert step 2. 98 steps. Apply writes the draft to the calculator.");
    // Keycodes do as well as names: 14 53 is f cos on this model. Places count from 0 and the
    // steps in messages from 1, so place 2 is step 3.
    EXPECT_TRUE(editor.edit("replace", 2, "14 53"));
    EXPECT_TRUE(editor.edit("delete", 3, ""));
    EXPECT_EQ(rows(), "g LBL 1; g x²; f cos; ");
    // The first Undo brings back R/S, the second SIN in place of f cos. Redo puts f cos there
    // again, which leaves the delete as the next to redo.
    EXPECT_TRUE(editor.history(false));
    EXPECT_EQ(editor.message, "Undid delete step 4. 98 steps.");
    EXPECT_TRUE(editor.history(false));
    EXPECT_TRUE(editor.history(true));
    EXPECT_EQ(editor.action(true), "delete step 4");
    EXPECT_TRUE(editor.edit("replace", 0, "g LBL 1"));
    EXPECT_EQ(editor.message, "The draft already contains this step.");
    // Place -1 appends behind the last step in use, not at the end of memory: GTO 1 becomes step
    // 5, behind R/S.
    EXPECT_TRUE(editor.edit("insert", -1, "13 01"));
    EXPECT_FALSE(editor.history(true)) << "a new edit ends what could be redone";
    EXPECT_FALSE(editor.edit("insert", 0, "nonsense"));
    // Memory has 98 steps, so place 99 lies outside. The edit before it has a valid place, but no
    // step can be read from its text.
    EXPECT_FALSE(editor.edit("insert", 99, "SIN"));
    EXPECT_EQ(editor.message, "Select a step.");
    EXPECT_TRUE(editor.apply()) << editor.message;
    // A second editor reads the calculator afresh, which shows that Apply has written to memory
    // and not just marked the draft as applied.
    qd_editor again;
    EXPECT_TRUE(again.open(*app, 0));
    EXPECT_EQ(qd_progmem_rows(again.draft().rows), qd_progmem_rows(editor.draft().rows));
    EXPECT_EQ(rows(), "g LBL 1; g x²; f cos; R/S; GTO 1; ");
    // What was there before Apply can come back.
    EXPECT_FALSE(editor.pending());
    EXPECT_TRUE(editor.history(false));
    EXPECT_TRUE(editor.pending());
    EXPECT_TRUE(editor.edit("insert", 0, "SIN"));
    EXPECT_TRUE(editor.pending());
    EXPECT_TRUE(editor.apply()) << editor.message;
    // The other editor has to open again before it edits, or its Apply would be refused as well:
    // the program has changed since it last read it.
    EXPECT_TRUE(again.open(*app, 0));
    EXPECT_EQ(again.draft().rows.size() - static_cast<size_t>(again.draft().unused), 4u);
    // Somebody keys in another program meanwhile.
    EXPECT_TRUE(again.edit("delete", 0, ""));
    EXPECT_TRUE(again.apply()) << again.message;
    // This editor still goes by the program that it applied, so its Apply must refuse and not
    // overwrite what the other one has written.
    EXPECT_TRUE(editor.edit("delete", 1, ""));
    EXPECT_FALSE(editor.apply());
    EXPECT_EQ(editor.message, "Error: Program changed on the calculator. Reload before applying.");
}

TEST_F(Editor, TellsNothingOfACalculatorAtWork) {
    start("25", "SIN");
    // There are three answers: false for the same program, true for another one, and nullopt while
    // the calculator is busy and its program cannot be read.
    EXPECT_EQ(editor.changed_meanwhile(), false);
    EXPECT_TRUE(editor.edit("insert", 0, "COS"));
    sim_stop(*app->machine.sim);
    EXPECT_FALSE(editor.apply());
    EXPECT_EQ(editor.message, "Error: Resume the calculator before applying program memory.");
    sim_start(*app->machine.sim);
    memory().busy = uint64_t{1} << 62;
    EXPECT_EQ(editor.changed_meanwhile(), std::nullopt);
    memory().busy = 0;
    KeyedDouble::clear(memory());
    EXPECT_EQ(editor.changed_meanwhile(), true);
}

TEST_F(Editor, BringsBackAProgramThatTheCalculatorHasLost) {
    for (const char* model : {"25", "34c"}) {
        SCOPED_TRACE(model);
        start(model, "SIN\nCOS  # of it");
        const std::string text = editor.text();
        KeyedDouble::clear(memory());  // as when it was off
        // Opening an empty memory counts as a change of its own, named "clear program", with the
        // lost program before it. That is why Undo can bring it back although nobody edited
        // anything.
        ASSERT_TRUE(editor.open(*app, 0));
        EXPECT_EQ(rows(), "");
        EXPECT_FALSE(editor.pending());
        EXPECT_EQ(editor.action(false), "clear program");
        ASSERT_TRUE(editor.history(false) && editor.apply()) << editor.message;
        // The whole text is compared and not just the rows, so the comment at COS has to come back
        // too.
        EXPECT_EQ(editor.text(), text);
    }
}

TEST_F(Editor, BringsBackWhatApplyHasReplaced) {
    for (const char* model : {"15c", "25", "95c"}) {
        SCOPED_TRACE(model);
        start(model, "1\n2");
        ASSERT_TRUE(editor.import("3\n4") && editor.apply()) << editor.message;
        // Somebody keys in another program, which cannot be read while it runs.
        qd_editor other;
        ASSERT_TRUE(other.open(*app, 0) && other.import("5\n6") && other.apply());
        memory().busy = uint64_t{1} << 62;
        // An attempt to open that fails must leave the history alone, since the next one builds on
        // it.
        EXPECT_FALSE(editor.open(*app, 0));
        memory().busy = 0;
        ASSERT_TRUE(editor.open(*app, 0));
        // Six characters hold just the two steps. What some models show behind them, such as GTO
        // 00 on the HP-25, is left out of the comparison.
        EXPECT_EQ(rows().substr(0, 6), "5; 6; ");
        // What was read has taken the place of the applied 3 and 4, so Undo skips these and leads
        // to 1 and 2, the version before them.
        ASSERT_TRUE(editor.history(false) && editor.apply()) << editor.message;
        EXPECT_EQ(rows().substr(0, 6), "1; 2; ");
        ASSERT_TRUE(editor.history(true) && editor.apply()) << editor.message;
        EXPECT_EQ(rows().substr(0, 6), "5; 6; ");
    }
    // The history of an HP-95C is that of one slot.
    ASSERT_TRUE(editor.open(*app, 1));
    // Opening slot B starts a new history, so the changes of slot A cannot be undone into it.
    EXPECT_EQ(editor.action(false), "");
    // This listing fills two slots at once. The history of one slot could take back just half of
    // it, so nothing is offered for Undo.
    ASSERT_TRUE(editor.import("# model: 95c\nA-001 SIN\nB-001 COS") && editor.apply());
    EXPECT_EQ(editor.action(false), "");
}

TEST_F(Editor, KeepsBranchesAtTheirSteps) {
    start("25", "01 x⇄y\n02 GTO 04\n03 R↓\n04 GTO 01\n");
    // The new step 3 moves the old step 4 to 5, so GTO 04 becomes GTO 05. GTO 01 points in front
    // of the new step and stays.
    EXPECT_TRUE(editor.edit("insert", 2, "CHS"));
    EXPECT_EQ(rows(), "X⇄Y; GTO 05; CHS; R↓; GTO 01; ");
    // A step that a branch leads to cannot be deleted, as the branch would then lead to some other
    // step. Place 4 is step 5, the target of step 2.
    EXPECT_FALSE(editor.edit("delete", 4, ""));
    EXPECT_EQ(editor.message, "Step 2 branches to step 5, which the edit removes.");
    EXPECT_FALSE(editor.edit("delete", 0, ""));
    EXPECT_EQ(editor.message, "Step 5 branches to step 1, which the edit removes.");
    EXPECT_TRUE(editor.edit("replace", 2, "GTO 49"));
    // Inserting in front moves this branch to step 4 and its target from 49 to 50, one more than
    // the HP-25 has. The whole edit is refused.
    EXPECT_FALSE(editor.edit("insert", 0, "CHS"));
    EXPECT_EQ(editor.message, "Step 4's branch target becomes 50, outside program memory (1..49).");
}

TEST_F(Editor, CarriesCommentsWithTheirSteps) {
    const std::string listing =
        "# model: 15c\n# title: Roots\n# the start\n001 42,21,11  LBL A  # entry\n"
        "002 11        SQRT\n# the end\n";
    start("15c", listing);
    EXPECT_EQ(editor.text(), listing);
    // The comment beside LBL A goes with it, but the line above it passes to the step that is now
    // first.
    EXPECT_TRUE(editor.edit("delete", 0, ""));
    EXPECT_EQ(editor.text(),
              "# model: 15c\n# title: Roots\n# the start\n001 11        SQRT\n# the end\n");
    EXPECT_TRUE(editor.import(editor.text(), true));
    EXPECT_EQ(editor.message, "The draft already contains this listing.");
    EXPECT_TRUE(editor.history(false));
    // The line "# the start" belongs to LBL A and not to the top of the listing, so the new SIN
    // goes above it. The title stays on top.
    EXPECT_TRUE(editor.edit("insert", 0, "23"));
    EXPECT_TRUE(editor.apply()) << editor.message;
    EXPECT_EQ(editor.text(),
              "# model: 15c\n# title: Roots\n001 23        SIN\n# the start\n"
              "002 42,21,11  LBL A  # entry\n003 11        SQRT\n# the end\n");
    // They are part of the saved state.
    const auto saved = listing_notes_section.save(*app, *app->machine.sim);
    std::string error;
    // This app has not seen the listing, so the one entry that it saves again can come only from
    // the state that was read into it.
    qdq_app other;
    listing_notes_section.read(saved, error)(other);
    EXPECT_EQ(listing_notes_section.save(other, *app->machine.sim).at(0).children.size(), 1u);
}

// They are looked up by the steps, of which the calculator shows more than were keyed in.
TEST_F(Editor, KeepsCommentsWhereMemoryIsFilled) {
    for (const std::string listing : {
             "# model: 25\n# title: Square\n01 15 02     X^2  # of X\n02 13 00     GTO 00\n",
             "# model: 55\n# title: Square\n01 32   G  # of X\n02 42   X^2\n03 -00  GTO 00\n",
             "# model: 97\n# title: Square\n001 53         X^2  # of X\n002 51         R/S\n",
         }) {
        // "# model: " has nine characters, so the two behind them are the model.
        start(listing.substr(9, 2), listing);
        EXPECT_EQ(editor.text(), listing);
    }
}

TEST_F(Editor, InsertsStepsIntoMemoryFullOfStops) {
    for (const char* model : {"19c", "29c", "67", "97"}) {
        start(model, "LBL 1\nSIN\nRTN");
        // The rows include the stops that fill memory, so there are as many as the model can hold.
        // An insert must push out a stop instead of refusing for lack of room.
        const auto most = static_cast<size_t>(qd_program_max_steps(model));
        EXPECT_EQ(editor.draft().rows.size(), most) << model;
        EXPECT_TRUE(editor.edit("insert", 2, "COS")) << model << editor.message;
        // Appending goes behind RTN, the last step in use, and not behind the stops.
        EXPECT_TRUE(editor.edit("insert", -1, "TAN")) << model << editor.message;
        EXPECT_TRUE(editor.apply()) << model << editor.message;
        const std::string text = editor.text();
        EXPECT_EQ(std::ranges::count(text, '\n'), 7) << "its model, five steps and a stop:\n"
                                                     << text;
        // Exports leave out the filling too; with it they would have a line for nearly every step
        // of memory.
        EXPECT_LT(std::ranges::count(editor.export_as("rezirorev"), '\n'), 20) << model;
        // Place 20 is step 21. The stops in front of it now belong to the program, so the rows in
        // use grow from a handful to 21.
        EXPECT_TRUE(editor.edit("replace", 20, "SIN")) << model << editor.message;
        EXPECT_EQ(std::ranges::count(rows(), ';'), 21) << "up to the step among the stops";
    }
}

TEST_F(Editor, NamesAllErrorsOfAListing) {
    start("11c", "SIN");
    const auto before = rows();
    // Reading goes on behind a bad line, so that all errors are told at once: the message has the
    // first, errors() has them all. The draft stays as it was.
    EXPECT_FALSE(editor.import("LBL A\nwhat\nCOS\n99 98\nTAN"));
    EXPECT_EQ(editor.message, "Line 2: no keycode or mnemonic recognized for HP-11C.");
    EXPECT_EQ(editor.errors(),
              "Line 2: no keycode or mnemonic recognized for HP-11C.\n"
              "Line 4: no keycode or mnemonic recognized for HP-11C.");
    EXPECT_EQ(rows(), before);
    EXPECT_FALSE(editor.import("# card: see the manual\nCOS"));
    EXPECT_EQ(editor.message, "Line 1: invalid, duplicate or unknown HP-65 card field.");
    // A # in front makes even a numbered step a comment, so nothing is left to import.
    EXPECT_FALSE(editor.import("#01 LBL A\n#02 COS"));
    EXPECT_EQ(editor.message, "The listing has no steps.");
    EXPECT_EQ(rows(), before);
    // The listing to export is the text given here, not the draft, which holds SIN: 24 is the
    // keycode of COS.
    EXPECT_EQ(
        editor.export_edited_as("rlm", "COS"),
        "{\n  \"ID\": \"11C\",\n  \"TYPE\": \"MEMORY\",\n  \"LOGIC\": \"RPN\",\n  \"PRG\": {\n"
        "    \"001\": \"24\"\n  }\n}\n");
}

TEST_F(Editor, TakesRowsThatWereTypedIntoItsListing) {
    // The outcome is the rows if the listing is taken, or else the message of the refusal.
    const struct {
        std::string model, program, typed, outcome;  // behind the first step
    } rows_typed[]{
        {"15c", "LBL A\nSIN", "RCL 6", "f LBL A; RCL 6; SIN; "},
        {"15c", "LBL A\nSIN", "002 RCL 6", "f LBL A; RCL 6; SIN; "},
        {"15c", "LBL A\nSIN", "7", "f LBL A; 7; SIN; "},
        {"15c", "LBL A\nSIN", "2 7",
         "Line 3: is 2 the number of the step, or keyed in? Write 02 for the number, or each step "
         "in a line of its own."},
        {"15c", "LBL A\nSIN", "SIN COS", "Line 3: no keycode or mnemonic recognized for HP-15C."},
        {"25", "SIN\nCOS", "02 7", "f sin; 7; f cos; GTO 00; "},
        {"25", "SIN\nCOS", "15 02", "f sin; g x²; f cos; GTO 00; "},
        {"55", "1\n+", "SIN", "1; f; yˣ; +; GTO 00; "},  // f yˣ is SIN
        {"55", "1\n+", "02 31   F\n03 13   COS", "1; f; ¹/x; +; GTO 00; "},
        {"95c", "1\n2", "SIN", "1; f SIN; 2; "},
        // Nobody knows where the branch leads now.
        {"25", "01 SIN\n02 GTO 01", "COS",
         "Line 4: expected step 3, found 2. Steps branch to others by these numbers."},
    };
    for (const auto& [model, program, typed, outcome] : rows_typed) {
        SCOPED_TRACE(model + ": " + typed);
        start(model, program);
        std::string text = editor.text();
        text.insert(text.find('\n', text.find('\n') + 1) + 1, typed + "  # new\n");
        if (!editor.import(text, true)) {
            EXPECT_EQ(editor.message, outcome);
            continue;
        }
        EXPECT_EQ(rows(), outcome);
        EXPECT_NE(editor.text().find("  # new\n"), text.npos);
    }
    // Step 12 is a 4, or this is GSB 4 by its keycodes. A step 13 comes soon after.
    start("29c", "SIN\nCOS\nTAN\nSIN\nCOS\nTAN\nSIN\nCOS\nTAN\nSIN\nCOS\nTAN\nSIN\nCOS");
    for (const char* row : {"12 4\n", "13 4\n"}) {
        std::string text = editor.text();
        EXPECT_FALSE(editor.import(text.insert(text.find("12 "), row), true)) << row;
    }
}

TEST_F(Editor, TakesTheNameThatWasChangedInARow) {
    start("15c", "SIN\n2\nCOS");
    // Looks for the number of the row, then for the gap of two spaces behind it, then for the
    // name, which it replaces up to the end of the line. The old keycodes stay in front of the new
    // name, so the import has to see that the name is what was changed.
    const auto change = [&](const std::string& row, const std::string& name) {
        std::string text = editor.text();
        const size_t old = text.find_first_not_of(' ', text.find("  ", text.find(row)));
        return editor.import(text.replace(old, text.find('\n', old) - old, name), true);
    };
    EXPECT_TRUE(change("002", "7  # not 2")) << editor.message;
    EXPECT_TRUE(change("003", "STO 2")) << editor.message;
    EXPECT_EQ(rows(), "SIN; 7; STO 2; ");
    // One row may become two steps: CHS gets a place of its own, and STO 2 moves from step 3 to
    // step 4.
    EXPECT_TRUE(change("002", "7 CHS")) << editor.message;
    EXPECT_EQ(rows(), "SIN; 7; CHS; STO 2; ");
    // The keycode of SIN still stands in the row, but an unknown name must be refused, not ignored
    // in favour of the code.
    EXPECT_FALSE(change("001", "SNI"));
    EXPECT_EQ(editor.message, "Line 2: no keycode or mnemonic recognized for HP-15C.");
}

// Rows that were typed, moved, written twice and taken out. What is not refused is what they say.
TEST_F(Editor, NeverMistakesAnEditedListing) {
    std::mt19937 random(3);
    const auto below = [&](size_t n) { return random() % n; };
    int taken = 0;
    for (const char* model : {"15c", "25", "95c", "97"}) {
        open(model);
        for (int session = 0; session < 40; ++session) {
            // Nothing is applied in this test, so opening drops the draft of the last session and
            // starts from the memory as it was.
            ASSERT_TRUE(editor.open(*app, 0)) << editor.message;
            const auto& choices = editor.choices();
            // Draws again on GTO, since listings with branches are refused when their steps move,
            // and on R/S, which looks like the filling of an HP-97.
            const auto choice = [&] {
                for (;;)
                    if (const auto& one = choices[below(choices.size())];
                        one.text.find("GTO") == std::string::npos && one.text != "R/S")
                        return one;
            };
            for (size_t count = 2 + below(12); count > 0; --count)
                ASSERT_TRUE(editor.edit("insert", -1, codes_of(choice()))) << editor.message;
            std::vector<std::pair<std::string, std::string>> lines;  // with their steps
            std::istringstream text(editor.text());
            std::string header, line;
            // The header is read first, so each line left is one step. lines.size() is taken
            // before the line is added and is thus the index of its row.
            for (std::getline(text, header); std::getline(text, line);)
                lines.emplace_back(line, codes_of(editor.draft().rows[lines.size()]));
            for (size_t edits = 1 + below(3); edits > 0; --edits) {
                const size_t at = below(lines.size()), to = below(lines.size());
                const auto place = lines.begin() + static_cast<long>(at);
                const auto step = choice();
                // Writes the number of the place with none, one or two zeros in front: place 4
                // gives 5, 05 or 005. The import has to tell such a number from keycodes or
                // digits.
                const std::string number =
                    std::string(below(3), '0') + std::to_string(at + 1) + " ";
                switch (below(5)) {
                    case 0:
                        if (lines.size() > 1) lines.erase(place);
                        break;
                    case 1:
                        std::swap(lines[at], lines[to]);
                        break;
                    case 2:
                        lines.insert(place, std::pair(lines[to]));
                        break;
                    case 3:
                        lines.insert(place, {number + step.text, codes_of(step)});
                        break;
                    default:
                        lines.insert(place, {step.text, codes_of(step)});
                }
            }
            std::string edited = header + "\n", meant, read;
            for (const auto& [row, codes] : lines) edited += row + "\n", meant += codes + "; ";
            // A refusal is a fair answer to an ambiguous listing, so it is passed over. The count
            // makes sure that most of the 160 are taken, or a test that refuses everything would
            // pass.
            if (!editor.import(edited, true)) continue;
            ++taken;
            for (const auto& row : editor.draft().rows) read += codes_of(row) + "; ";
            // Only the beginning is compared, because the draft goes on with the steps that fill
            // memory.
            EXPECT_TRUE(read.starts_with(meant)) << edited << "became " << read;
        }
    }
    EXPECT_GT(taken, 120);
}

TEST_F(Editor, TakesProgramsOfOtherModels) {
    start("11c", "SIN");
    EXPECT_TRUE(editor.import("# model: 34c\n001 25 13 11  LBL A\n002 14 7  SIN\n003 25 12  RTN"))
        << editor.message;
    EXPECT_EQ(rows().substr(0, 14), "f LBL A; SIN; ");
    // How to start it matters most when it is in the calculator.
    ASSERT_TRUE(editor.import("# model: 67\nLBL a\nSIN\nRTN")) << editor.message;
    const size_t note = editor.message.find("Translated HP-67");
    ASSERT_NE(note, std::string::npos) << editor.message;
    const std::string told = editor.message.substr(note);
    ASSERT_TRUE(editor.apply());
    // "steps. " has seven characters. The note on the translation must follow them unchanged after
    // Apply.
    EXPECT_EQ(editor.message.substr(editor.message.find("steps.") + 7), told);

    // What stands at a label belongs to the steps behind it, where there are no labels.
    start("33e", "SIN");
    ASSERT_TRUE(
        editor.import("# model: 67\n# Press A\nLBL A  # root\n√x\nRTN\n# B is the other\n"
                      "LBL B\nSIN\nRTN\n# the end"))
        << editor.message;
    // The HP-33E has no labels, so LBL A and LBL B vanish. Both comments at the first now stand
    // above step 1. The square root and RTN are steps 1 and 2, so the comment on B comes above
    // step 3.
    const std::string text = editor.text();
    EXPECT_TRUE(text.starts_with("# model: 33e\n# Press A\n# root\n01")) << text;
    EXPECT_NE(text.find("\n# B is the other\n03"), std::string::npos) << text;
    ASSERT_TRUE(editor.import("# model: 95c\nSIN\n# slot: B\nTAN  # the other")) << editor.message;
    EXPECT_NE(editor.text().find("TAN  # the other"), std::string::npos) << editor.text();

    // What stands beside a step stays there, where it gets a label.
    start("11c", "SIN");
    ASSERT_TRUE(
        editor.import("# model: 25\n01 TAN\n# again\n02 SIN  # smaller\n03 x≠0?\n04 GTO 02"))
        << editor.message;
    // GTO 02 leads to a step number, for which the HP-11C needs a label, so LBL 0 is put in front
    // of SIN. The line above moves over the label, while the comment beside SIN stays with it.
    EXPECT_NE(editor.text().find("# again\n002 42,21,0   LBL 0\n003 23        SIN  # smaller\n"),
              std::string::npos)
        << editor.text();

    // Most listings of the HP-67 are the HP-97's, and seldom say so.
    start("67", "SIN");
    ASSERT_TRUE(editor.import("001 *LBLA 21 11\n002 X² 53\n003 RTN 24")) << editor.message;
    EXPECT_EQ(rows(), "LBL A; X²; RTN; ");

    // The same calculator with more memory: flag 8 is its complex mode.
    start("15c", "SIN");
    ASSERT_TRUE(editor.import("# model: 15c-192\nLBL A\nSF 8\nRTN")) << editor.message;
    EXPECT_EQ(rows(), "f LBL A; g SF 8; g RTN; ");
}

TEST_F(Editor, ObeysCommands) {
    open("11c");
    // "none" stands for a command without a result, which differs from an empty one: opening an
    // empty program gives "".
    const auto command = [&](const char* name, int number = 0, const char* text = "") {
        return qd_editor_command(editor, *app, name, number, text).value_or("none");
    };
    EXPECT_EQ(command("import", 0, "SIN"), "none") << "nothing is open";
    EXPECT_EQ(command("apply"), "none");
    EXPECT_EQ(command("message"), "Error: The calculator changed. Reload before applying.");
    EXPECT_EQ(command("open"), "");
    // Each row has the step number, the keycodes and the name, with tabs between them.
    EXPECT_EQ(command("import", 0, "SIN\nCOS"), "1\t23\tSIN\n2\t24\tCOS\n");
    EXPECT_EQ(command("insert", 0, "f LBL A"), "1\t42 21 11\tf LBL A\n2\t23\tSIN\n3\t24\tCOS\n");
    EXPECT_EQ(command("undo-label"), "insert step 1");
    EXPECT_EQ(command("undo"), "1\t23\tSIN\n2\t24\tCOS\n");
    EXPECT_EQ(command("apply"), "1\t23\tSIN\n2\t24\tCOS\n");
    // Apply does not end the history: the import can still be undone after it.
    EXPECT_EQ(command("undo-label"), "import listing");
    EXPECT_EQ(command("jump"), "none");
    EXPECT_EQ(command("export"), "# model: 11c\n001 23        SIN\n002 24        COS\n");
}

TEST_F(Editor, WritesTheSlotsOfAnHP95C) {
    open("95c");
    ASSERT_TRUE(editor.open(*app, 1)) << editor.message;
    EXPECT_EQ(editor.message, "Program B is empty.");
    // The editor shows slot B, but the draft also carries the program for D, and Apply writes
    // both.
    EXPECT_TRUE(editor.import("# model: 95c\nB-001 SIN\nB-002 COS\nD-001 TAN")) << editor.message;
    EXPECT_EQ(rows(), "f SIN; f COS; ");
    EXPECT_EQ(editor.export_as("orvane"), "") << "which would lack slot D";
    EXPECT_TRUE(editor.apply()) << editor.message;
    EXPECT_EQ(rows(), "f SIN; f COS; ");
    qd_editor other;
    EXPECT_TRUE(other.open(*app, 3));
    EXPECT_EQ(other.draft().rows.at(0).text, "f TAN");
    // What somebody keys in meanwhile is not lost.
    EXPECT_TRUE(other.edit("insert", 0, "61 8"));
    EXPECT_TRUE(other.apply()) << other.message;
    EXPECT_TRUE(editor.edit("delete", 0, ""));
    // The draft edits just slot B, while the other editor has changed D. Apply refuses all the
    // same, since D belongs to what this editor has applied.
    EXPECT_FALSE(editor.apply());
    EXPECT_EQ(editor.message, "Error: Program changed on the calculator. Reload before applying.");
}

TEST_F(Editor, AppliesWhatItShowsAfterManyEdits) {
    std::mt19937 random(7);
    for (const char* model : {"12c", "25", "55", "97"}) {
        open(model);
        ASSERT_TRUE(editor.open(*app, 0)) << model << ": " << editor.message;
        for (int n = 1; n <= 90; ++n) {
            const auto& choice = editor.choices()[random() % editor.choices().size()];
            const int count = static_cast<int>(editor.draft().rows.size());
            // Gives -1 to count - 1: with 98 rows, -1 appends and 97 is the last place.
            const int place = static_cast<int>(random() % static_cast<unsigned>(count + 1)) - 1;
            const unsigned what = random() % 8;
            // Of eight draws, four insert, one replaces, one deletes, one undoes and one redoes.
            // Results are not checked, since many edits are refused, such as those that would
            // break a branch; what counts is the draft that is left.
            if (what < 6)
                editor.edit(what < 4    ? "insert"
                            : what == 4 ? "replace"
                                        : "delete",
                            place, codes_of(choice));
            else
                editor.history(what == 7);
            if (n % 15) continue;
            // Taken before Apply, which may show more filling afterwards; hence the comparison of
            // the beginning only.
            const std::string shown = qd_progmem_rows(editor.draft().rows);
            ASSERT_TRUE(editor.apply()) << model << ": " << editor.message;
            EXPECT_TRUE(qd_progmem_rows(editor.draft().rows).starts_with(shown)) << model;
        }
    }
}
}  // namespace
