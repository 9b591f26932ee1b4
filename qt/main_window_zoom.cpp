// How large the face is drawn, and how the window keeps to it.
#include <QActionGroup>
#include <QGuiApplication>
#include <QLayout>
#include <QMenu>
#include <QMenuBar>
#include <QResizeEvent>
#include <QScreen>

#include "bridge/qdq.h"
#include "face_widget.h"
#include "main_window.h"
#include "window_aspect.h"

namespace qdq {
namespace {

constexpr int titleBarHeight = 32;      // a guess for a window that has no frame yet
constexpr int rounding = 2;             // pixels
constexpr int settleTime = 120;         // ms without a change: the user let go of the edge
constexpr double smallestSaved = 0.1;   // zooms below this were never chosen
constexpr double visibleChange = 1.01;  // of the zoom, by an edge that was dragged

int debugResize() { return qEnvironmentVariableIntValue("QDQ_DEBUG_RESIZE"); }

// How long after a command from a menu or a question a compositor may still repeat the size that
// the window had before it. Drawing another calculator takes its time, too.
constexpr int answerTime = 1000;  // ms

bool controlHeld() { return QGuiApplication::queryKeyboardModifiers() & Qt::ControlModifier; }

}  // namespace

// What the window manager adds.
QSize MainWindow::frameSize() const {
    if (isVisible()) return frameGeometry().size() - size();
    return {0, option(qdq_title_bar) ? titleBarHeight : 0};
}

ZoomGeometry MainWindow::zoomGeometry() const {
    ZoomGeometry geometry{face->oneX(), frameSize(), {1024, 768}, 768};
    if (isVisible() && face->width() >= 1)
        geometry.chrome += size() - face->size();
    else if (!menuBar()->isHidden())
        geometry.chrome.rheight() += menuBar()->sizeHint().height();
    if (const QScreen* on = screen()) {
        geometry.available = on->availableSize();
        geometry.screenHeight = on->size().height();
    }
    return geometry;
}

double MainWindow::defaultZoom() const { return face->app() ? zoomGeometry().byDefault() : 1; }

void MainWindow::applySavedZoom() {
    if (!face->app()) return;
    const double saved = setting::zoom.of(modelId()).get();
    face->setZoom(saved >= smallestSaved ? zoomGeometry().within(saved) : defaultZoom());
}

void MainWindow::zoomTo(double zoom) {
    if (!face->app()) return;
    face->setZoom(zoom);
    setting::zoom.of(modelId()).set(zoom);
    fitWindowToFace();
    if (fillsScreen()) showNormal();
}

void MainWindow::zoomBy(int direction) {
    if (!face->app()) return;
    if (const auto next = zoomGeometry().step(face->zoom(), direction)) zoomTo(*next);
}

void MainWindow::buildZoomMenu(QMenu* menu) {
    for (const auto& row : qdq_ux_menu(qdq_menu::zoom)) {
        if (row.command == qdq_command::separator) {
            menu->addSeparator();
            continue;
        }
        const QStringList text = QString::fromStdString(row.text).split('\t');
        const auto run = [this, command = row.command] {
            command == qdq_command::zoom_in    ? zoomBy(1)
            : command == qdq_command::zoom_out ? zoomBy(-1)
                                               : zoomTo(defaultZoom());
        };
        QAction* entry = add(menu, text[0], run, QKeySequence(text.value(1)));
        // Plus has a key of its own on number pads and on many keyboards.
        if (row.command == qdq_command::zoom_in)
            entry->setShortcuts({entry->shortcut(), QKeySequence("Ctrl++")});
        entry->setAutoRepeat(true);
        viewEntries += entry;
    }
    auto* sizes = new QActionGroup(menu);
    connect(menu, &QMenu::aboutToShow, this, [=, this] {
        qDeleteAll(sizes->actions());
        if (!face->app()) return;
        for (const ZoomChoice& choice : zoomChoices(zoomGeometry(), face->zoom())) {
            QAction* size = add(menu, choice.label, [=, this] { zoomTo(choice.zoom); });
            size->setCheckable(true);
            size->setChecked(choice.current);
            size->setEnabled(choice.fits);
            sizes->addAction(size);
        }
    });
}

void MainWindow::resizeWindow(QSize size) {
    const QSize frame = frameSize();
    setWindowAspect(*this, {});  // until the window has its new proportions
    if (isVisible() && !windowManagerKeepsAspect() && size != this->size())
        askedFor = {this->size(), size, QDeadlineTimer(answerTime)};
    drag = {{size}};
    resize(size);
    if (screen()) keepWithin(screen()->availableGeometry(), size + frame);
}

// A window that grew stays on the screen. A new one is placed by the window manager.
void MainWindow::keepWithin(const QRect& room, QSize size) {
    if (!isVisible() && !testAttribute(Qt::WA_Moved)) return;
    // One that is restored has its frame around the place that it was given.
    const QPoint inside = isVisible() ? QPoint() : QPoint(0, size.height() - height());
    const QPoint corner = pos() - inside;
    const QPoint place(
        std::max(room.left(), std::min(corner.x(), room.right() + 1 - size.width())),
        std::max(room.top(), std::min(corner.y(), room.bottom() + 1 - size.height())));
    if (place == corner) return;
    isVisible() ? move(place) : setGeometry({place + inside, this->size()});
}

bool MainWindow::fillsScreen() const { return isMaximized() || isFullScreen(); }

void MainWindow::fitWindowToFace() {
    fitsWhenRestored = fillsScreen();
    if (!fitsWhenRestored) {
        layout()->activate();
        resizeWindow(layout()->totalSizeHint());
    }
    face->refresh();
}

void MainWindow::fitWindowToDesign(QSize design, double scale) {
    fitsWhenRestored = fillsScreen();
    if (fitsWhenRestored) return;
    QSizeF wanted(std::max<int>(smallestSide, std::lround(design.width() * scale)),
                  std::max<int>(smallestSide, std::lround(design.height() * scale)));
    const ZoomGeometry geometry = zoomGeometry();
    const QSizeF room = geometry.available - geometry.chrome;
    const double fits = std::min(room.width() / wanted.width(), room.height() / wanted.height());
    if (fits > 0 && fits < 1) wanted *= fits;
    resizeWindow(QSize(int(wanted.width()), int(wanted.height())) + size() - face->size());
}

void MainWindow::resizeEvent(QResizeEvent* event) {
    QMainWindow::resizeEvent(event);
    const int debug = debugResize();
    const bool repeated = event->size() == askedFor.before && !askedFor.until.hasExpired();
    if (repeated) {
        askedFor.before = {};
        QTimer::singleShot(0, this, [this, again = askedFor.size] { resize(again); });
    }
    if (debug)
        fprintf(stderr, "QDQ_DEBUG_RESIZE: resize %dx%d -> %dx%d, platform '%s', %s%s\n",
                event->oldSize().width(), event->oldSize().height(), width(), height(),
                qPrintable(QGuiApplication::platformName()), snapping ? "(set by the snap) " : "",
                debug > 1 ? "(snap off)" : "");
    if (debug > 1 || snapping || repeated || !face->app() || fillsScreen()) return;
    if (windowManagerKeepsAspect())
        tellAspect();
    else
        snapToProportions();
    settleTimer.start(settleTime);
}

// The face's, or none when the window is free.
QSize MainWindow::proportions() const {
    const bool kept =
        qdq_keep_proportions(qdq_adaptive(face->app()), keepProportions(), controlHeld());
    return kept && face->app() && debugResize() < 2 ? face->design() : QSize();
}

void MainWindow::tellAspect() {
    setWindowAspect(*this, proportions().isEmpty() ? QSize() : drag.sizes.front());
}

void MainWindow::settleSize() {
    if (mouseButtonHeld(*this)) return settleTimer.start(settleTime);
    if (fitsWhenRestored && !fillsScreen()) {
        fitWindowToFace();
        rotatedLetterbox = false;
        updateBoxing();
    }
    snapToProportions();
    const bool resized = size() != drag.sizes.front();
    drag = {{size()}};
    tellAspect();
    rememberShownOrientation();
    if (!face->app() || fillsScreen()) return;
    // The edge that follows the one that was dragged can end up below the screen.
    if (resized && !proportions().isEmpty() && screen())
        keepWithin(screen()->availableVirtualGeometry(), frameGeometry().size());
    // Dragging an edge chooses a zoom, too.
    const QSizeF oneX = face->oneX();
    const double zoom = std::min(face->width() / oneX.width(), face->height() / oneX.height());
    if (zoom > face->zoom() * visibleChange || zoom < face->zoom() / visibleChange) {
        face->setZoom(zoom);
        setting::zoom.of(modelId()).set(zoom);
    }
}

void MainWindow::snapToProportions() {
    if (snapping || fillsScreen()) return;
    const QSize design = proportions();
    if (design.isEmpty()) {
        drag = {{size()}};
        return;
    }
    // What is dragged changes; the rest is as it was at some time since the drag began, or nearly
    // so: compositors are late.
    const auto changed = [this](int (QSize::*side)() const) {
        return std::ranges::none_of(drag.sizes, [&](const QSize& one) {
            return std::abs((one.*side)() - (size().*side)()) <= rounding;
        });
    };
    drag.width |= changed(&QSize::width);
    drag.height |= changed(&QSize::height);
    const qdq_edge dragged = !drag.height  ? qdq_edge::right
                             : !drag.width ? qdq_edge::bottom
                                           : qdq_edge::bottom_right;
    const QSize chrome = (size() - face->size()).expandedTo({0, 0});
    qdq_window_shape fitted{width(),        height(),        chrome.width(), chrome.height(),
                            design.width(), design.height(), smallestSide,   smallestSide};
    if (!qdq_aspect_fit(fitted, dragged)) return;
    QSize wanted(fitted.width, fitted.height);
    const QSize most = zoomGeometry().available - frameSize();
    const bool tooLarge = wanted.width() > most.width() || wanted.height() > most.height();
    if (tooLarge) wanted = chrome + design.scaled(most - chrome, Qt::KeepAspectRatio);
    if (size() == snappedFrom) {
        // Wayland tells a size again when the mouse lets go, and gets the same answer. A window
        // manager for X11 that does has the last word: it places its windows side by side.
        if (!windowManagerKeepsAspect())
            wanted = snappedTo;
        else if (wanted == snappedTo)
            return;
    }
    const QSize change = wanted - size();
    if (std::max(std::abs(change.width()), std::abs(change.height())) <= rounding) return;
    if (debugResize())
        fprintf(stderr, "QDQ_DEBUG_RESIZE: snap %dx%d -> %dx%d (edge %d)\n", width(), height(),
                wanted.width(), wanted.height(), int(dragged));
    snappedFrom = size();
    snappedTo = wanted;
    drag.sizes.push_back(wanted);
    snapping = true;
    setWindowAspect(*this, {});
    tooLarge ? resizeWindow(wanted) : resize(wanted);
    snapping = false;
}

bool MainWindow::keepProportions() const { return setting::proportions.get(); }

void MainWindow::toggleProportions() {
    setting::proportions.set(!keepProportions());
    updateBoxing();
    snapToProportions();
    settleTimer.start(settleTime);
}

void MainWindow::updateBoxing() {
    const bool adaptive = qdq_adaptive(face->app());
    const bool free = !boxedFace && !fillsScreen();
    face->setLetterbox(
        face->app() &&
        (rotatedLetterbox || (!free && qdq_keep_proportions(adaptive, keepProportions(), false))));
}

}  // namespace qdq
