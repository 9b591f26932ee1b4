// A second start of the program, and the window that is open.
#include "instance.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <QCoreApplication>
#include <QDialog>
#include <QDir>
#include <QLocalSocket>
#include <QProcess>
#include <QTemporaryDir>
#include <QTest>

#include "core/mini_calculator.h"
#include "main_window.h"
#include "settings.h"

namespace {

// Fixture with an open window and the server that answers for it, on a socket in a temporary
// directory. Programs started by a test inherit QDQ_INSTANCE_DIR and so look for windows there and
// not among those of the user.
struct Instances : testing::Test {
    // The directory has to be in the environment before listen(), which creates the socket in it.
    void SetUp() override {
        qdq::settings().clear();
        qputenv("QDQ_INSTANCE_DIR", sockets.path().toLocal8Bit());
        window.emplace(folder);
        window->show();
        server.emplace(*window);
        server->listen();
    }
    void TearDown() override { qunsetenv("QDQ_INSTANCE_DIR"); }

    // A window's socket is named after its process, here the test itself.
    QString own() const {
        return sockets.filePath(QString::number(QCoreApplication::applicationPid()));
    }
    // Client and server share this thread, so waiting must run the event loop or the server could
    // never answer. The wait ends with a first line or when the server hangs up, and 10 ms more
    // let further lines arrive.
    QByteArray ask(const QByteArray& request) const {
        QLocalSocket socket;
        socket.connectToServer(own());
        socket.write(request);
        const auto over = [&] {
            return socket.canReadLine() || socket.state() != QLocalSocket::ConnectedState;
        };
        EXPECT_TRUE(QTest::qWaitFor(over, 5000));
        QTest::qWait(10);
        return socket.readAll();
    }
    // How the program ended: 0 also when it handed its calculator over. It shows its own window
    // for a moment else, and saves its picture.
    bool startsItsOwn(const QStringList& arguments) {
        const QString picture = sockets.filePath("window.png");
        // A picture left by an earlier call would look like a window of the program's own.
        QFile::remove(picture);
        QProcess program;
        program.start(PROGRAM, QStringList{"--faceplates", folder, "--no-sound", "--screenshot",
                                           picture, "--screenshot-after", "1"} +
                                   arguments);
        // Waits in the event loop, since the program may be talking to the server in this process.
        // A blocking waitForFinished would keep it from being answered.
        EXPECT_TRUE(
            QTest::qWaitFor([&] { return program.state() == QProcess::NotRunning; }, 60000));
        EXPECT_EQ(program.exitCode(), 0) << program.readAllStandardError().constData();
        return QFile::exists(picture);
    }

