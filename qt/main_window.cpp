// The window itself: what it is made of, how time passes in it, and its end.
#include "main_window.h"

#include <QCloseEvent>
#include <QMessageBox>
#include <QStandardPaths>

#include "bridge/qdq.h"
#include "face_widget.h"
#include "message.h"
#include "tools/hp75_loop_window.h"
#include "window_aspect.h"

namespace qdq {
namespace {

constexpr int frameTime = 16;         // ms between steps while a calculator works
constexpr int restTime = 200;         // while it sleeps
constexpr double longestStep = 0.25;  // seconds; after a stall time falls behind, it does not race

}  // namespace

MainWindow::MainWindow(const QString& faces, QWidget* parent)
    : QMainWindow(parent),
      calculatorsFolder(faces),
      collections(faces),
      face(new FaceWidget(this)) {
    setCentralWidget(face);
    face->setCardCollections([this] { return collections.get(); });
    setAcceptDrops(true);
    setMinimumSize(smallestSide, smallestSide);
    face->setFocus();
    const QString own = QStandardPaths::writableLocation(QStandardPaths::AppDataLocation);
    qdq_set_user_modules((own + "/modules").toStdString());
    applyCoreSettings();
    startHpilDevices(*this);
    adaptToPlatform();
    buildMenus();

    connect(face, &FaceWidget::contextMenuAt, this, &MainWindow::showMenusAt);
    connect(face, &FaceWidget::faceChanged, this, &MainWindow::faceChanged);
    connect(face, &FaceWidget::userInput, this, [this] { cancelPaste(false); });
    connect(face, &FaceWidget::userInput, this, &MainWindow::wake);
    connect(face, &FaceWidget::inputReleased, this, &MainWindow::wake);
    connect(&tickTimer, &QTimer::timeout, this, &MainWindow::tick);

    qdq_lp_set_keep_awake(setting::keepAwake.get());
    qdq_lp_set_guise(setting::guise.get());
    applyTitle();
    applyIcon();
    refreshEnabled();
    updateTools();
    updateViewExtras();
    applyOptions();

    tickClock.start();
    tickTimer.start(frameTime);
    startAutosave();
}

MainWindow::~MainWindow() {
    cancelPaste(false);
    setSoundEnabled(false);
    // Tool windows ask the face widget for the calculator: they go before it.
    const auto tools = findChildren<QWidget*>(Qt::FindDirectChildrenOnly);
    for (QWidget* tool : tools)
        if (tool->isWindow()) delete tool;
}

void MainWindow::tick() {
    const qint64 now = tickClock.elapsed();
    const double seconds = (now - lastTick) / 1000.0;
    lastTick = now;
    face->step(std::min(seconds, longestStep));
    updateGuise();
    if (pasting()) pasteTick();
    // A breakpoint pauses it, too.
    if (qdq_paused(face->app()) != pauseEntry->isChecked()) showPause();
    if (soundOn) qdq_audio_pump();
    const int pace = qdq_idle(face->app()) && !pasting() ? restTime : frameTime;
    if (tickTimer.interval() != pace) tickTimer.setInterval(pace);
}

void MainWindow::wake() {
    autosaveSoon();
    if (tickTimer.interval() == frameTime) return;
    tick();  // the time asleep passes before the input, not after it
    tickTimer.start(frameTime);
}

void MainWindow::faceChanged() {
    refreshShape();
    updateBoxing();
    applyTitle();
    applyIcon();
    refreshEnabled();
    updateTools();
    updateViewExtras();
    refreshToolWindows();
    wake();
}

QString MainWindow::modelId() const {
    return face->app() ? QString::fromStdString(qdq_model(face->app())) : QString();
}

void MainWindow::restorePlace() { restoreGeometry(setting::windowPlace.get()); }

void MainWindow::bringForward(const QString& token) {
    if (isMinimized()) showNormal();
    show();
    raise();
    // Qt takes the token from there. Programs that are started later have no part in it.
    if (!token.isEmpty()) qputenv("XDG_ACTIVATION_TOKEN", token.toUtf8());
    if (!activateForUser(*this)) activateWindow();
    qunsetenv("XDG_ACTIVATION_TOKEN");
}

void MainWindow::setSoundEnabled(bool on) {
    soundOn = on && !silent && qdq_audio_start();
    if (!soundOn) qdq_audio_stop();
}

void MainWindow::error(const QString& title, const QString& text) {
    if (!isVisible()) {
        onceShown.append([=, this] { error(title, text); });
        return;
    }
    showMessage(this, QMessageBox::Warning, title, text);
}

void MainWindow::notice(const QString& title, const QString& text) {
    showNotice(this, title, text);
}

void MainWindow::ask(QWidget* over, QMessageBox::Icon icon, const QString& title,
                     const QString& text, Answers answers) {
    for (Answer& answer : answers)
        if (answer.run)
            answer.run = [this, about = face->serial(), run = std::move(answer.run)] {
                if (face->serial() == about) run();
            };
    askQuestion(over, icon, title, text, std::move(answers));
}

void MainWindow::showEvent(QShowEvent* event) {
    QMainWindow::showEvent(event);
    for (const auto& run : std::exchange(onceShown, {})) QTimer::singleShot(0, this, run);
}

void MainWindow::closeEvent(QCloseEvent* event) {
    // The program may be told to end while a question is open. Then its answer is none.
    if (asksAtClose && (!editsMayGo(true) || !leaveCalculator()) && asksAtClose)
        return event->ignore();
    asksAtClose ? rememberWindow() : saveUnasked();
    QMainWindow::closeEvent(event);
}

void MainWindow::rememberWindow() {
    rememberShownOrientation();
    setting::windowPlace.set(saveGeometry());
}

void MainWindow::changeEvent(QEvent* event) {
    QMainWindow::changeEvent(event);
    if (event->type() == QEvent::WindowStateChange) windowStateChanged();
    // A question that a menu asked leaves the keyboard with the menu bar.
    if (event->type() == QEvent::ActivationChange && isActiveWindow()) face->setFocus();
    if (event->type() == QEvent::ActivationChange && !isActiveWindow()) {
        cancelPaste(true);
        autosaveTyped();
    }
}

}  // namespace qdq
