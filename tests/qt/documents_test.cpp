// Calculators that come and go, and what they remember then.
#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QAction>
#include <QDir>
#include <QDropEvent>
#include <QFileDialog>
#include <QLineEdit>
#include <QMenu>
#include <QMenuBar>
#include <QMessageBox>
#include <QMimeData>
#include <QTest>
#include <QTimer>
#include <QToolTip>

#include "base/files.h"
#include "bridge/program_editor.h"
#include "core/mini_calculator.h"
#include "face_widget.h"
#include "main_window.h"
#include "new_file.h"
#include "settings.h"

using qdq::StateFiles;

namespace {

// Gives each test a window over a folder with two calculators, mini and rpn, and helpers that
// type, read the display, answer questions and start the window again. The state folders are not
// in that folder, so they have to be emptied for each test.
struct Documents : testing::Test {
    void SetUp() override {
        qdq::settings().clear();
        clearStates();
        // Must be there before the window is made for the folder. The link leads to the original
        // files, so tests that change a ROM make a copy instead.
        std::filesystem::create_directory_symlink(FACES "/rpn", mini.root + "rpn");
        window.emplace(folder);
        window->show();
    }
    static void clearStates() {
        // Both places have to go, since a state left in one of them is enough to bring a
        // calculator back.
        for (const auto kind : {StateFiles::Recovery, StateFiles::Saved})
            QDir(StateFiles::folder(kind)).removeRecursively();
    }
    QString rpn() const { return folder + "rpn/rpn.kml"; }
    QString other() const { return folder + "mini/mini.kml"; }

    // Looked up on each call, so that no test holds on to a widget from before a restart.
    qdq::FaceWidget& face() { return *window->findChild<qdq::FaceWidget*>(); }
    void run() {
        // 60 steps of 0.016 s, nearly one second of calculator time.
        for (int i = 0; i < 60; ++i) face().step(0.016);
    }
    void type(const char* keys) {
        run();
        for (; *keys; ++keys) {
            // Works for digits, whose Qt key codes are their character codes. The time between
            // press and release lets the calculator notice both.
            QTest::keyPress(&face(), Qt::Key(*keys));
            run();
            QTest::keyRelease(&face(), Qt::Key(*keys));
            run();
        }
    }
    QString shown() {
        // The display is read after a second of its time, when the last key has had its effect.
        run();
        return QString::fromStdString(qdq_display_value(face().app()));
    }
    // Closed and started again.
    void restart() {
        // Closing saves the state. The new window has no calculator open, so the test has to open
        // one before it uses face(), type() or shown().
        window->close();
        window.emplace(folder);
        window->show();
    }
    void answer(QMessageBox::StandardButton button, const char* name = "") {
        auto* box = window->findChild<QMessageBox*>(name);
        ASSERT_TRUE(box);
        box->button(button)->click();
        // Gives the event loop a turn for what follows the click.
        QTest::qWait(1);
    }
    QString said() {
        QTest::qWait(10);
        auto* box = window->findChild<QMessageBox*>();
        const QString text = box ? box->text() : QString();
        // Deleted so that the next call does not report the same message again. Without a box the
        // text is empty and there is nothing to delete.
        delete box;
        return text;
    }
    void choose(const QString& title) {
        QMenu* choices = window->action("Choose Calculator")->menu();
        // The menu is filled when it is about to show, so without this signal the titles would be
        // missing or old.
        emit choices->aboutToShow();
        for (QAction* entry : choices->actions())
            if (entry->text() == title) return entry->trigger();
        FAIL() << qPrintable(title);
    }
    void drop(const QString& path) {
        QMimeData data;
        // A web address comes first in the list and must not keep the local file from being
        // opened.
        data.setUrls({QUrl("https://example.org/a.qsv"), QUrl::fromLocalFile(path)});
        // File managers would move a file that was dragged within a disk.
        const auto offered = Qt::CopyAction | Qt::MoveAction;
        QDragEnterEvent enter({5, 5}, offered, &data, Qt::LeftButton, Qt::ShiftModifier);
        ASSERT_EQ(enter.proposedAction(), Qt::MoveAction);
        QApplication::sendEvent(&*window, &enter);
        ASSERT_TRUE(enter.isAccepted());
        QDropEvent event({5, 5}, offered, &data, Qt::LeftButton, Qt::ShiftModifier);
        QApplication::sendEvent(&*window, &event);
        // The Shift key proposed a move. The window has to answer with a copy, or the file manager
        // might delete the file it gave.
        EXPECT_EQ(event.dropAction(), Qt::CopyAction);
        QTest::qWait(1);
    }

