/*
 * Drives the main window through its menus, message boxes and key events, and checks the title,
 * model, messages and pixels that result. Most tests open it on a temporary folder with one small
 * calculator, to which they add others or whose files they spoil. The free helpers find menu
 * entries by their text and collect a refusal. Settings outlive a window, so they are emptied
 * before each test. The last test uses the faces in FACES instead and compares pictures of
 * calculated results.
 */
#include "main_window.h"

#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QMenu>
#include <QMenuBar>
#include <QMessageBox>
#include <QTest>

#include "core/mini_calculator.h"
#include "face_widget.h"
#include "settings.h"

namespace {

class Window : public testing::Test {
protected:
    void SetUp() override { qdq::settings().clear(); }

    QString folder() const { return QString::fromStdString(mini.root); }
    // The name serves twice, for the folder and for the file: 11c gives 11c/11c.kml below the
    // folder.
    QString pathOf(const char* calculator) const {
        return QString("%1%2/%2.kml").arg(folder(), calculator);
    }
    // Writes a skin and a definition derived from the mini calculator's. The 6 replaced characters
    // are mini with both its quotes, so the same letters elsewhere in the definition are not taken
    // for the id.
    void add(const char* calculator) const {
        mini.add(calculator, calculator, MiniCalculator::skin(calculator));
        std::string definition = MiniCalculator::definition;
        definition.replace(definition.find("\"mini\""), 6, '"' + std::string(calculator) + '"');
        mini.write(calculator + std::string("/") + calculator + ".qcf", definition);
    }

    MiniCalculator mini;
};

// Drops the & that marks a shortcut letter before comparing. text() returns a copy, so the action
// keeps its own.
QAction* entry(const QMenu* menu, const QString& text) {
    for (QAction* action : menu->actions())
        if (action->text().remove('&') == text) return action;
    return nullptr;
}

// Searches the first menu of the bar, and gives null if it has no such entry.
QMenu* submenu(const qdq::MainWindow& window, const QString& text) {
    QAction* action = entry(window.menuBar()->actions().first()->menu(), text);
    return action ? action->menu() : nullptr;
}

// Waits briefly for the box to appear, takes its text and deletes it, so that a later search does
// not find the same box. An empty text means there was none.
QString refusal(const qdq::MainWindow& window) {
    QTest::qWait(10);
    auto* box = window.findChild<QMessageBox*>();
    const QString text = box ? box->text() : QString();
    delete box;
    return text;
}

TEST_F(Window, OpensACalculatorAndTakesItsSize) {
    qdq::MainWindow window(folder());
    window.show();
    ASSERT_TRUE(window.openDocument(pathOf("mini")));
    EXPECT_EQ(window.windowTitle(), "mini - Quenderil+");
    EXPECT_EQ(window.modelId(), "mini");
    const auto* face = window.findChild<qdq::FaceWidget*>();
    EXPECT_EQ(face->size(), QSize(600, 600)) << "the natural size of a square face";
}

TEST_F(Window, SaysWhyACalculatorCannotBeOpened) {
    mini.write("mini/mini.face", "face 1\nsize 200 200\nnonsense\n");
    qdq::MainWindow window(folder());
    EXPECT_FALSE(window.openDocument(pathOf("mini")));
    // The document is refused before the window is visible, and the reason must still be there to
    // read afterwards.
    window.show();
    const QString text = refusal(window);
    EXPECT_TRUE(text.startsWith("Cannot open " + pathOf("mini"))) << qPrintable(text);
    EXPECT_TRUE(text.contains("3")) << "the line: " << qPrintable(text);
}

TEST_F(Window, AsksOnWhenANoticeIsClosed) {
    qdq::MainWindow window(folder());
    window.show();
    window.notice("Notice", "done");
    auto* notice = window.findChild<QMessageBox*>();
    ASSERT_TRUE(notice);
    notice->activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(notice));
    bool answered = false;
    // Asked while the notice is still open and active. Once the notice is gone the question must
    // be there and its answer must reach the callback.
    window.ask(&window, QMessageBox::Question, "Question", "Go on?",
               {{QMessageBox::Yes, [&] { answered = true; }}});
    delete notice;
    auto* question = window.findChild<QMessageBox*>();
    ASSERT_TRUE(question);
    question->button(QMessageBox::Yes)->click();
    EXPECT_TRUE(answered);
}

