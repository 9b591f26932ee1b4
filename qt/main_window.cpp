// The window itself: what it is made of, how time passes in it, and its end.
#include "main_window.h"

#include <QCloseEvent>
#include <QMessageBox>

#include "bridge/qdq.h"
#include "face_widget.h"
#include "settings.h"

namespace qdq {
namespace {

constexpr int frameTime = 16;         // ms between steps while a calculator works
constexpr int restTime = 200;         // while it sleeps
constexpr double longestStep = 0.25;  // seconds; after a stall time falls behind, it does not race

}  // namespace

MainWindow::MainWindow(const QString& faces, QWidget* parent)
    : QMainWindow(parent), calculatorsFolder(faces), face(new FaceWidget(this)) {
    setCentralWidget(face);
    face->setFocus();
    buildMenus();
    applyTitle();

    connect(face, &FaceWidget::contextMenuAt, this, &MainWindow::showMenusAt);
    connect(face, &FaceWidget::faceChanged, this, &MainWindow::applyTitle);
    connect(face, &FaceWidget::userInput, this, &MainWindow::wake);
    connect(face, &FaceWidget::inputReleased, this, &MainWindow::wake);
    connect(&tickTimer, &QTimer::timeout, this, &MainWindow::tick);

    restoreGeometry(settings().value("window/geometry").toByteArray());
    tickClock.start();
    tickTimer.start(frameTime);
}

void MainWindow::tick() {
    const qint64 now = tickClock.elapsed();
    const double seconds = (now - lastTick) / 1000.0;
    lastTick = now;
    face->step(std::min(seconds, longestStep));
    const int pace = qdq_idle(face->app()) ? restTime : frameTime;
    if (tickTimer.interval() != pace) tickTimer.setInterval(pace);
}

void MainWindow::wake() {
    if (tickTimer.interval() == frameTime) return;
    tick();  // the time asleep passes before the input, not after it
    tickTimer.start(frameTime);
}

QString MainWindow::modelId() const {
    return face->app() ? QString::fromStdString(qdq_model(face->app())) : QString();
}

void MainWindow::error(const QString& title, const QString& text) {
    if (!isVisible()) {
        onceShown.append([=, this] { error(title, text); });
        return;
    }
    auto* box = new QMessageBox(QMessageBox::Warning, title, text, QMessageBox::Ok, this);
    box->setTextFormat(Qt::PlainText);
    box->setAttribute(Qt::WA_DeleteOnClose);
    box->open();
}

void MainWindow::showEvent(QShowEvent* event) {
    QMainWindow::showEvent(event);
    for (const auto& run : std::exchange(onceShown, {})) QTimer::singleShot(0, this, run);
}

void MainWindow::closeEvent(QCloseEvent* event) {
    settings().setValue("window/geometry", saveGeometry());
    QMainWindow::closeEvent(event);
}

}  // namespace qdq