    // The order counts: folder is made from mini, and the server, which is given the window, is
    // destroyed before it.
    MiniCalculator mini;
    QString folder = QString::fromStdString(mini.root);
    QTemporaryDir sockets;
    std::optional<qdq::MainWindow> window;
    std::optional<qdq::InstanceServer> server;
};

TEST_F(Instances, AnswerALineEach) {
    window->openDocument(folder + "mini/mini.kml");
    // Model names are compared without regard to case, commands are not: MINI fits mini, but ping
    // is refused. A carriage return before the line end does no harm, and two requests in one
    // write get two answers. A megabyte without a line end gets none, and the connection is
    // closed.
    const struct {
        QByteArray asked, answered;
    } cases[] = {
        {"PING\n", "OK\n"},
        {"RAISE\r\n", "OK\n"},
        {"OPEN\t\n", "OK\n"},
        {"MODEL\tMINI\n", "YES\n"},
        {"MODEL\t41cx\n", "NO\n"},
        {"MODEL\n", "NO\n"},
        {"ping\n", "NO\n"},
        {"\n", "NO\n"},
        {"PING\nnonsense\n", "OK\nNO\n"},
        {QByteArray(1 << 20, 'x'), ""},
    };
    for (const auto& c : cases) EXPECT_EQ(ask(c.asked), c.answered) << c.asked.left(20).constData();
}

TEST_F(Instances, TakeOverWhatTheUserWantsInOneWindow) {
    // The rows build on one another, as the window keeps its calculator. With options/2048 a
    // launch for mini opens its own window while this one is empty, and is handed over after the
    // fifth row has opened mini here. With options/4 any launch is handed over unless --new-window
    // is given.
    const struct {
        const char* option;
        QStringList arguments;
        bool own;
        const char* model;  // in this window afterwards
    } cases[] = {
        {"", {"mini"}, true, ""},
        {"options/2048", {"mini"}, true, ""},
        {"options/4", {}, false, ""},
        {"options/4", {"mini", "--new-window"}, true, ""},
        {"options/4", {"mini"}, false, "mini"},
        {"options/2048", {"mini"}, false, "mini"},
        {"options/2048", {}, true, "mini"},
    };
    for (const auto& c : cases) {
        qdq::settings().clear();
        if (*c.option) qdq::settings().setValue(c.option, true);
        // Writes the settings out, as the program reads them in another process.
        qdq::settings().sync();
        EXPECT_EQ(startsItsOwn(c.arguments), c.own)
            << c.option << qPrintable(c.arguments.join(' '));
        EXPECT_EQ(window->modelId(), c.model);
    }
}

TEST_F(Instances, AreOneAlsoWhenTheyStartTogether) {
    // This window must not answer, so the three have just each other to find.
    server.reset();
    qdq::settings().setValue("options/4", true);
    qdq::settings().sync();
    std::array<QProcess, 3> programs;
    for (QProcess& program : programs)
        program.start(PROGRAM, {"--faceplates", folder, "--no-sound", "mini"});
    // All three must have started before they are counted, or one early starter would already look
    // like the single one left.
    for (QProcess& program : programs) EXPECT_TRUE(program.waitForStarted());
    const auto running = [&] {
        return std::ranges::count(programs, QProcess::Running, &QProcess::state);
    };
    EXPECT_TRUE(QTest::qWaitFor([&] { return running() == 1; }, 60000)) << running();
    for (QProcess& program : programs) {
        program.terminate();
        EXPECT_TRUE(program.state() == QProcess::NotRunning || program.waitForFinished());
    }
}

TEST_F(Instances, OpenTheLastOfSeveralOnceAQuestionIsAnswered) {
    QDialog question(&*window);
    question.open();
    const QByteArray open = "OPEN\t" + folder.toLocal8Bit();
    // Both requests are accepted at once but wait behind the modal question. Afterwards just the
    // second is opened: trying gone.kml as well would leave a message box, which the last check
    // would find.
    EXPECT_EQ(ask(open + "gone.kml\n"), "OK\n");
    EXPECT_EQ(ask(open + "mini/mini.kml\n"), "OK\n");
    EXPECT_EQ(window->modelId(), "");
    question.accept();
    EXPECT_TRUE(QTest::qWaitFor([&] { return window->modelId() == "mini"; }));
    EXPECT_FALSE(QApplication::activeModalWidget());
}

TEST_F(Instances, TouchOnlyTheirOwnSockets) {
    server.reset();
    QFile(own()).remove();
    for (const char* name : {"notes.txt", "1234", "12x4"}) {
        QFile file(sockets.filePath(name));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
    }
    {
        // Closing this server removes 77, but the hard link 78 stays as a socket nobody listens
        // on. Looking for other windows must delete it and keep the ordinary files, even 1234,
        // which is named like a process.
        QLocalServer dead;  // its process was killed
        ASSERT_TRUE(dead.listen(sockets.filePath("77")));
        ASSERT_EQ(link(qPrintable(sockets.filePath("77")), qPrintable(sockets.filePath("78"))), 0);
    }
    EXPECT_FALSE(qdq::handOverLaunch(true, false, "", ""));
    EXPECT_FALSE(qdq::otherWindowsAreOpen());
    EXPECT_EQ(QDir(sockets.path()).entryList(QDir::Files | QDir::System),
              QStringList({"1234", "12x4", "notes.txt"}));
    QLocalServer alive;
    // Listening is enough to count as an open window; nothing here reads or answers a request.
    ASSERT_TRUE(alive.listen(sockets.filePath("79")));
    EXPECT_TRUE(qdq::otherWindowsAreOpen());
}

TEST_F(Instances, LeaveAloneWhatIsNotSafe) {
    qdq::settings().setValue("options/4", true);
    qdq::settings().sync();
    // A request is one line with tabs between its fields, so a path with a tab or a line break
    // cannot be sent in it. Such a launch has to open its own window.
    for (const char* name : {"two\tfields", "two\nlines"}) {
        std::filesystem::copy(mini.root + "mini", mini.root + name,
                              std::filesystem::copy_options::recursive |
                                  std::filesystem::copy_options::copy_symlinks);
        EXPECT_TRUE(startsItsOwn({folder + name + "/mini.kml"})) << name;
    }
    // Shows that the settings do hand a launch over, so the change of permissions is what makes
    // the next one differ.
    EXPECT_FALSE(startsItsOwn({"mini"}));
    chmod(qPrintable(sockets.path()), 0755);  // others can enter it
    EXPECT_TRUE(startsItsOwn({"mini"}));
}

}  // namespace
