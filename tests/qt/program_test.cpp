// The finished program, started as people start it.
#include <gtest/gtest.h>
#include <signal.h>

#include <QDir>
#include <QFile>
#include <QImage>
#include <QProcess>
#include <QRegularExpression>
#include <QSet>
#include <QTemporaryDir>
#include <QTest>

#include "bridge/qdq.h"
#include "command_line.h"
#include "core/mini_calculator.h"

namespace {

// Runs the built program as a process of its own and judges it by its exit code, its error output,
// its screenshots and the files it leaves. start() waits for a program that ends by itself, while
// toldToEnd() waits for its window and then sends it signals; both give back an Ended. display()
// reads from the face file where lit pixels must appear in a screenshot. The lookups behind the
// command line are called directly, without a process.
struct Ended {
    int code;
    QString errors;
};

Ended start(const QStringList& arguments) {
    QProcess program;
    program.start(PROGRAM, arguments);
    // A program that hangs gives -1, as does one that crashes, so neither can pass for an exit
    // code expected here. The QProcess kills what still runs when it is destroyed.
    if (!program.waitForFinished(60000)) return {-1, "It did not end."};
    return {program.exitStatus() == QProcess::NormalExit ? program.exitCode() : -1,
            program.readAllStandardError()};
}

// The display of our own calculator, as its face describes it.
struct Display {
    QRectF place;  // in parts of the face
    QColor ink;
};
Display display() {
    QFile file(FACES "/rpn/rpn.face");
    EXPECT_TRUE(file.open(QFile::ReadOnly));
    const QString face = file.readAll();
    // Gives the words after a statement that begins a line: "size 200 100" becomes "200" and
    // "100". Without the multiline option ^ would match only at the start of the file.
    const auto words = [&](const char* statement) {
        const QRegularExpression line(QString("^%1 +([^\n]*)").arg(statement),
                                      QRegularExpression::MultilineOption);
        return line.match(face).captured(1).split(' ', Qt::SkipEmptyParts);
    };
    const QStringList size = words("size"), glass = words("display");
    // The sixth word of the display line is either a colour itself or a name, which is then looked
    // up in its own "color" line.
    const QString ink =
        glass[5].startsWith('#') ? glass[5] : words("color " + glass[5].toUtf8())[0];
    const double width = size[0].toDouble(), height = size[1].toDouble();
    return {QRectF(glass[0].toDouble() / width, glass[1].toDouble() / height,
                   glass[2].toDouble() / width, glass[3].toDouble() / height),
            QColor(ink)};
}

TEST(Program, ShowsItsCalculator) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("window.png");
    // As on a desktop where people write from the right.
    const Ended ended =
        start({"rpn", "-reverse", "--screenshot", path, "--screenshot-after", "2000"});
    ASSERT_EQ(ended.code, 0) << qPrintable(ended.errors);
    const QImage window(path);
    ASSERT_GE(window.width(), 300);
    ASSERT_GE(window.height(), 300);

    // Looks at every third pixel in both directions. More than 50 colours tell a drawn face from
    // an empty window.
    QSet<QRgb> colours;
    for (int y = 0; y < window.height(); y += 3)
        for (int x = 0; x < window.width(); x += 3) colours.insert(window.pixel(x, y));
    EXPECT_GT(colours.size(), 50);

    // The face fills the window below the menu bar.
    const Display shown = display();
    // The height that the menu bar is taken to have. In a window 622 high the face gets 600, and a
    // display that starts at a tenth of it begins at 22 + 60 = 82.
    const int menu = 22;
    const QRect glass(
        shown.place.x() * window.width(), menu + shown.place.y() * (window.height() - menu),
        shown.place.width() * window.width(), shown.place.height() * (window.height() - menu));
    int inked = 0;
    for (int y = glass.top(); y < glass.bottom(); ++y)
        for (int x = glass.left(); x < glass.right(); ++x)
            inked += window.pixelColor(x, y) == shown.ink;
    // For a display of 200 by 60 pixels, more than 60 and fewer than 6000 must have exactly the
    // ink's colour: something is lit, but the display is not simply filled.
    EXPECT_GT(inked, glass.width() * glass.height() / 200) << "a number is lit";
    EXPECT_LT(inked, glass.width() * glass.height() / 2);

    // Dark pixels in the top left corner are letters of the first menu, which must stay there
    // although -reverse turns the layout round.
    int written = 0;
    for (int y = 0; y < menu / 2; ++y)
        for (int x = 0; x < 40; ++x) written += qGray(window.pixel(x, y)) < 100;
    EXPECT_GT(written, 0) << "the menus begin at the left";
}

TEST(Program, FindsWhatIsNamed) {
    const MiniCalculator mini;
    const QString faces = QString::fromStdString(mini.root);
    const QString skin = faces + "mini/mini.kml";
    const auto find = [&](const QString& named) {
        qdq::CommandLine line;
        line.faces = faces;
        line.calculator = named;
        return qdq::findCalculator(line);
    };
    // The name, the file, and the folder without and with a slash at its end all lead to the same
    // file. Joining the paths like this needs a root that ends in a slash.
    for (const QString& named : {QString("mini"), skin, faces + "mini", faces + "mini/"})
        EXPECT_EQ(find(named), skin) << qPrintable(named);
    EXPECT_EQ(find("nobody"), std::nullopt);

    // What is found is remembered, and the next start may be in another folder.
    const QString near = QDir::current().relativeFilePath(faces);
    EXPECT_EQ(qdq::findCalculator(qdq::readCommandLine({"quenderil-plus", "-f", near, "mini"})),
              skin);
}

