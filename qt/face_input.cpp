// What the mouse and the keyboard do to the calculator, and to the window by its face.
#include <QContextMenuEvent>
#include <QGuiApplication>
#include <QMouseEvent>
#include <QWindow>

#include "face_widget.h"
#include "host_keys.h"

namespace qdq {
namespace {

constexpr int gripWidth = 6;           // of an edge that resizes a window without a frame
constexpr quint64 shortestHold = 100;  // ms before a keyboard repeats a key
constexpr int repetitionTime = 20;     // ms in which the second event of a repetition arrives

Qt::CursorShape resizeCursor(Qt::Edges edges) {
    if (edges == (Qt::TopEdge | Qt::LeftEdge) || edges == (Qt::BottomEdge | Qt::RightEdge))
        return Qt::SizeFDiagCursor;
    if (edges == (Qt::TopEdge | Qt::RightEdge) || edges == (Qt::BottomEdge | Qt::LeftEdge))
        return Qt::SizeBDiagCursor;
    return edges & (Qt::TopEdge | Qt::BottomEdge) ? Qt::SizeVerCursor : Qt::SizeHorCursor;
}

bool debugMove() { return qEnvironmentVariableIntValue("QDQ_DEBUG_MOVE") != 0; }

}  // namespace

void FaceWidget::setFrameless(bool on) {
    frameless = on;
    if (!on) unsetCursor();
}

Qt::Edges FaceWidget::edgesAt(QPointF point) const {
    if (!frameless || window()->isMaximized() || window()->isFullScreen()) return {};
    Qt::Edges edges;
    edges.setFlag(Qt::LeftEdge, point.x() < gripWidth);
    edges.setFlag(Qt::RightEdge, point.x() >= width() - gripWidth);
    edges.setFlag(Qt::TopEdge, point.y() < gripWidth);
    edges.setFlag(Qt::BottomEdge, point.y() >= height() - gripWidth);
    return edges;
}

bool FaceWidget::dragStartsMove(QPointF point) const {
    const QPoint at = onFace(point);
    if (!calculator || at.x() < 0) return false;
    if (qdq_skin_drag(app(), at.x(), at.y())) return true;
    return dragAnywhere && !qdq_skin_control(app(), at.x(), at.y()) &&
           !qdq_hover_control(app(), at.x(), at.y());
}

bool FaceWidget::startMove(QPointF point) {
    QWindow* handle = window()->windowHandle();
    const bool accepted = handle && handle->startSystemMove();
    if (debugMove())
        fprintf(stderr,
                "QDQ_DEBUG_MOVE: press on the face at (%.0f, %.0f), platform '%s', window handle "
                "%s, startSystemMove %s\n",
                point.x(), point.y(), qPrintable(QGuiApplication::platformName()),
                handle ? "yes" : "no", accepted ? "accepted" : "refused");
    return accepted;
}

void FaceWidget::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton || !calculator) return;
    emit userInput();
    const QPointF point = event->position();
    QWindow* handle = window()->windowHandle();
    const Qt::Edges edges = edgesAt(point);
    if (edges && handle && handle->startSystemResize(edges)) return;

    const QPoint at = onFace(point);
    if (at.x() >= 0 && card.click(app(), at)) return update();
    if (dragStartsMove(point)) {
        if (startMove(point)) return;
    } else if (debugMove()) {
        fprintf(stderr,
                "QDQ_DEBUG_MOVE: press on the face at (%.0f, %.0f), platform '%s': not on the "
                "display glass%s\n",
                point.x(), point.y(), qPrintable(QGuiApplication::platformName()),
                dragAnywhere ? " or a part of the face that is not a key" : "");
    }

    if (at.x() < 0) return;
    releaseWaitingKey();
    pointerPressed = true;
    qdq_pointer(app(), at.x(), at.y(), true);
    setFocus(Qt::OtherFocusReason);
    showChanges();
}