    // The order matters: folder is made from mini.root, and the window, declared last, goes first.
    MiniCalculator mini;
    QString folder = QString::fromStdString(mini.root);
    std::optional<qdq::MainWindow> window;
};

TEST_F(Documents, WhoOnlyOpensClosesAndSwitchesLosesNothing) {
    const struct {
        const char* what;
        // away leaves the calculator and back returns to it. One road has nothing in away, because
        // the same calculator is opened twice in a row.
        std::function<void()> away, back;
    } roads[] = {
        {"closing and starting", [&] { restart(); }, [&] { window->openLastOrDefault(); }},
        {"naming files", [&] { window->openDocument(other()); },
         [&] { window->openDocument(rpn()); }},
        {"opening it once more", [] {}, [&] { window->openDocument(rpn()); }},
        {"dropping files", [&] { drop(other()); }, [&] { drop(rpn()); }},
        {"the menu", [&] { choose("mini"); },
         [&] {
             choose("Quenderil RPN");
             // Choosing from the menu asks whether to go on with the saved state, unlike opening
             // the file by its path.
             answer(QMessageBox::Yes, "resumeAsk");
         }},
        {"the recent calculators", [&] { window->openDocument(other()); },
         [&] { window->action("Recent Calculators")->menu()->actions()[1]->trigger(); }},
    };
    for (const auto& road : roads) {
        // restart() closes the window of the road before, which saves its calculator again. Hence
        // the states are cleared on both sides of it.
        clearStates();
        restart();
        clearStates();
        ASSERT_TRUE(window->openDocument(rpn()));
        type("42");
        const QString before = shown();
        ASSERT_TRUE(before.startsWith("42")) << qPrintable(before);
        road.away();
        road.back();
        EXPECT_EQ(window->modelId(), "rpn") << road.what;
        EXPECT_EQ(shown(), before) << road.what;
        // No message may appear on the way, since nothing was lost.
        EXPECT_EQ(said(), "") << road.what;
    }
}

TEST_F(Documents, StartingAnewCanBeTakenBack) {
    window->openDocument(rpn());
    type("42");
    choose("Quenderil RPN");
    answer(QMessageBox::Cancel, "resumeAsk");
    EXPECT_TRUE(shown().startsWith("42")) << "nothing has happened yet";
    const auto dialog = [&](const char* entry) {
        window->action(entry)->trigger();
        // The caller owns the dialog and it is gone at the end of the statement, so the next
        // search cannot find the old one.
        return std::unique_ptr<QFileDialog>(window->findChild<QFileDialog*>());
    };
    // The signal stands for the user's choice of a file. This copy of his own does not replace the
    // one that is put aside when he starts anew.
    emit dialog("Save State As...")->fileSelected(folder + "mine.qsv");
    choose("Quenderil RPN");
    answer(QMessageBox::No, "resumeAsk");
    EXPECT_FALSE(shown().startsWith("42"));
    const QDir states(StateFiles::folder(StateFiles::Saved));
    EXPECT_EQ(dialog("Open State...")->directory(), states) << "the old one lies there";
    // Using the new calculator gives it a state worth saving, which must not push out the old one.
    type("7");
    restart();

    const QStringList aside = states.entryList({"rpn-*-*.qsv"});
    ASSERT_EQ(aside.size(), 1);
    // An empty window opens the calculator that the state names.
    ASSERT_TRUE(window->openDocument(states.filePath(aside[0])));
    EXPECT_EQ(window->modelId(), "rpn");
    EXPECT_TRUE(shown().startsWith("42"));
    // What is remembered is the path of the calculator, not that of the state which led to it.
    EXPECT_EQ(qdq::settings().value("last"), QDir::cleanPath(rpn()));
    restart();
    window->openDocument(rpn());
    EXPECT_TRUE(shown().startsWith("42")) << "it is the calculator's state now";
}

TEST_F(Documents, AStateThatCannotBeRestoredIsKept) {
    const QString path = StateFiles::folder(StateFiles::Saved) + "/rpn.qsv";
    // SetUp() has removed the folder, and opening a file for writing does not create it.
    QDir().mkpath(StateFiles::folder(StateFiles::Saved));
    QFile broken(path);
    ASSERT_TRUE(broken.open(QFile::WriteOnly));
    broken.write("<state version=\"7\"/>");
    broken.close();

    // Opening succeeds in spite of the broken state, because a new calculator takes its place. The
    // user is told, with the name under which the file was kept.
    EXPECT_TRUE(window->openDocument(rpn()));
    const QString text = said();
    EXPECT_TRUE(text.startsWith("The saved state could not be restored. ")) << qPrintable(text);
    EXPECT_TRUE(text.contains(". A new calculator was started.")) << qPrintable(text);
    const QStringList kept = QDir(StateFiles::folder(StateFiles::Saved)).entryList({"rpn-*-*.qsv"});
    ASSERT_EQ(kept.size(), 1);
    EXPECT_TRUE(text.contains(kept[0])) << qPrintable(text);
    restart();
    EXPECT_TRUE(window->openDocument(rpn()));
    // The text contains the name of the kept file, so equal texts also mean that no second copy
    // was made.
    EXPECT_EQ(said(), text) << "nobody used the new one: the state is tried again";
    // Once a key is pressed the new calculator counts as used. Its state is saved and the broken
    // one is not tried again.
    type("7");
    restart();
    EXPECT_TRUE(window->openDocument(rpn()));
    EXPECT_EQ(said(), "");
    EXPECT_EQ(QDir(StateFiles::folder(StateFiles::Saved)).entryList({"rpn-*-*.qsv"}).size(), 1);

    // A missing file is refused with a message, and the calculator that is open stays.
    EXPECT_FALSE(window->openDocument(folder + "nowhere.QSV"));
    EXPECT_EQ(said(), "There is no file " + folder + "nowhere.QSV.");
    EXPECT_EQ(window->modelId(), "rpn");
}

TEST_F(Documents, TheStateBeforeServesWhenTheLatestCannotBeRestored) {
    window->openDocument(rpn());
    type("42");
    restart();
    QTest::qWait(20);  // its time tells that this one is newer
    // Only the copy in the Saved folder is spoiled, so the 42 has to come from the other one.
    QFile broken(StateFiles::folder(StateFiles::Saved) + "/rpn.qsv");
    ASSERT_TRUE(broken.open(QFile::WriteOnly));
    broken.write("<state");
    broken.close();

    EXPECT_TRUE(window->openDocument(rpn()));
    EXPECT_TRUE(said().contains("The calculator goes on from the one saved"));
    EXPECT_TRUE(shown().startsWith("42"));
}

// The first dump of a ROM was cut short, and its owner tried the calculator before he made another.
TEST_F(Documents, ACalculatorWithAnotherRomIsSwitchedOffAndOn) {
    const std::string own = mini.root + "own/";
    // A real copy, because the ROM in it is going to be overwritten.
    std::filesystem::copy(FACES "/rpn", own);
    const std::string whole = read_whole(own + "rpn.qcf", 1 << 20).value();
    std::string damaged = whole;
    // Finds the data of addresses 0 and 1 and puts 003 in place of the three hex digits after 0x.
    for (const std::string word : {"0x0000\" data=\"0x", "0x0001\" data=\"0x"})
        damaged.replace(damaged.find(word) + word.size(), 3, "003");  // it goes to itself for ever
    mini.write("own/rpn.qcf", damaged);
    const QString calculator = folder + "own/rpn.kml";
    window->openDocument(calculator);
    type("4");
    EXPECT_EQ(shown(), "");
    // Saves a state that belongs to the damaged ROM and hangs in it.
    restart();

    mini.write("own/rpn.qcf", whole);
    window->openDocument(calculator);
    const QString otherRom = "The calculator has another ROM than when its state was saved. ";
    // The state does not fit the whole ROM. The calculator is switched off and on, and the state
    // as it was is put aside under the name in the message.
    const QString told = said();
    EXPECT_TRUE(told.startsWith(otherRom + "It was switched off")) << qPrintable(told);
    const QDir states(StateFiles::folder(StateFiles::Saved));
    const QStringList old = states.entryList({"rpn-*-*.qsv"});
    ASSERT_EQ(old.size(), 1);
    EXPECT_TRUE(told.contains(old[0])) << qPrintable(told);
    type("42");
    EXPECT_TRUE(shown().startsWith("42"));
    restart();
    window->openDocument(calculator);
    // State and ROM belong together again, so there is no message and no further file is put
    // aside.
    EXPECT_EQ(said(), "");
    EXPECT_TRUE(shown().startsWith("42"));
    EXPECT_EQ(states.entryList({"rpn-*-*.qsv"}), old);

    // Who opens the old state has what it was, and is told what helps.
    ASSERT_TRUE(window->openDocument(states.filePath(old[0])));
    EXPECT_TRUE(said().startsWith(otherRom + "If it does not answer, Edit > Reset"));
    // A state that the user opens himself is restored as it was, still hanging with an empty
    // display. The reset is left to him.
    EXPECT_EQ(shown(), "");
    window->action("Reset...")->trigger();
    answer(QMessageBox::Yes);
    type("7");
    EXPECT_TRUE(shown().endsWith("7")) << qPrintable(shown());
}

// An update of the program may change the microcode of the calculator that comes with it.
TEST_F(Documents, ASleepingCalculatorGoesOnWithAnotherRom) {
    const std::string own = mini.root + "own/";
    std::filesystem::copy(FACES "/rpn", own);
    const QString calculator = folder + "own/rpn.kml";
    window->openDocument(calculator);
    type("42");
    restart();
    std::string newer = read_whole(own + "rpn.qcf", 1 << 20).value();
    const std::string last = "</memory>";
    // One more word at address 0x0FFF makes the contents differ, which is enough for the state to
    // be put aside below.
    newer.insert(newer.find(last), "<loc addr=\"0x0FFF\" data=\"0x001\"/>");
    mini.write("own/rpn.qcf", newer);
    window->openDocument(calculator);
    EXPECT_EQ(said(), "");
    EXPECT_EQ(shown(), "42");
    type("7");
    // Had just the value been kept, the 7 would begin a new number. 427 shows that the entry
    // itself goes on.
    EXPECT_EQ(shown(), "427");

    // What it was before is still there: the new ROM may be a bad dump.
    restart();
    const QDir states(StateFiles::folder(StateFiles::Saved));
    const QStringList aside = states.entryList({"rpn-*-*.qsv"});
    ASSERT_EQ(aside.size(), 1);
    ASSERT_TRUE(window->openDocument(states.filePath(aside[0])));
    EXPECT_EQ(shown(), "42");
}

TEST_F(Documents, ACalculatorThatNobodyUsedLeavesNoState) {
    window->openDocument(rpn());
    type("42");
    // Each round starts anew, presses nothing and leaves. The 42 has to come back every time, not
    // just once.
    for (int i = 0; i < 3; ++i) {
        choose("Quenderil RPN");
        answer(QMessageBox::No, "resumeAsk");
        EXPECT_FALSE(shown().startsWith("42"));
        restart();
        window->openDocument(rpn());
        EXPECT_TRUE(shown().startsWith("42"));
    }
    // The list takes in every state, so copies put aside in the rounds would show up here.
    EXPECT_EQ(QDir(StateFiles::folder(StateFiles::Saved)).entryList({"*.qsv"}),
              QStringList("rpn.qsv"));
}

// The session may end from there.
TEST_F(Documents, WhatWasTypedIsSavedOrTheUserIsToldWhenHeGoesToAnotherWindow) {
    window->openDocument(rpn());
    const auto typeAndGo = [&] {
        // The second call begins with the other window in front, so the main window has to be
        // active again before it can be left.
        window->activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&*window));
        type("4");
        window->action("Stack and Registers...")->trigger();
    };
    const QString place = StateFiles::folder(StateFiles::Recovery);
    const auto told = [] { return QToolTip::text().startsWith("Cannot save the state."); };
    QDir().mkpath(QFileInfo(place).path());
    // A file with the name of the folder makes it impossible to save there. Only the folder above
    // it is created.
    QFile inTheWay(place);
    ASSERT_TRUE(inTheWay.open(QFile::WriteOnly));
    typeAndGo();
    EXPECT_TRUE(QTest::qWaitFor(told, 2000));
    EXPECT_FALSE(window->findChild<QMessageBox*>()) << "it would take the keys";

    EXPECT_TRUE(inTheWay.remove());
    // The same way out of the window now saves the state, and the notice about the failure goes
    // away.
    typeAndGo();
    EXPECT_TRUE(QTest::qWaitFor([&] { return QFile::exists(place + "/rpn.qsv"); }, 2000));
    EXPECT_TRUE(QTest::qWaitFor([&] { return !told(); }, 2000));
}

