// The windows for programs, on a calculator that keeps its steps as an HP-25 does.
#include <gtest/gtest.h>

#include <QAction>
#include <QClipboard>
#include <QComboBox>
#include <QFile>
#include <QFileDialog>
#include <QGuiApplication>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMessageBox>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>
#include <QTreeWidget>
#include <fstream>

#include "bridge/memory.h"
#include "bridge/states.h"
#include "face_widget.h"
#include "inspection/own_hp41.h"
#include "main_window.h"
#include "tools/instruction_dialog.h"
#include "tools/program_library_window.h"
#include "tools/program_memory_window.h"

namespace {

// The '&' that marks a mnemonic is taken out, so a test names a button as the user reads it. The
// first button that matches is clicked and the search ends there. When none matches, FAIL()
// reports the text but leaves only this function, and the caller goes on.
void press(QWidget& in, const QString& text) {
    for (auto* one : in.findChildren<QPushButton*>())
        if (one->text().remove('&') == text) return one->click();
    FAIL() << qPrintable(text);
}
// Finds a message box that is on the screen at this moment, without waiting for one. Hidden boxes
// are passed over, since one that was closed may still exist among the top-level widgets.
QMessageBox* box() {
    for (QWidget* one : QApplication::topLevelWidgets())
        if (auto* found = qobject_cast<QMessageBox*>(one); found && found->isVisible())
            return found;
    return nullptr;
}
// Takes the text before the click, because the box may be gone after it, and then lets the events
// run that the answer has set off. Without a box the returned sentence makes a comparison in the
// test fail readably. The box must have the given button, as its pointer is used unchecked.
QString answer(QMessageBox::StandardButton with) {
    QMessageBox* asked = box();
    if (!asked) return "nothing was asked";
    const QString text = asked->text();
    asked->button(with)->click();
    QCoreApplication::processEvents();
    return text;
}
// Whatever dialog for files opens.
void chooseAlways(QTimer& dialogs, const QString& file) {
    // A modal dialog runs an event loop of its own, in which this timer goes on ticking. That is
    // how the dialog is answered while the press that opened it has not returned yet. The path is
    // captured by value because the function has long returned by then.
    QObject::connect(&dialogs, &QTimer::timeout, [=] {
        auto* asked = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
        if (!asked) return;
        asked->findChild<QLineEdit*>()->setText(file);
        // accept() is protected in QFileDialog, so it is called by its name through the
        // meta-object.
        QMetaObject::invokeMethod(asked, "accept");
    });
    // It is never stopped here, so one timer answers several dialogs in a row. Ticks without a
    // dialog do nothing.
    dialogs.start(20);
}
// "g x²; R/S": what is listed up to the steps without use.
QString steps(qdq::ProgramMemoryWindow& memory) {
    // Column 2 holds the names of the instructions. Rows that read "GTO 00" are what unused steps
    // contain, so they are left out wherever they stand, and an empty program gives an empty
    // string.
    const auto* list = memory.findChild<QTreeWidget*>();
    QStringList names;
    for (int n = 0; n < list->topLevelItemCount(); ++n)
        if (const QString name = list->topLevelItem(n)->text(2); name != "GTO 00") names << name;
    return names.join("; ");
}
// The status line is recognized as the first label that wraps its words. This works for the tool
// windows and also for the dialog that asks for a program's name.
QString status(const QWidget& in) {
    for (const auto* label : in.findChildren<QLabel*>())
        if (label->wordWrap()) return label->text();
    return {};
}
// The last combo box is the one for instructions; on an HP-41 the first one chooses the program.
// The text is set as if typed, so it need not be an entry of the list.
void insert(qdq::ProgramMemoryWindow& memory, const QString& instruction) {
    memory.findChildren<QComboBox*>().last()->setEditText(instruction);
    press(memory, "Insert Step");
}

class Programs : public testing::Test {
protected:
    // A fatal failure in here makes gtest leave out the test's body, so the tests can use the
    // window and its face without checking them again.
    void SetUp() override {
        window.emplace(FACES);
        window->show();
        ASSERT_TRUE(window->openDocument(KEYED_SKIN));
        face = window->findChild<qdq::FaceWidget*>();
        face->step(0.2);
    }
    // The face is found inside the window and goes with it, so the pointer must not be used after
    // this.
    void TearDown() override { window.reset(); }

