// How large the face is drawn, and the window around it.
#include <QLayout>
#include <QMenuBar>
#include <QScreen>

#include "face_widget.h"
#include "main_window.h"

namespace qdq {
namespace {

constexpr int titleBarHeight = 32;  // a guess for a window that has no frame yet

}  // namespace

MainWindow::ZoomGeometry MainWindow::zoomGeometry() const {
    ZoomGeometry geometry{face->oneX(), {0, titleBarHeight}, {1024, 768}, 768};
    if (isVisible() && face->width() >= 1)
        geometry.chrome = size() - face->size();
    else if (!menuBar()->isHidden())
        geometry.chrome.rheight() += menuBar()->sizeHint().height();
    if (const QScreen* on = screen()) {
        geometry.available = on->availableSize();
        geometry.screenHeight = on->size().height();
    }
    return geometry;
}

// Half as tall as the screen, never below its natural size, and never larger than the screen.
double MainWindow::defaultZoom() const {
    const ZoomGeometry geometry = zoomGeometry();
    if (!face->app() || geometry.oneX.isEmpty()) return 1;
    const QSizeF room = geometry.available - geometry.chrome;
    const double largest = std::min((room.width() - 0.5) / geometry.oneX.width(),
                                    (room.height() - 0.5) / geometry.oneX.height());
    return std::min(std::max(0.5 * geometry.screenHeight / geometry.oneX.height(), 1.0), largest);
}

void MainWindow::fitWindowToFace() {
    if (isMaximized() || isFullScreen()) return;
    layout()->activate();
    resize(layout()->totalSizeHint());
}

}  // namespace qdq
