// The debugger and the module windows, as their users press them.
#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QAction>
#include <QComboBox>
#include <QInputDialog>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMessageBox>
#include <QPushButton>
#include <QTest>
#include <QTimer>
#include <QTreeWidget>

#include "../engine/minimal_definition.h"
#include "bridge/debugger.h"
#include "bridge/memory.h"
#include "bridge/modules.h"
#include "bridge/rooms.h"
#include "core/app.h"
#include "engine/stepping_firmware.h"
#include "face_widget.h"
#include "inspection/own_hp41.h"
#include "main_window.h"
#include "settings.h"
#include "tools/breakpoints_dialog.h"
#include "tools/code_list.h"
#include "tools/debugger_window.h"
#include "tools/memory_edit_window.h"
#include "tools/module_browser.h"
#include "tools/modules_window.h"
#include "tools/nut_ram_window.h"
#include "tools/program_debugger_window.h"
#include "tools/register_pane.h"

namespace {

// Fixture in which a shown main window has the skin of its own HP-41 open. A test gets a tool
// window with open(), works it by its shortcuts and buttons, and compares what its labels say with
// what the qdq_ functions read from the same calculator through face->app(). Calculator time is
// moved on by face->step() and by pressKey(), so a test decides how far the machine has run when
// it looks.
class Inspection : public testing::Test {
protected:
    // Settings are emptied and the module folder is set before the window is made, so it starts
    // without choices left by an earlier test. The face can be looked up once the document is
    // open. If opening fails, ASSERT_TRUE leaves SetUp and gtest skips the test body, which would
    // otherwise use a null face.
    void SetUp() override {
        qdq_plug_in_rooms();
        qdq::settings().clear();
        qdq_set_user_modules(calculator.mini.root + "modules");
        window.emplace(QString::fromStdString(calculator.mini.root));
        window->show();
        ASSERT_TRUE(window->openDocument(QString::fromStdString(calculator.skin())));
        face = window->findChild<qdq::FaceWidget*>();
        face->step(0.2);
    }
    void TearDown() override { window.reset(); }

    // Triggers the menu entry and then finds the tool by its type among the children of the main
    // window, which therefore owns it. The reference is good until the window is reset.
    template <class Tool>
    Tool& open(const char* entry) {
        window->action(entry)->trigger();
        auto* tool = window->findChild<Tool*>();
        EXPECT_TRUE(QTest::qWaitForWindowActive(tool));  // only then it has its shortcuts
        return *tool;
    }
    // Takes x on a scale of 200 across the face and presses at 120 of 200 down, whatever size the
    // widget has: on a face of 600 by 600, pressKey(30) clicks at 90, 360. The step before the
    // release gives the firmware time to see the key held down, and the one after it time to act.
    void pressKey(int x) {
        const QPoint key(face->width() * x / 200, face->height() * 120 / 200);
        QTest::mousePress(face, Qt::LeftButton, {}, key);
        face->step(0.1);
        QTest::mouseRelease(face, Qt::LeftButton, {}, key);
        face->step(0.1);
    }
    // Counts matches from zero, and nth goes down only where the text fits, because && stops
    // before it otherwise. With nth = 2 two buttons of that text are passed over and the third is
    // returned. Without enough matches the result is null.
    static QAbstractButton* button(QWidget& in, const QString& text, int nth = 0) {
        for (auto* one : in.findChildren<QAbstractButton*>())
            if (one->text() == text && nth-- == 0) return one;
        return nullptr;
    }
    // Looks for a part of the text in the labels at any depth, hidden ones included.
    static bool says(const QWidget& in, const QString& text) {
        for (const auto* label : in.findChildren<QLabel*>())
            if (label->text().contains(text)) return true;
        return false;
    }
    // Clicks the given button in the message boxes that are visible now, so each of them must have
    // it. The boxes do not block their caller, which is why a test can press a button first and
    // answer afterwards. Events that the click has queued are handled before this returns.
    static void answer(QMessageBox::StandardButton with) {
        for (QWidget* one : QApplication::topLevelWidgets())
            if (auto* box = qobject_cast<QMessageBox*>(one); box && box->isVisible())
                box->button(with)->click();
        QCoreApplication::processEvents();
    }

