// The Edit, Tools and Help menus and the settings, as a user meets them.
#include <gtest/gtest.h>

#include <QAction>
#include <QCheckBox>
#include <QClipboard>
#include <QComboBox>
#include <QGuiApplication>
#include <QImage>
#include <QMenu>
#include <QMenuBar>
#include <QMessageBox>
#include <QPlainTextEdit>
#include <QTest>

#include "core/mini_calculator.h"
#include "core/sockets.h"
#include "face_widget.h"
#include "main_window.h"
#include "settings.h"
#include "settings_dialog.h"

namespace {

// Drives a main window through its menu entries, keys and settings dialog, and checks what comes
// out in titles, notices, the clipboard and the widgets. SetUp starts each test with empty
// settings and a window without a calculator; tests that need one call open() first. choose()
// triggers an entry, copied() also reads the clipboard after it, and said() takes away the notice
// it finds, so that the next check does not meet an old one. Settings adds the dialog, whose
// pointer holds from show() to close().
class Menus : public testing::Test {
protected:
    void SetUp() override {
        qdq::settings().clear();
        window.emplace(FACES);
        window->show();
        face = window->findChild<qdq::FaceWidget*>();
    }
    void open() {
        // ASSERT_TRUE leaves only the function it stands in: after a failure here the test itself
        // goes on, without a calculator.
        ASSERT_TRUE(window->openDocument(FACES "/rpn/rpn.kml"));
        for (int i = 0; i < 10; ++i) face->step(0.1);  // until it shows its zero
    }
    void choose(const char* entry) {
        QAction* action = window->action(entry);
        ASSERT_TRUE(action) << entry;
        action->trigger();
    }
    // The clipboard is not emptied first, so an entry that copies nothing would give back the text
    // from before. A test needs an expected text that differs from it.
    QString copied(const char* entry) {
        choose(entry);
        return QGuiApplication::clipboard()->text();
    }
    // Without a notice the answer is a null string, which compares equal to "".
    QString said() {
        auto* box = window->findChild<QMessageBox*>();
        const QString text = box ? box->text() : QString();
        delete box;
        return text;
    }

    std::optional<qdq::MainWindow> window;
    // Belongs to the window and is gone with it, so it must be looked up again when a window is
    // replaced.
    qdq::FaceWidget* face = nullptr;
};

TEST_F(Menus, HaveWhatTheCalculatorHas) {
    EXPECT_FALSE(window->action("Pause")->isEnabled());
    EXPECT_FALSE(window->action("Keyboard...")->isEnabled());
    EXPECT_FALSE(window->action("HP-41 Display Font")->isVisible());
    open();
    EXPECT_TRUE(window->action("Pause")->isEnabled());
    EXPECT_TRUE(window->action("Keyboard...")->isEnabled());
    EXPECT_TRUE(window->menu("Edit"));
    EXPECT_FALSE(window->action("Printer Paper")->isVisible()) << "it has no printer";
    EXPECT_FALSE(window->action("HP Documentation")->isVisible()) << "it has no documents";
}

TEST_F(Menus, AreUnderTheRightButtonAlsoWithoutACalculator) {
    QString first;
    // Set before the event is sent: if the menu runs a loop of its own, sendEvent returns only
    // when the popup is closed, and the timer is what closes it. If sendEvent returns at once, the
    // wait below lets the timer come.
    QTimer::singleShot(50, [&] {
        if (QWidget* popup = QApplication::activePopupWidget()) {
            first = popup->actions().first()->text();
            popup->close();
        }
    });
    QContextMenuEvent click(QContextMenuEvent::Mouse, {9, 9}, face->mapToGlobal(QPoint(9, 9)));
    QApplication::sendEvent(face, &click);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !first.isEmpty(); }, 500));
    EXPECT_EQ(first, "&File");
}

TEST_F(Menus, GiveTheKeyboardBackWhenTheyAreClosed) {
    open();
    window->activateWindow();
    // Keys reach menus and focus moves only in an active window, and the window system grants that
    // in its own time.
    ASSERT_TRUE(QTest::qWaitForWindowActive(&*window));
    QTest::keyClick(&*window, Qt::Key_E, Qt::AltModifier);
    QMenu* edit = window->menu("Edit");
    ASSERT_TRUE(edit->isVisible());
    EXPECT_NE(window->focusWidget(), face);
    QTest::keyClick(edit, Qt::Key_Escape);
    EXPECT_TRUE(QTest::qWaitFor([&] { return window->focusWidget() == face; }));
}

