// The HP-75's windows, as its owner uses them.
#include <gtest/gtest.h>

#include <QAction>
#include <QCheckBox>
#include <QDragEnterEvent>
#include <QDropEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QMimeData>
#include <QRegularExpression>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTemporaryDir>
#include <QTest>
#include <cerrno>
#include <cstring>

#include "bridge/hp75.h"
#include "face_widget.h"
#include "hp75/fake_basic.h"
#include "main_window.h"
#include "pass_time.h"
#include "state_files.h"
#include "tools/hp75_load_window.h"
#include "tools/hp75_loop_window.h"
#include "tools/link_window.h"

namespace {

class Hp75Windows : public testing::Test {
protected:
    void SetUp() override { start(); }
    // Apart from SetUp() so that a test can start a second time and see what the first run left
    // behind.
    void start() {
        window.emplace(FACES);
        window->show();
        ASSERT_TRUE(window->openDocument(FACES "/../firmware/75c/75c.kml"));
    }
    template <class Tool>
    Tool& open(const char* entry) {
        window->action(entry)->trigger();
        return *window->findChild<Tool*>();
    }
    // A label needs to contain the text, while a line edit has to match it completely, as for a
    // path.
    static bool says(const QWidget& in, const QString& text) {
        for (const auto* label : in.findChildren<QLabel*>())
            if (label->text().contains(text)) return true;
        for (const auto* path : in.findChildren<QLineEdit*>())
            if (path->text() == text) return true;
        return false;
    }
    // The file is closed at the end of the function, so its text is on the disc when the caller
    // goes on.
    void write(const QString& name, const char* text) {
        QFile file(folder.filePath(name));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(text);
    }