    // Goes through the menu entry as a user would, and looks for the tool only afterwards, when it
    // has been made. A second call with the same entry brings back the same window, so references
    // from the first call stay good. Waiting for activation matters to tests that type into it.
    template <class Tool>
    Tool& open(const char* entry) {
        window->action(entry)->trigger();
        auto* tool = window->findChild<Tool*>();
        EXPECT_TRUE(QTest::qWaitForWindowActive(tool));
        return *tool;
    }

    // Optional, so that SetUp decides when the window is made and TearDown when it is destroyed.
    std::optional<qdq::MainWindow> window;
    qdq::FaceWidget* face = nullptr;
};

// Edits gather in a draft that only Apply writes to the calculator. The test tells the two apart
// by reading back with Reload and by opening saved states.
TEST_F(Programs, AreEditedAppliedAndTakenBack) {
    auto& memory = open<qdq::ProgramMemoryWindow>("Program Memory...");
    auto* list = memory.findChild<QTreeWidget*>();
    insert(memory, "15 02: g x²");
    insert(memory, "74: r/s");  // in the order of the clicks
    EXPECT_EQ(steps(memory), "g x²; R/S");
    // Text that is no instruction adds nothing to the draft: the next check still finds two steps.
    insert(memory, "sine");
    EXPECT_EQ(status(memory), "Choose an instruction.");
    // Column 1 is the keycode, and changing it changes the instruction: 15 02 was g x², 14 02 is f
    // √x.
    list->topLevelItem(0)->setText(1, "14 02");  // as typed into the cell
    QCoreApplication::processEvents();
    EXPECT_EQ(steps(memory), "f √x; R/S");
    // No instruction has this keycode, so the cell goes back to the 74 of R/S.
    list->topLevelItem(1)->setText(1, "99");
    QCoreApplication::processEvents();
    EXPECT_EQ(list->topLevelItem(1)->text(1), "74") << status(memory).toStdString();

    // Nobody loses a draft because the calculator is used or the window is opened again.
    face->step(0.1);
    window->calculatorChanged();
    open<qdq::ProgramMemoryWindow>("Program Memory...");
    EXPECT_EQ(steps(memory), "f √x; R/S");

    // The whole memory is written and compared, not just the two steps in use, hence 49.
    press(memory, "Apply");
    EXPECT_EQ(status(memory), "Loaded and verified 49 steps.");
    open<qdq::ProgramMemoryWindow>("Program Memory...");
    // The history outlives Apply. What is undone is the last edit, from f √x back to g x², and it
    // is undone in the draft only, so it takes another Apply to reach the calculator.
    press(memory, "Undo");
    EXPECT_EQ(steps(memory), "g x²; R/S");
    press(memory, "Apply");
    // Reads the program from the calculator again, which proves that the undone version really
    // arrived there.
    press(memory, "Reload");
    EXPECT_EQ(steps(memory), "g x²; R/S");

    QTemporaryDir folder;
    const QString state = folder.filePath("state.qsv");
    ASSERT_TRUE(qdq_state_save(face->app(), state.toStdString()));
    // Makes the calculator differ from the state just saved. Nothing is pending after Apply, so
    // opening that state may replace the list without a question.
    insert(memory, "15 02: g x²");
    press(memory, "Apply");
    EXPECT_EQ(steps(memory), "g x²; R/S; g x²");
    ASSERT_TRUE(window->openDocument(state));
    EXPECT_EQ(steps(memory), "g x²; R/S") << "the window shows what the calculator has now";

    // New steps go in before the selected one. With R/S selected, STO 1 lands between g x² and
    // R/S, and RCL 1 lands behind STO 1 because Apply has kept the place.
    list->setCurrentItem(list->topLevelItem(1));
    insert(memory, "23 01: STO 1");
    press(memory, "Apply");
    insert(memory, "24 01: RCL 1");
    EXPECT_EQ(steps(memory), "g x²; STO 1; RCL 1; R/S") << "Apply is no reason to go elsewhere";
    press(memory, "Apply");
    auto* text = memory.findChild<QPlainTextEdit*>();
    // The first round leaves the text as it came, the second types over it. When the state is
    // opened, an untouched text is replaced by the listing of the new program, while a typed one
    // stays exactly as typed.
    for (const QString typed : {"", "SIN\n"}) {
        press(memory, "Edit as Text");
        const QString before = text->toPlainText();
        // Replacing the selection is an edit like typing, whereas setPlainText() would start the
        // document and its history afresh.
        if (!typed.isEmpty()) text->selectAll(), text->insertPlainText(typed);
        ASSERT_TRUE(window->openDocument(state));
        EXPECT_EQ(text->toPlainText() == typed, !typed.isEmpty());
        EXPECT_NE(text->toPlainText(), before);
        press(memory, "Cancel");
        EXPECT_EQ(steps(memory), "g x²; R/S");
        // Brings the calculator away from the saved state again, so that the next round has a
        // difference to notice.
        insert(memory, "23 01: STO 1");
        press(memory, "Apply");
    }
    // The same entry pauses and resumes. While paused, memory cannot be read, and the list is
    // emptied instead of showing the program of the calculator before.
    window->action("Pause")->trigger();
    ASSERT_TRUE(window->openDocument(state));
    EXPECT_EQ(steps(memory), "") << "nobody can tell now";
    window->action("Pause")->trigger();
    EXPECT_EQ(steps(memory), "g x²; R/S");
}

TEST_F(Programs, FollowTheCalculator) {
    window->action("Pause")->trigger();
    auto& memory = open<qdq::ProgramMemoryWindow>("Program Memory...");
    EXPECT_EQ(status(memory), "Resume the calculator before reading program memory.");
    EXPECT_FALSE(memory.losesEdits(false)) << "there are none";
    // A listing cannot be taken in while memory is unreadable, so Paste reports the reason. The
    // same clipboard works once the calculator runs.
    QGuiApplication::clipboard()->setText("SQRT");
    press(memory, "Paste");
    EXPECT_EQ(status(memory), "Error: Resume the calculator before reading program memory.");
    window->action("Pause")->trigger();
    EXPECT_EQ(status(memory).left(9), "49 steps.");
    press(memory, "Paste");
    EXPECT_EQ(steps(memory), "f √x");
    // openDocument() and close() ask in the middle of the call and return only after the answer.
    // So the answer has to be scheduled beforehand, to run in the event loop of the question. If
    // nothing is asked, the text of answer() lacks "not applied" and the test fails.
    const auto onceAsked = [](QMessageBox::StandardButton with) {
        QTimer::singleShot(50, [=] { EXPECT_TRUE(answer(with).contains("not applied")); });
    };
    // "No" keeps the draft and refuses both opening another calculator and closing the window.
    onceAsked(QMessageBox::No);
    EXPECT_FALSE(window->openDocument(FACES "/rpn/rpn.kml"));
    onceAsked(QMessageBox::No);
    EXPECT_FALSE(window->close());
    EXPECT_EQ(steps(memory), "f √x");
    // "Yes" gives the draft up. The other calculator has no program memory to show, so the tool
    // hides, and it returns with a fresh reading when this calculator comes back.
    onceAsked(QMessageBox::Yes);
    ASSERT_TRUE(window->openDocument(FACES "/rpn/rpn.kml"));
    EXPECT_FALSE(memory.isVisible());
    ASSERT_TRUE(window->openDocument(KEYED_SKIN));
    EXPECT_TRUE(memory.isVisible());
    EXPECT_EQ(status(memory).left(9), "49 steps.");

    // A text that is typed meanwhile is for the program that the calculator has again.
    insert(memory, "23 01: STO 1");
    press(memory, "Apply");
    press(memory, "Edit as Text");
    memory.findChild<QPlainTextEdit*>()->selectAll();
    memory.findChild<QPlainTextEdit*>()->insertPlainText("TAN\n");
    // No answer is scheduled for these two: a text being typed is kept, not asked about.
    ASSERT_TRUE(window->openDocument(FACES "/rpn/rpn.kml"));
    ASSERT_TRUE(window->openDocument(KEYED_SKIN));
    press(memory, "Convert Text to Steps");
    press(memory, "Apply");
    // A converted text is the whole program, so one step is loaded here, where edits in the list
    // loaded all 49.
    EXPECT_EQ(status(memory), "Loaded and verified 1 steps.");
    EXPECT_EQ(steps(memory), "f tan");

    // Another one takes the place of a calculator while a cell is open.
    memory.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&memory));
    auto* list = memory.findChild<QTreeWidget*>();
    // The cell's editor is a line edit inside the viewport. It gets the keys but no Return, so the
    // edit is still open when the calculator is replaced. Opening must succeed all the same,
    // without a question.
    list->editItem(list->topLevelItem(0), 1);
    QTest::keyClicks(list->viewport()->findChild<QLineEdit*>(), "51");
    ASSERT_TRUE(window->openDocument(FACES "/rpn/rpn.kml"));
}

