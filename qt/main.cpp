// The start of the program: what the user asked for, then the window that shows it.
#include <malloc.h>

#include <QApplication>
#include <QPointer>
#include <QScreen>
#include <QTimer>
#include <algorithm>
#include <string_view>

#include "bridge/qdq.h"
#include "bridge/rooms.h"
#include "command_line.h"
#include "end_signals.h"
#include "instance.h"
#include "main_window.h"
#include "settings.h"

namespace {

// Wayland where there is one, X11 else, unless the user chose.
void choosePlatform() {
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM") &&
        !qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY"))
        qputenv("QT_QPA_PLATFORM", "wayland;xcb");
}

// While a window is resized, large pictures come and go. Their memory stays with the program, for
// fetching it anew can take longer than painting.
void keepMemory() {
    mallopt(M_MMAP_THRESHOLD, 32 << 20);
    mallopt(M_TRIM_THRESHOLD, 128 << 20);
}

bool option(qdq_option one) { return qdq::setting::option(one).get(); }

// Another window may have been told to open what people start.
bool handedOver(const QString& path) {
    const bool skin = path.endsWith(".kml", Qt::CaseInsensitive);
    const auto model = skin ? qdq_kml_model(path.toStdString()) : std::nullopt;
    return qdq::handOverLaunch(option(qdq_single_instance), option(qdq_window_per_model), path,
                               QString::fromStdString(model.value_or("")));
}

// A signal or the end of the session ends the program as a whole. Nobody is there to be asked, or
// nobody who would wait for it. Closing the window does not come this way.
class Application : public QApplication {
public:
    using QApplication::QApplication;
    QPointer<qdq::MainWindow> window;

protected:
    bool event(QEvent* event) override {
        if (window && event->type() == QEvent::Quit) window->asksAtClose = false;
        return QApplication::event(event);
    }
};

// Where the display goes before anybody is told, Qt leaves by exit(), and main() does not go on.
void saveAtExit() {
    const auto* application = static_cast<Application*>(qApp);
    if (application && application->window) application->window->saveUnasked();
}

void saveScreenshot(QWidget& window, const QString& path) {
    if (window.grab().save(path)) return QCoreApplication::quit();
    fprintf(stderr, "quenderil-plus: cannot save the screenshot %s.\n", qPrintable(path));
    QCoreApplication::exit(1);
}

}  // namespace

int main(int argc, char** argv) {
    keepMemory();
    choosePlatform();
    qdq_plug_in_rooms();
    // It needs no display, and there may be none.
    for (const char* help : {"-h", "--help", "--help-all"})
        if (std::count(argv + 1, argv + argc, std::string_view(help))) {
            const QCoreApplication application(argc, argv);
            qdq::readCommandLine(QCoreApplication::arguments());
        }
    Application application(argc, argv);
    QApplication::setApplicationName("Quenderil+");
    QApplication::setOrganizationName("quenderil-plus");
    // Where people write from the right, too: "1.5 02" would be shown as "02 1.5".
    QApplication::setLayoutDirection(Qt::LeftToRight);

    const qdq::CommandLine line = qdq::readCommandLine(QApplication::arguments());
    QString path;
    if (!line.calculator.isEmpty()) {
        const auto found = qdq::findCalculator(line);
        if (!found) {
            fprintf(stderr,
                    "quenderil-plus: no calculator is named \"%s\".\nCalculators: %s\n"
                    "docs/calculators.md tells how to add your own.\n",
                    qPrintable(line.calculator), qdq_catalog_names().c_str());
            return 2;
        }
        path = *found;
    }

    std::unique_ptr<QLockFile> turn;
    if (!line.newWindow && (option(qdq_single_instance) || option(qdq_window_per_model)))
        turn = qdq::waitForOtherStarts();
    if (!line.newWindow && handedOver(path)) return 0;

    qdq::MainWindow window(line.faces);
    // Two windows in the same place look like one.
    if (!qdq::otherWindowsAreOpen()) window.restorePlace();
    window.debugPacs = line.debugPacs;
    window.silent = !line.sound;
    if (line.debugger && path.isEmpty()) {
        qdq_catalog_scan(line.faces.toStdString());
        path = QString::fromStdString(qdq_catalog_resolve("41cv").value_or(""));
    }
    path.isEmpty() ? window.openLastOrDefault() : window.openDocument(path);
    // The debugger opens beside it, and would hide a calculator in the middle of most screens.
    if (line.debugger && qdq::setting::windowPlace.get().isEmpty())
        window.move(window.screen()->availableGeometry().topLeft());
    window.show();
    window.setSoundEnabled(qdq::setting::sound.get());
    if (line.debugger) window.startInDebugger();
    qdq::InstanceServer server(window);
    server.listen();
    turn.reset();
    qdq::endOnSignals();
    application.window = &window;
    atexit(saveAtExit);
    // Before the end of a session, which may take the display away first, or be called off.
    QObject::connect(&application, &QGuiApplication::commitDataRequest, &window,
                     &qdq::MainWindow::saveUnasked, Qt::DirectConnection);

    if (!line.screenshot.isEmpty())
        QTimer::singleShot(line.screenshotAfter, &window,
                           [&] { saveScreenshot(window, line.screenshot); });
    return QApplication::exec();
}
