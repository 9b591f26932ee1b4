// How the View menu changes what the window shows, and what of it is there the next time.
#include <gtest/gtest.h>

#include <QMenu>
#include <QMessageBox>
#include <QTest>
#include <QWindow>

#include "back_label_window.h"
#include "core/app.h"
#include "core/families.h"
#include "face_widget.h"
#include "main_window.h"
#include "overlay_menu.h"
#include "pass_time.h"
#include "settings.h"
#include "settings_dialog.h"
#include "tools/tool_window.h"

namespace {

// Replaces the first place where old stands. If the text lacks it, find() gives npos and replace()
// throws, so a changed face text fails loudly instead of leaving both orientations alike.
std::string with(std::string text, const std::string& old, const std::string& now) {
    return text.replace(text.find(old), old.size(), now);
}

// Opens a real window on a small calculator written to disk for each test. As members go in
// reverse order, the window is destroyed before the files it was opened from. The face belongs to
// the window: once the window is replaced, the pointer is stale until start() looks it up again.
class View : public testing::Test {
protected:
    // A face for each orientation. Compact, both lose all that lies further than 200 by 150 units.
    void SetUp() override {
        // Settings outlive a window, which is what these tests rely on. So each test must begin
        // without those of the test before.
        qdq::settings().clear();
        const std::string compact = "compact 0 0 200 150\n";
        mini.write("mini/mini.face",
                   with(MiniCalculator::face, "size 200 200", "size 300 200") + compact);
        mini.write("mini/tall.face",
                   with(MiniCalculator::face, "size 200 200", "size 200 300") + compact);
        // The second face line is what gives this skin its other orientation. Skins written
        // without it, as in some tests below, have only one.
        mini.write("mini/mini.kml", MiniCalculator::skin("mini", "face \"tall.face\"\n"));
        start();
    }
    // The program's next start.
    void start(const char* calculator = "mini") {
        // The first call finds no window to close. Later, emplace() destroys the old window before
        // it builds the new one, so what the new one knows of the old can only come from what was
        // stored.
        if (window) window->close();
        window.emplace(QString::fromStdString(mini.root));
        face = window->findChild<qdq::FaceWidget*>();
        window->show();
        open(calculator);
    }
    // Takes the file of the same name as its folder: "mini" becomes mini/mini.kml below the root.
    // A failed assertion leaves only this helper, not the test that called it.
    void open(const char* calculator) {
        const QString path = QString("%1%2/%2.kml").arg(mini.root.c_str(), calculator);
        ASSERT_TRUE(window->openDocument(path));
        settle();
    }
    void settle() { passTime(150); }
    QAction* entry(const char* name) {
        QAction* action = window->action(name);
        EXPECT_TRUE(action) << name;
        return action;
    }
    void choose(const char* name) {
        entry(name)->trigger();
        settle();
    }
    double speed() const { return face->app()->clock.speed; }
    // Gives title and text of the message box as one string, or an empty one if there is no box.
    // The box is deleted so that the next call cannot find the same message again.
    QString said() {
        auto* box = window->findChild<QMessageBox*>();
        const QString text = box ? box->windowTitle() + ": " + box->text() : QString();
        delete box;
        return text;
    }