TEST(Program, FindsWhatGoesWithTheCalculators) {
    const QTemporaryDir folder;
    const QString faces = folder.path() + "/faces";
    const QFileInfo own(QCoreApplication::applicationFilePath());  // a file that the program has
    EXPECT_TRUE(QDir().mkpath(faces));
    // The folder of calculators is still empty, so the search falls back to the program's own
    // folder, where this very file lies.
    EXPECT_EQ(qdq::findBeside(faces, own.fileName()), own.absoluteFilePath());
    EXPECT_EQ(qdq::findBeside({}, own.fileName()), own.absoluteFilePath());
    // Makes a folder with the searched name first inside faces, then beside it. Each new one must
    // win over what was found before.
    for (const QString& place : {faces, folder.path()}) {  // the second goes before the first
        EXPECT_TRUE(QDir().mkpath(place + '/' + own.fileName()));
        // Cleaned because the path found may still contain steps such as "..".
        EXPECT_EQ(QDir::cleanPath(qdq::findBeside(faces, own.fileName())),
                  place + '/' + own.fileName());
    }
    EXPECT_EQ(qdq::findBeside(faces, "nothing"), QString());
}

TEST(Program, SaysWhatIsWrong) {
    const MiniCalculator mini;
    mini.add("broken", "broken", "global\n nonsense\nend\n");
    const QTemporaryDir folder;
    const QString faces = QString::fromStdString(mini.root);
    // A calculator or folder that does not exist ends with 2, an unknown option or a picture that
    // cannot be saved with 1. An empty text is contained in any output, so those cases check the
    // code alone.
    const struct {
        QStringList arguments;
        int code;
        const char* said;
    } cases[] = {
        {{"nobody"}, 2, "no calculator is named \"nobody\".\nCalculators: mini\n"},
        {{"--model", "mini.kml"}, 2, "no calculator is named \"mini.kml\""},
        {{"mini", "--screenshot", "/nowhere/window.png"}, 1, "cannot save the screenshot"},
        {{"--unknown"}, 1, "Unknown option"},
        {{"--faceplates", "/nowhere"}, 2, "there is no folder \"/nowhere\""},
        {{"hp-mini", "--screenshot", folder.filePath("a.png")}, 0, ""},
        // The window opens all the same, and shows the fault.
        {{"broken", "--screenshot", folder.filePath("b.png")}, 0, ""},
    };
    for (const auto& c : cases) {
        // The case with "/nowhere" gives --faceplates a second time, and the later one has to
        // count.
        const Ended ended = start(QStringList{"--faceplates", faces} + c.arguments);
        EXPECT_EQ(ended.code, c.code) << qPrintable(c.arguments.join(' '));
        EXPECT_TRUE(ended.errors.contains(c.said)) << qPrintable(ended.errors);
    }
}

// Ended as a session ends it, when its window is open. Nobody answers a question then.
Ended toldToEnd(const QStringList& arguments, const QString& data) {
    const QTemporaryDir sockets;
    QProcess program;
    auto environment = QProcessEnvironment::systemEnvironment();
    environment.insert("QDQ_INSTANCE_DIR", sockets.path());
    environment.insert("XDG_DATA_HOME", data);
    program.setProcessEnvironment(environment);
    program.start(PROGRAM, arguments);
    // The program puts a socket into this folder when it runs. QDir lists sockets only with the
    // System filter.
    const auto runs = [&] { return !QDir(sockets.path()).isEmpty(QDir::System | QDir::Files); };
    EXPECT_TRUE(QTest::qWaitFor(runs, 60000));
    QTest::qWait(200);
    for (int n = 0; n < 2; ++n) {  // so often does the end of a terminal come
        kill(pid_t(program.processId()), SIGHUP);
        QTest::qSleep(1);
    }
    // nohup makes a process ignore SIGHUP, and its children inherit that, so the signals above may
    // have no effect. Terminate sends SIGTERM instead.
    program.terminate();  // for those who started the tests with nohup
    EXPECT_TRUE(program.waitForFinished(60000));
    // A program killed by a signal did not exit normally and gives -1, so 0 means that it handled
    // the signals and ended by itself.
    return {program.exitStatus() == QProcess::NormalExit ? program.exitCode() : -1,
            program.readAllStandardError()};
}

TEST(Program, SavesItsCalculatorWhenItIsToldToEnd) {
    const QString data = qEnvironmentVariable("XDG_DATA_HOME");
    const QString state = data + "/quenderil-plus/Quenderil+/state/rpn.qsv";
    QDir().mkpath(QFileInfo(state).path());
    const qdq_app_ref rpn = qdq_open(FACES "/rpn/rpn.kml");
    // Leaves a state with an earlier time in the place where the program keeps its own, so that a
    // later time shows that it has saved.
    ASSERT_TRUE(qdq_state_save(rpn.get(), state.toStdString()));
    const QDateTime before = QFileInfo(state).lastModified();

    EXPECT_EQ(toldToEnd({"rpn", "--no-sound"}, data).code, 0);
    EXPECT_GT(QFileInfo(state).lastModified(), before);

    // No folder can be made below /dev/null, so saving must fail. The program still has to end
    // with 0 and report the failure as text, without a question.
    const Ended unsaved = toldToEnd({state, "--no-sound"}, "/dev/null");
    EXPECT_EQ(unsaved.code, 0);
    EXPECT_TRUE(unsaved.errors.contains("Cannot save the state.")) << qPrintable(unsaved.errors);
}

}  // namespace