TEST_F(Programs, ChooseInstructionsByAFewLetters) {
    auto& memory = open<qdq::ProgramMemoryWindow>("Program Memory...");
    auto* list = memory.findChild<QTreeWidget*>();
    // The double click is sent as a signal, on the name column of the first step. The dialog does
    // not block, so it can be looked up and worked right after.
    const auto choose = [&] {
        emit list->itemDoubleClicked(list->topLevelItem(0), 2);
        return memory.findChild<qdq::InstructionDialog*>();
    };
    auto* dialog = choose();
    ASSERT_TRUE(dialog);
    dialog->accept();
    EXPECT_EQ(status(memory).left(9), "49 steps.") << "who only looks changes nothing";
    // A closed dialog lives until its deferred deletion is delivered, which does not happen by
    // itself in a test without a running event loop. Otherwise the next search could find the old
    // dialog.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    dialog = choose();
    // Letters in either case will do, and the match becomes the current item. Accepting puts it in
    // place of the step that was double-clicked, here the first.
    dialog->findChild<QLineEdit*>()->setText("rcl 7");
    EXPECT_EQ(dialog->findChild<QListWidget*>()->currentItem()->text(), "24 07: RCL 7");
    dialog->accept();
    EXPECT_EQ(steps(memory), "RCL 7");
}