TEST_F(Documents, AStateThatIsOpenedIsNotWrittenOverBefore) {
    window->openDocument(rpn());
    type("42");
    restart();
    window->openDocument(rpn());
    type("7");
    ASSERT_FALSE(shown().startsWith("42.")) << qPrintable(shown());
    // This is the file that the running calculator would be saved to. It has to be read before
    // that, or the 7 typed since would be in it.
    ASSERT_TRUE(window->openDocument(StateFiles::folder(StateFiles::Saved) + "/rpn.qsv"));
    EXPECT_EQ(shown(), "42");
    restart();
    window->openDocument(rpn());
    EXPECT_EQ(shown(), "42");
}

TEST_F(Documents, StatesOfTheUserDoNotLieWhereTheyWouldBeReplaced) {
    window->openDocument(rpn());
    type("42");
    restart();
    window->openDocument(rpn());
    type("7");
    const QString own = StateFiles::folder(StateFiles::Saved);
    // The program's own folder is refused and the other one accepted, with the same file name in
    // both.
    for (const QString& place : {own, folder}) {
        window->action("Save State As...")->trigger();
        auto* dialog = window->findChild<QFileDialog*>();
        ASSERT_TRUE(dialog);
        // The dialog must not begin in the folder that it would refuse.
        EXPECT_NE(dialog->directory(), QDir(own));
        emit dialog->fileSelected(place + "/rpn-2.qsv");
        // Otherwise findChild() could return this dialog again in the second round.
        delete dialog;
        EXPECT_EQ(QFileInfo::exists(place + "/rpn-2.qsv"), place != own);
        EXPECT_EQ(said().contains("Choose another folder."), place == own);
    }
}