TEST_F(Menus, PasteAndCopyNumbers) {
    open();
    QGuiApplication::clipboard()->setText(" -12.5 ");
    choose("Paste as entry into X");
    EXPECT_EQ(said(), "");
    EXPECT_EQ(copied("Copy Display as Value"), "-12.5");
    EXPECT_TRUE(copied("Copy Display as Text (visible digits)").contains("12.5"));
    choose("Copy Display as Image (rendered calculator)");
    EXPECT_EQ(QGuiApplication::clipboard()->image().width(), qdq_width(face->app()));
}

// 5 ENTER 7 + gives 12 if the 7 arrives once. A second paste from the repeated press or from the
// press at 1530 would change the sum.
TEST_F(Menus, PasteOnceForAsLongAsTheKeysAreHeld) {
    open();
    window->activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&*window));
    QGuiApplication::clipboard()->setText("7");
    for (const int key : {Qt::Key_5, Qt::Key_Return}) QTest::keyClick(face, Qt::Key(key));
    // Goes the way of shortcuts, which is how Ctrl+V finds its menu entry, and lets the test
    // choose the time and the repeat mark of the press.
    const auto press = [&](ulong time, bool repeated) {
        qt_sendShortcutOverrideEvent(face, time, Qt::Key_V, Qt::ControlModifier, "\x16", repeated);
    };
    press(1000, false);
    press(1500, true);
    const auto release = [&](quint64 time) {
        QKeyEvent event(QEvent::KeyRelease, Qt::Key_V, Qt::ControlModifier);
        event.setTimestamp(time);
        QCoreApplication::sendEvent(face, &event);
    };
    // A release and a press with the same time are what a held key looks like where repeats come
    // unmarked. Only the release at 1550, with no press at that time, is a real one.
    release(1530);
    press(1530, false);  // Qt has not noticed that this is no other press
    release(1550);
    QTest::keyClick(face, Qt::Key_Plus);
    EXPECT_EQ(copied("Copy Display as Value"), "12.00000000");
}

// Nobody can type into a paste, or copy half of what was typed.
TEST_F(Menus, PasteAndCopyBetweenKeys) {
    open();
    QGuiApplication::clipboard()->setText("1.2E-12");
    for (const int key : {Qt::Key_5, Qt::Key_Return}) QTest::keyClick(face, Qt::Key(key));
    choose("Paste as entry into X");
    // Comes straight after the paste, without a step between. The product 5 x 1.2E-12 = 6E-12 is
    // right only if the key waits for the whole number, and the copy for the key.
    QTest::keyClick(face, Qt::Key_Asterisk);
    EXPECT_EQ(copied("Copy Display as Value"), "6.000000E-12");
    // The clipboard now holds what copied() has just put there, 6.000000E-12, and no longer
    // 1.2E-12. The sum is therefore 6E-12 + 6E-12 = 1.2E-11.
    choose("Paste as entry into X");
    QTest::keyPress(face, Qt::Key_Plus);
    EXPECT_EQ(copied("Copy Display as Value"), "1.200000E-11") << "the key is still down";
}

TEST_F(Menus, StopTypingATextForOtherInput) {
    open();
    // The first function accepts the calculator for typing; the second returns false for each
    // character, so the text does not get through and the paste is still under way when something
    // interrupts it.
    sockets().typewriter = {[](const qdq_app&) { return true; },
                            [](qdq_app&, char32_t) { return false; }};
    QGuiApplication::clipboard()->setText("10 PRINT");
    choose("Paste as entry into X");
    EXPECT_EQ(window->windowTitle(), "Pasting into calculator - Escape or other input cancels");
    QTest::keyClick(face, Qt::Key_5);
    EXPECT_FALSE(window->windowTitle().startsWith("Pasting"));
    EXPECT_EQ(said(), "");

    // A key for the calculator ended the first paste without a word. Losing the active window ends
    // this one with a notice, since the user did not ask for that.
    choose("Paste as entry into X");
    QWidget other;
    other.show();
    other.activateWindow();
    EXPECT_TRUE(QTest::qWaitFor([&] { return !window->windowTitle().startsWith("Pasting"); }));
    EXPECT_EQ(said(), "Paste cancelled. Any input already entered remains on the calculator.");
    // The socket is shared beyond this test and would otherwise change how later ones paste. The
    // EXPECTs above do not leave the test, so a failed one still lets this line run.
    sockets().typewriter = {};
}

