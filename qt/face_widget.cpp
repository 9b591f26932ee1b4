// The calculator in the widget: taking it, running it, and its picture on the screen.
#include "face_widget.h"

#include <QPaintEvent>
#include <QPainter>
#include <QTextOption>

namespace qdq {
namespace {

constexpr double rushSpeed = 16;

// The calculator's own pixels, as a picture for the painter.
QImage wrap(const uint32_t* pixels, int width, int height, double ratio) {
    // Qt copies pixels that it must not write when a ratio is set. Nothing here writes to them.
    auto* bytes = reinterpret_cast<uchar*>(const_cast<uint32_t*>(pixels));
    // The image borrows the pixels and does not own them, so it must not outlive the buffer or be
    // kept past the paint.
    QImage image(bytes, width, height, qsizetype(width) * 4, QImage::Format_ARGB32);
    image.setDevicePixelRatio(ratio);
    return image;
}

}  // namespace

FaceWidget::FaceWidget(QWidget* parent) : QWidget(parent), reason(tr("No calculator is open.")) {
    setFocusPolicy(Qt::StrongFocus);
    setAttribute(Qt::WA_OpaquePaintEvent);
    // Without tracking, moves arrive only while a button is down, and the cursor could not change
    // over keys and edges.
    setMouseTracking(true);
    letGoTimer.setSingleShot(true);
    letGoTimer.setTimerType(Qt::PreciseTimer);
    // Running out means that no press followed the release, so the user really let the key go.
    connect(&letGoTimer, &QTimer::timeout, this, [this] { releaseKey(letGo.identity); });
}

FaceWidget::~FaceWidget() = default;

bool FaceWidget::open(const QString& path, QString* error) {
    if (qdq_app_ref opened = qdq_open(path.toStdString())) {
        adopt(std::move(opened));
        return true;
    }
    const QString why = QString::fromStdString(qdq_open_error());
    if (error) *error = why;
    // The reason is painted only while no calculator is open. Otherwise the one before stays on
    // the screen, and the caller learns of the failure through the error text.
    if (!calculator) {
        reason = path + "\n\n" + why;
        update();
    }
    return false;
}

void FaceWidget::adopt(qdq_app_ref taken) {
    calculator = std::move(taken);
    ++adopted;
    // Only the widget's own notes of the speed are reset here; the calculator is told nothing.
    chosenSpeed = 1;
    rushing = false;
    takeFace();
}

bool FaceWidget::selectSkin(const QString& path, QString* error) {
    std::string why;
    if (!qdq_select_skin(app(), path.toStdString(), why)) {
        if (error) *error = QString::fromStdString(why);
        return false;
    }
    qdq_draw(app());
    takeFace();
    return true;
}

// Common end of adopt() and selectSkin(): drops whatever belonged to the face before, such as held
// keys, the pointer and the paper picture. The design size has to be set before updateGeometry()
// and fitToWidget(), because the size hint and the face's place are computed from it.
void FaceWidget::takeFace() {
    heldKeys.clear();
    pointerPressed = false;
    paperKey.clear();  // every calculator counts its paper from the beginning
    card.forget();
    designSize = {qdq_width(app()), qdq_height(app())};
    zoomFactor = 1.0;
    updateGeometry();
    fitToWidget(false);
    emit faceChanged();
}

void FaceWidget::setSpeed(double factor) {
    chosenSpeed = factor;
    // During a rush the factor is only noted, and rush(false) applies it later. After setSpeed(2),
    // a rush runs at 16 and then goes back to 2.
    if (!rushing) qdq_set_speed(app(), factor);
}

void FaceWidget::rush(bool on) {
    // This also lets focusOutEvent() call rush(false) without a calculator: rushing is false then,
    // and app() is not touched.
    if (rushing == on) return;
    rushing = on;
    qdq_set_speed(app(), on ? rushSpeed : chosenSpeed);
}

void FaceWidget::step(double seconds) {
    if (!calculator) return;
    qdq_tick(app(), seconds);
    if (fittedRatio != devicePixelRatioF()) fitToWidget(true);  // moved to another screen
    showChanges();
}

void FaceWidget::refresh() {
    if (!calculator) return;
    qdq_draw(app());
    // With false, the design size stays as it is even if the face is fitted anew.
    fitToWidget(false);
}

void FaceWidget::showChanges() {
    if (card.changed(app())) update();
    qdq_rect changed;
    if (!qdq_draw(app(), &changed)) return;
    // The scaler is given this number with the pixels, so it has to change whenever they do.
    ++frame;
    update(onWidget(changed));
}

void FaceWidget::paintEvent(QPaintEvent* event) {
    QPainter painter(this);
    painter.setClipRegion(event->region());
    // Source mode replaces what is there. A transparent fill in SourceOver would change nothing.
    painter.setCompositionMode(QPainter::CompositionMode_Source);
    painter.fillRect(rect(), transparentMargins && calculator ? Qt::transparent : Qt::black);
    painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
    if (!calculator) return paintReason(painter);
    paintFace(painter);
    if (paperPainter) paintPaper(painter);
    card.paint(painter, app(), faceRect(), devicePixelRatioF());
}

void FaceWidget::paintFace(QPainter& painter) {
    const int width = qdq_width(app()), height = qdq_height(app());
    const uint32_t* pixels = qdq_pixels(app());
    if (!pixels || width < 1 || height < 1) return;

    const double ratio = devicePixelRatioF();
    const QRect place = faceRect();
    const QImage picture = wrap(pixels, width, height, ratio);
    // The picture's size in logical pixels: 900x1200 at a ratio of 1.5 is 600x800. If the place is
    // just as large, no scaling is needed.
    const QSize shown(qRound(width / ratio), qRound(height / ratio));
    if (place.size() == shown) {
        painter.drawImage(place.topLeft(), picture);
        return;
    }

    // A whole multiple keeps its hard pixels.
    const bool integral = !shown.isEmpty() && place.width() >= shown.width() &&
                          place.height() >= shown.height() && place.width() % shown.width() == 0 &&
                          place.height() % shown.height() == 0;
    if (scaling == Lanczos && !integral) {
        if (!scaler) scaler = qdq_scaler_new();
        // The scaler works in device pixels, so the result goes to the screen one to one.
        const int scaledWidth = qRound(place.width() * ratio);
        const int scaledHeight = qRound(place.height() * ratio);
        if (const uint32_t* scaled =
                qdq_scale(scaler.get(), pixels, width, height, frame, scaledWidth, scaledHeight)) {
            painter.drawImage(place.topLeft(), wrap(scaled, scaledWidth, scaledHeight, ratio));
            return;
        }
    }
    // Lanczos gets here for a whole multiple or when the scaler returned nothing, and is then
    // drawn with hard pixels, like NearestNeighbor.
    painter.setRenderHint(QPainter::SmoothPixmapTransform, scaling == Halftone && !integral);
    painter.drawImage(place, picture, QRect(0, 0, width, height));
}

void FaceWidget::paintReason(QPainter& painter) {
    painter.setPen(QColor(0xD0, 0xD0, 0xD0));
    QTextOption centred(Qt::AlignCenter);
    // The text may hold a long path without spaces, which has to break somewhere to stay in the
    // widget.
    centred.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    painter.drawText(rect().adjusted(24, 24, -24, -24), reason, centred);
}

}  // namespace qdq
