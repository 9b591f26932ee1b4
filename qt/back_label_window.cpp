/*
 * Shows the calculator's back label, rendered to fit the window and kept until the size or the
 * model changes. Opening and refreshing compare nothing but the model's name, under which the
 * window's geometry is also stored. Painting renders when needed and centres the result on a dark
 * ground.
 */
#include "back_label_window.h"

#include <QCloseEvent>
#include <QPainter>
#include <QScreen>

#include "bridge/qdq.h"
#include "face_widget.h"
#include "settings.h"

namespace qdq {
namespace {

const QColor surround(30, 30, 30);

}  // namespace

BackLabelWindow::BackLabelWindow(FaceWidget& shown, QWidget* parent)
    : QWidget(parent, Qt::Window), face(shown) {
    setWindowTitle(tr("Back Label"));
    setMinimumSize(160, 120);
    // Qt then skips clearing the background, so paintEvent has to fill the whole window.
    setAttribute(Qt::WA_OpaquePaintEvent);
}

void BackLabelWindow::open() {
    if (!qdq_back_available(face.app())) return;
    model = QString::fromStdString(qdq_model(face.app()));
    // An invalid size equals no window size, so the next paint renders anew.
    rendered = {};
    if (!restoreGeometry(setting::backLabelPlace.of(model).get())) resize(firstSize());
    show();
    raise();
}

// As tall or as wide as the calculator's window, and at most half the screen.
QSize BackLabelWindow::firstSize() const {
    const auto own = qdq_back_size(face.app());
    if (!own) return size();
    const QSize beside = parentWidget() ? parentWidget()->size() : QSize(600, 600);
    const QSize proportions(own->width, own->height);
    const bool tall = own->width < own->height;
    // The unlimited side lets the other one decide. A 300x600 label beside a window 500 high
    // becomes 250x500; if half the screen is 500x400, it shrinks further to 200x400.
    QSize first = proportions.scaled(
        tall ? QSize(QWIDGETSIZE_MAX, beside.height()) : QSize(beside.width(), QWIDGETSIZE_MAX),
        Qt::KeepAspectRatio);
    const QSize most = screen()->availableSize() / 2;
    if (first.width() > most.width() || first.height() > most.height())
        first.scale(most, Qt::KeepAspectRatio);
    return first.expandedTo(minimumSize());
}

void BackLabelWindow::refresh() {
    if (!isVisible()) return;
    if (!qdq_back_available(face.app())) {
        close();
        return;
    }
    const QString now = QString::fromStdString(qdq_model(face.app()));
    if (now == model) return;
    // Has to come before the model changes, since the geometry is stored under the name in
    // `model`.
    remember();
    model = now;
    rendered = {};
    update();
}

void BackLabelWindow::remember() {
    if (!model.isEmpty() && isVisible()) setting::backLabelPlace.of(model).set(saveGeometry());
}

void BackLabelWindow::render() {
    if (rendered == size()) return;
    rendered = size();
    // If rendering fails, the label stays empty and only the ground is painted.
    label = {};
    // The QImage merely wraps the picture's pixels, which are gone after this statement; copy()
    // gives the label its own.
    if (const auto picture = qdq_back_render(face.app(), width(), height()))
        label = QImage(reinterpret_cast<const uchar*>(picture->pixels.data()), picture->width,
                       picture->height, picture->width * 4, QImage::Format_ARGB32)
                    .copy();
}

void BackLabelWindow::paintEvent(QPaintEvent*) {
    render();
    QPainter painter(this);
    painter.fillRect(rect(), surround);
    painter.drawImage((width() - label.width()) / 2, (height() - label.height()) / 2, label);
}

void BackLabelWindow::closeEvent(QCloseEvent* event) {
    remember();
    QWidget::closeEvent(event);
}

// Signalled from the events, so closing the window by its frame is reported as well as open().
void BackLabelWindow::showEvent(QShowEvent* event) {
    QWidget::showEvent(event);
    emit shownChanged(true);
}

void BackLabelWindow::hideEvent(QHideEvent* event) {
    QWidget::hideEvent(event);
    emit shownChanged(false);
}

}  // namespace qdq