TEST_F(Programs, ArriveTranslatedWithTheirComments) {
    auto& memory = open<qdq::ProgramMemoryWindow>("Program Memory...");
    // The "# model" line tells which calculator the listing is for. LBL 1 leaves no step behind,
    // x² moves up to step 01, and RTN becomes R/S with GTO 02 after it, which leads back to the
    // R/S when somebody runs on.
    QGuiApplication::clipboard()->setText(
        "# model: 29c\n# title: Squares\n01 g LBL 1\n02 g x²  # the first\n03 g RTN\n");
    press(memory, "Paste");
    EXPECT_EQ(steps(memory), "g x²; R/S; GTO 02");
    EXPECT_TRUE(status(memory).contains("Translated HP-29C to HP-25."))
        << qPrintable(status(memory));
    press(memory, "Edit as Text");
    auto* text = memory.findChild<QPlainTextEdit*>();
    EXPECT_EQ(text->toPlainText(),
              "# model: 25\n# title: Squares\n01 15 02     X^2  # the first\n02 74        R/S\n"
              "03 13 02     GTO 02\n");
    // Two bad lines around a good one: all of them are reported at once, and the text stays open
    // for correction. The notice of a change in between must not replace it.
    text->setPlainText("01 what\n02 SQRT\n03 ever\n");
    window->calculatorChanged();
    press(memory, "Convert Text to Steps");
    EXPECT_EQ(answer(QMessageBox::Ok),
              "Line 1: no keycode or mnemonic recognized for HP-25.\n"
              "Line 3: no keycode or mnemonic recognized for HP-25.");
    EXPECT_TRUE(text->isVisible());
    text->setPlainText("SQRT");
    press(memory, "Convert Text to Steps");
    EXPECT_EQ(steps(memory), "f √x");
    // The title is gone, since the text that was converted had none; the model line is written
    // anyway.
    press(memory, "Copy");
    EXPECT_EQ(QGuiApplication::clipboard()->text(), "# model: 25\n01 14 02     SQRT\n");
}