void FaceWidget::mouseMoveEvent(QMouseEvent* event) {
    if (!calculator) return;
    const Qt::Edges edges = edgesAt(event->position());
    if (!pointerPressed && edges) {
        setCursor(resizeCursor(edges));
        return;
    }
    const QPoint at = onFace(event->position());
    const bool control = at.x() >= 0 && qdq_hover_control(app(), at.x(), at.y());
    setCursor(control ? Qt::PointingHandCursor : Qt::ArrowCursor);
    if (pointerPressed && event->buttons() & Qt::LeftButton) {
        qdq_pointer_move(app(), at.x(), at.y());
        showChanges();
    }
}

void FaceWidget::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() == Qt::LeftButton) releasePointer();
}

void FaceWidget::releasePointer() {
    if (!calculator || !pointerPressed) return;
    emit inputReleased();
    pointerPressed = false;
    qdq_pointer_release(app());
    showChanges();
}

void FaceWidget::contextMenuEvent(QContextMenuEvent* event) {
    const QPoint at = onFace(event->pos());
    // A hidden menu bar's menus are nowhere else, and without a calculator one wants to open one.
    if (!calculator || at.x() < 0 || !qdq_skin_control(app(), at.x(), at.y()))
        emit contextMenuAt(event->globalPos());
}

// X11 repeats a held key by letting it go and pressing it again at the same time. Where the second
// event arrives late, Qt takes them for the user's. So a key that was held for long is let go in
// the calculator only when no press follows.
bool FaceWidget::repeats(int identity, quint64 time) {
    if (identity != letGo.identity || time != letGo.time) return false;
    letGoTimer.stop();
    heldKeys.insert(identity, letGo.pressed);
    return true;
}

void FaceWidget::releaseKey(int identity) {
    if (!heldKeys.remove(identity)) return;
    emit inputReleased();
    qdq_key_release(app(), identity);
    showChanges();
}

void FaceWidget::releaseWaitingKey() {
    if (!letGoTimer.isActive()) return;
    letGoTimer.stop();
    releaseKey(letGo.identity);
}

// Asked before a shortcut of the window runs. A repetition is none for it either.
bool FaceWidget::event(QEvent* event) {
    if (event->type() == QEvent::ShortcutOverride) {
        const auto* key = static_cast<QKeyEvent*>(event);
        event->setAccepted(!key->isAutoRepeat() && repeats(keyIdentity(*key), key->timestamp()));
        return event->isAccepted();
    }
    return QWidget::event(event);
}

void FaceWidget::keyPressEvent(QKeyEvent* event) {
    const int identity = keyIdentity(*event);
    // Qt says so, too, of the next press when another window got the last release.
    const bool repetition =
        event->isAutoRepeat() && (heldKeys.contains(identity) || repeating == identity);
    if (!calculator || repetition) return;
    if (event->key() == Qt::Key_Tab && event->modifiers() & Qt::ControlModifier) return rush(true);
    if (repeats(identity, event->timestamp())) return;
    releaseWaitingKey();
    const int code = hostKey(*event, qdq_is_hp75(app()));
    if (!code) {
        QWidget::keyPressEvent(event);
        return;
    }
    emit userInput();
    heldKeys.insert(identity, event->timestamp());
    qdq_key(app(), identity, code, true);
    showChanges();
}

void FaceWidget::keyReleaseEvent(QKeyEvent* event) {
    const int identity = keyIdentity(*event);
    repeating = event->isAutoRepeat() ? identity : 0;
    if (!calculator || repeating) return;
    if (event->key() == Qt::Key_Tab || event->key() == Qt::Key_Control) rush(false);
    if (!heldKeys.contains(identity)) QWidget::keyReleaseEvent(event);
    // 0 where another window had the keyboard then.
    const quint64 pressed = heldKeys.value(identity), time = event->timestamp();
    if (time < pressed + shortestHold) return releaseKey(identity);
    releaseWaitingKey();
    letGo = {identity, pressed, time};
    letGoTimer.start(repetitionTime);
}

void FaceWidget::focusOutEvent(QFocusEvent* event) {
    rush(false);
    releasePointer();  // a menu or a dialog would get the release
    if (calculator && !heldKeys.isEmpty()) {
        emit inputReleased();
        for (const int identity : heldKeys.keys()) qdq_key_release(app(), identity);
        showChanges();
    }
    heldKeys.clear();
    repeating = 0;
    QWidget::focusOutEvent(event);
}

}  // namespace qdq