    // Declared before the window and so destroyed after it, since the window is given paths in
    // this calculator's folder.
    OwnHp41 calculator;
    std::optional<qdq::MainWindow> window;
    qdq::FaceWidget* face = nullptr;
};

TEST_F(Inspection, StopsAtABreakpointStepsAndChangesARegister) {
    auto& debugger = open<qdq::DebuggerWindow>("Internal Debugger...");
    auto* code = debugger.findChild<qdq::CodeList*>();
    QTest::keyClick(&debugger, Qt::Key_F11);
    EXPECT_TRUE(says(debugger, "Stopped"));
    EXPECT_TRUE(window->action("Pause")->isChecked());
    EXPECT_TRUE(window->windowTitle().contains("(paused)"));
    // F2 acts on the current line, so the row is chosen first and its address asserted before a
    // breakpoint goes there.
    code->setCurrentItem(code->topLevelItem(17));  // past two long instructions: 0012
    ASSERT_EQ(code->currentItem()->text(1), "1#0012");
    QTest::keyClick(&debugger, Qt::Key_F2);
    EXPECT_EQ(code->topLevelItem(17)->text(0), "●");
    QTest::keyClick(&debugger, Qt::Key_F5);
    // The machine runs again after F5 and comes to 0012 once a key is down. The refresh then
    // brings the labels and the current line up to date.
    pressKey(30);
    debugger.refresh();
    EXPECT_TRUE(says(debugger, "Stopped · 1#0012 · ")) << "with the key";
    EXPECT_TRUE(says(debugger, " · Breakpoint hit"));
    EXPECT_EQ(code->currentItem()->text(0), "▶●");

    // Three single steps over one word each: 0012, 0013, 0014, then 0015.
    for (int n = 0; n < 3; ++n) QTest::keyClick(&debugger, Qt::Key_F7);
    EXPECT_TRUE(says(debugger, "1#0015"));
    auto& registers = *debugger.findChild<qdq::RegisterPane*>();
    auto* names = registers.findChild<QTreeWidget*>();
    names->setCurrentItem(names->topLevelItem(2));  // c
    ASSERT_EQ(names->currentItem()->text(0), "c");
    auto* digits = registers.findChild<QLineEdit*>("regEdit");
    // The cursor stands in for a user in the middle of the field: a refresh that set the text anew
    // would move it away from 3.
    digits->setCursorPosition(3);
    debugger.refresh();
    EXPECT_EQ(digits->cursorPosition(), 3) << "somebody is about to type there";
    digits->setText("41");
    button(registers, "Write")->click();
    EXPECT_TRUE(says(debugger, "Value written"));
    auto* address = debugger.findChild<QLineEdit*>("ramAddress");
    // The field takes hexadecimal, hence base 16. Return reads X into the RAM editor now, before
    // the machine runs on, and the last part of this test needs that older value there.
    address->setText(QString::number(register_x, 16));
    QTest::keyClick(address, Qt::Key_Return);
    window->action("Pause")->trigger();
    face->step(0.2);
    // Starts at 0, so a read that left it alone could not pass for the expected value. The 41
    // written to c has been raised by one and stored in X, which gives 42.
    uint64_t x = 0;
    qdq_mem_read_register(face->app(), register_x, x);
    EXPECT_EQ(x, 0x42u) << "the calculator has counted on";
    QTest::keyClick(&debugger, Qt::Key_F11);
    // The RAM editor was filled before the run and the user has changed nothing in it. Writing
    // must therefore leave 42 in X and not bring the older value back.
    debugger.findChild<QPushButton*>("ramWrite")->click();
    qdq_mem_read_register(face->app(), register_x, x);
    EXPECT_EQ(x, 0x42u) << "what was read before is not written back";

    for (auto* entry : debugger.findChildren<QAction*>())
        if (entry->text() == "Step multiple...") entry->trigger();
    // The dialog is a window of its own, so closing the debugger has to take it along explicitly
    // or it would stay on the screen.
    const auto* steps = debugger.findChild<QDialog*>("stepMultiple");
    ASSERT_TRUE(steps->isVisible());
    debugger.close();
    EXPECT_FALSE(steps->isVisible()) << "another calculator may come";
}

// The chosen register and address have to outlast both a resume and a change of calculator. The
// widgets are looked up once, before either happens, so the window must also keep the same ones.
TEST_F(Inspection, OffersWhatIsChosenWheneverItStops) {
    auto& debugger = open<qdq::DebuggerWindow>("Internal Debugger...");
    auto* names = debugger.findChild<qdq::RegisterPane*>()->findChild<QTreeWidget*>();
    const auto* digits = debugger.findChild<QLineEdit*>("regEdit");
    const auto* word = debugger.findChild<QLineEdit*>("ramEdit");
    QTest::keyClick(&debugger, Qt::Key_F11);
    names->setCurrentItem(names->topLevelItem(2));
    QTest::keyClicks(debugger.findChild<QLineEdit*>("ramAddress"), "3\r");
    // The first pass resumes the same calculator with F5, the second opens the skin again and so
    // brings a new one. In both the register editor is disabled while the machine runs, and F11
    // must fill the editors again without a new choice.
    for (const bool another : {false, true}) {
        if (another)
            ASSERT_TRUE(window->openDocument(QString::fromStdString(calculator.skin())));
        else
            QTest::keyClick(&debugger, Qt::Key_F5);
        EXPECT_FALSE(digits->isEnabled()) << "it runs";
        QTest::keyClick(&debugger, Qt::Key_F11);
        EXPECT_TRUE(digits->isEnabled()) << another;
        // A register of 56 bits is 14 hexadecimal digits, so an empty or partly filled editor
        // fails here.
        EXPECT_EQ(word->text().size(), 14) << another;
    }
}

TEST_F(Inspection, RemovesTheBreakpointThatIsChosen) {
    auto& debugger = open<qdq::DebuggerWindow>("Internal Debugger...");
    for (auto* entry : debugger.findChildren<QAction*>())
        if (entry->text() == "Manage breakpoints...") entry->trigger();
    for (const char* address : {"0010", "0012", "0015"}) qdq_bp_set(face->app(), address);
    auto& breakpoints = *window->findChild<qdq::BreakpointsDialog*>();
    breakpoints.refresh();
    auto* list = breakpoints.findChild<QListWidget*>();
    ASSERT_EQ(list->count(), 3);
    // Row 1 of the list is 0012. Clearing 0010 behind the dialog's back moves 0015 to that place
    // among the real breakpoints, while the list still shows three. Removal has to go by the
    // address and not by the row: 0012 goes and 0015 is left.
    list->setCurrentRow(1);
    qdq_bp_clear(face->app(), "0010");  // elsewhere
    button(breakpoints, "Remove selected")->click();
    ASSERT_EQ(list->count(), 1);
    EXPECT_EQ(qdq_breakpoints(face->app()).front().address, 0x15);
    ASSERT_TRUE(window->openDocument(QString::fromStdString(calculator.skin())));
    EXPECT_EQ(list->count(), 0) << "another calculator has none";
}

TEST_F(Inspection, SaysThatAPausedCalculatorShowsNoProgram) {
    MiniCalculator& mini = calculator.mini;
    mini.add("25", "25", MiniCalculator::skin("25"));
    mini.write("25/25.qcf", minimal_definition(minimal_platform_named("woodstock"), "25"));
    ASSERT_TRUE(window->openDocument(QString::fromStdString(mini.root + "25/25.kml")));
    // The words by which its firmware is known.
    const program_firmware& firmware = *find_program_firmware("25");
    // Hooks with address 0 are passed over, the others are written into the simulated ROM so that
    // find_program_firmware's entry for the 25 fits this machine.
    for (const auto& [address, word] : firmware.step_hooks)
        if (address) sim_write_rom(*face->app()->machine.sim, firmware.hook_bank, address, word);
    // The ROM was written directly, past the window, so the tools are told to look at the
    // calculator again.
    static_cast<qdq::ToolHost&>(*window).calculatorChanged();
    window->action("Pause")->trigger();
    auto& debugger = open<qdq::ProgramDebuggerWindow>("Program Debugger...");
    EXPECT_TRUE(says(debugger, "Resume the calculator before reading program memory."));
    // The program window stays open while Pause is released, and its text has to follow without a
    // refresh by the test.
    window->action("Pause")->trigger();
    EXPECT_TRUE(says(debugger, "No stored steps"));
}

TEST_F(Inspection, ShowsNoProgramThatHasGone) {
    // A module with one program, whose first step is listed as LBL "G". It gives the program list
    // a second entry beside the program in the calculator's memory.
    const auto path = calculator.module("g.mod", {.pages = {{.words = {{0, 9},
                                                                       {1, 1},
                                                                       {2, 0x201},
                                                                       {3, 0},
                                                                       {0x100, 0x1C0},
                                                                       {0x102, 0xF2},
                                                                       {0x104, 'G'},
                                                                       {0x105, 0x71},
                                                                       {0x106, 0xC0},
                                                                       {0x108, 0x2F}},
                                                             .empty = true}}});
    const program_firmware& firmware = *find_program_firmware("41c");
    // Puts the firmware's words, register c and a program in memory in place, then announces a new
    // calculator to the tools. It is called after the module is installed and again after it is
    // removed, so the two states differ by the module alone.
    const auto known = [&] {  // by these words, and with a program
        for (const auto& [address, word] : firmware.step_hooks)
            sim_write_rom(*face->app()->machine.sim, firmware.hook_bank, address, word);
        qdq_mem_write_register(face->app(), register_c, 0x0F00EF);
        qdq_mem_write_register(face->app(), 0xEF, 0x72'C0'00'0D'C6'00'2D);
        static_cast<qdq::ToolHost&>(*window).calculatorReplaced();
    };
    std::string error;
    ASSERT_TRUE(qdq_module_install(face->app(), path, 1, error)) << error;
    known();
    auto& debugger = open<qdq::ProgramDebuggerWindow>("Program Debugger...");
    auto* programs = debugger.findChild<QComboBox*>();
    const auto* steps = debugger.findChild<qdq::CodeList*>();
    // QComboBox sends activated for a user's choice but not for setCurrentIndex, so the signal is
    // emitted by hand. The ASSERT_EQ leaves just this lambda when it fails, not the test.
    const auto choose = [&] {
        programs->setCurrentIndex(1);
        emit programs->activated(1);
        ASSERT_EQ(steps->topLevelItem(0)->text(2), "LBL \"G\"");
    };
    choose();
    // Entry 1 is still chosen when its module goes. The window has to fall back to the program in
    // memory, which begins with PI, instead of keeping steps that no longer exist.
    ASSERT_TRUE(qdq_module_remove(face->app(), 1, error)) << error;
    known();
    ASSERT_TRUE(steps->topLevelItem(0));
    EXPECT_EQ(steps->topLevelItem(0)->text(2), "PI");
    EXPECT_EQ(programs->count(), 1);
}

TEST_F(Inspection, AsksBeforeAModuleTakesMemoryAlong) {
    const auto path = QString::fromStdString(calculator.module(
        "memory.mod", {.title = "Memory", .part_number = "82106A", .mem_modules = 1}));
    auto& modules = open<qdq::ModulesWindow>("HP-41 Modules...");
    auto* choices = modules.findChild<QComboBox*>();
    // The entries carry the path of their module as data. findData gives -1 for a path that is not
    // listed, and the assertion catches that as well as row 0.
    choices->setCurrentIndex(choices->findData(path));
    ASSERT_GT(choices->currentIndex(), 0);
    button(modules, "Load")->click();
    EXPECT_TRUE(says(modules, "Module loaded."));
    EXPECT_TRUE(says(modules, "HP 82106A Memory Module"));

    // Register 0x110 belongs to the memory the module brings: it can be written now, and reading
    // it must report an error once the module has been removed. The 7 tells whether Cancel really
    // left everything as it was.
    std::string error = qdq_mem_write_register(face->app(), 0x110, 7);
    EXPECT_EQ(error, "");
    qdq_mem_write_register(face->app(), register_c, 0x0E00D0);
    button(modules, "Remove")->click();
    answer(QMessageBox::Cancel);
    uint64_t value = 0;
    qdq_mem_read_register(face->app(), 0x110, value);
    EXPECT_EQ(value, 7u);
    button(modules, "Remove")->click();
    answer(QMessageBox::Ok);
    EXPECT_TRUE(says(modules, "Module removed."));
    EXPECT_NE(qdq_mem_read_register(face->app(), 0x110, value), "");
    ASSERT_TRUE(window->openDocument(QString::fromStdString(calculator.skin())));
    EXPECT_FALSE(says(modules, "Module removed.")) << "not from this calculator";
}

TEST_F(Inspection, KeepsWhatIsChosenForAPortWhileAnotherChanges) {
    const auto one = QString::fromStdString(calculator.module("one.mod", {.title = "One"}));
    const auto two = QString::fromStdString(calculator.module("two.mod", {.title = "Two"}));
    auto& modules = open<qdq::ModulesWindow>("HP-41 Modules...");
    // There are two boxes to a port, so the module boxes of the first and second port are at 0 and
    // 2.
    const auto choices = modules.findChildren<QComboBox*>();  // and where it can be moved
    // Activating row 0 opens the module browser, and the signal is again sent by hand. Typing the
    // file name there filters the table, so the first row is the module wanted when Select is
    // pressed.
    const auto pick = [&](QComboBox* list, const QString& name) {
        list->setCurrentIndex(0);
        emit list->activated(0);
        auto& browser = *modules.findChild<qdq::ModuleBrowser*>();
        browser.findChild<QLineEdit*>()->setText(name);
        auto* table = browser.findChild<QTreeWidget*>();
        table->setCurrentItem(table->topLevelItem(0));
        button(browser, "Select")->click();
    };
    pick(choices[0], "two.mod");
    pick(choices[0], "one.mod");
    EXPECT_EQ(choices[0]->currentData().toString(), one);
    // The first port goes back to two.mod although one.mod was picked for it last. Picking and
    // loading one.mod for the second port must not reset this box, nor bring back the last pick.
    choices[0]->setCurrentIndex(choices[0]->findData(two));
    pick(choices[2], "one.mod");
    button(modules, "Load", 1)->click();
    EXPECT_TRUE(says(modules, "Module loaded."));
    EXPECT_EQ(choices[0]->currentData().toString(), two);
}

TEST_F(Inspection, WritesTheCharactersOfTheCalculator) {
    auto& memory = open<qdq::MemoryEditWindow>("HP-41 Memory Editor...");
    const auto lines = memory.findChildren<QLineEdit*>();
    // The Alpha field is recognised by its limit of 24 characters. The first star gives the
    // pointer the iterator stands on, the second the widget.
    QLineEdit& alpha = **std::ranges::find(lines, 24, &QLineEdit::maxLength);
    alpha.setText("A≠Σb");
    button(memory, "Write", 2)->click();
    uint64_t value = 0;
    EXPECT_EQ(qdq_mem_read_register(face->app(), 5, value), "");
    // One byte to a character, the last one lowest: A is 41, ≠ is 1D, Σ is 7E and b is 62. Two of
    // these are not the codes Unicode has, so the text must be translated on the way in and, after
    // the field is cleared, on the way out.
    EXPECT_EQ(value, 0x411D7E62u);
    alpha.clear();
    button(memory, "Read", 2)->click();
    EXPECT_EQ(alpha.text(), "A≠Σb");
    alpha.setText("ж");
    button(memory, "Write", 2)->click();
    EXPECT_TRUE(says(memory, "The calculator has no such character."));
}

TEST_F(Inspection, ShowsMemoryAsATreeThatStaysAsItWasFolded) {
    auto& ram = open<qdq::NutRamWindow>("Nut RAM Editor...");
    auto* tree = ram.findChild<QTreeWidget*>();
    auto* status = tree->topLevelItem(tree->topLevelItemCount() - 1);
    ASSERT_EQ(status->text(2), "Status (first page) (00F–000)");
    EXPECT_EQ(status->childCount(), 16);
    EXPECT_TRUE(status->isExpanded());
    status->setExpanded(false);
    ram.refresh();
    status = tree->topLevelItem(tree->topLevelItemCount() - 1);
    EXPECT_FALSE(status->isExpanded());
    // The rows run downwards from 00F, so child 12 is register 00F - 12 = 003.
    auto* x = status->child(12);
    EXPECT_EQ(x->text(2), "X");

    pressKey(30);
    QString offered;
    // Queued before the double click, because that call does not return until the input dialog is
    // closed. The timer fires in the dialog's own event loop, where this finds the dialog, reads
    // it and accepts it. The captured locals are still alive then.
    QTimer::singleShot(0, [&] {
        auto* box = ram.findChild<QInputDialog*>();
        offered = box->textValue();
        pressKey(30);  // it calculates on
        box->accept();
    });
    // The key has put 1 into X since the tree was last refreshed, so the dialog must read the
    // register afresh. A second key makes it 2 while the dialog still offers 1, and accepting the
    // unchanged text must not write that 1 over the 2.
    emit tree->itemDoubleClicked(x, 1);
    EXPECT_EQ(offered, "00 00 00 00 00 00 01") << "as it is now";
    ram.refresh();
    EXPECT_EQ(x->text(1), "00 00 00 00 00 00 02") << "what nobody changed is not written";
}

}  // namespace