TEST_F(Window, TakesNoHeldKeyForAnAnswer) {
    qdq::MainWindow window(folder());
    window.show();
    int answered = 0;
    window.ask(&window, QMessageBox::Question, "Question", "Replace the program?",
               {{QMessageBox::Ok, [&] { ++answered; }}, {QMessageBox::Cancel}});
    auto* question = window.findChild<QMessageBox*>();
    ASSERT_TRUE(question);
    // Sends key events straight to the OK button with a time of their own, so nothing depends on
    // how fast the test runs.
    const auto send = [&](QEvent::Type type, quint64 time, bool repeats) {
        QKeyEvent event(type, Qt::Key_Return, {}, "\r", repeats);
        event.setTimestamp(time);
        QCoreApplication::sendEvent(question->button(QMessageBox::Ok), &event);
    };
    // A held key arrives as pairs of release and press with the same time, here 1030. In the
    // second pass the repeat flag is missing and the equal times are all that tells. The real
    // release at 1050 must not answer either; the new press at 1300 does, exactly once.
    for (const bool noticed : {true, false}) {  // by Qt, that X11 repeats it
        send(QEvent::KeyRelease, 1030, noticed);
        send(QEvent::KeyPress, 1030, noticed);
    }
    send(QEvent::KeyRelease, 1050, false);
    EXPECT_EQ(answered, 0);
    send(QEvent::KeyPress, 1300, false);
    EXPECT_EQ(answered, 1);
}

TEST_F(Window, ChoosesFromTheCatalog) {
    add("11c");
    qdq::MainWindow window(folder());
    QMenu* choose = submenu(window, "Choose Calculator");
    // The menu is filled when it is about to open, so the signal stands for opening it. Entries
    // are looked up again after each signal because the catalog is read anew.
    emit choose->aboutToShow();
    ASSERT_EQ(choose->actions().size(), 2);
    mini.write("11c/mini.face", "nonsense");
    emit choose->aboutToShow();
    EXPECT_FALSE(entry(choose, "HP-11c"));
    EXPECT_FALSE(choose->actions().last()->isEnabled()) << "the reason";
    mini.write("11c/mini.face", MiniCalculator::face);
    emit choose->aboutToShow();
    QAction* chosen = entry(choose, "HP-11c");
    ASSERT_TRUE(chosen);
    chosen->trigger();
    EXPECT_EQ(window.modelId(), "11c");
}

TEST_F(Window, StartsWithTheLastCalculatorOrADefault) {
    // Added calculators stay for the rows below. Without a last one rpn is preferred to mini and
    // 15c to rpn; a last one that exists wins over both, and one that has gone falls back to 15c.
    const struct {
        const char* added;
        QString last, shown;
    } cases[] = {
        {nullptr, "", "mini"},
        {"rpn", "", "rpn"},
        {"15c", "", "15c"},
        {nullptr, pathOf("rpn"), "rpn"},
        {nullptr, "/gone/11c.kml", "15c"},
    };
    for (const auto& c : cases) {
        if (c.added) add(c.added);
        qdq::settings().setValue("last", c.last);
        qdq::MainWindow window(folder());
        EXPECT_TRUE(window.openLastOrDefault());
        EXPECT_EQ(window.modelId(), c.shown);
    }
}

TEST_F(Window, RemembersTheTenLatest) {
    qdq::MainWindow window(folder());
    // Eleven are opened, so m0 drops out of the ten. Opening m5 again moves it to the front
    // without listing it twice.
    for (int i = 0; i < 11; ++i) {
        const std::string name = "m" + std::to_string(i);
        add(name.c_str());
        window.openDocument(pathOf(name.c_str()));
    }
    window.openDocument(pathOf("m5"));
    QStringList shown;
    for (const QAction* action : submenu(window, "Recent Calculators")->actions())
        shown += action->text().section('.', 0, 0);
    EXPECT_EQ(shown.join(' '), "m5 m10 m9 m8 m7 m6 m4 m3 m2 m1");

    submenu(window, "Recent Calculators")->actions().last()->trigger();
    EXPECT_EQ(window.modelId(), "m1");
}

// From key events to pixels: the same number looks the same, however it was made.
TEST_F(Window, Calculates) {
    qdq::MainWindow window(FACES);
    window.show();
    ASSERT_TRUE(window.openDocument(FACES "/rpn/rpn.kml"));
    auto* face = window.findChild<qdq::FaceWidget*>();
    // 60 steps of 0.016 are 0.96 seconds of calculator time, enough for the display to come to
    // rest before a picture is taken.
    const auto settle = [&] {
        for (int i = 0; i < 60; ++i) face->step(0.016);
        QTest::qWait(1);
    };
    const auto shownAfter = [&](const char* keys) {
        for (; *keys; ++keys) {
            // Digits, / and - have the same codes in Qt::Key as in ASCII; Return has not and is
            // translated.
            const int key = *keys == '\r' ? int(Qt::Key_Return) : *keys;
            QTest::keyPress(face, Qt::Key(key));
            settle();
            QTest::keyRelease(face, Qt::Key(key));
            settle();
        }
        return face->QWidget::grab().toImage();
    };
    settle();
    const QImage four = shownAfter("4\r");
    // In RPN 8, Enter, 2, / leaves 4. The 5 must look different, or equal pictures would prove
    // nothing, and it stays in the calculator for the last line, where 5 - 1 gives 4 again.
    EXPECT_EQ(shownAfter("8\r2/"), four);
    EXPECT_NE(shownAfter("5\r"), four);
    EXPECT_EQ(shownAfter("1-"), four);
}

}  // namespace