TEST_F(Programs, ComeFromTheLibraryWithTwoClicks) {
    auto& memory = open<qdq::ProgramMemoryWindow>("Program Memory...");
    EXPECT_EQ(steps(memory), "");
    auto& library = open<qdq::ProgramLibraryWindow>("Program Library...");
    EXPECT_EQ(status(library), "1 book(s), 1 programs for this calculator.");
    // Gives the calculator a program that the library's would replace, which is what has to be
    // saved first.
    insert(memory, "51: +");
    press(memory, "Apply");
    // Load returns while its box is still open, so the answer comes afterwards. The first box asks
    // and the second tells the result.
    press(library, "Load");
    answer(QMessageBox::Ok);
    EXPECT_EQ(answer(QMessageBox::Ok).left(29), "Loaded and verified 23 steps ");
    EXPECT_EQ(status(library).left(20), "Loaded and verified ");
    EXPECT_EQ(steps(memory).left(12), "STO 0; R↓; 2") << "the other window shows it, too";
    // After "Cancel" there must be no second box, as nothing was loaded.
    press(library, "Load");
    answer(QMessageBox::Cancel);
    EXPECT_FALSE(box());
    // Closing writes the calculator's state, too. The pattern with two dashes matches only files
    // that were put aside, not the calculator's own.
    window->close();
    const QDir states(qdq::StateFiles::folder(qdq::StateFiles::Saved));
    EXPECT_EQ(states.entryList({"25-*-*.qsv"}).size(), 1) << "with the program that it replaced";
}

TEST_F(Programs, AreKeptWhenAListingTakesTheirPlace) {
    auto& memory = open<qdq::ProgramMemoryWindow>("Program Memory...");
    insert(memory, "51: +");
    press(memory, "Apply");
    // Paste replaces the whole draft, so this Apply takes the place of a complete program.
    QGuiApplication::clipboard()->setText("SQRT");
    press(memory, "Paste");
    press(memory, "Apply");
    EXPECT_EQ(steps(memory), "f √x");
    EXPECT_EQ(status(memory).left(20), "Loaded and verified ");
    // Undo goes back beyond the listing to the program before it, and Redo returns to f √x.
    press(memory, "Undo");
    EXPECT_EQ(steps(memory), "+");
    press(memory, "Redo");
    // An edit to the present program is no replacement. Of the three times that Apply is pressed,
    // only the listing's leaves a file.
    insert(memory, "51: +");
    press(memory, "Apply");
    window->close();
    const QDir states(qdq::StateFiles::folder(qdq::StateFiles::Saved));
    EXPECT_EQ(states.entryList({"25-*-*.qsv"}).size(), 1) << "with the program that it replaced";
}