TEST_F(Menus, SayWhyNothingIsPasted) {
    open();
    const struct {
        QString text;
        const char* why;
    } cases[] = {
        {"", "The clipboard does not contain text."},
        {QString(4097, '1'),
         "Clipboard text is empty, invalid Unicode, or exceeds 4096 UTF-8 bytes."},
    };
    for (const auto& c : cases) {
        QGuiApplication::clipboard()->setText(c.text);
        choose("Paste as entry into X");
        EXPECT_EQ(said(), c.why);
    }
    QGuiApplication::clipboard()->setText("no number");
    choose("Paste as entry into X");
    EXPECT_NE(said(), "");

    // A number that could be pasted, so that the pause alone is the reason for the refusal.
    QGuiApplication::clipboard()->setText("1");
    choose("Pause");
    EXPECT_TRUE(window->action("Pause")->isChecked());
    choose("Paste as entry into X");
    EXPECT_EQ(said(), "Open and resume the calculator before pasting.");
}

TEST_F(Menus, LeaveTheCalculatorUsableBesideANotice) {
    open();
    choose("Pause");
    EXPECT_EQ(window->windowTitle(), "Quenderil RPN (paused) - Quenderil+");
    QTest::keyClick(face, Qt::Key_7);  // comes to nothing, also later
    choose("Paste as entry into X");
    choose("Pause");
    EXPECT_EQ(window->windowTitle(), "Quenderil RPN - Quenderil+");
    window->activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&*window));
    // Sent to the native window and not to the face, so that it takes the way of a real key: a
    // modal notice would stop it, and the focus must be on the face. A 7 kept from the pause would
    // make this "74".
    QTest::keyClick(window->windowHandle(), Qt::Key_4);
    do {
        face->step(0.01);
        QCoreApplication::processEvents();  // lets a key go that was held for long
    } while (!qdq_idle(face->app()));
    EXPECT_EQ(copied("Copy Display as Value"), "4");
    EXPECT_EQ(said(), "Open and resume the calculator before pasting.");
}

TEST_F(Menus, ExplainTheKeyboardAndTheProgram) {
    open();
    choose("Keyboard...");
    auto* text = window->findChild<QPlainTextEdit*>();
    ASSERT_TRUE(text);
    EXPECT_TRUE(text->toPlainText().contains("ENTER")) << qPrintable(text->toPlainText());
    // The text goes with the parent that holds it.
    delete text->parentWidget();

    window->debugPacs = true;
    choose("About");
    const QString about = said();
    EXPECT_TRUE(about.startsWith("Quenderil+ 0.106\n\nAn emulator for pre-Saturn HP calculators."));
    EXPECT_TRUE(about.contains(FACES)) << "where packs are looked for";
}

class Settings : public Menus {
protected:
    // The dialog, with its parts by their texts.
    void show() {
        choose("Settings...");
        dialog = window->findChild<qdq::SettingsDialog*>();
        ASSERT_TRUE(dialog);
    }
    // Compares only the beginning, because a label may go on with an explanation in brackets. The
    // first match counts; without one the test is marked as failed and null is returned.
    QCheckBox* box(const QString& text) const {
        for (auto* one : dialog->findChildren<QCheckBox*>())
            if (one->text().startsWith(text)) return one;
        ADD_FAILURE() << qPrintable(text);
        return nullptr;
    }
    // Finds a box by an entry it offers, not by the one chosen: "Semantic" still leads to the same
    // box after "Alphabetic" has been selected in it.
    QComboBox* choice(const QString& text) const {
        for (auto* one : dialog->findChildren<QComboBox*>())
            if (one->findText(text) >= 0) return one;
        ADD_FAILURE() << qPrintable(text);
        return nullptr;
    }
    // The dialog is deleted either way, so that the next show() finds the new one and not this.
    void close(bool accept) {
        accept ? dialog->accept() : dialog->reject();
        delete dialog;
    }