// Qt would offer the folder where something was opened last.
TEST_F(Documents, FilesOfTheUserAreOfferedNoFolderOfTheProgram) {
    const QString state = StateFiles::folder(StateFiles::Saved), other = QDir::tempPath();
    const QString program = QCoreApplication::applicationDirPath();
    QDir().mkpath(state);
    // The folder of the states and that of the program give way to the home folder; any other
    // place, here the one for temporary files, is kept.
    for (const auto& [last, offered] :
         {std::pair{state, QDir::homePath()}, {program, QDir::homePath()}, {other, other}}) {
        QFileDialog dialog(&*window, {}, last);
        qdq::forNewFile(dialog);
        EXPECT_EQ(dialog.directory(), QDir(offered)) << qPrintable(last);
    }
}

// Open State offers no others.
TEST_F(Documents, StatesOfTheUserHaveTheirEnding) {
    window->openDocument(rpn());
    // The .5 in the second name is not an ending and gets .qsv after it. An ending in capitals is
    // left alone and not doubled.
    for (const auto& [typed, file] :
         {std::pair{"loan", "loan.qsv"}, {"rates 1.5", "rates 1.5.qsv"}, {"OLD.QSV", "OLD.QSV"}}) {
        window->action("Save State As...")->trigger();
        auto* dialog = window->findChild<QFileDialog*>();
        ASSERT_TRUE(dialog);
        dialog->findChild<QLineEdit*>()->setText(folder + typed);
        // The name goes through the dialog itself here, not through its signal, so that the dialog
        // can add the ending.
        QTest::keyClick(dialog, Qt::Key_Return);
        QTest::qWait(1);
        EXPECT_TRUE(QFileInfo::exists(folder + file)) << typed;
    }
    window->action("Open State...")->trigger();
    // The dialogs for saving may still be children of the window, so the newest is taken.
    const auto* dialog = window->findChildren<QFileDialog*>().last();
    EXPECT_EQ(dialog->nameFilters(), QStringList("Quenderil state (*.qsv *.QSV)"));
}

