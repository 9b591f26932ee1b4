/*
 * Drives a face widget on a small calculator with made-up mouse, keyboard and focus events. The
 * results are read from the pixels of a grabbed image, the regions that were painted and the
 * signals that were sent. The fixture opens the calculator at 200 by 200, and run() then steps it
 * on so that a press or a release can reach its screen. Where a repeated key must be told from a
 * new press, the events carry timestamps set by hand.
 */
#include "face_widget.h"

#include <gtest/gtest.h>

#include <QPaintEvent>
#include <QSignalSpy>
#include <QTest>

#include "core/mini_calculator.h"

namespace {

const QColor up(0, 0, 255), down(0, 255, 0);  // the small calculator's key "7"

class Watched : public qdq::FaceWidget {
public:
    // Adds up until a test empties it. A grab paints through paintEvent() too, so empty this after
    // at(), and look at it before the next at().
    QRegion painted;

private:
    void paintEvent(QPaintEvent* event) override {
        painted += event->region();
        FaceWidget::paintEvent(event);
    }
};

class Face : public testing::Test {
protected:
    void SetUp() override { open({200, 200}); }
    void open(QSize size) {
        widget.resize(size);
        widget.show();
        QString error;
        // A failed assertion leaves open() but not the test that called it.
        ASSERT_TRUE(widget.open(QString::fromStdString(mini.path()), &error)) << qPrintable(error);
        run();
    }
    void run() {
        // Twenty steps of 0.016 make 0.32 in all; the wait afterwards lets the event loop deliver
        // what they left behind.
        for (int i = 0; i < 20; ++i) widget.step(0.016);
        QTest::qWait(1);
    }
    QColor at(int x, int y) { return widget.QWidget::grab().toImage().pixelColor(x, y); }