TEST(Hp41Programs, AreMadeEditedAndKeptByName) {
    OwnHp41 calculator("41cv");
    qdq::MainWindow window(QString::fromStdString(calculator.mini.root));
    window.show();
    ASSERT_TRUE(window.openDocument(QString::fromStdString(calculator.skin())));
    auto* face = window.findChild<qdq::FaceWidget*>();
    face->step(0.2);
    constexpr int end = 0xF0;  // with empty memory below it
    // Sets up a memory without programs. Register c gets the address above the end at bit 12 and
    // the end itself below it: 0xF1 << 12 | 0xF0 is 0xF10F0.
    ASSERT_EQ(qdq_mem_write_register(face->app(), end, 0xC00020), "");
    ASSERT_EQ(qdq_mem_write_register(face->app(), register_c, (end + 1) << 12 | end), "");

    window.action("Program Memory...")->trigger();
    auto& memory = *window.findChild<qdq::ProgramMemoryWindow*>();
    auto* programs = memory.findChildren<QComboBox*>().first();
    EXPECT_EQ(programs->count(), 0);
    press(memory, "New...");
    auto* dialog = memory.findChild<QDialog*>();
    // A name that is refused leaves the dialog open with the reason in it, so the same dialog
    // takes the next name. Return then does what "Create" does.
    dialog->findChild<QLineEdit*>()->setText("TO,O");
    press(*dialog, "Create");
    EXPECT_EQ(status(*dialog), "A program name cannot contain a comma, period, or colon.");
    dialog->findChild<QLineEdit*>()->setText("AREA");
    QTest::keyClick(dialog, Qt::Key_Return);
    EXPECT_EQ(programs->currentText(), "AREA");
    // The new program exists only in the draft, so no other can be chosen until Apply has stored
    // it.
    EXPECT_FALSE(programs->isEnabled());
    // The label and END are there from the start, and the steps go between them.
    insert(memory, "51: x^2");
    insert(memory, "72: PI");
    insert(memory, "42: *");
    EXPECT_EQ(steps(memory), "LBL \"AREA\"; X^2; PI; *; END");
    auto* list = memory.findChild<QTreeWidget*>();
    emit list->itemDoubleClicked(list->topLevelItem(1), 2);
    auto* instructions = memory.findChild<qdq::InstructionDialog*>();
    // Numbers may be typed short: "rcl 7" finds RCL 07. Rejecting the dialog afterwards leaves the
    // step as it was.
    for (const auto& [typed, found] : {std::pair{"sin", "59: SIN"}, {"rcl 7", "27: RCL 07"}}) {
        instructions->findChild<QLineEdit*>()->setText(typed);
        EXPECT_EQ(instructions->findChild<QListWidget*>()->currentItem()->text(), found);
    }
    instructions->reject();
    press(memory, "Apply");
    EXPECT_EQ(programs->currentText(), "AREA (14 bytes)") << status(memory).toStdString();
    EXPECT_TRUE(programs->isEnabled());

    press(memory, "Edit as Text");
    // The text adds RTN, one byte more, so 14 bytes become 15. It replaces the program of that
    // name and does not add a second one.
    memory.findChild<QPlainTextEdit*>()->setPlainText("LBL \"AREA\"\nX^2\nPI\n*\nRTN\nEND");
    press(memory, "Convert Text to Steps");
    press(memory, "Apply");
    EXPECT_EQ(programs->count(), 1);
    EXPECT_EQ(programs->currentText(), "AREA (15 bytes)") << status(memory).toStdString();
    EXPECT_EQ(steps(memory), "LBL \"AREA\"; X^2; PI; *; RTN; END");
    press(memory, "Edit as Text");
    EXPECT_EQ(status(memory).left(9), "Text line");
    press(memory, "Cancel");
    EXPECT_EQ(status(memory), "6 steps, 15 bytes. Edits stay here until Apply.");

    // A listing may hold several programs, and the first of them is shown. After Apply the chooser
    // has AREA, ONE and TWO, in this order.
    QGuiApplication::clipboard()->setText("LBL \"ONE\"\n1\nEND\nLBL \"TWO\"\n2\nEND");
    press(memory, "Paste");
    EXPECT_EQ(programs->currentText(), "ONE");
    press(memory, "Apply");

    // A text is still typed when another calculator comes, and goes to its own program afterwards.
    programs->setCurrentIndex(1);
    // setCurrentIndex() does not emit activated(), which Qt reserves for a choice by the user, so
    // the test sends it.
    emit programs->activated(1);
    press(memory, "Edit as Text");
    auto* text = memory.findChild<QPlainTextEdit*>();
    text->selectAll();
    text->insertPlainText("LBL \"ONE\"\n11\nEND");
    ASSERT_TRUE(window.openDocument(QString::fromStdString(calculator.skin())));
    press(memory, "Convert Text to Steps");
    press(memory, "Apply");
    // AREA comes first in the new calculator, but the text belongs to ONE and must leave AREA's 15
    // bytes alone.
    EXPECT_EQ(programs->itemText(0), "AREA (15 bytes)") << status(memory).toStdString();
    EXPECT_EQ(programs->currentIndex(), 1);
    EXPECT_EQ(steps(memory), "LBL \"ONE\"; 11; END");

    // The first program goes from the calculator, and this window has not heard of it.
    const auto clearFirst = [&] {
        // Works past the window with a handle of its own: converting an empty text and applying it
        // removes program 0.
        const auto other = qdq_pm_create();
        ASSERT_TRUE(qdq_pm_open(*other, face->app(), 0) && qdq_pm_convert(*other, ""));
        ASSERT_TRUE(qdq_pm_apply(*other)) << qdq_pm_message(*other);
    };
    clearFirst();
    // The chooser still lists AREA, ONE and TWO, so TWO is picked at 2. The calculator now has
    // only ONE and TWO, and the window has to find TWO at 1.
    programs->setCurrentIndex(2);
    emit programs->activated(2);
    EXPECT_EQ(steps(memory), "LBL \"TWO\"; 2; END");
    EXPECT_EQ(programs->currentIndex(), 1);
    // Now ONE goes as well and TWO moves to 0, again unannounced. Export must still write TWO and
    // not whatever the old place suggests.
    clearFirst();
    QTimer dialogs;
    // Must be ready before the press, which does not return until its dialog is answered.
    chooseAlways(dialogs, QString::fromStdString(calculator.mini.root) + "shown.raw");
    press(memory, "Export...");
    EXPECT_EQ(status(memory), "Saved shown.raw.");
    QFile saved(QString::fromStdString(calculator.mini.root) + "shown.raw");
    ASSERT_TRUE(saved.open(QFile::ReadOnly));
    EXPECT_TRUE(saved.readAll().contains("TWO"));
}