TEST(FileDialogs, OfferFilesWithCapitals) {
    // .raw and .25c get a twin in capitals. .25 has no letters and would only be repeated.
    EXPECT_EQ(qdq::inAnyCase("Programs (*.raw *.25 *.25c);;All files (*)"),
              "Programs (*.raw *.RAW *.25 *.25c *.25C);;All files (*)");
}

TEST_F(Documents, OneOfTheTwoFilesIsEnough) {
    for (const auto kind : {StateFiles::Recovery, StateFiles::Saved}) {
        clearStates();
        QDir().mkpath(QFileInfo(StateFiles::folder(kind)).path());
        // A file where the folder should be keeps one of the two places from being written, first
        // one and then the other.
        QFile blocked(StateFiles::folder(kind));
        ASSERT_TRUE(blocked.open(QFile::WriteOnly));
        window->openDocument(rpn());
        type("42");
        restart();
        // Saving in the other place is enough, so the user is not troubled with a message.
        EXPECT_EQ(said(), "");
        window->openDocument(rpn());
        EXPECT_TRUE(shown().startsWith("42"));
        blocked.remove();
        restart();
    }
}

// Two files that differ would leave a state among those that the user put aside each time.
TEST_F(Documents, SessionsThatFollowEachOtherPutNothingAside) {
    for (int session = 0; session < 3; ++session) {
        window->activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&*window));
        // Its state goes on changing, so files saved at two moments of the same session could
        // differ.
        window->openDocument(KEYED_SKIN);  // it never sleeps
        type("4");
        window->close();
        QTest::qWait(50);  // the program ends a little later
        restart();
    }
    const QDir states(StateFiles::folder(StateFiles::Saved));
    EXPECT_EQ(states.entryList({"25*.qsv"}), QStringList("25.qsv"));
}