    // Declared before the window, which may still use files in it while it is being destroyed.
    QTemporaryDir folder;
    std::optional<qdq::MainWindow> window;
};

TEST_F(Hp75Windows, KeepDiscsApart) {
    // A pointer, because the window it belongs to is replaced further down.
    auto* loop = &open<qdq::Hp75LoopWindow>("HP-75 HP-IL Devices...");
    EXPECT_TRUE(says(*loop, "blank medium")) << "a first run has a disc to format";
    const QString disc = folder.filePath("DISC.DAT");
    // The first number is the drive and the second the kind of medium: 1 gives 616 KB here, 0
    // gives 128 KB below.
    ASSERT_EQ(loop->newImage(0, 1, disc), "");
    EXPECT_TRUE(says(*loop, "0 files, 616 KB"));

    // The same file under another spelling, which a plain comparison of the paths would miss.
    const QString same = folder.filePath("./DISC.DAT");
    EXPECT_EQ(loop->chooseImage(1, same), "That image is in a drive already: eject it first.");
    EXPECT_EQ(loop->newImage(1, 0, same), "That image is in a drive already: eject it first.");
    EXPECT_EQ(loop->chooseOutput(same), "DOSLINK cannot write a file it reads or a drive's image.");
    write("letter.txt", "Dear owner,");
    EXPECT_EQ(loop->chooseImage(0, folder.filePath("letter.txt")),
              "This is not a LIF disc image: not a LIF volume (missing 8000h header signature)");
    // The refused file has not pushed out the image that was in the drive.
    EXPECT_TRUE(says(*loop, disc));
    EXPECT_EQ(loop->newImage(0, 0, disc), "") << "in place of the one in the drive";

    window.reset();
    start();
    loop = &open<qdq::Hp75LoopWindow>("HP-75 HP-IL Devices...");
    EXPECT_TRUE(says(*loop, disc)) << "the next run has it, too";
    EXPECT_TRUE(says(*loop, "0 files, 128 KB"));
}

// A window that is open for one calculator outlives it only as long as it makes sense.
TEST_F(Hp75Windows, ComeAndGoWithTheirCalculator) {
    for (int round = 0; round < 3; ++round) {
        // Some entries may not exist for the calculator, hence the test for null. The windows are
        // left open on purpose while the calculator changes under them, three times over.
        for (const char* entry : {"HP-75 Modules...", "HP-75 HP-IL Devices...",
                                  "Stack and Registers...", "Internal Debugger..."})
            if (QAction* tool = window->action(entry)) tool->trigger();
        QTest::qWait(60);
        ASSERT_TRUE(window->openDocument(FACES "/rpn/rpn.kml"));
        QTest::qWait(60);
        const auto* loop = window->findChild<qdq::Hp75LoopWindow*>();
        // The window may be deleted or merely hidden; both are fine as long as it is not seen
        // beside another calculator.
        EXPECT_TRUE(!loop || !loop->isVisible());
        ASSERT_TRUE(window->openDocument(FACES "/../firmware/75c/75c.kml"));
        QTest::qWait(20);
    }
}

TEST_F(Hp75Windows, ShowTheScreenInTheSizeThatWasChosen) {
    // Set before the skin is chosen, since it is the opening that has to take the size from the
    // settings.
    qdq::setting::hp75Size.set("80x50");
    window->chooseSkin(FACES "/../firmware/75c-screen/75c.kml", true);
    EXPECT_EQ(qdq_hp75_size(window->app()), (qdq_screen_size{80, 50}));
}

// The small system has no BASIC to take the listing, and says so.
TEST_F(Hp75Windows, TakeDroppedPrograms) {
    write("game.txt", "10 DISP 1\n");
    QMimeData data;
    // The web address comes first and must not keep the local file behind it from being taken.
    data.setUrls(
        {QUrl("https://example.org/x.txt"), QUrl::fromLocalFile(folder.filePath("game.txt"))});
    QDragEnterEvent enter({5, 5}, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(&*window, &enter);
    EXPECT_TRUE(enter.isAccepted());
    QDropEvent drop({5, 5}, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(&*window, &drop);
    QMessageBox* box = nullptr;
    // The box comes some time after the drop, so the condition looks for it again and again and
    // keeps the pointer once there is one.
    ASSERT_TRUE(QTest::qWaitFor([&] { return (box = window->findChild<QMessageBox*>()); }));
    // The program's name is made from the file's: game.txt becomes GAME.
    EXPECT_TRUE(box->text().startsWith("GAME was not loaded. The HP-75 shows:"));
}

TEST_F(Hp75Windows, KeepTheProgramThatAFileReplaces) {
    const QDir states(qdq::StateFiles::folder(qdq::StateFiles::Saved));
    // The folder is read anew at each call. The difference is what counts, as files of earlier
    // runs may be there already.
    const auto aside = [&] { return states.entryList({"75c-*-*.qsv"}).size(); };
    const auto before = aside();
    // Stands in for BASIC with a program GAME in memory, the name that game.txt will get, so that
    // the question has to come.
    FakeBasic basic(*window->app(), {"GAME"});
    QTest::keyClick(window->findChild<qdq::FaceWidget*>(), Qt::Key_A);
    write("game.txt", "10 END\n");
    // Started before the load, which does not return until the question is answered; the timer
    // fires inside the box's event loop.
    QTimer::singleShot(50, [] {
        auto* asked = qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
        ASSERT_TRUE(asked);
        EXPECT_EQ(asked->text(), "GAME is already in the HP-75's memory. Replace it?");
        asked->button(QMessageBox::Yes)->click();
    });
    qdq::loadHp75Program(*window, folder.filePath("game.txt"));
    // The last command of all: the program that was replaced is removed at the end, with nothing
    // sent after it.
    EXPECT_EQ(basic.commands.back(), "PURGE 'OLDFILE'");
    window->close();
    EXPECT_EQ(aside(), before + 1);
    // A local variable is destroyed before the fixture's members, so without this the window would
    // outlive the BASIC it is connected to.
    window.reset();  // its printer is BASIC's
}

TEST_F(Hp75Windows, ConnectTheLoopToNumbersOnly) {
    auto& link = open<qdq::LinkWindow>("Virtual HP-IL...");
    const auto fields = link.findChildren<QLineEdit*>();
    const QString range = "Enter valid TCP ports from 1 to 65535 (incoming 0 chooses a free port).";
    const QString nobody =
        "Cannot connect. Check the IPv4 address, peer, and incoming port availability.";
    // Ports are checked before the address is used: empty, negative, 65536 (one too many) and
    // trailing letters give the range message, while spaces around a number do no harm. "a friend"
    // has a valid port and fails later, since it is not an IPv4 address.
    const struct {
        const char *address, *out, *in;
        QString answer;
    } cases[] = {
        {"127.0.0.1", "", "0", range},      {"127.0.0.1", "-1", "0", range},
        {"127.0.0.1", "65536", "0", range}, {"127.0.0.1", "1", "60000x", range},
        {"127.0.0.1", " 1 ", "0", ""},      {"a friend", "60001", "0", nobody},
    };
    for (const auto& c : cases) {
        fields[0]->setText(c.address);
        fields[1]->setText(c.out);
        fields[2]->setText(c.in);
        EXPECT_EQ(link.connectNow(), c.answer) << c.address << " " << c.out << " " << c.in;
    }
    EXPECT_FALSE(link.findChild<QCheckBox*>()->isEnabled()) << "an HP-75 asks by itself";
}

// Another machine on the loop prints to a file, whose folder is not there yet.
TEST_F(Hp75Windows, TellWhenDoslinkCannotWrite) {
    // The missing folder is no error when the file is chosen; it shows when the first byte is to
    // be written.
    const QString file = folder.filePath("later/out.txt");
    auto& loop = open<qdq::Hp75LoopWindow>("HP-75 HP-IL Devices...");
    EXPECT_EQ(loop.chooseOutput(file), "");
    // The peer for the outgoing side. listen() without a port takes a free one, which is then
    // entered in the window.
    QTcpServer other;
    ASSERT_TRUE(other.listen(QHostAddress::LocalHost));
    auto& link = open<qdq::LinkWindow>("Virtual HP-IL...");
    const auto fields = link.findChildren<QLineEdit*>();
    fields[1]->setText(QString::number(other.serverPort()));
    // With 0 the system picks the port, so the test has to read the number from a label; the first
    // label that matches is kept.
    fields[2]->setText("0");
    ASSERT_EQ(link.connectNow(), "");
    QRegularExpressionMatch port;
    for (const auto* label : link.findChildren<QLabel*>())
        if (!port.hasMatch())
            port = QRegularExpression("Incoming port (\\d+)").match(label->text());
    QTcpSocket frames;
    frames.connectToHost(QHostAddress::LocalHost, port.captured(1).toUShort());
    // Four frames of two bytes, the last two carrying "H" and "i". The length is given because of
    // the zeros, and the socket keeps the bytes until it is connected.
    frames.write("\x04\x9A\x04\x3D\x00H\x00i", 8);

    QMessageBox* box = nullptr;
    ASSERT_TRUE(QTest::qWaitFor([&] { return (box = window->findChild<QMessageBox*>()); }));
    const QString reason = std::strerror(ENOENT);  // in the user's language
    EXPECT_TRUE(box->text().contains("out.txt: " + reason + ". What the HP-75 sends"));
    // Nothing is sent again: the two characters that could not be written must have been kept, and
    // they reach the file once its folder exists.
    ASSERT_TRUE(QDir(folder.path()).mkdir("later"));
    QFile written(file);
    EXPECT_TRUE(QTest::qWaitFor([&] { return written.size() == 2; }));
    // The same message while its box is still open must not add a second one.
    window->notice("DOSLINK", box->text());
    EXPECT_EQ(window->findChildren<QMessageBox*>().size(), 1) << "boxes for one trouble";

    // Deleted so that the search at the end can find nothing but a new box.
    delete box;
    passTime(1200);  // it has been seen that all is well
    ASSERT_TRUE(QDir(folder.filePath("later")).removeRecursively());
    for (auto* button : loop.findChildren<QPushButton*>())
        if (button->text() == "Clear pointer") button->click();
    // One more character, after the folder has gone again: a failure that follows a good spell has
    // to be told anew, although its text is the same.
    frames.write("\x00!", 2);
    EXPECT_TRUE(QTest::qWaitFor([&] { return window->findChild<QMessageBox*>(); }))
        << "the same trouble again";
}

}  // namespace
