/*
 * Shows a window's height of the roll and keeps the scroll bar in step with it. What the bar
 * depends on is held as a snapshot, and refresh does its work only when that has changed. A timer
 * looks for new printing while the window is visible; painting and resizing refresh as well, so
 * the bar fits before a picture is made. The bar counts the widget's own pixels, the pictures
 * those of the screen.
 */
#include "paper_window.h"

#include <QContextMenuEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QScrollBar>
#include <cmath>

#include "face_widget.h"
#include "paper_font.h"

namespace qdq {

PaperWindow::PaperWindow(const FaceWidget& shownFace, QWidget* parent)
    : QAbstractScrollArea(parent), face(shownFace) {
    setWindowFlag(Qt::Window);
    setWindowTitle(tr("Printer Paper"));
    resize(380, 600);
    // One that comes and goes would change the size of the writing.
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    // The picture covers the whole viewport, so Qt need not clear it first.
    viewport()->setAttribute(Qt::WA_OpaquePaintEvent);
    poll.setInterval(250);
    connect(&poll, &QTimer::timeout, this, &PaperWindow::refresh);
}

void PaperWindow::setStyle(bool withFont, bool withBlue) {
    font = withFont;
    blue = withBlue;
    redraw();
}

void PaperWindow::redraw() {
    // A change of style leaves the snapshot equal, and refresh would return early. The kept
    // picture has to go here, and the repaint be asked for.
    drawn = {};
    refresh();
    viewport()->update();
}

PaperWindow::Shown PaperWindow::current() const {
    const qdq_app* app = face.app();
    return {app ? face.serial() : 0, qdq_paper_lines(app), qdq_paper_revision(app),
            viewport()->size()};
}

void PaperWindow::refresh() {
    const Shown now = current();
    if (now == shown) return;
    QScrollBar* bar = verticalScrollBar();
    const int width = now.view.width();
    const int longest = std::max(0, qdq_paper_roll_pixels(now.lines, width) - now.view.height());
    // The newest line stays in view, unless the user has scrolled up to read.
    int value = longest;
    // Read before the range changes, since the old maximum tells whether the bar was at its end.
    // The place scales with the width: from 380 to 570 pixels, 200 becomes 300. Another calculator
    // starts at its newest line.
    if (now.calculator == shown.calculator && bar->value() < bar->maximum())
        value = int(std::lround(bar->value() * double(width) / std::max(1, shown.view.width())));
    // The range comes first, because a value outside it would be cut back.
    bar->setRange(0, longest);
    bar->setPageStep(now.view.height());
    bar->setSingleStep(std::max(1, qdq_paper_line_pixels(width)));
    bar->setValue(value);
    shown = now;
    drawn = {};
    viewport()->update();
}

QImage PaperWindow::picture() {
    // At a ratio of 1.5, a view of 380 by 600 needs 570 by 900 pixels, and a scroll value of 100
    // becomes 150.
    const double ratio = devicePixelRatioF();
    const QSize size = (QSizeF(viewport()->size()) * ratio).toSize();
    const int from = int(std::lround(verticalScrollBar()->value() * ratio));
    if (size.isEmpty()) return {};
    QImage picture;
    if (font) {
        if (drawn.size() != size || drawnFrom != from)
            drawn = paperFontPicture(face.app(), size, from, blue);
        drawnFrom = from;
        picture = drawn;
    } else {
        picture = QImage(size, QImage::Format_ARGB32);
        qdq_paper_render(face.app(), size.width(), from, size.height(),
                         reinterpret_cast<uint32_t*>(picture.bits()), blue);
    }
    // Makes the picture take up the viewport's size again when it is drawn at 0, 0.
    picture.setDevicePixelRatio(ratio);
    return picture;
}

void PaperWindow::showEvent(QShowEvent* event) {
    QAbstractScrollArea::showEvent(event);
    refresh();
    poll.start();
}

void PaperWindow::hideEvent(QHideEvent* event) {
    QAbstractScrollArea::hideEvent(event);
    poll.stop();
}

void PaperWindow::paintEvent(QPaintEvent*) {
    refresh();
    QPainter(viewport()).drawImage(0, 0, picture());
}

void PaperWindow::resizeEvent(QResizeEvent* event) {
    QAbstractScrollArea::resizeEvent(event);
    refresh();
}

void PaperWindow::mouseReleaseEvent(QMouseEvent* event) {
    const int lines = qdq_paper_lines(face.app());
    // The place on the whole roll, so that a click below the end of a short one tears nothing.
    const double at = event->position().y() + verticalScrollBar()->value();
    if (event->button() == Qt::LeftButton && lines &&
        at < qdq_paper_roll_pixels(lines, viewport()->width()))
        emit tearRequested();
}

void PaperWindow::contextMenuEvent(QContextMenuEvent* event) {
    emit menuRequested(event->globalPos());
}

}  // namespace qdq