    qdq::SettingsDialog* dialog = nullptr;
};

TEST_F(Settings, KeepTheMemoryUnlessTheUserObjects) {
    show();
    QStringList on;
    // Keeps the text before the first " (". The list follows the order in which the dialog's
    // children are found, so moving a box in the dialog may change the expected text.
    for (const auto* one : dialog->findChildren<QCheckBox*>())
        if (one->isChecked()) on += one->text().section(" (", 0, 0);
    EXPECT_EQ(
        on.join(", "),
        "Auto Save Files, Auto Save On Exit, Show Title Bar, Show Menu Bar, Sound, Clock from "
        "the computer");
    EXPECT_EQ(choice("Semantic")->currentText(), "Semantic");
    // One notch downwards, which would move an ordinary combo box from entry 0 to entry 1.
    QWheelEvent wheel({9, 9}, {}, {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
    QApplication::sendEvent(choice("Always start a new calculator"), &wheel);
    EXPECT_EQ(choice("Always start a new calculator")->currentIndex(), 0) << "the page is rolled";
    box("Sound")->setChecked(false);
    close(false);
    EXPECT_TRUE(qdq::settings().value("sound", true).toBool()) << "cancelled";
}

TEST_F(Settings, KeepWhatAnotherWindowHasChosen) {
    qdq::setting::sound.set(true);
    qdq::setting::recent.set({"here"});
    // Writes out what this process holds before the file is replaced behind its back, as another
    // process would do it.
    qdq::settings().sync();
    QFile file(qdq::settings().fileName());
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write("[General]\nsound=false\nrecent=there, here\n");
    file.close();
    show();
    EXPECT_FALSE(box("Sound")->isChecked());
    // Accepting must not bring back the true that this process had stored itself.
    close(true);
    EXPECT_FALSE(qdq::setting::sound.get());

    ASSERT_TRUE(file.open(QFile::Append));
    file.write("\n[General]\nrecent=elsewhere, there, here\n");
    file.close();
    open();
    // Opening puts the document at the front, so mid(1) leaves the three names that came from the
    // file. Building on the older list in memory would lose "elsewhere".
    EXPECT_EQ(qdq::setting::recent.get().mid(1), QStringList({"elsewhere", "there", "here"}));
}

TEST_F(Settings, AreRemembered) {
    open();
    const QSize shown = face->size();
    show();
    box("Show Menu Bar")->setChecked(false);
    box("Auto Save Files")->setChecked(false);
    box("Sound")->setChecked(false);
    choice("Alphabetic")->setCurrentText("Alphabetic");
    choice("Always start a new calculator")->setCurrentText("Always start a new calculator");
    choice("Nearest neighbor")->setCurrentText("Nearest neighbor");
    close(true);
    EXPECT_FALSE(window->menuBar()->isVisible());
    EXPECT_EQ(face->size(), shown) << "the window shrinks, not the calculator";
    EXPECT_TRUE(face->dragAnywhere);
    EXPECT_EQ(face->scaling, qdq::FaceWidget::NearestNeighbor);

    show();
    EXPECT_FALSE(box("Show Menu Bar")->isChecked());
    EXPECT_FALSE(box("Auto Save Files")->isChecked());
    EXPECT_EQ(choice("Semantic")->currentText(), "Alphabetic");
    EXPECT_EQ(choice("Always start a new calculator")->currentIndex(), 2);
    // The menu bar and the arrangement are both set back before dragAnywhere is expected to be off
    // again.
    box("Show Menu Bar")->setChecked(true);
    choice("Semantic")->setCurrentText("Semantic");
    close(true);
    EXPECT_TRUE(window->menuBar()->isVisible());
    EXPECT_EQ(face->size(), shown);
    EXPECT_FALSE(face->dragAnywhere);
}

}  // namespace