TEST_F(Programs, KeepTheTextThatIsTyped) {
    auto& memory = open<qdq::ProgramMemoryWindow>("Program Memory...");
    press(memory, "Edit as Text");
    auto* text = memory.findChild<QPlainTextEdit*>();
    text->setPlainText("SIN\nTAN\n");
    // Puts the cursor at the start of the second line. While text is edited, Paste inserts there
    // and does not take the clipboard as a new program.
    text->moveCursor(QTextCursor::Down);
    QGuiApplication::clipboard()->setText("COS\n");
    press(memory, "Paste");
    EXPECT_EQ(text->toPlainText(), "SIN\nCOS\nTAN\n");
    // Changes the program behind the window's back with a handle of its own. The window hears of
    // it but keeps the text.
    const auto keyed = qdq_pm_create();  // meanwhile, at the calculator
    ASSERT_TRUE(qdq_pm_open(*keyed, face->app(), 0) && qdq_pm_convert(*keyed, "1/x"));
    ASSERT_TRUE(qdq_pm_apply(*keyed)) << qdq_pm_message(*keyed);
    window->calculatorChanged();

    QTemporaryDir folder;
    const QString file = folder.filePath("one.txt");
    // The temporary stream closes the file at the end of this statement, so the text is complete
    // before Import reads it.
    std::ofstream(file.toStdString()) << "SQRT";
    QTimer dialogs;
    chooseAlways(dialogs, file);
    // "No" leaves the text open, which the second round checks before it imports again; "Yes"
    // takes the listing.
    for (const auto button : {QMessageBox::No, QMessageBox::Yes}) {
        EXPECT_TRUE(text->isVisible());
        press(memory, "Import...");
        EXPECT_TRUE(answer(button).startsWith("The listing takes the place of the text"));
    }
    EXPECT_EQ(steps(memory), "f √x");
    // The draft began with a program that the calculator no longer has. Writing it would wipe out
    // the 1/x, so Apply refuses.
    press(memory, "Apply");
    EXPECT_EQ(status(memory), "Error: Program changed on the calculator. Reload before applying.");
}

}  // namespace
