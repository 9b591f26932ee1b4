// The window's outline, what lies around the face in it, and its icon.
#include <QApplication>

#include "bridge/qdq.h"
#include "face_widget.h"
#include "main_window.h"

namespace qdq {
namespace {

constexpr int settleTime = 120;
const std::vector<int> iconSizes{16, 24, 32, 48, 64, 128, 256};

QIcon drawIcon(const std::string& model) {
    QIcon icon;
    const auto pictures = qdq_model_icons(model, iconSizes);
    for (size_t i = 0; i < pictures.size(); ++i) {
        const int side = iconSizes[i];
        const QImage picture(reinterpret_cast<const uchar*>(pictures[i].data()), side, side,
                             side * 4, QImage::Format_ARGB32);
        icon.addPixmap(QPixmap::fromImage(picture));
    }
    return icon;
}

}  // namespace

void MainWindow::adaptToPlatform() {
    connect(&settleTimer, &QTimer::timeout, this, &MainWindow::settleSize);
    settleTimer.setSingleShot(true);
    face->scaling = setting::scaling.get();

    const QString platform = QGuiApplication::platformName();
    if (platform.contains("wayland")) {
        // There, a window cannot have its own proportions; it has a face with see-through margins.
        boxedFace = true;
    } else if (platform == "xcb") {
        connect(face, &FaceWidget::shapeChanged, this, &MainWindow::applyShape);
        shapeWanted = !qEnvironmentVariableIsSet("QDQ_NO_SHAPE");
    } else {
        return;
    }
    setAttribute(Qt::WA_TranslucentBackground);
    face->setTransparentMargins(true);
}

// A window without a frame and a menu is as large as the calculator, to the pixel.
bool MainWindow::shapeActive() const {
    return shapeWanted && face->app() && !option(qdq_title_bar) && !option(qdq_menu_bar);
}

void MainWindow::refreshShape() {
    clearMask();
    face->setShaped(shapeActive());
}

void MainWindow::applyShape(const QRegion& outline) {
    if (!shapeActive()) return clearMask();
    const QRegion shape = outline.translated(face->pos());
    if (qEnvironmentVariableIntValue("QDQ_DEBUG_RESIZE"))
        fprintf(
            stderr,
            "QDQ_DEBUG_RESIZE: window shape %d rectangles, bounds %dx%d of the window's %dx%d\n",
            shape.rectCount(), shape.boundingRect().width(), shape.boundingRect().height(), width(),
            height());
    shape.isEmpty() ? clearMask() : setMask(shape);
}

void MainWindow::windowStateChanged() {
    // The size from before, which the window gets back now, may not suit what it shows.
    if (fitsWhenRestored && !fillsScreen()) settleTimer.start(settleTime);
    updateBoxing();
}

void MainWindow::applyIcon() {
    // Drawing a calculator can wait until it is on the screen.
    QTimer::singleShot(0, this, [this] {
        const QString model = modelId();
        if (!icons.contains(model)) {
            if (!qdq_catalog_count()) scanCatalog();
            const QIcon icon = drawIcon(model.toStdString());
            icons[model] = icon.isNull() ? drawIcon("35") : icon;
        }
        setWindowIcon(icons[model]);
        QApplication::setWindowIcon(icons[model]);
    });
}

}  // namespace qdq