    // Declared before the widget, so that it is destroyed after the widget that opened its file.
    MiniCalculator mini;
    Watched widget;
};

TEST_F(Face, KeepsItsProportionsOrFillsTheWidget) {
    // With the letterbox the face keeps its square shape: 301x200 leaves 101 over, half of which,
    // rounded down, is the left margin of 50. In 100x400 the 300 left over become 150 above and
    // below.
    const struct {
        QSize widget;
        QRect face;
    } cases[] = {
        {{200, 200}, {0, 0, 200, 200}},
        {{201, 200}, {0, 0, 201, 200}},  // not worth a margin
        {{301, 200}, {50, 0, 200, 200}},
        {{100, 400}, {0, 150, 100, 100}},
    };
    for (const auto& c : cases) {
        widget.resize(c.widget);
        widget.setLetterbox(true);
        EXPECT_EQ(widget.faceRect(), c.face) << c.widget.width() << "x" << c.widget.height();
        widget.setLetterbox(false);
        EXPECT_EQ(widget.faceRect(), widget.rect());
    }
    // The widget is 100x400 by now, so neither size follows the current one.
    EXPECT_EQ(widget.oneX(), QSizeF(600, 600));
    EXPECT_EQ(widget.sizeHint(), QSize(600, 600));
}

TEST_F(Face, ShowsAPressedKeyAtOnceAndPaintsOnlyIt) {
    EXPECT_EQ(at(15, 105), up);
    widget.painted = {};
    QTest::mousePress(&widget, Qt::LeftButton, {}, {30, 120});
    // Just a wait, without run(): the press has to show before the test steps the calculator on.
    QTest::qWait(50);
    EXPECT_TRUE(widget.painted.contains(QPoint(30, 120)));
    EXPECT_FALSE(widget.painted.contains(QPoint(180, 180)));
    EXPECT_EQ(at(15, 105), down);

    QTest::mouseRelease(&widget, Qt::LeftButton, {}, {30, 120});
    run();
    EXPECT_EQ(at(15, 105), up);

    QTest::mousePress(&widget, Qt::LeftButton, {}, {30, 120});
    // Sent without a mouse release, because the popup would receive that one; losing the focus has
    // to let the key go.
    QFocusEvent away(QEvent::FocusOut, Qt::PopupFocusReason);
    QCoreApplication::sendEvent(&widget, &away);
    run();
    EXPECT_EQ(at(15, 105), up) << "a menu gets the release";
}

TEST_F(Face, IsPressedWhereItIsShown) {
    widget.resize(500, 400);
    widget.setLetterbox(true);  // twice as large, with a margin of 50 on both sides
    // At twice the size, x = 25 lies in the left margin of 50. The point (30, 120) of the other
    // tests is now at (50 + 60, 240), and the pixel (15, 105) at (50 + 30, 210).
    QTest::mousePress(&widget, Qt::LeftButton, {}, {25, 240});
    EXPECT_EQ(at(50 + 30, 210), up) << "beside the face";
    QTest::mouseRelease(&widget, Qt::LeftButton, {}, {25, 240});
    QTest::mousePress(&widget, Qt::LeftButton, {}, {50 + 60, 240});
    EXPECT_EQ(at(50 + 30, 210), down);
    QTest::mouseRelease(&widget, Qt::LeftButton, {}, {50 + 60, 240});
}

TEST_F(Face, HoldsAKeyOfTheKeyboardUntilItIsReleased) {
    QSignalSpy input(&widget, &qdq::FaceWidget::userInput);
    QTest::keyPress(&widget, Qt::Key_7);
    run();
    EXPECT_EQ(at(15, 105), down);
    // The last argument marks the event as an automatic repeat.
    QKeyEvent repeated(QEvent::KeyPress, Qt::Key_7, {}, "7", true);
    QCoreApplication::sendEvent(&widget, &repeated);
    EXPECT_EQ(input.count(), 1) << "a key that repeats is one press";
    QTest::keyRelease(&widget, Qt::Key_7);
    run();
    EXPECT_EQ(at(15, 105), up);

    QTest::keyPress(&widget, Qt::Key_7);
    QFocusEvent away(QEvent::FocusOut);
    QCoreApplication::sendEvent(&widget, &away);
    run();
    EXPECT_EQ(at(15, 105), up) << "another window has the keyboard now";
    // The same repeat that was ignored above is a press here, since the widget let go of the key
    // when it lost the focus.
    QCoreApplication::sendEvent(&widget, &repeated);
    run();
    EXPECT_EQ(at(15, 105), down) << "it went up there, and Qt does not know";
}

TEST_F(Face, HoldsAKeyThatX11RepeatsWithoutQtNoticing) {
    QSignalSpy input(&widget, &qdq::FaceWidget::userInput);
    const auto send = [&](QEvent::Type type, quint64 time) {
        QKeyEvent event(type, Qt::Key_7, {}, "7");
        event.setTimestamp(time);
        QCoreApplication::sendEvent(&widget, &event);
    };
    send(QEvent::KeyPress, 1000);
    const auto isUp = [&] { return at(15, 105) == up; };
    // A repeat arrives as a release and a press with the same timestamp, neither of them marked as
    // automatic. If late, the press is held back until the release has shown on the face, for
    // which the wait allows up to a minute.
    const auto repeat = [&](quint64 time, bool late) {
        send(QEvent::KeyRelease, time);
        EXPECT_TRUE(!late || QTest::qWaitFor(isUp, 60000));
        send(QEvent::KeyPress, time);
        run();
    };
    repeat(1500, false);
    repeat(1530, false);
    EXPECT_EQ(at(15, 105), down);
    repeat(1560, true);
    EXPECT_EQ(at(15, 105), up) << "far too late, but no other press";
    repeat(1590, false);
    EXPECT_EQ(input.count(), 1);
    send(QEvent::KeyRelease, 1600);
    // Both presses count, which makes 1 + 2 = 3. The second has the time of the release before it,
    // as in a repeat, but here the press before that release has the same time as well.
    for (int i = 0; i < 2; ++i) {  // typed by a program
        send(QEvent::KeyPress, 1700);
        send(QEvent::KeyRelease, 1700);
    }
    EXPECT_EQ(input.count(), 3);

    send(QEvent::KeyRelease, 2000);  // pressed while another window had the keyboard
    send(QEvent::KeyPress, 2000);
    EXPECT_EQ(input.count(), 3);
}

TEST_F(Face, LetsALongHeldKeyGo) {
    const auto send = [&](QEvent::Type type, int key, quint64 time) {
        QKeyEvent event(type, key, {}, QChar(key));
        event.setTimestamp(time);
        QCoreApplication::sendEvent(&widget, &event);
    };
    send(QEvent::KeyPress, Qt::Key_7, 1000);
    send(QEvent::KeyRelease, Qt::Key_7, 2000);
    // No press follows the release, so this short wait must be enough for the key to come up,
    // however long it was held.
    QTest::qWait(50);
    run();
    EXPECT_EQ(at(15, 105), up);
    // There is no wait after the release here: the other key or the mouse button has to bring the
    // 7 up at once.
    for (const bool mouse : {false, true}) {  // the next one does not wait for it
        send(QEvent::KeyPress, Qt::Key_7, 3000);
        send(QEvent::KeyRelease, Qt::Key_7, 4000);
        if (mouse)
            QTest::mousePress(&widget, Qt::LeftButton, {}, {130, 120});
        else
            send(QEvent::KeyPress, Qt::Key_Control, 4001);
        run();
        EXPECT_EQ(at(15, 105), up);
    }
}

TEST_F(Face, TellsItsOutline) {
    std::string round = MiniCalculator::face;
    // The 16 is the length of the text that is replaced. It has to be written before open(), which
    // reads the face anew.
    round.replace(round.find("rect 0 0 200 200"), 16, "background #00000000\nrect 20 0 160 180");
    mini.write("mini/mini.face", round);
    open({400, 400});
    QRegion outline;
    QObject::connect(&widget, &qdq::FaceWidget::shapeChanged,
                     [&](const QRegion& region) { outline = region; });
    widget.setShaped(true);
    EXPECT_EQ(outline.boundingRect(), QRect(20, 0, 360, 360)) << "the switch reaches further right";
    widget.resize(200, 200);
    // The drawn face is 180 high, which gave 360 in the widget of 400 and gives 180 in that of
    // 200: a resize tells the outline again.
    EXPECT_EQ(outline.boundingRect().height(), 180);
}

TEST_F(Face, StaysWhenAnotherCannotBeOpened) {
    QString error;
    EXPECT_FALSE(widget.open("/nowhere/15c.kml", &error));
    EXPECT_FALSE(error.isEmpty());
    EXPECT_EQ(qdq_model(widget.app()), "mini");
}

}  // namespace
