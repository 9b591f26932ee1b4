// A calculator whose program prints, and what the user does with the paper.
#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QAction>
#include <QClipboard>
#include <QGuiApplication>
#include <QMenu>
#include <QMessageBox>
#include <QScrollBar>
#include <QTest>

#include "core/mini_calculator.h"
#include "face_widget.h"
#include "main_window.h"
#include "models.h"
#include "paper_font.h"
#include "settings.h"
#include "tools/paper_view.h"

namespace {

// Prints the text each time a key wakes it, and sleeps when the key is up.
std::string printing(const std::string& text) {
    std::vector<int> words{0x2E0, 0x320};  // the display on: only then keys wake it
    for (const char c : text + '\xE0') {   // which ends the line
        // The shift comes before the mask, which also cuts off the sign of '\xE0'. 'H' is 0x48, so
        // high is 4 and low is 8, and the words become 0x110 and 0x210.
        const int high = c >> 4 & 15, low = c & 15;
        words.insert(words.end(), {0x31C, high << 6 | 0x10, low << 6 | 0x10});  // PT=1, two digits
        words.insert(words.end(), {0x264, 0x007});  // for the printer: take the byte in C
    }
    words.insert(words.end(), {0x3C8, 0x3CC, 0x3F7, 0x060});
    return model_definition("41cx", R"(<chip id="printer" type="nut_helios"/>)", words,
                            R"(<key user_keycode="17" hw_keycode="0x11"/>)");
}

// Opens a small calculator written for the test, with one key and a strip of paper in its face.
// Its program prints HELLO once when it starts, so each test begins with one line on the paper,
// and once more for a press of the key.
class Printer : public testing::Test {
protected:
    void SetUp() override {
        qdq::settings().clear();
        mini.write("mini/mini.kml", MiniCalculator::skin("41cx"));
        mini.write("mini/mini.qcf", printing("HELLO"));
        // The paper's place is given in the units of the face, 200 by 200, like the key's in
        // key().
        mini.write("mini/mini.face", MiniCalculator::face + "paper 60 150 130 40 after-print\n");
        window.emplace(QString::fromStdString(mini.root));
        window->show();
        ASSERT_TRUE(window->openDocument(QString::fromStdString(mini.path())));
        face = window->findChild<qdq::FaceWidget*>();
        settle();
    }
    // Until it sleeps again and the paper is out. A step may do less than it is asked for.
    void settle() {
        do face->step(0.05);
        while (!qdq_idle(face->app()));
    }
    // Scales the key's place (30, 120) to the widget: at 400 by 400 pixels it is (60, 240).
    QPoint key() const { return {face->width() * 30 / 200, face->height() * 120 / 200}; }
    void print(int lines) {
        // Compares with the count of lines ever printed, so it does not matter what is on the
        // paper now or how many lines a press brings.
        for (const uint64_t wanted = qdq_paper_printed(face->app()) + lines;
             qdq_paper_printed(face->app()) < wanted;) {
            QTest::mousePress(face, Qt::LeftButton, {}, key());
            // The key stays down until the count moves, however many steps that takes. After the
            // release the program must fall asleep again, or the next press could not wake it.
            const uint64_t before = qdq_paper_printed(face->app());
            while (qdq_paper_printed(face->app()) == before) face->step(0.01);
            QTest::mouseRelease(face, Qt::LeftButton, {}, key());
            settle();
        }
    }
    void choose(const char* entry) {
        QAction* action = window->action(entry);
        // The entry must be visible too, as the printer's entries are hidden for a calculator
        // without one.
        ASSERT_TRUE(action && action->isVisible()) << entry;
        action->trigger();
    }
    qdq::PaperView& paper() {
        choose("Printer Paper");
        auto* found = window->findChild<qdq::PaperView*>();
        // Brings the view up to date at once, without waiting for it to notice new lines by
        // itself.
        found->refresh();
        return *found;
    }

