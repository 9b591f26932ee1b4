// Where the face lies in the widget, how big it wants to be, and which of its pixels is where.
#include <QtMath>
#include <cmath>

#include "face_widget.h"

namespace qdq {

QSizeF FaceWidget::oneX() const {
    if (!calculator || designSize.isEmpty()) return {320, 480};
    // The longer side of a face is this long, whatever units it was designed in.
    const double longest = qdq_model(app()) == "01" ? 300 : 600;
    return QSizeF(designSize) * (longest / std::max(designSize.width(), designSize.height()));
}

void FaceWidget::setZoom(double factor) {
    zoomFactor = factor;
    if (calculator) updateGeometry();
}

QSize FaceWidget::sizeHint() const {
    return calculator ? (oneX() * zoomFactor).toSize() : QSize(320, 480);
}

QRect FaceWidget::faceRect() const {
    if (!calculator || designSize.isEmpty() || (!letterbox && qdq_adaptive(app()))) return rect();
    const double scale =
        std::min(width() / double(designSize.width()), height() / double(designSize.height()));
    const QSize face(std::max<int>(1, std::lround(designSize.width() * scale)),
                     std::max<int>(1, std::lround(designSize.height() * scale)));
    // Nobody sees a face that is stretched by a hundredth. A margin as small looks like a fault.
    const auto near = [](int a, int b) { return std::abs(a - b) <= std::max(1, b / 100); };
    if (near(face.width(), width()) && near(face.height(), height())) return rect();
    return {QPoint((width() - face.width()) / 2, (height() - face.height()) / 2), face};
}

void FaceWidget::setLetterbox(bool on) {
    if (letterbox == on) return;
    letterbox = on;
    fitToWidget(true);
}

void FaceWidget::syncDesign() {
    if (const auto shown = qdq_shown_design_size(app())) {
        designSize = {shown->width, shown->height};
        updateGeometry();
    }
}

void FaceWidget::fitToWidget(bool takeDesign) {
    // Before the first resize event the widget has no size worth painting a face for.
    if (!calculator || testAttribute(Qt::WA_PendingResizeEvent)) return;
    fittedRatio = devicePixelRatioF();
    if (qdq_adaptive(app())) {
        const QSize area = faceRect().size();
        const int wanted = std::lround(area.width() * fittedRatio);
        const int tall = std::lround(area.height() * fittedRatio);
        if (wanted > 0 && tall > 0 && (wanted != qdq_width(app()) || tall != qdq_height(app()))) {
            area == size() ? qdq_fit_stretched(app(), wanted, tall) : qdq_fit(app(), wanted, tall);
            qdq_draw(app());
        }
        if (qEnvironmentVariableIntValue("QDQ_DEBUG_RESIZE"))
            fprintf(stderr,
                    "QDQ_DEBUG_RESIZE: face asked %dx%d (widget %dx%d, ratio %.2f), the core drew "
                    "%dx%d\n",
                    wanted, tall, width(), height(), fittedRatio, qdq_width(app()),
                    qdq_height(app()));
        if (takeDesign) syncDesign();
    }
    ++frame;
    update();
    if (shaped) emit shapeChanged(outline());
}

void FaceWidget::resizeEvent(QResizeEvent* event) {
    QWidget::resizeEvent(event);
    fitToWidget(true);
}

QRect FaceWidget::onWidget(const qdq_rect& part) const {
    const QRect place = faceRect();
    const double across = place.width() / double(std::max(1, qdq_width(app())));
    const double down = place.height() / double(std::max(1, qdq_height(app())));
    const QRectF shown(place.left() + part.x * across, place.top() + part.y * down,
                       part.width * across, part.height * down);
    // A scaled pixel also colours those around it.
    const int reach = qCeil(3 * std::max({1.0, across, down})) + 1;
    return shown.toAlignedRect().adjusted(-reach, -reach, reach, reach);
}

QPoint FaceWidget::toCore(QPointF point) const {
    if (!calculator) return {0, 0};
    const QRect place = faceRect();
    const QPointF inside = point - place.topLeft();
    return {int(std::lround(inside.x() * qdq_width(app()) / std::max(1, place.width()))),
            int(std::lround(inside.y() * qdq_height(app()) / std::max(1, place.height())))};
}

QPoint FaceWidget::onFace(QPointF point) const {
    const QRect place = faceRect();
    const bool inside = point.x() >= place.left() && point.y() >= place.top() &&
                        point.x() < place.right() + 1 && point.y() < place.bottom() + 1;
    return inside ? toCore(point) : QPoint(-1, 0);
}

}  // namespace qdq