TEST_F(Documents, NothingIsLeftUnsavedWithoutAsking) {
    window->openDocument(rpn());
    type("42");
    clearStates();
    // Hides the member of the same name. path() is the folder above the one for recovery; it is
    // moved away and a file takes its name.
    const QFileInfo folder(StateFiles::folder(StateFiles::Recovery));
    ASSERT_TRUE(QDir().rename(folder.path(), folder.path() + ".away"));
    QFile blocked(folder.path());
    ASSERT_TRUE(blocked.open(QFile::WriteOnly));

    for (const auto button : {QMessageBox::No, QMessageBox::Yes}) {
        // Set up beforehand, because openDocument() does not return until the question is
        // answered. No stays with the rpn, Yes leaves it unsaved.
        QTimer::singleShot(50, [&] { answer(button); });
        EXPECT_EQ(window->openDocument(other()), button == QMessageBox::Yes);
        EXPECT_EQ(window->modelId(), button == QMessageBox::Yes ? "mini" : "rpn");
    }
    window->openDocument(rpn());
    type("7");
    QTimer::singleShot(50, [&] {
        blocked.remove();  // the user makes room
        answer(QMessageBox::No);
    });
    // No keeps the window open even though there is room by now. The second attempt can save, so
    // it closes without a question.
    EXPECT_FALSE(window->close());
    EXPECT_TRUE(window->close());
    EXPECT_TRUE(QFileInfo::exists(StateFiles::folder(StateFiles::Saved) + "/rpn.qsv"));
}