    // Whether it asked.
    bool answer(QMessageBox::StandardButton button) {
        auto* box = window->findChild<QMessageBox*>();
        if (box) box->button(button)->click();
        delete box;
        return box;
    }

    // Declared before the window and therefore destroyed after it, so the window never outlives
    // the object that wrote its files.
    MiniCalculator mini;
    std::optional<qdq::MainWindow> window;
    qdq::FaceWidget* face = nullptr;
};

// Pixels that are not blank, weighed by how dark they are.
double inkOf(const QImage& picture) {
    // A black pixel adds 1, a white one nothing and a grey of 128 about 0.5, so soft edges of
    // strokes can be weighed against hard dots.
    double ink = 0;
    for (int y = 0; y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x) ink += 1 - qGray(picture.pixel(x, y)) / 255.0;
    return ink;
}

TEST_F(Printer, MovesItsPaperOutOfTheFace) {
    const auto slot = [&] {
        const int side = face->width();
        // The paper's 60 150 130 40 as parts of 200: 3/10, 3/4, 65/100 and 1/5. The width serves
        // for both directions because the face is square.
        return face->QWidget::grab(QRect(side * 3 / 10, side * 3 / 4, side * 65 / 100, side / 5))
            .toImage();
    };
    const QImage first = slot();
    QTest::mousePress(face, Qt::LeftButton, {}, key());
    while (qdq_paper_lines(face->app()) < 2) face->step(0.01);
    // The line is counted before the paper has finished moving, so a picture taken now lies
    // between the two at rest.
    face->step(0.1);
    const QImage moving = slot();
    QTest::mouseRelease(face, Qt::LeftButton, {}, key());
    settle();
    const QImage second = slot();
    EXPECT_NE(moving, first);
    EXPECT_NE(moving, second) << "it takes its time";
    EXPECT_NE(second, first);
}

TEST_F(Printer, FollowsTheNewestLineUnlessTheUserReads) {
    qdq::PaperView& view = paper();
    QScrollBar* bar = view.verticalScrollBar();
    EXPECT_EQ(bar->maximum(), 0);
    print(40);
    view.refresh();
    const int before = bar->maximum();
    // The position 50 used below must lie above the end, or it would count as following the newest
    // line.
    ASSERT_GT(before, 50);
    EXPECT_EQ(bar->value(), before);

    bar->setValue(50);
    print(1);
    view.refresh();
    EXPECT_GT(bar->maximum(), before);
    EXPECT_EQ(bar->value(), 50);

    // The same part stays in view when the paper gets wider.
    QWidget* own = view.window();
    // Adding the viewport's own width doubles it. The paper is scaled to the width, so what was at
    // 50 is now at 100.
    own->resize(own->width() + view.viewport()->width(), own->height());
    QTest::qWait(1);
    EXPECT_EQ(bar->value(), 100);

    window->close();
    qdq::setting::option(qdq_save_on_exit).set(false);  // the next one starts anew
    ASSERT_TRUE(window->openDocument(QString::fromStdString(mini.path())));
    settle();
    view.refresh();
    EXPECT_EQ(bar->maximum(), 0) << "another calculator has paper of its own";
}

TEST_F(Printer, DrawsCharactersWithTheFont) {
    if (!qdq::paperFontAvailable()) GTEST_SKIP() << "built without the font";
    const QImage dots = paper().picture();
    qdq::settings().setValue("settings/paperFont41", true);
    ASSERT_TRUE(window->openDocument(QString::fromStdString(mini.path())));
    while (!qdq_paper_lines(face->app())) print(1);
    const QImage strokes = paper().picture();
    EXPECT_NE(strokes, dots);
    EXPECT_NEAR(inkOf(strokes), inkOf(dots), inkOf(dots) / 10);

    // The strokes lie where the dots lie: few of the dots' pixels stay white.
    int covered = 0, all = 0;
    for (int y = 0; y < dots.height(); ++y)
        for (int x = 0; x < dots.width(); ++x) {
            if (qGray(dots.pixel(x, y)) > 128) continue;
            ++all;
            // Strokes may be lighter at their edges: a dot counts as dark up to 128, but as
            // covered by anything below 200. Of 1000 dark pixels more than 900 must be covered.
            covered += qGray(strokes.pixel(x, y)) < 200;
        }
    EXPECT_GT(covered, all * 9 / 10);
}

TEST_F(Printer, GivesItsTextAndTearsItsPaper) {
    QClipboard* clipboard = QGuiApplication::clipboard();
    // Makes two lines, with the one from the start.
    print(1);
    choose("Copy Printer Paper as Text");
    EXPECT_EQ(clipboard->text(), "HELLO\nHELLO");

    choose("Clear Printer Paper");
    EXPECT_TRUE(answer(QMessageBox::No));
    EXPECT_EQ(qdq_paper_lines(face->app()), 2);
    // A click below the printing asks nothing; one on it does.
    QWidget* view = paper().viewport();
    QTest::mouseClick(view, Qt::LeftButton, {}, {20, view->height() - 5});
    EXPECT_FALSE(answer(QMessageBox::Yes));
    QTest::mouseClick(view, Qt::LeftButton, {}, {20, 20});
    EXPECT_TRUE(answer(QMessageBox::Yes));
    EXPECT_EQ(qdq_paper_lines(face->app()), 0);

    choose("Clear Printer Paper");
    EXPECT_FALSE(answer(QMessageBox::Yes));
    // With no paper left, the notice must come instead of a file dialog, which would wait for an
    // answer.
    choose("Export Printer Paper...");
    EXPECT_TRUE(answer(QMessageBox::Ok)) << "it says so before it asks for a name";
    choose("Copy Printer Paper as Text");
    auto* notice = window->findChild<QMessageBox*>();
    ASSERT_TRUE(notice);
    EXPECT_EQ(notice->text(), "There is no printed paper.");
    // The refused copy leaves the clipboard as the first one filled it.
    EXPECT_EQ(clipboard->text(), "HELLO\nHELLO");
}

TEST_F(Printer, KeepsItsPaper) {
    print(3);
    const int lines = qdq_paper_lines(face->app());
    // First the document is opened again in the same window, then in a new window after the old
    // one was closed.
    for (const bool closed : {false, true}) {
        if (closed) {
            window->close();
            window.emplace(QString::fromStdString(mini.root));
        }
        ASSERT_TRUE(window->openDocument(QString::fromStdString(mini.path())));
        face = window->findChild<qdq::FaceWidget*>();
        EXPECT_EQ(qdq_paper_lines(face->app()), lines);
    }
}

TEST_F(Printer, KeepsItsWindowAsItWas) {
    paper().window()->resize(500, 300);
    paper().window()->close();
    EXPECT_EQ(paper().window()->size(), QSize(500, 300));
    // Replaces the window as a new start would, while the settings stay. The face pointer is now
    // stale, but paper() does not use it.
    window.emplace(QString::fromStdString(mini.root));
    window->show();
    ASSERT_TRUE(window->openDocument(QString::fromStdString(mini.path())));
    EXPECT_EQ(paper().window()->size(), QSize(500, 300)) << "after another start, too";
}

TEST_F(Printer, HasItsModesInTheMenu) {
    QMenu* modes = window->action("82143A Printer Mode")->menu();
    for (const char* mode : {"TRACE", "NORM (normal)", "MAN (manual)"}) {
        choose(mode);
        // Wipes the marks that the click itself has set. Those found afterwards must come from
        // aboutToShow, which asks the calculator for its mode.
        for (QAction* entry : modes->actions()) entry->setChecked(false);
        emit modes->aboutToShow();
        EXPECT_TRUE(window->action(mode)->isChecked()) << mode;
    }
}

}  // namespace