    MiniCalculator mini;
    std::optional<qdq::MainWindow> window;
    qdq::FaceWidget* face = nullptr;
};

TEST_F(View, TurnsTheCalculatorAndShowsItSoTheNextTime) {
    // Zoom 1 is two pixels for a unit of the face: 300 by 200 units at 0.75 are 300 * 2 * 0.75 =
    // 450 by 300 pixels.
    window->zoomTo(0.75);
    EXPECT_EQ(face->size(), QSize(450, 300));
    choose("Rotate Orientation");
    EXPECT_EQ(face->size(), QSize(300, 450));
    start();
    EXPECT_EQ(face->design(), QSize(200, 300));

    choose("Lock Orientation");
    // Twice as wide as high, this size suits the 300 by 200 face better, so only the lock can keep
    // the tall one.
    face->resize(600, 300);
    EXPECT_EQ(face->design(), QSize(200, 300)) << "a locked face does not follow the window";
    choose("Rotate Orientation");
    EXPECT_EQ(face->design(), QSize(300, 200));
    start();
    EXPECT_TRUE(entry("Lock Orientation")->isChecked());
    EXPECT_EQ(face->design(), QSize(300, 200));
}

TEST_F(View, StaysWhereItWasClosedBesideTheEdgeOfTheScreen) {
    const QRect room = window->screen()->availableGeometry();
    // bottom() of a QRect is its last row, one less than top plus height, hence the 1. The frame
    // then ends exactly at the lower edge of the free area.
    window->move(room.left() + 7, room.bottom() + 1 - window->frameGeometry().height());
    // move() places the frame, but geometry() is without it, so the place is read back instead of
    // computed.
    const QRect place = window->geometry();
    window->close();
    // Not start(), which shows the window before it opens a file. Here the place is restored first
    // and the window is shown last.
    window.emplace(QString::fromStdString(mini.root));
    window->restorePlace();
    open("mini");
    window->show();
    EXPECT_EQ(window->geometry(), place);
}

TEST_F(View, FitsTheWindowThatFillsTheScreenNoMore) {
    // The window system may answer a change of state later, so the size is polled until it matches
    // or the wait runs out.
    const auto becomes = [&](QSize size) {
        return QTest::qWaitFor([&] { return face->size() == size; });
    };
    window->zoomTo(0.5);
    window->showMaximized();
    settle();
    choose("Rotate Orientation");
    window->showNormal();
    // Tall at zoom 0.5, not the 300 by 200 that the window had before it was maximized, since the
    // face was turned in between.
    EXPECT_TRUE(becomes({200, 300}));
    EXPECT_EQ(face->design(), QSize(200, 300));

    window->showMaximized();
    // A zoom chosen while maximized has to end that state, or the face could not get 200 by 300
    // units at 1.5 pixels each.
    window->zoomTo(0.75);
    EXPECT_TRUE(becomes({300, 450}));
}

TEST_F(View, GoesCompactWithKeysOfTheSameSize) {
    window->zoomTo(0.5);
    choose("Compact Mode");
    // The 200 by 150 units that are left keep their one pixel each. Stretched to the old width,
    // the keys would have grown by half.
    EXPECT_EQ(face->size(), QSize(200, 150));
    EXPECT_TRUE(entry("Compact Mode")->isChecked());
    choose("Compact Mode");
    EXPECT_EQ(face->size(), QSize(300, 200));
}

TEST_F(View, KeepsToolsAboveACalculatorThatIsAlwaysOnTop) {
    choose("Stack and Registers...");
    auto* tool = window->findChild<qdq::ToolWindow*>();
    ASSERT_TRUE(tool);
    for (const bool onTop : {true, false}) {
        // The option is stored first, and then the dialog is accepted as it opens. Both values are
        // tried, as the flag must also go away again.
        qdq::setting::option(qdq_always_on_top).set(onTop);
        choose("Settings...");
        window->findChild<qdq::SettingsDialog*>()->accept();
        settle();
        // Qt hides a window when its flags change, so a tool has to be shown again after it.
        EXPECT_TRUE(tool->isVisible());
        EXPECT_EQ(tool->windowHandle()->flags().testFlag(Qt::WindowStaysOnTopHint), onTop);
    }
}

// The debugger wants more than the screen of these tests has.
TEST_F(View, OpensToolsWithTheirButtonsOnTheScreen) {
    choose("Internal Debugger...");
    const QRect room = window->screen()->availableGeometry();
    // The frame counts, not only the content, because the title bar with its buttons is part of
    // it.
    EXPECT_TRUE(room.contains(window->findChild<qdq::ToolWindow*>()->frameGeometry()));
}

TEST_F(View, KeepsProportionsWhileAnEdgeIsDragged) {
    window->zoomTo(0.5);
    settle();
    // What the window needs around the face. Added to a wanted face size, it gives the window size
    // to ask for.
    const QSize chrome = window->size() - face->size();
    window->resize(chrome + QSize(400, 350));
    settle();
    EXPECT_EQ(face->size(), QSize(400, 350)) << "the face adapts itself";

    choose("Keep Proportions (adaptive faces; hold Ctrl to switch)");
    // The width stays and the height follows: 400 * 200 / 300 is 266.7, rounded to 267.
    EXPECT_EQ(face->size(), QSize(400, 267));
    // Only the width differs from the current size, so it leads: 510 * 2 / 3 = 340. Below, only
    // the height differs, and 300 * 3 / 2 = 450.
    window->resize(chrome.width() + 510, window->height());
    settle();
    EXPECT_EQ(face->size(), QSize(510, 340)) << "from the side";
    window->resize(window->width(), chrome.height() + 300);
    settle();
    EXPECT_EQ(face->size(), QSize(450, 300)) << "from below";
    start();
    EXPECT_EQ(face->size(), QSize(450, 300)) << "the size that was chosen by dragging";
}

// On Wayland, what is not dragged comes as it was some steps before.
TEST_F(View, FollowsTheMouseWhereSizesComeLate) {
    choose("Keep Proportions (adaptive faces; hold Ctrl to switch)");
    // One drag from the side, one from below and two from the corner, where either width or height
    // moves faster. All make the window smaller.
    for (const QSize step : {QSize(-8, 0), QSize(0, -7), QSize(-3, -2), QSize(-2, -3)}) {
        window->zoomTo(1);
        settle();
        const QSize start = window->size();
        // Three copies of the first size, so that there is an entry to look back to from the first
        // step on.
        std::vector<QSize> had(3, start);
        for (int i = 1; i <= 20; ++i) {
            // The late size is the one two steps before the current: at the fifth step, the size
            // that the second one left.
            const QSize mouse = start + step * i, late = had[had.size() - 3];
            const int before = window->width();
            window->resize(step.width() ? mouse.width() : late.width(),
                           step.height() ? mouse.height() : late.height());
            had.push_back(window->size());
            // As the mouse only goes inwards, the width may grow by at most 4 pixels in a step.
            // More would be the late side pulling the window back.
            EXPECT_LT(window->width(), before + 5) << "it trembles";
        }
        settle();
        const QSize off = window->size() - (start + step * 20);
        // With fixed proportions only one side can be where the mouse is, so the nearer one
        // counts. If the face starts at 600 by 400, twenty steps of -8 make it 440 wide and about
        // 293 high: the width is met, the height is 107 off.
        EXPECT_LE(std::min(std::abs(off.width()), std::abs(off.height())), 2)
            << step.width() << " " << step.height();
    }
}

TEST_F(View, RunsFasterWhileControlAndTabAreHeld) {
    choose("2x");
    EXPECT_EQ(speed(), 2);
    // Each of these must end the fast run by itself and return to the 2x chosen in the menu, not
    // to 1x.
    const struct {
        const char* way;
        void (*letGo)(qdq::FaceWidget*);
    } ends[] = {
        {"Tab", [](qdq::FaceWidget* face) { QTest::keyRelease(face, Qt::Key_Tab); }},
        {"Control", [](qdq::FaceWidget* face) { QTest::keyRelease(face, Qt::Key_Control); }},
        {"another window",
         [](qdq::FaceWidget* face) {
             // The event is sent straight to the face, so no other window has to take the focus.
             QFocusEvent away(QEvent::FocusOut);
             QCoreApplication::sendEvent(face, &away);
         }},
    };
    for (const auto& end : ends) {
        QTest::keyPress(face, Qt::Key_Tab, Qt::ControlModifier);
        EXPECT_EQ(speed(), 16);
        end.letGo(face);
        EXPECT_EQ(speed(), 2) << end.way;
    }
    QTest::keyRelease(face, Qt::Key_Control);  // Qt knows it as held, also in the tests after this
    start();
    EXPECT_EQ(speed(), 2);
    EXPECT_TRUE(entry("2x")->isChecked());
}

TEST_F(View, ShowsASkinOnlyWhenItFits) {
    mini.add("other", "other", MiniCalculator::skin("other"));
    window->chooseSkin(QString::fromStdString(mini.root + "other/other.kml"), true);
    EXPECT_TRUE(said().startsWith("Select skin: "));
    // A refused skin must not be stored as the variant of this calculator.
    EXPECT_FALSE(qdq::settings().contains("variant/mini"));

    mini.write("mini/plain.kml", MiniCalculator::skin("mini"));
    window->chooseSkin(QString::fromStdString(mini.root + "mini/plain.kml"), false);
    EXPECT_EQ(said(), "");
    EXPECT_FALSE(qdq_has_two_orientations(face->app()));
    EXPECT_FALSE(entry("Rotate Orientation")->isVisible());
}

TEST_F(View, RemembersTheVariantThatWasChosen) {
    mini.add("mini-dark", "mini", MiniCalculator::skin("mini"));
    start();
    qdq_catalog_scan(mini.root);
    QMenu* variants = entry("Variant")->menu();
    // Chooses the entry without a check mark. With two skins that is the other one, so the path
    // only serves the message.
    const auto chooseSkin = [&](const char* path) {
        // The menu is never opened here, so the signal that would announce it is sent by hand
        // before the entries are read.
        emit variants->aboutToShow();
        QAction* other = nullptr;
        for (QAction* skin : variants->actions())
            if (!skin->isChecked()) other = skin;
        ASSERT_TRUE(other) << "to " << path;
        other->trigger();
        settle();
    };
    chooseSkin("mini-dark");
    EXPECT_EQ(qdq::settings().value("variant/mini").toString(), "mini-dark");
    // The dark skin was written with one face, so the number of orientations tells which skin is
    // really shown.
    EXPECT_FALSE(qdq_has_two_orientations(face->app()));
    chooseSkin("mini");
    EXPECT_FALSE(qdq::settings().contains("variant/mini")) << "its own skin needs no remembering";
    EXPECT_TRUE(qdq_has_two_orientations(face->app()));
}

TEST_F(View, RefusesFilesThatAreNoOverlays) {
    families()[1].write(mini);
    open("41c");
    auto* menu = window->findChild<qdq::OverlayMenu*>();
    ASSERT_TRUE(menu->menuAction()->isVisible());
    mini.write("wrong.qvl", "<overlay>");
    // One byte more than 8 MiB.
    mini.write("large.qvl", std::string((8 << 20) + 1, ' '));
    for (const char* file : {"wrong.qvl", "large.qvl", "missing.qvl"}) {
        menu->openFile(QString::fromStdString(mini.root + file));
        EXPECT_TRUE(said().startsWith("Overlay: ")) << file;
        // The choice stays -1 while no overlay is taken, and becomes -2 below, once one is opened
        // from a file.
        EXPECT_EQ(qdq_overlay_choice(face->app()), -1) << file;
    }
    mini.write("right.qvl", R"(<overlay card="#24424f"><key code="17" text="A"/></overlay>)");
    menu->openFile(QString::fromStdString(mini.root + "right.qvl"));
    EXPECT_EQ(said(), "");
    EXPECT_EQ(qdq_overlay_choice(face->app()), -2);
    start("41c");
    EXPECT_EQ(qdq_overlay_choice(face->app()), -2) << "it is there at the next start";
}

TEST_F(View, RemembersHowAModelIsSeen) {
    // Asks the face anew at each call, because start() replaces it together with its app.
    const auto seen = [&] {
        const qdq_app* app = face->app();
        return std::vector{qdq_magnify(app), qdq_compact(app), qdq_keymap_labels(app)};
    };
    EXPECT_EQ(seen(), std::vector(3, false));
    for (const char* name : {"Magnify Display", "Compact Mode", "Show Keyboard Mappings"})
        choose(name);
    EXPECT_EQ(seen(), std::vector(3, true));
    start();
    EXPECT_EQ(seen(), std::vector(3, true));
    choose("Compact Mode");
    start();
    // Switching one off must leave the other two stored. The parentheses keep the macro from
    // splitting the list at its commas.
    EXPECT_EQ(seen(), (std::vector{true, false, true}));
}

TEST_F(View, ShowsTheBackOfCalculatorsThatHaveALabelThere) {
    EXPECT_FALSE(entry("Back Label")->isEnabled());
    families()[1].write(mini);
    open("41c");
    choose("Back Label");
    auto* label = window->findChild<qdq::BackLabelWindow*>();
    ASSERT_TRUE(label && label->isVisible());
    EXPECT_TRUE(entry("Back Label")->isChecked());
    const QImage picture = label->grab().toImage();
    // The middle differs from the corner, so something is drawn on the label and it is not one
    // plain area.
    EXPECT_NE(picture.pixelColor(picture.rect().center()), picture.pixelColor(0, 0));
    open("mini");
    EXPECT_FALSE(label->isVisible());
}

}  // namespace