// The display may be gone before the program ends. Then nothing more is saved.
TEST_F(Documents, WhatWasTypedIsKeptSoonAfterTheLastKey) {
    window->openDocument(rpn());
    type("42");
    const QString kept = StateFiles::folder(StateFiles::Recovery) + "/rpn.qsv";
    // The window is neither closed nor left, so the file has to come from saving while the
    // calculator is in use.
    EXPECT_TRUE(QTest::qWaitFor([&] { return QFileInfo::exists(kept); }, 30000));
}

TEST_F(Documents, WhoeverWantsNoSavingHasNone) {
    // Both options are off before the calculator is opened, and neither of the two files may
    // appear.
    for (const char* option : {"options/8", "options/16"}) qdq::settings().setValue(option, false);
    window->openDocument(rpn());
    type("42");
    restart();
    EXPECT_FALSE(QFileInfo::exists(StateFiles::folder(StateFiles::Saved) + "/rpn.qsv"));
    EXPECT_FALSE(QFileInfo::exists(StateFiles::folder(StateFiles::Recovery) + "/rpn.qsv"));
}

TEST_F(Documents, AFactoryResetClearsAfterSaving) {
    window->openDocument(rpn());
    type("42");
    // Cancel comes first and must leave the 42. After OK it is gone from the display, but one
    // state lies aside.
    for (const auto button : {QMessageBox::Cancel, QMessageBox::Ok}) {
        window->action("Factory Reset...")->trigger();
        answer(button);
        EXPECT_EQ(shown().startsWith("42"), button == QMessageBox::Cancel);
    }
    restart();
    EXPECT_EQ(QDir(StateFiles::folder(StateFiles::Saved)).entryList({"rpn-*-*.qsv"}).size(), 1);
}

TEST_F(Documents, AProgramThatAResetClearsIsKept) {
    const auto editor = qdq_pm_create();
    const auto firstStep = [&] {
        // Opened again for each look, so that the rows show the program as it is in the calculator
        // now.
        qdq_pm_open(*editor, window->app(), 0);
        const auto rows = qdq_pm_rows(*editor);
        return rows.empty() ? "" : rows[0].codes;
    };
    window->openDocument(KEYED_SKIN);
    run();
    EXPECT_EQ(firstStep(), "13 00");
    // Changes the first step and puts it into the calculator, so that the reset has a program to
    // clear.
    ASSERT_TRUE(qdq_pm_edit(*editor, "replace", 0, "51") && qdq_pm_apply(*editor));
    window->action("Reset...")->trigger();
    answer(QMessageBox::Yes);
    run();
    EXPECT_EQ(firstStep(), "13 00");
    // The editor was opened on the calculator of this window, which restart() destroys.
    qdq_pm_close(*editor);
    restart();
    const QDir kept(StateFiles::folder(StateFiles::Saved));
    const QStringList aside = kept.entryList({"25-*-*.qsv"});
    ASSERT_EQ(aside.size(), 1);
    // Opens the cleared calculator first, so that the 51 read below can only come from the state
    // put aside.
    window->openDocument(KEYED_SKIN);
    window->openDocument(kept.filePath(aside[0]));
    EXPECT_EQ(firstStep(), "51");
    qdq_pm_close(*editor);
}

TEST_F(Documents, FirmwareIsOnlyAChoiceWhereThereIsOne) {
    QMenu* menu = window->action("Firmware")->menu();
    // Without a calculator there is no firmware to choose, so the whole menu is disabled.
    EXPECT_FALSE(menu->menuAction()->isEnabled());
    window->openDocument(rpn());
    EXPECT_TRUE(menu->menuAction()->isEnabled());
    // The entries are made when the menu is about to show. With a single firmware there is one
    // entry, which says so and cannot be chosen.
    emit menu->aboutToShow();
    ASSERT_EQ(menu->actions().size(), 1);
    EXPECT_EQ(menu->actions()[0]->text(), "This calculator has one firmware");
    EXPECT_FALSE(menu->actions()[0]->isEnabled());
}

}  // namespace
